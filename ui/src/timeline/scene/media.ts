// The project's files: bringing them in, putting them on the film, finding them again.
import type { EditorMediaEntry } from '../../native/commands'
import { refusal } from '../../native/errors'
import { call, on, shell } from '../../native/native'
import { floating } from '../../kit/floating/floating.svelte'
import { quoted } from '../../kit/korean'
import { carried } from './carrying.svelte'
import { placeRuns, type How } from './edits/place'
import { clipsOf } from './edits/media'
import { removeFile } from './edits/remove'
import { filmLane, seenEnd } from './edits/ripple'
import { isLong, laneKey } from './lanes'
import { here, musicHere, playhead } from './playhead.svelte'
import { reel } from './reel.svelte'
import type { Clip } from './scene'
import { selection } from './selection.svelte'

export interface Spot {
  at?: number // frame; else where the playhead stands
  layer?: number // of films and pictures; sounds lie where there is room
  how?: How
}

const nameOf = (path: string) => path.slice(path.lastIndexOf('/') + 1)

// Answers what came in. Files that can't be read are named.
export async function importMedia(paths: string[]): Promise<EditorMediaEntry[]> {
  const { id } = reel
  if (!paths.length || !id) return []
  try {
    // What the project has already isn't taken twice.
    const known = new Map(reel.media.filter(item => !item.missing).map(item => [item.path, item]))
    const fresh = paths.filter(path => !known.has(path))
    const added = fresh.length ? await call('editor_media_import', { projectId: id, paths: fresh }) : []
    if (fresh.length) await reel.readMedia()
    if (reel.id !== id) return [] // they wait in their project: the one that was opened meanwhile doesn't know them
    const there = new Map([...known, ...added.map(item => [item.path, item] as const)])
    const came = paths.flatMap(path => there.get(path) ?? [])
    const failed = paths.filter(path => !there.has(path)).map(nameOf)
    if (failed.length && came.length < paths.length)
      floating.complain(
        `읽을 수 없는 파일이 있습니다: ${failed.slice(0, 3).join(', ')}${failed.length > 3 ? ` 외 ${failed.length - 3}개` : ''}`,
      )
    return came
  } catch (failure) {
    floating.complain(refusal(failure).message)
    return []
  }
}

// Films with their sounds and pictures one after the other; songs beside them.
export function placeMedia(items: readonly EditorMediaEntry[], { at, layer, how = 'place' }: Spot = {}) {
  const isMusic = items.every(({ kind, duration }) => kind === 'audio' && isLong({ source_span: duration }))
  const from = at ?? (isMusic ? musicHere() : here())
  const runs = [false, true].map(heard =>
    clipsOf(
      items.filter(({ kind }) => (kind === 'audio') === heard),
      reel.scene.fps,
      from,
      layer,
    ),
  )
  const label = items.length > 1 ? `${items.length}개 놓기` : `${quoted(items[0]?.name ?? '')} 놓기`
  const isFirst = !reel.scene.tracks.length
  if (!reel.change(label, placeRuns(runs, how))) return false
  // The first picture last: it is what one goes on with.
  selection.all(
    runs
      .flat()
      .map(({ id }) => id)
      .reverse(),
  )
  if (isFirst) goOn()
  return true
}
// What comes next follows the pictures that were put there. Those that lie over others are looked at first.
export function goOn() {
  const film = filmLane(reel.scene)
  const end = Math.max(0, ...selection.clips.map(clip => (laneKey(clip) === film ? clip.end_frame : 0)))
  if (end) playhead.seek(end === seenEnd(reel.scene) ? end - 1 : end)
}

// ---- Files that have gone
const beside = (path: string, name: string) => path.slice(0, path.lastIndexOf('/') + 1) + name

// Where one file was found the others that are missing may lie too. Clips keep their cuts.
export async function relink(item: EditorMediaEntry) {
  const [path] = await chooseFiles(`${quoted(item.name)} 찾기`, false)
  if (!path) return
  try {
    await call('editor_media_relink', { id: item.id, path })
  } catch (failure) {
    return floating.complain(refusal(failure).message)
  }
  const others = reel.media.filter(other => other.missing && other.id !== item.id)
  const found = await Promise.all(
    others.map(other =>
      call('editor_media_relink', { id: other.id, path: beside(path, nameOf(other.path)) }).then(
        () => 1,
        () => 0,
      ),
    ),
  )
  await reel.readMedia()
  const count = found.reduce<number>((sum, one) => sum + one, 0)
  if (count) floating.say(`같은 곳에서 ${count}개를 더 찾았습니다`)
}
// With its clips. Undo brings both back: the file stays known as long as a step names it.
export async function removeMedia(item: EditorMediaEntry) {
  reel.change(`${quoted(item.name)} 빼기`, removeFile(item.id))
  try {
    // Saved first: only a scene that differs from the saved one brings the file back with its clips.
    await reel.saving.now()
    await call('editor_media_remove', { id: item.id })
    await reel.readMedia()
  } catch (failure) {
    floating.complain(refusal(failure).message)
  }
}

// ---- The desktop's files

const kinds = [
  ['영상', 'mp4 mov m4v mkv webm avi mpg mpeg ts mts'],
  ['사진', 'png jpg jpeg webp gif bmp tiff heic avif'],
  ['소리', 'mp3 wav m4a aac flac ogg opus aiff'],
] as const
// After a drop on the window it answers at once, with what was dropped.
export async function chooseFiles(title = '가져오기', many = true): Promise<string[]> {
  const filters = kinds.map(([name, list]) => ({ name, extensions: list.split(' ') }))
  const all = { name: '가져올 수 있는 파일', extensions: filters.flatMap(({ extensions }) => extensions) }
  try {
    return await shell<string[]>('open_files', { title, many, filters: [all, ...filters] })
  } catch (failure) {
    floating.complain(refusal(failure).message)
    return []
  }
}
export const bringIn = async (spot?: Spot | null) => {
  const items = await importMedia(await chooseFiles())
  if (spot) placeMedia(items, spot)
}
// While the page is open: files of the desktop over it. On the lanes they are put where they fall, on the picture where the
// playhead is; elsewhere they only come in.
interface Dropped {
  kind: 'enter' | 'move' | 'leave' | 'drop'
  x: number
  y: number
  names: string[]
}
export const followDrops = () =>
  on('app://files', async ({ kind, x, y, names }: Dropped) => {
    const under = document.elementFromPoint(x, y)
    carried.it = null
    if (kind === 'leave' || under?.closest('[data-own-files]')) return
    const frames = 2 * reel.scene.fps
    if (kind !== 'drop') return void (carried.it = { name: names[0] ?? '', icon: 'file', frames, kind: 'media', x, y })
    await bringIn(carried.spotAt(x, y, frames))
  })
// How much there is of a clip's source.
export const lengthOf = (clip: Clip): number | undefined => reel.mediaOf(clip)?.duration || undefined
