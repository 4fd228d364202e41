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
 * Turns true, for good, when the element comes near to what is on the screen. Nobody watches for it where it would make
 * no difference: thousands of watched elements slow down every frame.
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
