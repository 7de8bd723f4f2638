// The files of the project: importing them, putting them on the film, and locating missing ones.
import type { EditorMediaEntry, ImportedMedia } from '../../native/commands'
import { refusal } from '../../native/errors'
import { call, on, shell } from '../../native/native'
import { fileNameOf } from '../../film/edits/place'
import { floating } from '../../kit/floating/floating.svelte'
import { extensionsOf } from '../../kit/files'
import { quoted } from '../../kit/korean'
import { carried } from './carrying.svelte'
import { filesOf } from './clips'
import { seenIn } from './edits/ontop'
import { layerIn, placeRuns, type Spot } from './edits/place'
import { clipsOf, replaceFile } from './edits/media'
import { removeFile } from './edits/remove'
import { filmLane, seenEnd, storyOf } from './edits/story'
import { isLong, laneKey } from './lanes'
import { here, musicHere, playhead } from './playhead.svelte'
import { reel } from './reel.svelte'
import type { Clip } from './scene'
import { selection } from './selection.svelte'
import { ui } from './ui.svelte'

// Returns the files as part of the project, and why others couldn't be imported.
export async function broughtIn(wanted: readonly string[]): Promise<ImportedMedia> {
  const paths = [...new Set(wanted)]
  const { id } = reel
  const none = { items: [], failed: [] }
  if (!paths.length || !id) return none
  // Files that are in the project already aren't imported again.
  const known = new Map(reel.media.filter(item => !item.missing).map(item => [item.path, item]))
  const fresh = paths.filter(path => !known.has(path))
  const { items, failed } = fresh.length
    ? await call('editor_media_import_each', { projectId: id, paths: fresh })
    : none
  if (items.length) await reel.readMedia()
  if (reel.id !== id) return none // another project was opened meanwhile, which doesn't have these files
  const there = new Map([...known, ...items.map(item => [item.path, item] as const)])
  return { items: paths.flatMap(path => there.get(path) ?? []), failed }
}
// Also tells the user why files weren't imported.
export async function importMedia(paths: readonly string[]): Promise<EditorMediaEntry[]> {
  try {
    const { items, failed } = await broughtIn(paths)
    for (const { message } of failed.slice(0, 3)) floating.complain(message)
    if (failed.length > 3) floating.complain(`그 밖에 ${failed.length - 3}개도 가져오지 못했습니다`)
    return items
  } catch (failure) {
    floating.complain(refusal(failure).message)
    return []
  }
}

// Places films and pictures one after another, and sounds beside them.
export function placeMedia(items: readonly EditorMediaEntry[], spot: Spot = {}) {
  const isMusic = items.every(({ kind, duration }) => kind === 'audio' && isLong({ source_span: duration }))
  const from = spot.at ?? (isMusic ? musicHere() : here())
  const runs: (readonly Clip[])[] = [false, true].map(heard =>
    clipsOf(
      items.filter(({ kind }) => (kind === 'audio') === heard),
      reel.scene.fps,
      from,
      layerIn(spot, heard ? 'sound' : 'picture'),
    ),
  )
  if (layerIn(spot, 'picture') === undefined && (spot.how ?? 'place') === 'place')
    runs[0] = seenIn(reel.scene, runs[0]!)
  const label = items.length > 1 ? `${items.length}개 놓기` : `${quoted(items[0]?.name ?? '')} 놓기`
  const isFirst = !reel.scene.tracks.length
  if (!reel.change(label, placeRuns(runs, spot))) return false
  selection.placed(runs.flat().map(({ id }) => id))
  if (isFirst) goOn()
  return true
}
// Moves the playhead after the new pictures, so that the next ones follow them. If the pictures are above others, it
// stays, so that they can be seen.
export function goOn() {
  const film = filmLane(reel.scene)
  const story = new Set(storyOf(reel.scene).flatMap(({ clips }) => clips))
  const isNext = (clip: Clip) => laneKey(clip) === film && story.has(clip)
  const end = Math.max(0, ...selection.clips.map(clip => (isNext(clip) ? clip.end_frame : 0)))
  if (end) playhead.seek(end === seenEnd(reel.scene) ? end - 1 : end)
}

// ---- Missing files
const beside = (path: string, name: string) => path.slice(0, path.lastIndexOf('/') + 1) + name

