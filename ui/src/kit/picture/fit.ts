// Where the picture lies in the viewer, and points between page and film.

export interface PictureRect {
  left: number
  top: number
  width: number
  height: number
  scale: number
}

const margin = 16

// On whole pixels. `zoom` is page pixels for one of the film's; null: all of it is seen.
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
  // A part of it always stays in sight.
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

// The pan with which the point under the pointer stays where it is.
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
