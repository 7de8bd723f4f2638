// What the first page shows of films that aren't open: their scenes and small pictures, as they were when somebody last
// had them open.
import type { Pref } from './prefs.svelte'

export interface Reel {
  scenes: { length: number; picture: string | null }[] // seconds
  time: number
}

// The forty newest, as long as they leave room: all pages together keep some 5 MB, unsaved work among it.
const [most, letters] = [40, 1_200_000]

export function noteReel(reels: Pref<Record<string, Reel>>, name: string, scenes: Reel['scenes']) {
  let room = letters
  const all = Object.entries({ ...reels.value, [name]: { scenes, time: Date.now() } })
    .sort((a, b) => b[1].time - a[1].time)
    .filter(entry => (room -= JSON.stringify(entry).length) >= 0)
  try {
    reels.value = Object.fromEntries(all.slice(0, most))
  } catch {} // full of other things
}
