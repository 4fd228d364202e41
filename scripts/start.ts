/**
 * `npm start`: runs the built app and the stand-in server. `npm run dev`: does the same and follows changes
 * of the code.
 */
import { spawn } from 'node:child_process'
import { connect, createServer as createTcpServer } from 'node:net'
import { build, createServer, preview } from 'vite'
import { oneTimeCode, password } from '../sandbox/account/accounts'
import { startSandbox } from '../sandbox/server'
import { uidOf } from '../sandbox/uid'
import { requirePorts } from './ports'

const appPort = 6001
const guestPort = 6011
/** The servers of Australia and the United States. */
const serverPorts = [6021, 7021]

await requirePorts(appPort, guestPort, ...serverPorts)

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

// Serves the same site on the guests' port. The site chooses the guest app by the port.
createTcpServer((near) => {
  const far = connect(appPort, 'localhost')
  near.pipe(far).pipe(near)
  for (const end of [near, far]) end.on('error', () => end.destroy())
}).listen(guestPort)

for (const signal of ['SIGINT', 'SIGTERM']) process.once(signal, () => process.exit())
// A signal to npm ends only its shell, so this program ends itself when its parent has changed.
const { ppid } = process
setInterval(() => process.ppid === ppid || process.exit(), 1000).unref()

console.log(`
  Zozi runs at  http://localhost:${appPort}

  Sign in as    amelia@zozi.example or tom@zozi.example
  Password      ${password}

  Guests write to a team at
  http://localhost:${guestPort}/chat/${uidOf('team:respiratory')}/new
  with any e-mail address; their code is always ${oneTimeCode}.

  Press Ctrl+C to end.
`)
