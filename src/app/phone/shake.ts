import type { Movement } from '@/core/phone-shell'

interface Options {
  /** The least sum of the changes of x and y between two samples. */
  sensitivity: number
  /** Milliseconds between samples. */
  frequency: number
  /** How many such changes count as a shake, each at most `timeframe` (ms) after the previous one. */
  moves: number
  timeframe: number
}

const toReload: Options = { sensitivity: 22, frequency: 250, moves: 3, timeframe: 1500 }

/** Gives a handler of movements that calls `onShake` when the user has shaken the phone. */
export function shakeDetector(onShake: () => void, options = toReload): (movement: Movement) => void {
  let previous: Movement | undefined
  let lastMove = 0
  let count = 0
  return (movement) => {
    const before = previous
    if (before && movement.timestamp - before.timestamp < options.frequency) return
    previous = movement
    if (!before) return
    const change = Math.abs(movement.x - before.x) + Math.abs(movement.y - before.y)
    if (change <= options.sensitivity) return
    if (movement.timestamp - lastMove > options.timeframe) count = 0
    lastMove = movement.timestamp
    if (++count < options.moves) return
    count = 0
    previous = undefined
    onShake()
  }
}
