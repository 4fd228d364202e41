import type { AddressInfo, Socket } from 'node:net'
import { connect, createServer } from 'node:net'

/** A port that leads to another one over a long line. All its connections share the line. */
export async function slowLine(to: number, { roundTrip, megabits }: { roundTrip: number; megabits: number }) {
  const bytesPerMs = (megabits * 1e6) / 8 / 1000
  const carry = (from: Socket, into: Socket, freeAt: { time: number }) => {
    const after = (act: () => void) => setTimeout(act, freeAt.time + roundTrip / 2 - performance.now())
    from.on('data', (bytes) => {
      freeAt.time = Math.max(freeAt.time, performance.now()) + bytes.length / bytesPerMs
      after(() => into.write(bytes))
    })
    from.on('close', () => after(() => into.end()))
    from.on('error', () => {})
  }
  const [up, down] = [{ time: 0 }, { time: 0 }]
  const line = createServer((near) => {
    const far = connect(to, '127.0.0.1')
    // Opening a connection costs a round trip of its own.
    up.time = Math.max(up.time, performance.now())
    near.pause()
    setTimeout(() => near.resume(), roundTrip)
    carry(near, far, up)
    carry(far, near, down)
  })
  await new Promise<void>((resolve) => line.listen(0, '127.0.0.1', resolve))
  return { port: (line.address() as AddressInfo).port, close: () => line.close() }
}
