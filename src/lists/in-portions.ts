import type { ComputedRef } from 'vue'
import { computed, shallowRef, watch } from 'vue'
import { wait } from '@/core/wait'

const portion = 10

/**
 * Gives the rows of a long list in growing portions, so that the page can respond in between. Rows stay when
 * they move.
 */
export function useInPortions<Row extends { uid: string }>(rows: () => Row[]): ComputedRef<Row[]> {
  const drawn = shallowRef(new Set<string>())

  function drawMore() {
    const uids = rows().map(({ uid }) => uid)
    const next = new Set(uids.filter((uid) => !drawn.value.has(uid)).slice(0, portion))
    if (next.size) drawn.value = new Set(uids.filter((uid) => drawn.value.has(uid) || next.has(uid)))
  }

  watch(rows, drawMore, { immediate: true })
  watch(drawn, () => wait().then(drawMore), { flush: 'post', immediate: true })

  return computed(() => rows().filter(({ uid }) => drawn.value.has(uid)))
}
