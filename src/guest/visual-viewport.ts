/**
 * Tells the styles which part of the page an iPhone's keyboard leaves visible, as it does not resize the
 * page.
 */
export function followVisualViewport(): void {
  const viewport = window.visualViewport
  if (!viewport) return
  const { style } = document.documentElement
  const write = () => {
    style.setProperty('--js-vvHeight', `${viewport.height}px`)
    style.setProperty('--js-vvOffsetTop', `${viewport.offsetTop}px`)
  }
  let frame = 0
  const follow = () => {
    cancelAnimationFrame(frame)
    frame = requestAnimationFrame(write)
  }
  write()
  viewport.addEventListener('resize', follow)
  viewport.addEventListener('scroll', follow)
}
