// Timelines of animations. What a timeline shows depends only on the time, not on what it showed before.
import { easeOf, type Ease } from './eases'
import type { Mix } from './mixing'
import { membersOf, mixOf, read, settled, write, type Target } from './targets'

type Vars = Record<string, any>

// The part of a tween that belongs to one target.
interface Piece {
  target: Target
  index: number
  begin: number // seconds
  duration: number
  repeat: number
  pause: number // between repeats
  yoyo: boolean
  ease: Ease
  from?: Vars
  to?: Vars
  snap?: unknown
  mixes: Map<string, Mix> // set by #prepare
}

type Ready = Map<Target, Map<string, { own: unknown; pieces: Piece[] }>>

const settings = new Set(
  'duration ease delay stagger repeat repeatDelay yoyo onUpdate defaults paused snap keyframes immediateRender overwrite lazy id force3D'.split(
    ' ',
  ),
)
const split = (vars: Vars): [moved: Vars, told: Vars] => {
  const moved: Vars = {},
    told: Vars = {}
  for (const [name, value] of Object.entries(vars)) {
    if (/^on[A-Z]/.test(name) && name !== 'onUpdate') throw new Error(`${name} 은 쓸 수 없어요. seek 에서 계산하세요`)
    ;(settings.has(name) ? told : moved)[name] = value
  }
  return [moved, told]
}

export interface Surroundings {
  find(selector: string): Element[]
  eases: Map<string, Ease>
}

// Objects of three.js such as vectors can be iterated, but are single targets.
export function listOf(targets: unknown, { find }: Surroundings): Target[] {
  if (typeof targets === 'string') return find(targets)
  if (Array.isArray(targets) || targets instanceof NodeList || targets instanceof HTMLCollection)
    return [...(targets as Target[])].flatMap(one => listOf(one, { find, eases: new Map() }))
  return targets ? [targets] : []
}

// Returns how many seconds later each of `count` targets starts.
function delays(count: number, stagger: unknown): number[] {
  const {
    each = 0,
    amount,
    from = 'start',
    ease,
  }: Vars = typeof stagger === 'object' && stagger ? stagger : { each: Number(stagger ?? 0) }
  const last = count - 1,
    places = Array.from({ length: count }, (_, at) => {
      if (from === 'center') return Math.abs(at - last / 2)
      if (from === 'edges') return last / 2 - Math.abs(at - last / 2)
      if (from === 'end') return last - at
      if (from === 'random') return (Math.imul(at + 1, 2654435761) >>> 0) % Math.max(1, count)
      return typeof from === 'number' ? Math.abs(at - from) : at
    }),
    first = Math.min(...places, Infinity),
    far = Math.max(...places, 0) - first || 1,
    whole = amount ?? each * far,
    bent = ease ? easeOf(ease) : (p: number) => p
  return places.map(place => bent((place - first) / far) * whole)
}

const lengthOf = ({ duration, repeat, pause }: Piece) => duration + Math.max(0, repeat) * (duration + pause)

// Remembers the target's own value beside the one that an animation wrote, because other animations start from the target's
// own.
const written = new WeakMap<object, Map<string, { wrote: unknown; own: unknown }>>()
function ownValue(target: Target, name: string): unknown {
  const now = read(target, name),
    last = written.get(target)?.get(name)
  return last && last.wrote === now ? last.own : now
}
function put(target: Target, name: string, value: unknown, own?: unknown) {
  write(target, name, value)
  const members = written.get(target) ?? new Map<string, { wrote: unknown; own: unknown }>()
  written.set(target, members)
  if (own === undefined) members.delete(name)
  else members.set(name, { wrote: read(target, name), own })
}

const snapped = (value: unknown, snap: unknown, name: string) => {
  const step =
    typeof snap === 'object' && snap
      ? (snap as Vars)[name]
      : String(snap ?? '')
            .split(',')
            .includes(name)
        ? 1
        : typeof snap === 'number'
          ? snap
          : 0
  return step && typeof value === 'number' ? Math.round(value / step) * step : value
}

