// Turns a node's motion into keys of a film. A value moved by a single track or preset keeps its keys and easing. If
// several are combined, or the value doesn't follow evenly, each frame gets a key.
import type { Fps, Key } from '../../film/document/document'
import { isSame } from '../document/read'
import type { Ease, Motion, Node, Pair, Preset } from '../document/schema'
import { eased, interpOf, moves, posed, turnOf, type Pose } from '../motion/sample'
import { tidy, type Fields } from './parts'

export interface Keyed {
  keys: Key[]
}
export const isKeyed = (value: unknown): value is Keyed =>
  typeof value === 'object' && value !== null && 'keys' in value

interface Source {
  motion: Motion
  times: number[]
  eases: (Ease | undefined)[]
  straight: boolean
  sizes: boolean // a new size may change other values unevenly, as where a picture lies in its box
}
const steps = [0, 0.2, 0.4, 0.6, 0.8, 1]

function sourcesOf({ tracks = {}, presets = [] }: Motion): Source[] {
  return [
    ...Object.entries(tracks).map(([field, keys]) => ({
      motion: { tracks: { [field]: keys } },
      times: keys.map(key => key.time),
      eases: keys.map(key => key.ease),
      straight: true,
      sizes: field === 'WIDTH' || field === 'HEIGHT' || field === 'CORNER_RADIUS',
    })),
    ...presets
      .filter(preset => preset.style !== 'TextStagger')
      .map(preset => {
        const { start = 0, duration = 500, props } = preset
        const straight = preset.style !== 'Path'
        return {
          motion: { presets: [preset] },
          times: (straight ? [0, 1] : steps).map(share => start + duration * share),
          eases: [props?.ease ?? ('EASE_OUT' as const)],
          straight,
          sizes: preset.style === 'Size',
        }
      }),
  ]
}

const follows = ({ times, eases, sizes }: Source, valueAt: (time: number) => unknown): boolean =>
  !sizes ||
  times.slice(1).every((end, at) => {
    const start = times[at]!
    const [from, to] = [valueAt(start), valueAt(end)]
    if (typeof from !== 'number' || typeof to !== 'number') return true
    return [0.25, 0.5, 0.75].every(share => {
      const even = from + (to - from) * eased(eases[at], share)
      const off = Math.abs((valueAt(start + (end - start) * share) as number) - even)
      return off <= Math.abs(to - from) / 100 + 1e-3
    })
  })

// Two keys can't be on the same frame, so the later one is kept.
function keysAt(
  times: readonly number[],
  fps: Fps,
  valueAt: (time: number) => unknown,
  easeOf: (at: number) => Ease | undefined,
): Key[] {
  const keys = new Map<number, Key>()
  times.forEach((time, at) => {
    const frame = Math.round((time / 1000) * (fps.num / fps.den))
    keys.set(frame, {
      time: (frame * fps.den) / fps.num,
      value: valueAt(time) as Key['value'],
      interp: interpOf(easeOf(at)),
    })
  })
  return [...keys.values()]
}
// Returns the frames from the last that shows the beginning to the first that shows the end.
function framesOf(times: readonly number[], fps: Fps): number[] {
  const frame = (1000 * fps.den) / fps.num
  const first = Math.floor(Math.min(...times) / frame + 1e-6)
  const last = Math.ceil(Math.max(...times) / frame - 1e-6)
  return Array.from({ length: last - first + 1 }, (_, at) => (first + at) * frame)
}
// While a value doesn't change, only the first and last key are needed.
const thinned = (keys: Key[]) =>
  keys.filter(({ value }, at) => {
    const [before, after] = [keys[at - 1]?.value, keys[at + 1]?.value]
    return before === undefined || after === undefined || !(isSame(before, value) && isSame(value, after))
  })

// Rounded corners have more points than sharp ones, and films can't blend between such paths, only jump.
const joins = (a: Key['value'], b: Key['value']) =>
  typeof a !== 'object' ||
  typeof b !== 'object' ||
  !('points' in a && 'points' in b) ||
  (a.closed === b.closed && a.points.length === b.points.length)
