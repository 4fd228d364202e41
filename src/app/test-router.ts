import { createAppRouter } from './router'

/** For tests: the routes of the app without their screens. */
export function createTestRouter() {
  const router = createAppRouter()
  for (const { components } of router.getRoutes())
    for (const view in components) components[view] = { render: () => null }
  return router
}
