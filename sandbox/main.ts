import { startSandbox } from './server'

await startSandbox()
