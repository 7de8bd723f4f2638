// Random edits, made with what buttons, menus, drags, shortcuts and agents call. Each depends only on its own seed and on
// the scene that it finds.
import { limited } from '../../../kit/timeline/lanes'
import { editTimeline } from '../../agents/timeline'
import { montage } from '../../direction/montage'
import { putEffects, putMusic } from '../../direction/put'
import { takeClip } from '../../lanes/hand'
import { rowsOf } from '../../lanes/rows'
import { cutOut } from '../../transcript/cutting'
import { planned } from '../../transcript/pauses'
import { act, type ActionId } from '../actions'
import { cutToBeats } from '../edits/beats'
import { trimAll } from '../edits/cut'
import { hookOf, withOpening } from '../edits/hook'
import { gapAt, removeFile, removeGap } from '../edits/remove'
import { reorder } from '../edits/reorder'
import { retimed } from '../edits/retimed'
import { ramps, setSpeed } from '../edits/speed'
import { setRate } from '../edits/values'
import { linkedWith } from '../clips'
import { isFilm, laneKind, lanesOf } from '../lanes'
import { lengthOf, placeMedia } from '../media'
import { merged } from '../merge'
import { playhead } from '../playhead.svelte'
import { reel } from '../reel.svelte'
import type { Clip } from '../scene'
import { selection } from '../selection.svelte'
import { joined } from '../stretches'
import { inPanel } from './panels'
import { dice, fileOf, type Dice } from './scenes'
import { passagesIn } from './stories'

const buttons: ActionId[] = [
  ...([
    'split',
    'trim_start',
    'trim_end',
    'remove',
    'ripple',
    'close_gaps',
    'duplicate',
    'cut',
    'copy',
    'paste',
  ] as const),
  ...(['mute', 'solo', 'raise', 'lower', 'freeze', 'transition', 'marker', 'range_in', 'range_out'] as const),
  ...(['link', 'unlink', 'lock', 'crop'] as const),
]
// The clips that an edit is about. Everything else should stay with what it belongs to. Without it, the edit may move
// anything.
let named: ReadonlySet<string> | undefined
const about = (ids: readonly string[]) => (named = new Set(linkedWith(reel.scene, ids)))

const choose = (roll: Dice): Clip => {
  const clip = roll.of(reel.scene.tracks)
  selection.only(clip.id)
  if (roll.chance(0.2)) selection.all([...selection.ids, roll.of(reel.scene.tracks).id])
  else if (roll.chance(0.1)) {
    const end = clip.end_frame + roll.whole(1, 4 * reel.scene.fps)
    const isIn = (one: Clip) => one.start_frame < end && clip.start_frame < one.end_frame
    selection.all(reel.scene.tracks.filter(one => one !== clip && isIn(one)).map(({ id }) => id))
    selection.all([...selection.ids, clip.id])
  }
  about(selection.ids)
  const { start_frame: from, end_frame: to } = clip
  playhead.seek(roll.chance(0.7) ? roll.whole(from, to) : roll.whole(0, reel.scene.total_frames - 1))
  return clip
}

function drag(roll: Dice): string {
  const clip = choose(roll)
  const tool = roll.of(['select', 'select', 'select', 'roll', 'slip', 'rate'] as const)
  const grip = roll.of(['move', 'move', 'start', 'end'] as const)
  if (tool === 'roll') named = undefined
  const rows = rowsOf(reel.scene, undefined, [], false)
  const row = rows.findIndex(row => row.bars.some(({ id }) => id === clip.id))
  const press = { clip, grip, row, time: roll.whole(clip.start_frame, clip.end_frame), ripple: roll.chance(0.4) }
  const taken = takeClip(reel.scene, tool, press, selection.clips, rows, lengthOf)
  if (!taken.bars.length) return `${tool} ${grip} nothing`
  const [least, most] = taken.reach ?? [-Infinity, Infinity]
  const wanted = roll.whole(-1, 1) * roll.whole(0, 3 * reel.scene.fps)
  const held = tool === 'select' ? grip : tool === 'rate' ? 'end' : 'move'
  const by = limited(Math.max(least, Math.min(most, wanted)), held, taken.bars, { frame: 1 })
  const down = tool === 'select' && grip === 'move' && roll.chance(0.3) ? roll.whole(-2, 2) : 0
  const copy = held === 'move' && tool === 'select' && roll.chance(0.1)
  const ids = new Set(taken.bars.map(({ id }) => id))
  reel.change(taken.label, selection.meant(taken.edit({ grip, ids, by, down: taken.across?.(down) ? down : 0, copy })))
  return `${tool} ${grip} ${clip.label} by ${by}, ${down} down${press.ripple ? ', with what follows' : ''}${copy ? ', copied' : ''}`
}

