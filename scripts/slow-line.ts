import type { AddressInfo, Socket } from 'node:net'
import { connect, createServer } from 'node:net'

/**
 * Opens a port that forwards to another one with a delay and limited bandwidth, which all connections share.
 */
export async function slowLine(to: number, { roundTrip, megabits }: { roundTrip: number; megabits: number }) {
  const bytesPerMs = (megabits * 1e6) / 8 / 1000
  const carry = (from: Socket, into: Socket, freeAt: { time: number }) => {
    // A single timer, because several would not keep the order.
    const waiting: { time: number; act: () => void }[] = []
    const next = () => {
      if (!waiting.length) return
      setTimeout(() => {
        waiting[0]!.act()
        waiting.shift()
        next()
      }, waiting[0]!.time - performance.now())
    }
    const after = (act: () => void) => {
      waiting.push({ time: freeAt.time + roundTrip / 2, act })
      if (waiting.length === 1) next()
    }
    from.on('data', (bytes) => {
      freeAt.time = Math.max(freeAt.time, performance.now()) + bytes.length / bytesPerMs
      after(() => into.write(bytes))
    })
    from.on('close', () => after(() => into.end()))
    from.on('error', () => {})
  }
  const [up, down] = [{ time: 0 }, { time: 0 }]
  let brought = 0
  const line = createServer((near) => {
    const far = connect(to, '127.0.0.1')
    // Opening a connection takes a round trip, too.
    up.time = Math.max(up.time, performance.now())
    near.pause()
    setTimeout(() => near.resume(), roundTrip)
    carry(near, far, up)
    carry(far, near, down)
    far.on('data', ({ length }) => (brought += length))
  })
  await new Promise<void>((resolve) => line.listen(0, '127.0.0.1', resolve))
  return {
    port: (line.address() as AddressInfo).port,
    /** Gives the number of bytes received from the other port. */
    brought: () => brought,
    close: () => line.close(),
  }
}
