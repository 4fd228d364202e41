import type { Ref } from 'vue'
import { onBeforeUnmount, onMounted, ref } from 'vue'

const arrivals = new WeakMap<Element, () => void>()
let observer: IntersectionObserver | undefined

/** One observer serves all elements of the page. */
const sharedObserver = () =>
  (observer ??= new IntersectionObserver(
    (entries) => {
      for (const { target, isIntersecting } of entries) if (isIntersecting) arrivals.get(target)?.()
    },
    { rootMargin: '300px', scrollMargin: '300px' },
  ))

/**
 * Becomes true, for good, when the element comes near the visible area. If `matters` gives false it is true
 * at once and the element is not observed, because thousands of observed elements slow down every frame.
 */
export function useInSight(element: Ref<Element | null>, matters: () => boolean): Readonly<Ref<boolean>> {
  const isInSight = ref(!matters())
  let end = () => {}
  onMounted(() => {
    const target = element.value
    if (!target || isInSight.value) return
    end = () => sharedObserver().unobserve(target)
    arrivals.set(target, () => {
      isInSight.value = true
      end()
    })
    sharedObserver().observe(target)
  })
  onBeforeUnmount(() => end())
  return isInSight
}
