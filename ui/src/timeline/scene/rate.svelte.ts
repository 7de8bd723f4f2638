// Keeps the playhead and the visible part of the lanes at the same time when the frame rate changes, even by undo or by
// an agent. Both are stored in frames.
import { untrack } from 'svelte'
import { playhead } from './playhead.svelte'
import { reel } from './reel.svelte'
import { seen } from './span.svelte'

let last = { film: null as string | null, fps: 0, frame: 0 }

// Runs while the page is open.
export function keepTimes() {
  const now = { film: reel.id, fps: reel.shown.fps, frame: playhead.frame }
  const by = now.fps / last.fps
  if (now.film && now.film === last.film && by !== 1)
    untrack(() => {
      playhead.seek(last.frame * by)
      seen.stretch(by)
    })
  last = { ...now, frame: untrack(() => playhead.frame) }
}
