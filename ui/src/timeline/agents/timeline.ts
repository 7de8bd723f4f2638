// Edits clips like a person who drags them on the timeline, but exactly to the frame.
import { inTurn, isSound } from '../scene/clips'
import { cropToRange } from '../scene/edits/crop'
import { roll, slip, split, trim } from '../scene/edits/cut'
import { moveLane, stack } from '../scene/edits/layers'
import { setLength } from '../scene/edits/length'
import { duplicate, move, type How } from '../scene/edits/place'
import { closeGaps, remove } from '../scene/edits/remove'
import { reorder } from '../scene/edits/reorder'
import { freeze, ramps, setSpeed, type Speed } from '../scene/edits/speed'
import { cutsOf, nearestCut, putTransition, transitions } from '../scene/edits/transitions'
import { nameLane, putMarker, removeMarker, setLane, setRange } from '../scene/edits/values'
import { lanesOf } from '../scene/lanes'
import { lengthOf } from '../scene/media'
import { playhead } from '../scene/playhead.svelte'
import { reel } from '../scene/reel.svelte'
import type { Clip, Edit, Transition } from '../scene/scene'
import { selection } from '../scene/selection.svelte'
import { actionOf } from './actions'
import { change, clipRow, knownClips } from './change'
import { keyedValues, setValues, type Values } from './values'

interface Args extends Values {
  action: string
  track_ids?: string[]
  by?: number
  to?: number
  from?: number
  frame?: number
  length?: number
  edge?: 'start' | 'end'
  ripple?: boolean
  how?: How
  layer_by?: number
  index?: number
  speed?: number
  ramp?: string
  ramp_points?: [number, number][]
  reverse?: boolean
  freeze?: boolean
  lane?: string
  name?: string
  color?: string
  remove?: boolean
  kind?: Transition['kind']
  dir?: Transition['dir']
  frames?: number
  all?: boolean
}
const numbers = ['by', 'to', 'from', 'frame', 'length', 'layer_by', 'index', 'speed', 'frames'] as const

// ---- Reading the arguments

function chosen({ track_ids }: Args): Clip[] {
  const ids = track_ids ?? selection.ids
  if (!ids.length) throw new Error('track_ids 를 적거나 에디터에서 클립을 골라 주세요')
  const clips = new Map(reel.scene.tracks.map(clip => [clip.id, clip]))
  return knownClips(ids).map(id => clips.get(id)!)
}
const idsOf = (args: Args) => chosen(args).map(({ id }) => id)
const startOf = (clips: readonly Clip[]) => Math.min(...clips.map(clip => clip.start_frame))
const frameOf = ({ frame }: Args) => Math.round(frame ?? playhead.frame)
function needed(value: number | undefined, name: string): number {
  if (value === undefined) throw new Error(`적어 주세요: ${name}`)
  return value
}
function laneOf(wanted: string | undefined): string {
  const lanes = lanesOf(reel.scene)
  const lane = lanes.find(({ id }) => id === wanted) ?? lanes.find(({ name }) => name === wanted)
  if (!lane) throw new Error(`없는 줄이에요: ${wanted ?? ''}`)
  return lane.id
}

// ---- Edits

