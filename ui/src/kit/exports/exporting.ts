// What every export dialog offers: sizes and names.
const even = (value: number) => Math.max(2, 2 * Math.round(value / 2))

// As large as `side` along its shorter side.
export const sizeOf = ({ width, height }: { width: number; height: number }, side: number): [number, number] => {
  const short = Math.min(width, height)
  return [even((width * side) / short), even((height * side) / short)]
}

// The film's own size, then the usual ones with its shape.
export function sizes(film: { width: number; height: number }): [number, number][] {
  const { width, height } = film
  const others = [480, 720, 1080, 1440, 2160]
    .map(side => sizeOf(film, side))
    .filter(([w, h]) => (w !== even(width) || h !== even(height)) && w <= 8192 && h <= 8192 && w * h <= 33554432)
  return [[even(width), even(height)], ...others]
}

// A stem that a file may have: what paths can't hold becomes a space.
export const fileStem = (name: string) =>
  name
    .replace(/[\\/:<>"|?*]+/g, ' ')
    .replace(/\s+/g, ' ')
    .trim()