function agent(roll: Dice): string {
  const clip = choose(roll)
  const { fps, total_frames: all } = reel.scene
  const how = roll.of(['place', 'insert', 'overwrite'] as const)
  const lane = roll.of(lanesOf(reel.scene)).id
  const args = roll.of([
    { action: 'move', to: roll.whole(0, all), how },
    { action: 'move', by: roll.whole(-fps, fps), layer_by: roll.whole(-1, 1), how },
    { action: 'duplicate', to: roll.whole(0, all), how },
    {
      action: 'trim',
      edge: roll.of(['start', 'end'] as const),
      length: roll.whole(1, 3 * fps),
      ripple: roll.chance(0.5),
    },
    { action: 'split', track_ids: reel.scene.tracks.map(({ id }) => id), frame: roll.whole(0, all) },
    { action: 'reorder', index: roll.whole(0, 6) },
    { action: 'stack', by: roll.of([1, -1]) },
    { action: 'close_gaps', lane },
    { action: 'lane', lane, locked: roll.chance(0.4) },
    { action: 'lane', lane, index: roll.whole(0, 3) },
    { action: 'transition', all: true, kind: 'dissolve' as const },
    { action: 'speed', freeze: true, length: roll.whole(1, 50) },
  ])
  if (args.action === 'lane' || args.how === 'overwrite' || args.action === 'split') named = undefined
  if (args.action === 'close_gaps')
    about(
      lanesOf(reel.scene)
        .find(({ id }) => id === lane)!
        .clips.map(({ id }) => id),
    )
  editTimeline(args)
  return `${JSON.stringify(args.action === 'split' ? { ...args, track_ids: 'all' } : args)} on ${clip.label}`
}

// Some of the agents' tools change the stored scene, and know nothing of sources and links.
function outside(roll: Dice): string {
  const clip = choose(roll)
  const { start_frame: start, end_frame: end } = clip
  const from = roll.chance(0.5) ? start : roll.whole(0, end)
  const to = from + (roll.chance(0.5) ? end - start : roll.whole(1, 3 * reel.scene.fps))
  const change = { start_frame: from, end_frame: to }
  const theirs = { ...reel.scene, tracks: reel.scene.tracks.map(one => (one === clip ? { ...one, ...change } : one)) }
  reel.change('새 시간', base => merged({ mine: base, base, theirs: retimed(base, theirs, lengthOf) }), true)
  return `${clip.label} to ${from}-${to}`
}

function speed(roll: Dice): string {
  const clip = choose(roll)
  const ramp = roll.chance(0.5) ? ramps[roll.of(Object.keys(ramps))]!.points : null
  const change = roll.of([{ speed: roll.of([0.25, 0.5, 0.7, 1, 2, 3.3]) }, { reverse: !clip.params.reverse }, { ramp }])
  reel.change('빠르기', setSpeed(selection.ids, change))
  return `${JSON.stringify(change)} on ${clip.label}`
}

function span(roll: Dice): string {
  const clip = choose(roll)
  if (roll.chance(0.3)) selection.all(reel.scene.tracks.filter(isFilm).map(({ id }) => id))
  // With many at once, voices can get onto the pictures of others.
  if (selection.count > 3) named = undefined
  else about([...selection.ids, clip.id])
  const change = { edge: roll.of(['start', 'end'] as const), by: roll.whole(-reel.scene.fps, reel.scene.fps) }
  reel.change('구간', trimAll(selection.ids, clip.id, change, lengthOf))
  return `the ${change.edge} of ${selection.count} by ${change.by}, as ${clip.label}`
}

function menu(roll: Dice): string {
  const clip = choose(roll)
  const lane = lanesOf(reel.scene).find(({ clips }) => clips.includes(clip))!
  const gap = gapAt(reel.scene, lane, roll.whole(0, reel.scene.total_frames))
  if (gap && roll.chance(0.5)) {
    about(lane.clips.map(({ id }) => id))
    reel.change('빈틈 지우기', removeGap(lane, gap))
    return `the gap ${gap} of ${lane.id}`
  }
  const to = lane.clips.indexOf(clip) + roll.of([1, -1])
  if (to >= 0 && to < lane.clips.length) reel.change('바꾸기', reorder([clip.id], to))
  return `${clip.label} to place ${to}`
}

// Cuts out some words, or all pauses.
function words(roll: Dice): string {
  const said = passagesIn(reel.scene, reel.media).filter(({ words }) => words?.length)
  const starts = Array.from({ length: roll.whole(1, 3) }, () => roll.whole(0, reel.scene.total_frames))
  const pauses = planned(
    said,
    { pauses: true, fillers: true, longest: 0.6, keep: 0.2, spared: new Set() },
    reel.scene.fps,
  )
  const isTidy = roll.chance(0.3)
  const stretches = isTidy
    ? pauses.map(({ at }) => at)
    : starts.map((at): [number, number] => [at, at + roll.whole(2, 40)])
  const isCut = ({ start_frame: start, end_frame: end, kind }: Clip) =>
    joined(stretches).some(([from, to]) =>
      kind === 'media' || kind === 'audio' ? start < to && from < end : from <= start && end <= to,
    )
  about(reel.scene.tracks.filter(clip => clip.params.media_id !== 'song' && isCut(clip)).map(({ id }) => id))
  const ids = said.map(({ clip }) => clip.id)
  reel.change('잘라 내기', cutOut(ids, stretches))
  return isTidy ? 'the pauses' : `the words at ${stretches.join(' and ')}`
}

