export interface Size {
  width?: number
  height?: number
}

/** Makes a picture fit the width, or else the height. Gives a JPEG. */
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

/** The picture as it is when no size is asked for. */
export const fitTo = async (size: Size | undefined, dataURI: string): Promise<string> =>
  size ? resizeImage(dataURI, size.width, size.height) : dataURI
