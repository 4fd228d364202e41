import { defineConfig } from '@playwright/test'

export default defineConfig({
  testDir: 'e2e',
  globalSetup: './e2e/build-site.ts',
  fullyParallel: true,
  // A busy machine may stall for seconds. The report names tests that passed only when repeated.
  timeout: 240_000,
  expect: { timeout: 30_000 },
  forbidOnly: !!process.env.CI,
  workers: process.env.CI ? 2 : undefined,
  retries: process.env.CI ? 2 : 1,
  use: {
    baseURL: 'http://localhost:6001',
    testIdAttribute: 'data-qe-new',
    viewport: { width: 1440, height: 900 },
    trace: 'retain-on-failure',
  },
})
