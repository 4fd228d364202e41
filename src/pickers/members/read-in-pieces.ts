import type { ComputedRef } from 'vue'
import { computed, shallowRef, watch } from 'vue'
import { inPieces } from '@/core/in-pieces'

/**
 * Gives the results of `read` for a list. Long lists are read in pieces, so that the page stays responsive,
 * and a changed record recomputes only its piece. The previous results stay until all pieces are read, and
 * while there is no list.
 */
export function readInPieces<T, R>(list: () => T[] | undefined, read: (piece: T[]) => R[]): ComputedRef<R[]> {
  const pieces = shallowRef<ComputedRef<R[]>[]>([])
  watch(
    list,
    (items, _, onCleanup) => {
      if (!items) return
      const done: ComputedRef<R[]>[] = []
      let left = items.length
      if (!left) pieces.value = done
      onCleanup(() => (left = NaN))
      void inPieces(items, (piece) => {
        if (Number.isNaN(left)) return
        const results = computed(() => read(piece))
        left -= piece.length
        void results.value
        done.push(results)
        if (!left) pieces.value = done
      })
    },
    { immediate: true, flush: 'sync' },
  )
  return computed(() => pieces.value.flatMap((piece) => piece.value))
}
