import { startSandbox } from './server'

await startSandbox()
await startSandbox({ region: 'US' })
