import type { ShallowRef } from 'vue'
import { onBeforeUnmount, onMounted } from 'vue'

/** Gives a scroller the height of its box's parent, for parents whose height follows their content. */
export function usePixelFill(scroller: Readonly<ShallowRef<HTMLElement | null>>) {
  let timer: ReturnType<typeof setTimeout> | undefined

  const fill = new ResizeObserver(([entry]) => {
    clearTimeout(timer)
    scroller.value!.style.height = ''
    timer = setTimeout(() => {
      scroller.value!.style.height = `${entry!.target.clientHeight}px`
    }, 250)
  })

  onMounted(() => fill.observe(scroller.value!.parentElement!.parentElement!))
  onBeforeUnmount(() => {
    fill.disconnect()
    clearTimeout(timer)
  })
}
