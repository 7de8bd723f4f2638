// The place of the picture in the viewer, and conversions between points of the page and of the film.

export interface PictureRect {
  left: number
  top: number
  width: number
  height: number
  scale: number
}

const margin = 16

// Rounds to whole pixels. `zoom` is the number of page pixels per pixel of the film; null: fits the whole picture.
export function pictureRect(
  room: { width: number; height: number },
  film: { width: number; height: number },
  zoom: number | null,
  pan: [number, number],
): PictureRect {
  const whole = Math.max(
    0.01,
    Math.min((room.width - 2 * margin) / film.width, (room.height - 2 * margin + 4) / film.height),
  )
  const scale = zoom ?? whole
  const width = Math.max(1, Math.round(film.width * scale))
  const height = Math.max(1, Math.round(film.height * scale))
  // Keeps a part of the picture in view.
  const hold = (pan: number, size: number, room: number) =>
    Math.max(-(size + room) / 2 + 40, Math.min(pan, (size + room) / 2 - 40))
  const [x, y] = zoom === null ? [0, 0] : pan
  return {
    left: Math.round((room.width - width) / 2 + hold(x, width, room.width)),
    top: Math.round((room.height - height) / 2 + hold(y, height, room.height)),
    width,
    height,
    scale,
  }
}

// Returns the pan that keeps the point under the pointer in place while zooming.
export function panAround(
  room: { width: number; height: number },
  rect: PictureRect,
  at: [number, number],
  scale: number,
): [number, number] {
  const by = scale / rect.scale
  const next = (point: number, start: number, size: number, room: number) =>
    point - (point - start) * by - (room - size * by) / 2
  return [next(at[0], rect.left, rect.width, room.width), next(at[1], rect.top, rect.height, room.height)]
}