function beats(roll: Dice): string {
  named = undefined
  const every = roll.whole(4, reel.scene.fps)
  const all = Array.from({ length: Math.ceil(reel.scene.total_frames / every) }, (_, at) => at * every)
  if (roll.chance(0.7)) reel.change('맞추기', cutToBeats(all, lengthOf))
  else {
    const films = reel.scene.tracks.filter(clip => laneKind(clip) === 'picture' && roll.chance(0.5))
    const ids = films.map(({ id }) => id)
    reel.change('몽타주', montage(ids, all, roll.whole(1, 3), lengthOf))
  }
  return `beats every ${every} frames`
}

function sounds(roll: Dice): string {
  named = undefined // sounds that were laid before are replaced
  const found = (seconds: number) => {
    const media = fileOf('audio', `laid ${seconds}`, seconds)
    reel.known = new Map(reel.known).set(media.id, media)
    return { media, key: '', title: media.id, hit: 0.3 }
  }
  const frames = Array.from({ length: 3 }, () => roll.whole(0, reel.scene.total_frames))
  const effects = putEffects(
    new Map([['pop', found(0.5)]]),
    frames.map(frame => ({ key: 'pop', frame })),
  )
  const isMusic = roll.chance(0.5)
  reel.change('소리 깔기', isMusic ? putMusic(found(roll.whole(3, 60)), {}) : effects)
  return isMusic ? 'music' : `effects at ${frames}`
}

function opening(roll: Dice): string {
  named = undefined
  const media = fileOf('video', 'opening', roll.whole(1, 5))
  reel.change(
    '다른 시작',
    withOpening(
      hookOf(reel.scene, () => undefined),
      { media },
    ),
  )
  return 'another opening'
}

function file(roll: Dice): string {
  if (!reel.media.length) return 'no file'
  const item = roll.of(reel.media)
  if (roll.chance(0.1)) {
    named = undefined
    reel.change('빼기', removeFile(item.id))
    return `without ${item.name}`
  }
  const how = roll.of(['place', 'insert', 'overwrite'] as const)
  if (how === 'overwrite') named = undefined
  placeMedia([item], { at: roll.whole(0, reel.scene.total_frames), layer: roll.whole(1, 3), how })
  return `${how} ${item.name}`
}

function panel(roll: Dice): string {
  const { told, about } = inPanel(roll)
  named = new Set(about.map(({ id }) => id))
  return told
}

export interface Edited {
  told: string
  unlocks: boolean
  joins: boolean
  links: boolean
  named?: ReadonlySet<string>
  trades: boolean
}
export async function edit(seed: number): Promise<Edited> {
  named = new Set()
  const done = await some(seed)
  return { ...done, ...(named && { named }), trades: /to place|reorder|^select move/.test(done.told) }
}
async function some(seed: number): Promise<Omit<Edited, 'named' | 'trades'>> {
  const roll = dice(seed)
  const plain = { unlocks: false, joins: false, links: false }
  if (!reel.scene.tracks.length) return { ...plain, told: 'nothing is left' }
  const kind = roll()
  if (kind < 0.35) {
    const id = roll.of(buttons)
    const clip = choose(roll)
    const isSeen = ({ kind, start_frame, end_frame }: Clip) =>
      kind !== 'audio' && start_frame < playhead.frame && playhead.frame < end_frame
    if (id === 'crop' || (id === 'split' && !reel.scene.tracks.some(isSeen))) named = undefined // sounds are split as well
    if (id === 'close_gaps') about([])
    act(id)
    if (id === 'paste') await new Promise(done => setTimeout(done))
    return {
      told: `${id} with ${clip.label} at ${playhead.frame}`,
      unlocks: id === 'lock' || id === 'crop',
      joins: id === 'transition' || id === 'paste',
      links: id === 'link',
    }
  }
  if (kind < 0.98) {
    const does = roll.of([
      drag,
      drag,
      drag,
      agent,
      agent,
      outside,
      speed,
      speed,
      span,
      menu,
      words,
      sounds,
      opening,
      beats,
      file,
      panel,
    ])
    const told = does(roll)
    return {
      ...plain,
      told,
      unlocks: told.includes('"lane"') || does === opening || does === panel,
      joins: told.includes('"transition"'),
    }
  }
  const fps = roll.of([24, 25, 30, 50, 60])
  reel.change('프레임 수', setRate(fps))
  return { ...plain, told: `${fps} frames a second`, unlocks: true }
}
