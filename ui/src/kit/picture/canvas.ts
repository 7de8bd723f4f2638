// A canvas whose pixels are the screen's, and that is drawn at most once a frame.

export function sized(canvas: HTMLCanvasElement, width: number, height: number): CanvasRenderingContext2D {
  const ratio = devicePixelRatio || 1
  const [w, h] = [Math.max(1, Math.round(width * ratio)), Math.max(1, Math.round(height * ratio))]
  if (canvas.width !== w || canvas.height !== h) [canvas.width, canvas.height] = [w, h]
  // In software: a canvas that a graphics card draws is a layer of its own, which costs more where there is none.
  const pen = canvas.getContext('2d', { willReadFrequently: true })!
  pen.setTransform(ratio, 0, 0, ratio, 0, 0)
  return pen
}

// Animation frames stop without a word when a window is hidden: 50 ms later it is drawn all the same.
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