const jumpsAt = (keys: readonly Key[], at: number) =>
  at + 1 < keys.length && !joins(keys[at]!.value, keys[at + 1]!.value)

// `look` returns the fields of the node at one moment.
export function animated<N extends Node>(node: N, fps: Fps, look: (node: N, pose?: Pose) => Fields): Fields {
  if (!moves(node)) return look(node)
  const at =
    (motion: Motion) =>
    (time: number): Fields => {
      const { node: now, pose } = posed({ ...node, motion }, time)
      return look(now, pose)
    }
  const seen = new Map<number, Fields>()
  const whole = at(node.motion!)
  const valueAt = (field: string) => (time: number) => {
    const fields = seen.get(time) ?? whole(time)
    seen.set(time, fields)
    return fields[field]
  }
  const sources = sourcesOf(node.motion!).map(source => ({ ...source, looks: source.times.map(at(source.motion)) }))
  const fields = { ...whole(0) }
  for (const field of new Set(sources.flatMap(source => source.looks.flatMap(look => Object.keys(look))))) {
    const movers = sources.filter(({ looks }) => looks.some(look => !isSame(look[field], looks[0]![field])))
    const [only] = movers
    if (!only) continue
    const times = movers.flatMap(source => source.times)
    const each = () => thinned(keysAt(framesOf(times, fps), fps, valueAt(field), () => 'LINEAR'))
    let keys =
      movers.length === 1 && only.straight && follows(only, valueAt(field))
        ? keysAt(only.times, fps, valueAt(field), index => only.eases[index])
        : each()
    if (keys.some((_, at) => jumpsAt(keys, at)))
      keys = each().map((key, at, all) => (jumpsAt(all, at) ? { ...key, interp: interpOf('HOLD') } : key))
    fields[field] = { keys } satisfies Keyed
  }
  return fields
}

const isNear = (a: number, b: number) => Math.abs(a - b) < 0.01

// Letters that appear one after another, as separate channels.
export interface LetterKeys {
  prop: string
  start: number
  end: number
  keys: Key[]
}
export function letterKeys(
  preset: Extract<Preset, { style: 'TextStagger' }>,
  turns: readonly number[],
  count: number,
  fps: Fps,
): LetterKeys[] {
  const { start = 0, duration = 500, props: { from = [0, 40], to = [0, 0], ease = 'EASE_OUT' } = {} } = preset
  const units = Array.from({ length: count }, (_, turn) => ({
    turn,
    start: turns.indexOf(turn),
    end: turns.lastIndexOf(turn) + 1,
  })).filter(unit => unit.end)
  const channels = units.flatMap(({ turn, start: first, end }) => {
    const { start: wait, length } = turnOf(turn, count, duration)
    const ends = [start + wait, start + wait + length]
    const frames = framesOf(ends, fps)
    // Letters rarely start exactly on a frame. Then each frame gets a key; otherwise letters would come too late.
    const fits = isNear(frames[0]!, ends[0]!) && isNear(frames.at(-1)!, ends[1]!)
    const share = (time: number) => eased(ease, Math.min(1, Math.max(0, (time - ends[0]!) / length)))
    const channel = (prop: string, [a, b]: Pair): LetterKeys => ({
      prop,
      start: first,
      end,
      keys: keysAt(
        fits ? ends : frames,
        fps,
        time => tidy(a + (b - a) * share(time)),
        () => (fits || ease === 'HOLD' ? ease : 'LINEAR'),
      ),
    })
    return [
      channel('offset.x', [from[0], to[0]]),
      channel('offset.y', [from[1], to[1]]),
      channel('opacity', [0, 1]),
    ].filter(({ keys }) => keys.some(key => key.value !== keys[0]!.value))
  })
  // Sorted as films store them, so that they don't look changed later.
  return channels.sort((a, b) => (a.prop === b.prop ? a.start - b.start : a.prop < b.prop ? -1 : 1))
}
