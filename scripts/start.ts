/** `npm start`: the built app and the stand-in server. `npm run dev`: the same, following every change of the code. */
import { spawn } from 'node:child_process'
import { build, createServer, preview } from 'vite'
import { password } from '../sandbox/accounts'
import { startSandbox } from '../sandbox/server'
import { requirePorts } from './ports'

const appPort = 6001
/** Australia and the United States. */
const serverPorts = [6021, 7021]

await requirePorts(appPort, ...serverPorts)

if (process.argv.includes('--dev')) {
  const app = await createServer()
  await app.listen()
  const server = spawn(
    process.execPath,
    ['--watch', '--watch-preserve-output', '--import', 'tsx', 'sandbox/main.ts'],
    { stdio: 'inherit' },
  )
  process.once('exit', () => server.kill())
} else {
  console.log('Building Zozi…')
  await build({ logLevel: 'warn' })
  await preview()
  await startSandbox()
  await startSandbox({ region: 'US' })
}

for (const signal of ['SIGINT', 'SIGTERM']) process.once(signal, () => process.exit())
// A signal to npm reaches its shell only and would leave this program behind.
const { ppid } = process
setInterval(() => process.ppid === ppid || process.exit(), 1000).unref()

console.log(`
  Zozi runs at  http://localhost:${appPort}

  Sign in as    amelia@zozi.example or tom@zozi.example
  Password      ${password}

  Press Ctrl+C to end.
`)
