/**
 * Position of a picture under a round frame: the offset between their centres (px), and the picture's scale.
 */
export interface Crop {
  x: number
  y: number
  scale: number
}

interface PictureSize {
  width: number
  height: number
}

/** The scale at which the shorter side just spans the frame. */
export const leastScale = ({ width, height }: PictureSize, frame: number): number =>
  frame / Math.min(width, height)

/** Gives the nearest position at which the picture covers the frame. */
export function keepCovered({ x, y, scale }: Crop, picture: PictureSize, frame: number): Crop {
  const covering = Math.max(scale, leastScale(picture, frame))
  const within = (place: number, length: number) => {
    const reach = (length * covering - frame) / 2
    return Math.min(reach, Math.max(-reach, place))
  }
  return { x: within(x, picture.width), y: within(y, picture.height), scale: covering }
}

/** Draws the picture on a square canvas that has the frame in its centre. */
export function drawCrop(canvas: HTMLCanvasElement, picture: HTMLImageElement, { x, y, scale }: Crop) {
  const context = canvas.getContext('2d')!
  const [width, height] = [picture.width * scale, picture.height * scale]
  context.imageSmoothingQuality = 'high'
  context.drawImage(
    picture,
    canvas.width / 2 + x - width / 2,
    canvas.height / 2 + y - height / 2,
    width,
    height,
  )
  return context
}

/** Fades the area outside the frame. */
export function veilAround(context: CanvasRenderingContext2D, frame: number, isDark: boolean): void {
  const { width, height } = context.canvas
  const circle = new Path2D()
  circle.arc(width / 2, height / 2, frame / 2, 0, 2 * Math.PI)
  const outside = new Path2D(circle)
  outside.rect(0, 0, width, height)
  context.fillStyle = isDark ? 'rgb(0 0 0 / 0.5)' : 'rgb(255 255 255 / 0.5)'
  context.fill(outside, 'evenodd')
  context.strokeStyle = isDark ? 'rgb(255 255 255 / 0.15)' : 'rgb(0 0 0 / 0.05)'
  context.stroke(circle)
}

/** Gives the square around the frame as a JPEG data URL. */
export function cropPicture(picture: HTMLImageElement, crop: Crop, frame: number): string {
  const canvas = document.createElement('canvas')
  canvas.width = canvas.height = frame
  const context = canvas.getContext('2d')!
  // Transparent areas become white.
  context.fillStyle = '#fff'
  context.fillRect(0, 0, frame, frame)
  drawCrop(canvas, picture, crop)
  return canvas.toDataURL('image/jpeg', 0.8)
}
