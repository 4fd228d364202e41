export interface Size {
  width?: number
  height?: number
}

/** Scales a picture down to the width, or to the height if it is narrower. Gives a JPEG data URL. */
export async function resizeImage(dataURI: string, width = 200, height = 200): Promise<string> {
  const picture = new Image()
  picture.src = dataURI
  await picture.decode()
  const scale =
    picture.width > width ? width / picture.width : picture.height > height ? height / picture.height : 1
  const canvas = document.createElement('canvas')
  canvas.width = Math.trunc(picture.width * scale)
  canvas.height = Math.trunc(picture.height * scale)
  canvas.getContext('2d')!.drawImage(picture, 0, 0, canvas.width, canvas.height)
  return canvas.toDataURL('image/jpeg', 0.5)
}

/** Resizes a picture, or gives it unchanged if there is no size. */
export const fitTo = async (size: Size | undefined, dataURI: string): Promise<string> =>
  size ? resizeImage(dataURI, size.width, size.height) : dataURI