function moved(args: Args): Edit {
  const clips = chosen(args)
  const { to, by = 0, layer_by, how = 'place' } = args
  needed(to ?? args.by ?? layer_by, 'to, by, layer_by 가운데 하나')
  const layers = new Map(layer_by ? clips.map(({ id, layer }) => [id, Math.max(0, layer + layer_by)]) : [])
  return move(
    clips.map(({ id }) => id),
    { by: to === undefined ? by : to - startOf(clips), layers, how },
  )
}
function trimmed(args: Args): Edit {
  const { edge = 'end', by, to, length, ripple = false } = args
  const at = edge === 'start' ? 'start_frame' : 'end_frame'
  // Linked clips that end together are trimmed together, so only one of them is needed.
  const apart = new Map(chosen(args).map(clip => [clip.link_id ? `${clip.link_id} ${clip[at]}` : clip.id, clip]))
  const wayOf = (clip: Clip) => {
    if (by !== undefined) return by
    if (to !== undefined) return to - clip[at]
    const more = needed(length, 'by, to, length 가운데 하나') - (clip.end_frame - clip.start_frame)
    return edge === 'start' ? -more : more
  }
  return inTurn([...apart.values()].map(clip => trim(clip.id, { edge, by: wayOf(clip), ripple }, lengthOf)))
}
function copied(args: Args): Edit {
  const clips = chosen(args)
  const ids = clips.map(({ id }) => id)
  const { to, how = 'place' } = args
  return to === undefined ? duplicate(ids) : move(ids, { by: to - startOf(clips), how, copy: true })
}
function sped(args: Args): Edit {
  const { speed, ramp, ramp_points: points, reverse } = args
  if (args.freeze) {
    const [frame, films] = [frameOf(args), chosen(args).filter(({ kind }) => kind === 'media')]
    const film = films.find(({ start_frame, end_frame }) => start_frame <= frame && frame < end_frame)
    if (!film) throw new Error(`frame ${frame} 에 있는 영상 클립을 track_ids 에 적어 주세요`)
    return freeze(film.id, frame, args.length)
  }
  const wanted: Speed = { ...(speed !== undefined && { speed }), ...(reverse !== undefined && { reverse }) }
  if (ramp !== undefined && ramp !== 'none' && !Object.hasOwn(ramps, ramp)) throw new Error(`없는 ramp 예요: ${ramp}`)
  if (ramp !== undefined) wanted.ramp = ramps[ramp]?.points ?? null
  if (points) {
    const isRight = ([at, speed]: [number, number], index: number) =>
      at >= (points[index - 1]?.[0] ?? 0) && at <= 1 && speed >= 0.1 && speed <= 10
    if (points.length < 2 || points.length > 32 || !points.every(isRight))
      throw new Error('ramp_points 는 [위치 0 ~ 1, 배속 0.1 ~ 10] 을 위치 순서로 2 ~ 32개 적어 주세요')
    wanted.ramp = points
  }
  return setSpeed(idsOf(args), wanted)
}
function laneSet({ lane, name, muted, locked, index }: Args): Edit {
  const id = laneOf(lane)
  const edits: Edit[] = []
  if (name !== undefined) edits.push(nameLane(id, name))
  if (muted !== undefined || locked !== undefined)
    edits.push(setLane(id, { ...(muted !== undefined && { muted }), ...(locked !== undefined && { locked }) }))
  // Each step renames the lane to its new position.
  const from = Number(id.slice(1))
  const to = index === undefined ? from : Math.max(1, Math.min(lanesOf(reel.scene).length, Math.round(index) + 1))
  const by = to > from ? 1 : -1
  for (let at = from; at !== to; at += by) edits.push(moveLane(`${id[0]}${at}`, by))
  return inTurn(edits)
}
function marked(args: Args): Edit {
  const frame = frameOf(args)
  const old = reel.scene.markers?.find(marker => marker.frame === frame)
  if (args.remove && !old) throw new Error(`마커가 없는 프레임이에요: ${frame}`)
  if (args.remove) return removeMarker(old!)
  const { label = old?.label ?? '마커', color = old?.color ?? '#E4B383' } = args
  return putMarker({ frame, label, color }, old)
}
function ranged({ from, to }: Args): Edit {
  if (from === undefined && to === undefined) return setRange(null)
  const { total_frames: total } = reel.scene
  const [first, end] = [Math.max(0, Math.round(from ?? 0)), Math.min(total, Math.round(to ?? total))]
  if (first >= end) throw new Error('from 은 to 보다 앞이어야 해요')
  return setRange([first, end])
}
function cropped(): Edit {
  if (!reel.scene.range) throw new Error('먼저 action=range 로 구간을 정해 주세요')
  return cropToRange
}

const cuts = (lane?: string) =>
  lanesOf(reel.scene).flatMap(({ id, clips }) =>
    lane && id !== lane ? [] : cutsOf(clips).map(cut => ({ ...cut, lane: id })),
  )
function joined(args: Args): Edit {
  const { track_ids, all, lane, kind, frames, dir } = args
  const there = cuts(lane === undefined ? undefined : laneOf(lane))
  const wanted = all
    ? there
    : track_ids?.length
      ? there.filter(({ right }) => right.id === track_ids.at(-1))
      : [nearestCut(there, frameOf(args)) ?? []].flat()
  if (!wanted.length)
    throw new Error('맞닿은 두 클립 사이에만 전환을 넣을 수 있어요. action=transitions 로 컷을 보세요')
  if (kind !== undefined && !Object.hasOwn(transitions, kind)) throw new Error(`없는 전환이에요: ${kind}`)
  const dirs = kind && transitions[kind].dirs
  if (kind && dir && !dirs?.includes(dir)) throw new Error(`${kind} 의 dir 은 ${dirs?.join(' · ') ?? '적지 않아요'}`)
  const given = { ...(kind && { kind }), ...(frames !== undefined && { frames }), ...(dir && { dir }) }
  return putTransition(
    wanted.map(({ right }) => right.id),
    args.remove ? null : given,
  )
}

