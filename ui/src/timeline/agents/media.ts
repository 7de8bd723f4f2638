// Manages the project's files.
import { call } from '../../native/native'
import type { EditorMediaEntry } from '../../native/commands'
import { filesOf } from '../scene/clips'
import type { How } from '../scene/edits/place'
import { lockFault } from '../scene/locks'
import { broughtIn, placeMedia, removeMedia, replaceMedia } from '../scene/media'
import { reel } from '../scene/reel.svelte'
import { selection } from '../scene/selection.svelte'
import { actionOf } from './actions'
import { pressed } from './change'

interface Args {
  action: string
  paths?: string[]
  place?: boolean
  media_ids?: string[]
  path?: string
  at?: number
  layer?: number
  how?: How
}

const rowOf = ({ id, kind, name, path, duration, width, height, fps, has_audio, missing }: EditorMediaEntry) => ({
  ...{ id, kind, name, path, duration, width, height, fps, has_audio },
  ...(missing && { missing }),
})
const list = () => ({ media: reel.media.map(rowOf) })

function chosen({ media_ids = [] }: Args): EditorMediaEntry[] {
  if (!media_ids.length) throw new Error('media_ids 를 적어 주세요')
  return media_ids.map(id => {
    const item = reel.media.find(item => item.id === id)
    if (!item) throw new Error(`없는 파일이에요: ${id}. action='list' 로 찾으세요`)
    return item
  })
}
const place = (items: readonly EditorMediaEntry[], { at, layer, how }: Args) =>
  pressed(() => {
    const { ids } = selection
    placeMedia(items, {
      ...(at !== undefined && { at: Math.max(0, Math.round(at)) }),
      ...(layer !== undefined && { layer }),
      ...(how && { how }),
    })
    selection.all(ids) // the user may be typing into a field of what is selected
  })

async function imported(paths: readonly string[]) {
  const { items, failed } = await broughtIn(paths)
  if (items.length) return { items, failed }
  const reasons = failed.map(({ path, message }) => `${path} (${message})`).join(', ')
  throw new Error(`가져오지 못했어요: ${reasons}. 이 컴퓨터에 있는 영상 · 사진 · 소리 파일의 절대 경로를 적으세요`)
}
async function bringIn(args: Args) {
  const { paths = [] } = args
  if (!paths.length) throw new Error('paths 를 적어 주세요')
  const { items, failed } = await imported(paths)
  return { media: items.map(rowOf), ...(failed.length && { failed }), ...(args.place && place(items, args)) }
}
async function relink(args: Args) {
  const [item] = chosen(args)
  if (!args.path) throw new Error('path 를 적어 주세요')
  if (item!.missing) {
    const found = await call('editor_media_relink', { id: item!.id, path: args.path })
    await reel.readMedia()
    return { media: [rowOf(found)] }
  }
  const { items } = await imported([args.path])
  let done: Promise<void> | undefined
  pressed(() => (done = replaceMedia(item!, items[0]!)))
  await done
  return { media: items.map(rowOf) }
}
async function remove(args: Args) {
  const before = reel.scene.tracks
  for (const item of chosen(args)) {
    let done: Promise<void> | undefined
    pressed(() => (done = removeMedia(item)))
    await done
    if (reel.media.every(({ id }) => id !== item.id)) continue
    const held = reel.scene.tracks.find(clip => filesOf(clip).includes(item.id))
    throw held ? lockFault(reel.scene, held) : new Error(`목록에서 빼지 못했어요: ${item.name}`)
  }
  const left = new Set(reel.scene.tracks.map(({ id }) => id))
  return { ...list(), removed_track_ids: before.flatMap(({ id }) => (left.has(id) ? [] : [id])) }
}

const does: Record<string, (args: Args) => unknown> = {
  list,
  import: bringIn,
  place: args => place(chosen(args), args),
  relink,
  remove,
}
export function manageMedia(args: Args) {
  const run = actionOf(does, args.action)
  if (args.action !== 'list' && reel.failure) throw new Error(reel.failure)
  return run(args)
}
