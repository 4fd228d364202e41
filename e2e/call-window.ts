import type { Page } from '@playwright/test'

/** Gives the tile of a person in the large view of a call. */
export const tile = (page: Page, name: string) => page.getByTestId(`action:focus-tile|${name}`)

/** Whether the video of this person is moving. */
export async function moves(page: Page, name: string): Promise<boolean | string> {
  const video = tile(page, name).locator('video')
  if (!(await video.count())) return 'no video'
  return video.evaluate(async (element: HTMLVideoElement) => {
    const pictures = () => element.getVideoPlaybackQuality().totalVideoFrames
    const before = pictures()
    await new Promise((resolve) => setTimeout(resolve, 500))
    return pictures() > before
  })
}
