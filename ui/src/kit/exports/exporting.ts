// The sizes and names that every export dialog offers.
import { limits } from '../../native/commands'

const even = (value: number) => Math.max(2, 2 * Math.round(value / 2))

// Returns the size at which the shorter side is `side`.
export const sizeOf = ({ width, height }: { width: number; height: number }, side: number): [number, number] => {
  const short = Math.min(width, height)
  return [even((width * side) / short), even((height * side) / short)]
}

// The film's own size, followed by common sizes with the same aspect ratio.
export function sizes(film: { width: number; height: number }): [number, number][] {
  const { width, height } = film
  const others = [480, 720, 1080, 1440, 2160]
    .map(side => sizeOf(film, side))
    .filter(([w, h]) => w !== even(width) || h !== even(height))
    .filter(([w, h]) => Math.max(w, h) <= limits.max_output_side && w * h <= limits.max_output_pixels)
  return [[even(width), even(height)], ...others]
}

// Makes a valid file name without its ending: characters that paths can't contain become spaces.
export const fileStem = (name: string) =>
  name
    .replace(/[\\/:<>"|?*]+/g, ' ')
    .replace(/\s+/g, ' ')
    .trim()
// Short enough for every disk, even if each character takes four bytes and a number follows.
export const filmStem = (title: string) => fileStem([...title].slice(0, 50).join('')) || '영상'

// Returns the first free name of "film", "film (2)", "film (3)" and so on. "film (2)" continues with "film (3)".
export async function firstFree(name: string, isFree: (name: string) => Promise<boolean>): Promise<string> {
  const [, stem, number = '1'] = /^(.*?)(?: \((\d{1,3})\))?$/.exec(name)!
  let last = Number(number)
  while (!(await isFree(name))) name = `${stem} (${++last})`
  return name
}
