// Positions in hundredths of the picture's shorter side, so that a layout works for every size.
export interface Size {
  W: number
  H: number
}
// Distances from the edges. Without any, the object is centred. `dx` and `dy` move it from there.
export interface Spot {
  x?: number
  r?: number
  w?: number
  dx?: number
  y?: number
  b?: number
  h?: number
  dy?: number
}
export interface Box {
  x: number
  y: number
  w: number
  h: number
}

function along(size: number, from?: number, to?: number, length?: number, off = 0): [number, number] {
  const long = length ?? size - (from ?? 0) - (to ?? 0)
  const start = from ?? (to === undefined ? (size - long) / 2 : size - to - long)
  return [start + off, long]
}
export function boxOf({ x, r, w, dx, y, b, h, dy }: Spot, { W, H }: Size): Box {
  const [left, wide] = along(W, x, r, w, dx),
    [top, high] = along(H, y, b, h, dy)
  return { x: left, y: top, w: wide, h: high }
}

// Modules keep a margin within their box, also at the top and bottom of a tall one. Returns the box in which they fill
// exactly the given area.
export function around({ x, y, w, h }: Box): Box {
  const wide = h / 0.88
  if (w + 0.12 * wide >= wide) return { x: x - 0.06 * wide, y: y - 0.06 * wide, w: w + 0.12 * wide, h: wide }
  const width = w / 0.88,
    left = x - 0.06 * width
  if (h + 0.12 * width <= 1.1 * width) return { x: left, y: y - 0.06 * width, w: width, h: h + 0.12 * width }
  return { x: left, y: y - 0.12 * width, w: width, h: h + 0.3 * width }
}
