import type { Ref } from 'vue'
import { computed, onBeforeUnmount, ref, watch } from 'vue'

const rowHeight = 46
const headingHeight = 36
/** The number of rows rendered outside of the view, half of them above. */
const buffer = 8

/** Gives the range of rows to render in a long table that scrolls. All rows have the same height. */
export function useRowWindow(scroller: Ref<HTMLElement | null>, total: () => number) {
  const scrollTop = ref(0)
  const height = ref(0)
  const first = computed(() => Math.max(Math.floor(scrollTop.value / rowHeight) - buffer / 2, 0))
  const end = computed(() => first.value + Math.ceil((height.value + buffer * rowHeight) / rowHeight))

  const sizes = new ResizeObserver(([entry]) => (height.value = entry!.contentRect.height))
  onBeforeUnmount(() => sizes.disconnect())
  watch(scroller, (box) => box && sizes.observe(box), { flush: 'post' })

  /** Scrolls to a row, with some room around it and for the fixed headings. */
  function show(index: number) {
    const box = scroller.value
    if (!box || index < 0) return
    const top = index * rowHeight
    const room = box.clientHeight - headingHeight
    if (top + rowHeight + 20 > box.scrollTop + room) box.scrollTop = top + rowHeight + 42 - room
    if (top < box.scrollTop) box.scrollTop = top
  }

  return {
    first,
    end,
    above: computed(() => first.value * rowHeight),
    below: computed(() => Math.max(total() - end.value, 0) * rowHeight),
    follow: () => (scrollTop.value = scroller.value!.scrollTop),
    show,
  }
}
