import type { Page } from '@playwright/test'

/** The large view of a call: a tile for each person. */
export const tile = (page: Page, name: string) => page.getByTestId(`action:focus-tile|${name}`)

/** Shows another picture than a moment ago. */
export const moves = (page: Page, name: string) =>
  tile(page, name)
    .locator('video')
    .evaluate(async (video: HTMLVideoElement) => {
      const look = () => {
        const canvas = Object.assign(document.createElement('canvas'), { width: 64, height: 36 })
        canvas.getContext('2d')!.drawImage(video, 0, 0, 64, 36)
        return canvas.toDataURL()
      }
      const before = look()
      await new Promise((resolve) => setTimeout(resolve, 500))
      return look() !== before
    })
