import type { Ref } from 'vue'
import { computed, onBeforeUnmount, ref, watch } from 'vue'

const rowHeight = 46
const headingHeight = 36
/** Drawn beyond the view, half of them above. */
const buffer = 8

/** The rows of a long table that are worth drawing, for rows of one height in a box that scrolls. */
export function useRowWindow(scroller: Ref<HTMLElement | null>, total: () => number) {
  const scrollTop = ref(0)
  const height = ref(0)
  const first = computed(() => Math.max(Math.floor(scrollTop.value / rowHeight) - buffer / 2, 0))
  const end = computed(() => first.value + Math.ceil((height.value + buffer * rowHeight) / rowHeight))

  const sizes = new ResizeObserver(([entry]) => (height.value = entry!.contentRect.height))
  onBeforeUnmount(() => sizes.disconnect())
  watch(scroller, (box) => box && sizes.observe(box), { flush: 'post' })

  /** With some room around it, also for the headings that stay at the top. */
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
