import { createAppRouter } from './router'

/** Creates the app's router with empty screens. */
export function createTestRouter() {
  const router = createAppRouter()
  for (const { components } of router.getRoutes())
    for (const view in components) components[view] = { render: () => null }
  return router
}
