// Where the film stands and what the lanes show of it is counted in frames, but means a time: that stays when the film gets
// another frame rate, also by undo or by an agent.
import { untrack } from 'svelte'
import { playhead } from './playhead.svelte'
import { reel } from './reel.svelte'
import { seen } from './span.svelte'

let last = { film: null as string | null, fps: 0, frame: 0 }

// While the page is open.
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
