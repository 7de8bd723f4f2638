// Copied clips, which can also be pasted into another film while the program runs, and what was copied in other
// programs.
import { copiedElsewhere } from '../../kit/elsewhere'
import { floating } from '../../kit/floating/floating.svelte'
import type { EditorMediaEntry } from '../../native/commands'
import { refusal } from '../../native/errors'
import { upload } from '../../native/native'
import { isMedia } from './clips'
import { copies, placeClips } from './edits/place'
import { shifted } from './edits/shift'
import { setRate } from './edits/values'
import { importMedia, placeMedia } from './media'
import { here } from './playhead.svelte'
import { reel } from './reel.svelte'
import type { Clip, Scene } from './scene'
import { selection } from './selection.svelte'

let copied: { scene: Scene; media: readonly EditorMediaEntry[]; from: string | null } | null = null

export function copyClips() {
  copied = { scene: { ...reel.scene, tracks: [...selection.clips] }, media: reel.media, from: reel.id }
  // Replaces what was copied in other programs.
  const names = selection.clips.map(({ label }) => label).join('\n')
  navigator.clipboard?.writeText(names).catch(() => {})
}

// Imports the files of copied clips into the film that they are pasted into.
async function broughtAlong(clips: readonly Clip[], media: readonly EditorMediaEntry[]): Promise<Clip[]> {
  const wanted = new Set(clips.flatMap(({ params }) => Object.values(params)))
  const files = media.filter(({ id }) => wanted.has(id))
  const came = new Map((await importMedia(files.map(({ path }) => path))).map(({ path, id }) => [path, id]))
  const ids = new Map<unknown, string | undefined>(files.map(({ id, path }) => [id, came.get(path)]))
  return clips.flatMap(clip => {
    const values = Object.entries(clip.params).map(([key, value]) => [key, ids.has(value) ? ids.get(value) : value])
    const params = Object.fromEntries(values)
    return isMedia(clip) && !params.media_id ? [] : { ...clip, params }
  })
}
function put(clips: readonly Clip[]) {
  if (!clips.length) return
  const first = Math.min(...clips.map(clip => clip.start_frame))
  const at = here()
  const came = copies(clips).map(clip => shifted(clip, at - first))
  if (reel.change('붙여넣기', placeClips(came))) selection.placed(came.map(({ id }) => id))
}
async function kept(picture: File): Promise<string[]> {
  try {
    return [await upload<string>('design_cut_picture', await picture.arrayBuffer(), { name: '그림' })]
  } catch (failure) {
    floating.complain(refusal(failure).message)
    return []
  }
}
// Returns what is left to do when everything that was copied is there.
async function brought(): Promise<() => unknown> {
  const { files, picture } = await copiedElsewhere()
  if (picture || files.length) {
    const items = await importMedia(picture ? await kept(picture) : files)
    return () => placeMedia(items)
  }
  if (!copied) return () => floating.say('붙일 클립이나 그림이 없습니다')
  const { id, scene } = reel
  const { tracks } = setRate(scene.fps)(copied.scene)
  const clips = copied.from === id ? tracks : await broughtAlong(tracks, copied.media)
  return () => reel.id === id && put(clips)
}
export async function paste() {
  const { byAgent } = reel
  const place = await brought()
  reel.as(byAgent, place)
}
