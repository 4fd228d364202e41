import type { AddressInfo } from 'node:net'
import { createServer } from 'node:net'

const isFree = (port: number) =>
  new Promise<boolean>((resolve) => {
    const probe = createServer()
      .once('error', () => resolve(false))
      .listen(port, () => probe.close(() => resolve(true)))
  })

/** Ends the program with a message if another program uses one of the ports. */
export async function requirePorts(...ports: number[]): Promise<void> {
  for (const port of ports) {
    if (await isFree(port)) continue
    console.error(`Port ${port} is taken. End the program that uses it, then start Zozi again.`)
    process.exit(1)
  }
}

/** Gives an unused port. */
export const freePort = () =>
  new Promise<number>((resolve) => {
    const probe = createServer().listen(0, '127.0.0.1', () => {
      const { port } = probe.address() as AddressInfo
      probe.close(() => resolve(port))
    })
  })
