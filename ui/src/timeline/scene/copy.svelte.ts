// Copied clips, also from one project to another while the program runs. Media belong to their project.
import { shifted } from './edits/shift'
import { copies, placeClips } from './edits/place'
import { here } from './playhead.svelte'
import { reel } from './reel.svelte'
import type { Clip } from './scene'
import { selection } from './selection.svelte'

let copied = $state.raw<{ clips: readonly Clip[]; from: string | null }>({ clips: [], from: null })
const usable = () =>
  copied.from === reel.id ? copied.clips : copied.clips.filter(clip => clip.params.media_id === undefined)

export const hasCopied = () => usable().length > 0
export const copyClips = () => void (copied = { clips: selection.clips, from: reel.id })
export function pasteClips() {
  const first = Math.min(...usable().map(clip => clip.start_frame))
  const at = here()
  const clips = copies(usable()).map(clip => shifted(clip, at - first))
  if (reel.change('붙여넣기', placeClips(clips))) selection.all(clips.map(({ id }) => id))
}