export class Timeline {
  #pieces: Piece[] = []
  #children: { line: Timeline; begin: number }[] = []
  #labels = new Map<string, number>()
  #last = { begin: 0, end: 0 }
  #now = 0
  #ready?: Ready

  constructor(
    readonly around: Surroundings,
    readonly told: Vars = {},
  ) {}

  // ---- Building

  #place(position: unknown): number {
    const end = this.#length()
    if (position === undefined || position === null) return end
    if (typeof position === 'number') return position
    const text = String(position),
      [, side, by] = text.match(/^([<>])(?:\+=)?(-?[\d.]+)?$/) ?? []
    if (side) return (side === '<' ? this.#last.begin : this.#last.end) + Number(by ?? 0)
    const [, label = text, sign, more = 0] = text.match(/^(.*?)([-+])=([\d.]+)$/) ?? [],
      shift = Number(more) * (sign === '-' ? -1 : 1)
    if (!label) return end + shift
    if (!this.#labels.has(label)) this.#labels.set(label, end)
    return this.#labels.get(label)! + shift
  }

  #add(targets: unknown, from: Vars | undefined, to: Vars | undefined, position: unknown): this {
    const vars = { ...this.told.defaults, ...(to ?? from) }
    if (Array.isArray(vars.keyframes)) return this.#addFrames(targets, vars, position)
    const [moved, told] = split(vars),
      list = listOf(targets, this.around),
      begin = Math.max(0, this.#place(position)) + Number(told.delay ?? 0),
      late = delays(list.length, told.stagger)
    const pieces = list.map((target, index): Piece => ({
      target,
      index,
      begin: begin + late[index]!,
      duration: Number(told.duration ?? 0.5),
      repeat: Number(told.repeat ?? 0),
      pause: Number(told.repeatDelay ?? 0),
      yoyo: !!told.yoyo,
      ease: easeOf(told.ease, this.around.eases),
      ...(from && { from: to ? split(from)[0] : moved }),
      ...(to && { to: moved }),
      snap: told.snap,
      mixes: new Map(),
    }))
    if (told.onUpdate) this.#updates.push(told.onUpdate)
    this.#pieces.push(...pieces)
    this.#last = { begin, end: Math.max(begin, ...pieces.map(piece => piece.begin + lengthOf(piece))) }
    this.#ready = undefined
    return this
  }
  #updates: (() => void)[] = []

  #addFrames(targets: unknown, { keyframes, duration, ease, ...rest }: Vars, position: unknown): this {
    const begin = this.#place(position),
      each = duration === undefined ? 0.5 : duration / keyframes.length
    let at = begin
    for (const frame of keyframes as Vars[]) {
      this.#add(targets, undefined, { ...rest, duration: each, ...(ease && { ease }), ...frame }, at)
      at = this.#last.end
    }
    this.#last = { begin, end: at }
    return this
  }

  to = (targets: unknown, vars: Vars, position?: unknown) => this.#add(targets, undefined, vars, position)
  from = (targets: unknown, vars: Vars, position?: unknown) => this.#add(targets, vars, undefined, position)
  fromTo = (targets: unknown, from: Vars, to: Vars, position?: unknown) => this.#add(targets, from, to, position)
  set = (targets: unknown, vars: Vars, position?: unknown) =>
    this.#add(targets, undefined, { ...vars, duration: 0, stagger: 0 }, position)
  add(what: unknown, position?: unknown): this {
    if (Array.isArray(what)) {
      const at = this.#place(position)
      for (const one of what) this.add(one, at)
    } else if (typeof what === 'string') this.addLabel(what, position)
    else if (what instanceof Timeline) {
      const begin = Math.max(0, this.#place(position))
      this.#children.push({ line: what, begin })
      this.#last = { begin, end: begin + what.#length() }
      this.#ready = undefined
    } else throw new Error('add 에는 타임라인 · 이름표만 넣을 수 있어요')
    return this
  }
  addLabel(name: string, position?: unknown): this {
    this.#labels.set(name, this.#place(position))
    return this
  }

  #length(): number {
    return Math.max(
      0,
      ...this.#pieces.map(piece => piece.begin + lengthOf(piece)),
      ...this.#children.map(({ line, begin }) => begin + line.#length()),
    )
  }