// When one missing file has been located, looks for the others in the same folder. Clips keep their cuts.
export async function relink(item: EditorMediaEntry) {
  const [path] = await chooseFiles(`${quoted(item.name)} ${item.missing ? '찾기' : '바꾸기'}`, false)
  if (!path) return
  if (!item.missing) {
    const [next] = await importMedia([path])
    return next && replaceMedia(item, next)
  }
  try {
    await call('editor_media_relink', { id: item.id, path })
  } catch (failure) {
    return floating.complain(refusal(failure).message)
  }
  const others = reel.media.filter(other => other.missing && other.id !== item.id)
  const found = await Promise.all(
    others.map(other =>
      call('editor_media_relink', { id: other.id, path: beside(path, fileNameOf(other.path)) }).then(
        () => 1,
        () => 0,
      ),
    ),
  )
  await reel.readMedia()
  const count = found.reduce<number>((sum, one) => sum + one, 0)
  if (count) floating.say(`같은 곳에서 ${count}개를 더 찾았습니다`)
}
// Removes a file and its clips. Undo restores both, since the file is kept as long as an undo step uses it.
export function removeMedia(item: EditorMediaEntry) {
  reel.change(`${quoted(item.name)} 빼기`, removeFile(item.id))
  return unlist(item)
}
export async function replaceMedia(item: EditorMediaEntry, next: EditorMediaEntry) {
  if (next.id === item.id) return
  reel.change(`${quoted(item.name)} 바꾸기`, replaceFile(item, next))
  await unlist(item)
}
async function unlist(item: EditorMediaEntry) {
  if (reel.scene.tracks.some(clip => filesOf(clip).includes(item.id))) return // locked clips have kept it
  try {
    // Must be saved first, because the file is only restored when the saved scene changes.
    await reel.saving.now()
    await call('editor_media_remove', { id: item.id })
    await reel.readMedia()
  } catch (failure) {
    floating.complain(refusal(failure).message)
  }
}

// ---- Files from the desktop

const kinds = { 영상: 'video', 사진: 'image', 소리: 'audio' } as const
type Kind = keyof typeof kinds
// Refuses files of other kinds.
export function onlyOf(kind: Kind, paths: readonly string[]): string[] {
  const extensions = extensionsOf(kinds[kind])
  const taken = paths.filter(path => extensions.includes(path.toLowerCase().split('.').at(-1)!))
  if (taken.length < paths.length) floating.complain(`여기에는 ${kind}만 넣을 수 있습니다`)
  return taken
}
export async function chooseFiles(title = '가져오기', many = true, only?: Kind): Promise<string[]> {
  const filters = (Object.keys(kinds) as Kind[])
    .filter(name => !only || name === only)
    .map(name => ({ name, extensions: extensionsOf(kinds[name]) }))
  const all = { name: '가져올 수 있는 파일', extensions: filters.flatMap(({ extensions }) => extensions) }
  try {
    const paths = await shell<string[]>('open_files', { title, many, filters: only ? filters : [all, ...filters] })
    return only ? onlyOf(only, paths) : paths
  } catch (failure) {
    floating.complain(refusal(failure).message)
    return []
  }
}
export const bringIn = async (spot?: Spot | null, paths?: readonly string[]) => {
  const items = await importMedia(paths ?? (await chooseFiles()))
  if (spot) return void placeMedia(items, spot)
  // Only the library shows that they came.
  if (items.length) ui.find = ''
  if (items.length && !paths) ui.showLeft('media')
}
// Runs while the page is open and handles files that are dragged over it from the desktop. On the lanes they are placed
// where they are dropped, on the picture at the playhead. Elsewhere they are only imported.
interface Dropped {
  kind: 'enter' | 'move' | 'leave' | 'drop'
  x: number
  y: number
  names: string[]
  paths: string[]
}
export const followDrops = () =>
  on('app://files', async ({ kind, x, y, names, paths }: Dropped) => {
    const under = document.elementFromPoint(x, y)
    carried.it = null
    if (kind === 'leave' || under?.closest('[data-own-files]')) return
    const frames = 2 * reel.scene.fps
    if (kind !== 'drop') return void (carried.it = { name: names[0] ?? '', icon: 'file', frames, kind: 'media', x, y })
    await bringIn(carried.spotAt(x, y, frames), paths)
  })
// Returns the length of a clip's source in seconds.
export const { lengthOf } = reel