const edits: Record<string, [label: string, edit: (args: Args) => Edit]> = {
  move: ['클립 옮기기', moved],
  trim: ['클립 다듬기', trimmed],
  roll: [
    '경계 옮기기',
    args => {
      const [left, right] = chosen(args)
      if (!right) throw new Error('track_ids 에 [왼쪽, 오른쪽] 을 적어 주세요')
      return roll(left!.id, right.id, needed(args.by, 'by'), lengthOf)
    },
  ],
  slip: ['안쪽 밀기', args => slip(idsOf(args), needed(args.by, 'by'), lengthOf)],
  split: ['자르기', args => split(args.track_ids ? idsOf(args) : reel.scene.tracks.map(({ id }) => id), frameOf(args))],
  remove: ['클립 지우기', args => remove(idsOf(args), { ripple: !!args.ripple })],
  duplicate: ['복제', copied],
  speed: ['빠르기', sped],
  reorder: ['순서 바꾸기', args => reorder(idsOf(args), Math.max(0, needed(args.index, 'index')))],
  stack: ['겹친 순서 바꾸기', args => stack(idsOf(args), needed(args.by, 'by') > 0 ? 1 : -1)],
  close_gaps: ['빈틈 메우기', ({ lane }) => closeGaps(lane === undefined ? undefined : laneOf(lane))],
  lane: ['줄 바꾸기', laneSet],
  set: ['클립 속성', args => setValues(idsOf(args), args)],
  marker: ['마커', marked],
  range: ['재생 구간', ranged],
  crop_to_range: ['구간만 남기기', cropped],
  length: ['영상 길이', ({ length }) => setLength(length)],
  transition: ['컷 전환', joined],
}

// ---- Answers

function lanes() {
  const { fps, total_frames, markers = [], range = null } = reel.scene
  const all = lanesOf(reel.scene).map(({ id, name, kind, layer, clips }) => ({
    lane: id,
    name,
    kind,
    layer,
    tracks: clips.map(clipRow),
  }))
  return { fps, total_frames, current_frame: playhead.frame, selected: selection.ids, markers, range, lanes: all }
}
const listTransitions = () => ({
  cuts: cuts().map(({ lane, left, right }) => ({
    lane,
    frame: right.start_frame,
    track_ids: [left.id, right.id],
    transition: right.transition_in ?? null,
  })),
  kinds: Object.entries(transitions).map(([kind, { name, dirs }]) => ({ kind, name, ...(dirs && { dirs }) })),
})

// Sounds are known to go with their films, but other pictures are linked as well, such as a backdrop.
function goneAlong(before: readonly Clip[], named: readonly string[], removed: readonly string[]): string {
  const more = before.filter(
    clip => clip.link_id && !isSound(clip) && removed.includes(clip.id) && !named.includes(clip.id),
  )
  return more.length
    ? `묶여 있는 ${more.map(({ label }) => `'${label}'`).join(', ')} 도 함께 지웠어요. 따로 지우려면 되돌린 뒤 action='set' 의 linked=false 로 묶음을 푸세요`
    : ''
}

export function editTimeline(args: Args) {
  for (const name of numbers)
    if (args[name] !== undefined && !Number.isFinite(args[name])) throw new Error(`${name} 은(는) 숫자여야 해요`)
  if (args.action === 'lanes') return lanes()
  if (args.action === 'transitions') return listTransitions()
  const [label, edit] = actionOf(edits, args.action)
  const keyed = args.action === 'set' ? keyedValues(reel.scene, idsOf(args), args) : []
  const { tracks } = reel.scene
  const named = args.action === 'remove' ? idsOf(args) : []
  const answer = change(args.action === 'speed' && args.freeze ? '정지 화면' : label, edit(args))
  if (args.action === 'crop_to_range') playhead.seek(0)
  const held = args.action === 'transition' && args.all ? cuts().filter(({ right }) => right.locked) : []
  const hint = held.length
    ? `잠긴 클립이 시작하는 컷 ${held.length}개는 그대로예요`
    : keyed.length
      ? `${keyed.join(', ')}: 키가 있어서 재생 헤드(${playhead.frame} 프레임)에만 키로 넣었어요. 다른 때의 값은 set_keyframes 로 고치세요`
      : named.length && goneAlong(tracks, named, answer.removed_track_ids)
  if (answer.changed) return { ...answer, ...(hint && { hint }) }
  const blocked = args.action === 'trim' && !args.ripple ? ' 옆 클립에 막혔다면 ripple=true 로 함께 밀 수 있어요' : ''
  return { ...answer, hint: `달라진 것이 없어요. action='lanes' 로 클립의 자리를 보세요.${blocked}` }
}
