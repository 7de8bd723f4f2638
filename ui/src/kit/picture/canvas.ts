// A canvas with the pixels of the screen, drawn at most once per frame.

export function sized(canvas: HTMLCanvasElement, width: number, height: number): CanvasRenderingContext2D {
  const ratio = devicePixelRatio || 1
  const [w, h] = [Math.max(1, Math.round(width * ratio)), Math.max(1, Math.round(height * ratio))]
  if (canvas.width !== w || canvas.height !== h) [canvas.width, canvas.height] = [w, h]
  // Drawn by the processor: a canvas on the graphics card is a separate layer, which is slow without a real one.
  const pen = canvas.getContext('2d', { willReadFrequently: true })!
  pen.setTransform(ratio, 0, 0, ratio, 0, 0)
  return pen
}

// Fills a box with the middle of a picture.
export function cover(
  pen: CanvasRenderingContext2D,
  picture: ImageBitmap,
  x: number,
  y: number,
  width: number,
  height: number,
) {
  const scale = Math.max(width / picture.width, height / picture.height)
  // Rounding may make them larger than the picture by a trace, and web views then draw nothing.
  const [w, h] = [Math.min(picture.width, width / scale), Math.min(picture.height, height / scale)]
  pen.drawImage(picture, (picture.width - w) / 2, (picture.height - h) / 2, w, h, x, y, width, height)
}

// Animation frames silently stop in hidden windows, so this draws after 50 ms at the latest.
export function soon(draw: () => void): () => void {
  let done = false
  const once = () => {
    if (done) return
    done = true
    cancelAnimationFrame(frame)
    clearTimeout(timer)
    draw()
  }
  const frame = requestAnimationFrame(once)
  const timer = setTimeout(once, 50)
  return () => {
    done = true
    cancelAnimationFrame(frame)
    clearTimeout(timer)
  }
}
