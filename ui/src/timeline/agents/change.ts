// Edits the film for an agent, and reports obstacles and what has changed.
import { calledBy } from '../scene/called'
import { filesOf, isFileId, isSound } from '../scene/clips'
import { gapsIn } from '../scene/edits/remove'
import { partedFrom } from '../scene/edits/transitions'
import { lanesOf } from '../scene/lanes'
import { reel } from '../scene/reel.svelte'
import type { Clip, Edit, MediaParams, Scene } from '../scene/scene'

// Names the files that the clips need but that aren't there any more.
export function missingFiles(clips: readonly Clip[]): string[] {
  const files = clips
    .flatMap(filesOf)
    .filter(isFileId)
    .map(id => reel.known.get(id))
  return [...new Set(files.flatMap(file => (file?.missing ? [file.name] : [])))]
}

// Tells what people see on the timeline: clips of text are called by their words there.
export function clipRow(clip: Clip) {
  const { id, label, module_id, start_frame, end_frame, link_id, muted, locked } = clip
  const text = calledBy(clip, reel.moduleOf(clip))
  const { volume = 1 } = clip.params as MediaParams
  const missing_files = missingFiles([clip])
  return {
    ...{ id, label, module_id, start_frame, end_frame },
    ...(text !== label && { text }),
    ...(isSound(clip) && volume !== 1 && { volume: Math.round(volume * 100) / 100 }),
    ...(link_id && { link_id }),
    ...(muted && { muted }),
    ...(locked && { locked }),
    ...(missing_files.length && { missing_files }),
  }
}

// Agents may name a clip twice, which nothing expects.
export function knownClips(ids: readonly string[]) {
  const known = new Set(reel.scene.tracks.map(({ id }) => id))
  const missing = ids.find(id => !known.has(id))
  if (missing !== undefined) throw new Error(`없는 클립이에요: ${missing}. edit_timeline(action='lanes') 로 찾으세요`)
  return [...new Set(ids)]
}

export function difference(before: Scene, after: Scene) {
  const old = new Set(before.tracks)
  const known = new Set(before.tracks.map(({ id }) => id))
  const left = new Set(after.tracks.map(({ id }) => id))
  const tracks = lanesOf(after).flatMap(({ id: lane, clips }) =>
    clips.filter(clip => !old.has(clip)).map(clip => ({ ...clipRow(clip), lane })),
  )
  const were = new Set(gapsIn(before, 'film').map(String))
  const empty = gapsIn(after, 'film').filter(gap => gap[0] < gap[1] && !were.has(String(gap)))
  const parted = partedFrom(before, after).map(({ id }) => id)
  return {
    changed: before !== after,
    tracks,
    new_track_ids: tracks.flatMap(({ id }) => (known.has(id) ? [] : [id])),
    removed_track_ids: [...known].filter(id => !left.has(id)),
    ...(parted.length && { lost_transition_ids: parted }), // their clip doesn't touch the one before any more
    ...(empty.length && { empty_frames: empty }), // where the film shows nothing since this edit
    total_frames: after.total_frames,
  }
}

export function change(label: string, edit: Edit) {
  if (reel.failure) throw new Error(reel.failure)
  const before = reel.scene
  const after = edit(before) // done here, so that refusals are reported to the agent and not to the user
  reel.change(label, () => after, true)
  return difference(before, reel.scene)
}

// Runs one of the editor's own buttons, which show obstacles to the user.
export function pressed(press: () => unknown) {
  const before = reel.scene
  reel.as(true, press)
  return difference(before, reel.scene)
}

// Fails if the user has opened another film meanwhile, as the agent's work may take minutes.
export async function inThisFilm<T>(work: Promise<T>): Promise<T> {
  const { id } = reel
  const done = await work
  if (reel.id !== id) throw new Error('그 사이에 다른 영상이 열렸어요')
  return done
}
