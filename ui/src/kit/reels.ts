// What the first page shows of films that aren't open: their scenes and small pictures, as they were when somebody last
// had them open.
import type { Pref } from './prefs.svelte'

export interface Reel {
  scenes: { length: number; picture: string | null }[] // seconds
  time: number
}

// The forty newest, or as many as there is room for.
export function noteReel(reels: Pref<Record<string, Reel>>, name: string, scenes: Reel['scenes']) {
  const all = Object.entries({ ...reels.value, [name]: { scenes, time: Date.now() } }).sort(
    (a, b) => b[1].time - a[1].time,
  )
  for (let count = 40; count; count >>= 1) {
    try {
      reels.value = Object.fromEntries(all.slice(0, count))
      return
    } catch {} // full
  }
}
