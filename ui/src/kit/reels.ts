// What the first page shows of films that aren't open: their scenes with small pictures, as they were when the film was
// last open.
import type { Pref } from './prefs.svelte'

// The picture shows `moments` side by side, each `shape` times as wide as high. Older entries have a single one.
export interface ReelScene {
  length: number // seconds
  picture: string | null
  moments?: number
  shape?: number
}
export interface Reel {
  scenes: ReelScene[]
  time: number
}

// Keeps the forty newest if they fit: all pages together can store some 5 MB, including unsaved work.
const [most, letters] = [40, 1_200_000]

export function noteReel(reels: Pref<Record<string, Reel>>, name: string, scenes: ReelScene[]) {
  let room = letters
  const all = Object.entries({ ...reels.value, [name]: { scenes, time: Date.now() } })
    .sort((a, b) => b[1].time - a[1].time)
    .filter(entry => (room -= JSON.stringify(entry).length) >= 0)
  try {
    reels.value = Object.fromEntries(all.slice(0, most))
  } catch {} // the storage is full of other things
}

// Strips

const high = 96 // pixels of each moment; the first page shows them half to two thirds as high

// Chooses the moments for the strip of each scene, as fractions of its length. Their total is what fits side by side on
// the first page. If there are very many scenes, some get none.
export function momentsOf(lengths: readonly number[], shape: number): number[][] {
  const all = Math.max(4, Math.min(14, Math.round(14 / shape)))
  const whole = lengths.reduce((sum, length) => sum + length, 0)
  const each = Math.ceil(lengths.length / 24)
  return lengths.map((length, index) => {
    const count = index % each ? 0 : Math.max(1, Math.round((all * length) / whole))
    return Array.from({ length: count }, (_, at) => (at + 0.5) / count)
  })
}

export async function stripOf(urls: readonly string[], length: number, shape: number): Promise<ReelScene> {
  if (!urls.length) return { length, picture: null }
  const canvas = document.createElement('canvas')
  const wide = Math.max(1, Math.round(high * shape))
  ;[canvas.width, canvas.height] = [wide * urls.length, high]
  const pen = canvas.getContext('2d')!
  for (const [index, url] of urls.entries()) {
    const image = new Image()
    image.src = url
    await image.decode()
    pen.drawImage(image, index * wide, 0, wide, high)
  }
  return { length, picture: canvas.toDataURL('image/jpeg', 0.72), moments: urls.length, shape }
}

// Returns the moments to show side by side for a scene with this width and height in pixels.
export function tilesOf({ moments = 1, shape = 1 }: ReelScene, width: number, height: number): number[] {
  const count = Math.max(1, Math.ceil(width / (height * shape) - 0.1))
  return Array.from({ length: count }, (_, at) => {
    const middle = Math.min(1, ((at + 0.5) * height * shape) / width)
    return Math.min(moments - 1, Math.floor((count === 1 ? 0.5 : middle) * moments))
  })
}