  // ---- Time

  duration = () => this.#length()
  progress(part?: number): number | this {
    const length = this.#length()
    return part === undefined ? (length ? this.#now / length : 0) : this.seek(part * length)
  }
  time(at?: number): number | this {
    return at === undefined ? this.#now : this.seek(at)
  }
  seek(at: number | string): this {
    this.#now = Math.min(Math.max(0, typeof at === 'string' ? this.#place(at) : Number(at) || 0), this.#length())
    this.#render(this.#now)
    return this
  }
  pause(at?: number): this {
    return at === undefined ? this : this.seek(at)
  }
  // Nothing runs by itself, so there is nothing to stop.
  kill = () => this

  // Returns all pieces, with their starts in the time of the outermost timeline.
  #all(from = 0): Piece[] {
    return [
      ...this.#pieces.map(piece => (from ? { ...piece, begin: piece.begin + from } : piece)),
      ...this.#children.flatMap(({ line, begin }) => line.#all(from + begin)),
    ]
  }
  #calls(): (() => void)[] {
    return [...this.#children.flatMap(({ line }) => line.#calls()), ...this.#updates, this.told.onUpdate].filter(
      Boolean,
    )
  }

  // Each piece starts with the value at the end of the previous one.
  #prepare() {
    const ready: Ready = (this.#ready = new Map())
    const pieces = this.#all().sort((a, b) => a.begin - b.begin)
    const ends = new Map<Target, Map<string, unknown>>()
    for (const piece of pieces) {
      const { target, index } = piece,
        value = (given: unknown) => (typeof given === 'function' ? given(index, target, [target]) : given)
      const members = ready.get(target) ?? new Map<string, { own: unknown; pieces: Piece[] }>(),
        reached = ends.get(target) ?? new Map<string, unknown>()
      ready.set(target, members)
      ends.set(target, reached)
      const from = new Map(piece.from && membersOf(target, piece.from)),
        to = new Map(piece.to && membersOf(target, piece.to))
      for (const name of new Set([...from.keys(), ...to.keys()])) {
        const own = members.get(name)?.own ?? ownValue(target, name),
          before = reached.has(name) ? reached.get(name) : own,
          start = from.has(name) ? settled(target, name, value(from.get(name)), before) : before,
          end = to.has(name) ? settled(target, name, value(to.get(name)), start) : before
        piece.mixes.set(name, mixOf(target, name, start, end))
        reached.set(name, piece.yoyo && piece.repeat % 2 ? start : end)
        const member = members.get(name) ?? { own, pieces: [] }
        member.pieces.push(piece)
        members.set(name, member)
      }
    }
    return ready
  }

  #render(time: number) {
    for (const [target, members] of this.#ready ?? this.#prepare())
      for (const [name, { own, pieces }] of members) {
        const piece = pieces.findLast(({ begin }) => begin <= time + 1e-9) ?? pieces[0]!,
          value = piece.mixes.get(name)!(partOf(piece, time))
        put(target, name, snapped(value, piece.snap, name), own ?? 0)
      }
    for (const call of this.#calls()) call()
  }

  // Sets the final values at once, as if they were the targets' own.
  apply(): this {
    for (const [target, members] of this.#prepare())
      for (const [name, { pieces }] of members) put(target, name, pieces[0]!.mixes.get(name)!(1))
    return this
  }
}

function partOf({ begin, duration, repeat, pause, yoyo, ease }: Piece, time: number): number {
  const gone = time - begin
  if (gone < -1e-9) return ease(0)
  if (duration <= 0) return 1
  const round = duration + pause,
    turns = repeat < 0 ? Infinity : repeat,
    turn = Math.min(turns, Math.floor((gone + 1e-9) / round)),
    part = Math.min(1, Math.max(0, (gone - turn * round) / duration))
  return ease(yoyo && turn % 2 ? 1 - part : part)
}
