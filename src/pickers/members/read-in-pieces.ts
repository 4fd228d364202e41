import type { ComputedRef } from 'vue'
import { computed, shallowRef, watch } from 'vue'
import { inPieces } from '@/core/in-pieces'

/**
 * What `read` makes of a list. Thousands are read piece by piece, so that the page can answer in between, and when
 * a record changes only its piece is read again. Until all are read, and while there is no list, the former
 * results stay.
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
