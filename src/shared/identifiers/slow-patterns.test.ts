/*
 * Checks how slow patterns affect the error of an identifier, using a mocked worker and fake
 * timers. The shared worker object decides whether the mock answers and records that it was
 * terminated.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { computed } from 'vue'
import { identifierError } from './identifier-errors'
import { useSlowPatterns } from './slow-patterns'

/**
 * Hoisted because vi.mock is moved above the imports, and its factory needs this object.
 */
const worker = vi.hoisted(() => ({ answers: true, terminate: vi.fn() }))
vi.mock('./pattern.worker?worker&inline', () => ({
  default: class {
    onmessage?: (event: { data: boolean }) => void
    terminate = worker.terminate
    postMessage([pattern, text]: [string, string]) {
      if (worker.answers) queueMicrotask(() => this.onmessage!({ data: new RegExp(pattern).test(text) }))
    }
  },
}))

beforeEach(() => {
  vi.useFakeTimers()
  return () => vi.useRealTimers()
})

function judge(pattern: string, value: string) {
  // Each call starts with no answers, so no verdict carries over between tests.
  const { fitsSlowly, settled } = useSlowPatterns()
  const error = computed(() => identifierError({ label: 'Ward', value, adv: { pattern } }, { fitsSlowly }))
  return settled(() => error.value)
}

test.each([String.raw`^(\w+\s?)*$`, String.raw`^(.*)\1$`])(
  '%s takes too long: the test is stopped and the value passes',
  async (pattern) => {
    // With no answer from the worker, only the time limit of 1000 ms can end the test.
    worker.answers = false
    worker.terminate.mockClear()
    const verdict = judge(pattern, `${'a'.repeat(60)}!`)
    await vi.advanceTimersByTimeAsync(1000)
    expect(await verdict).toBeUndefined()
    // The verdict is remembered, so judging again after the time limit starts no second worker.
    expect(worker.terminate).toHaveBeenCalledOnce()
  },
)

test('any other pattern is applied', async () => {
  worker.answers = true
  expect(await judge('^(7A|7B)$', '7C')).toBe('Invalid')
  expect(await judge('^(7A|7B)$', '7B')).toBeUndefined()
})
