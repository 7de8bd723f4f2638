// Turns a template with the user's words, pictures, brand and aspect ratio into a scene of the timeline. The result
// doesn't depend on the template any more; it is a film like any other.
import { modules } from '../frames/modules'
import type { Module } from '../frames/player/protocol'
import { newClip } from '../timeline/scene/edits/media'
import { blank } from '../timeline/scene/opening'
import type { Bezier, Clip, ClipKind, KeyCurve, Key, Scene as Film, Screen } from '../timeline/scene/scene'
import { musicKey } from '../sound/sounds'
import { readableOn } from '../brand/contrast'
import { isColor, type Kit } from '../brand/kit'
import { usesOf, type Use } from '../brand/uses'
import {
  forms,
  type At,
  type Cue,
  type Ease,
  type Form,
  type Piece,
  type Ratio,
  type Said,
  type Words,
  type Slots,
  type Stage,
  type State,
  type Template,
} from './form'
import { paletteOf, type Palette } from './palette'
import { sizeWithin } from './pieces'
import { around, boxOf, type Box, type Size } from './place'

const fps = 30
const sizes: Record<Ratio, [number, number]> = {
  '9:16': [1080, 1920],
  '4:5': [1080, 1350],
  '1:1': [1080, 1080],
  '16:9': [1920, 1080],
}

export interface Choice {
  said: Words
  ratio: Ratio
  kit: Pick<Kit, 'colors' | 'font' | 'body_font'>
  title?: string
}
export interface Placed extends Cue {
  frame: number
}
export interface Built {
  scene: Film
  sounds: Placed[]
  songs: Song[]
}

// ---- Choosing the scenes and their times

export interface Part {
  name: string
  at: number // seconds
  seconds: number
  index: number // index in the template
}
export function partsOf({ scenes, takes }: Template, said: Words): Part[] {
  const long = scenes.map(({ seconds }) => (typeof seconds === 'number' ? seconds : seconds(said as Said<Slots>)))
  const stays = scenes.map(({ needs = [] }, at) => !!long[at] && needs.every(slot => said[slot]?.length))
  if (!stays.includes(true)) stays.fill(true)
  long.forEach((seconds, at) => {
    if (stays[at]) return
    // The last scene begins with the music's last chord, so the time goes to a scene before it.
    const heirs = scenes.map((_, index) => index).filter(index => stays[index])
    const heir =
      heirs.find(index => scenes[index]!.name === takes) ??
      heirs.find(index => index > at && index < scenes.length - 1) ??
      heirs.findLast(index => index < at) ??
      heirs[0]!
    long[heir]! += seconds
  })
  let at = 0
  return scenes.flatMap(({ name }, index) => {
    if (!stays[index]) return []
    const part = { name, at, seconds: long[index]!, index }
    at += part.seconds
    return [part]
  })
}

// ---- Music

export interface Song {
  key: string
  from: number // in frames
  to: number
}
// A mood without a length is made as long as needed, so that it ends with the film.
function songsOf({ music, scenes }: Template, parts: Part[], whole: number): Song[] {
  const begins = Object.entries(typeof music === 'string' ? { '': music } : music).map(([scene, key]) => {
    const first = scenes.findIndex(({ name }) => name === scene)
    return { key, from: Math.round((parts.find(({ index }) => index >= first) ?? parts[0]!).at * fps) }
  })
  return begins.flatMap(({ key, from }, at) => {
    const to = begins[at + 1]?.from ?? whole,
      [, mood = '', length] = key.split(':')
    return to > from ? [{ key: length ? key : musicKey(mood, (to - from) / fps), from, to }] : []
  })
}

// ---- Colours and lengths in modules

const known = new Map<string, Module & { title: string }>(modules.map(module => [module.id, module]))
// Values that are lengths, in hundredths of the size that the module draws in. Some modules use one of these names for
// a ratio.
const lengths = /^(size|wordSize|nameSize|width|height|radius|strokeWidth|stroke|distance|dash|gap|maskSize|sun)$/
const shares = new Set(['button radius', 'bars gap', 'big-letters size', 'light size'])
const isLength = (module: string, key: string) => lengths.test(key) && !shares.has(`${module} ${key}`)

function valuesFor(piece: Piece, colors: Palette, kit: Choice['kit'], unit: number): Record<string, unknown> {
  const { module, params } = piece
  const values: Record<string, unknown> = {}
  for (const { key, default_value } of known.get(module)?.params_schema ?? [])
    values[key] = key === 'leave' ? false : /^(enter|exit)Kind$/.test(key) ? '없음' : default_value
  Object.assign(values, params)
  const keys = Object.keys(values).filter(key => isColor(values[key]))
  for (const [key, use] of usesOf(module, keys, values.bgOpacity !== 0))
    if (params[key] === undefined) values[key] = colorFor(use, key, values, colors)
  const plain = kit.body_font || 'Pretendard'
  if (values.font === 'plain') values.font = plain
  if ('smallFont' in values) values.smallFont = plain
  for (const [key, value] of Object.entries(values))
    if (typeof value === 'number' && isLength(module, key)) values[key] = rounded(value / unit, 100)
  return values
}
function colorFor({ role, on, words }: Use, key: string, values: Record<string, unknown>, colors: Palette): unknown {
  const behind = on && values[on]
  if (role === 'own' || key === 'paperColor') return values[key] // paper has the same colour in every brand
  if (role === 'card') return colors.card
  if (isColor(behind)) {
    const first = role === 'text' ? [colors.background, colors.text] : [colors[role]]
    return readableOn(behind, [...first, colors.text, colors.background])
  }
  return words && role === 'accent' ? colors.mark : words && role === 'second' ? colors.quiet : colors[role]
}
const rounded = (value: number, steps: number) => Math.round(value * steps) / steps

// ---- Motion

const eases: Record<Ease, Bezier> = {
  out: [0.16, 1, 0.3, 1],
  both: [0.76, 0, 0.24, 1],
  in: [0.6, 0, 0.9, 0.3],
  back: [0.34, 1.4, 0.64, 1],
  even: [0, 0, 1, 1],
}
// Values of modules only support one smooth curve, so everything that moves with them uses the same.
const smooth: Bezier = [1 / 3, 0, 2 / 3, 1]

const places = ['x', 'y', 'scale', 'stretch', 'turn', 'opacity']
type Way = [name: string, prop: Key['prop'], value: (state: State) => number | undefined]

function keysOf(piece: Piece, frameOf: (at: number) => number, unit: number, middle: { x: number; y: number }): Key[] {
  const { keys = [] } = piece
  const own = keys.some(([, state]) => Object.keys(state).some(name => !places.includes(name)))
  const flat = !keys.some(([, state]) => state.stretch !== undefined)
  const ways: Way[] = [
    ['x', 'x', ({ x }) => (x !== undefined ? rounded((middle.x + x) * unit, 10) : undefined)],
    ['y', 'y', ({ y }) => (y !== undefined ? rounded((middle.y + y) * unit, 10) : undefined)],
    ...(flat
      ? ([['scale', 'scale', ({ scale }) => scale]] as Way[])
      : ([
          ['scale', 'scaleX', ({ scale }) => scale],
          ['stretch', 'scaleY', ({ scale = 1, stretch }) => (stretch === undefined ? undefined : scale * stretch)],
        ] as Way[])),
    ['turn', 'rotation', ({ turn }) => turn],
    ['opacity', 'opacity', ({ opacity }) => opacity],
  ]
  return ways.flatMap(([, prop, valueOf]) => {
    const made: Key[] = []
    for (const [at, state, ease = 'out'] of keys) {
      const value = valueOf(state)
      if (value === undefined) continue
      const before = made.at(-1)
      if (before) before.bezier = ease === 'even' ? eases.even : own ? smooth : eases[ease]
      made.push({ frame: frameOf(at), prop, value })
    }
    return made
  })
}

function curvesOf({ keys = [], module }: Piece, timeOf: (at: number) => number, unit: number): KeyCurve[] {
  const names = new Set(keys.flatMap(([, state]) => Object.keys(state)).filter(name => !places.includes(name)))
  return [...names].map(id => {
    const here = keys.filter(([, state]) => state[id] !== undefined)
    const points = here.map(([at, state], index) => ({
      time: rounded(timeOf(at), 1e4),
      ease: (here[index + 1]?.[2] === 'even' ? 'linear' : 'smooth') as 'linear' | 'smooth',
      value: rounded(isLength(module, id) ? state[id]! / unit : state[id]!, 100),
    }))
    return { id, group: '', kind: 'param', dataType: 'number', points }
  })
}

// ---- Clips

interface Here {
  film: Film
  size: Size
  part: Part
  last: boolean
  colors: Palette
  kit: Choice['kit']
}

// A text that is too long for its place shrinks by itself, but only to half its size. This does the rest.
function smaller({ module, params }: Piece, room: Box) {
  const { text, size, leading } = params as { text: string; size: number; leading: number }
  return module === 'basic-text' && { size: Math.min(size, 1.5 * sizeWithin(text, room, leading, size)) }
}

function clipOf(piece: Piece, { film, size, part, last, colors, kit }: Here): Clip | undefined {
  const { module, spot, own, room, from = 0, until = 0, skip = 0, look, turn, opacity, scale } = piece
  const frameOf = (at: number) => Math.round((part.at + at) * fps)
  const start = Math.max(0, frameOf(from)),
    end = Math.min(film.total_frames, frameOf(part.seconds + until))
  if (end <= start) return undefined
  const pixels = film.width / size.W
  const wanted = boxOf(spot, size),
    box = own
      ? room
        ? around(wanted)
        : wanted
      : { x: wanted.x + wanted.w / 2 - size.W / 2, y: wanted.y + wanted.h / 2 - size.H / 2, w: size.W, h: size.H }
  const unit = own ? Math.min(box.w, box.h) / 100 : 1
  const pivot = piece.around && [(piece.around[0] - box.x) / box.w, (piece.around[1] - box.y) / box.h]
  const anchor = pivot ?? piece.anchor
  const middle = { x: box.x + box.w / 2 - size.W / 2, y: box.y + box.h / 2 - size.H / 2 }
  const kind = (module === 'media' ? 'media' : (known.get(module)?.kind ?? 'ui-component')) as ClipKind
  const goes = last || until > 0 || module === 'media' || kind === 'camera' ? 0 : 0.15
  const { fadeIn = 0, fadeOut = goes } = piece
  const drawn = {
    ...piece,
    params: {
      ...(module === 'basic-shape' && { width: wanted.w, height: wanted.h }),
      ...piece.params,
      ...smaller(piece, wanted),
    },
  }
  const curves = curvesOf(piece, at => (frameOf(at) - start) / fps + skip, unit)
  return {
    ...newClip(kind, module, piece.label ?? known.get(module)?.title ?? module, start, end),
    transform: {
      x: rounded(middle.x * pixels, 10),
      y: rounded(middle.y * pixels, 10),
      ...(own && { widthPct: rounded((100 * box.w) / size.W, 1e3), heightPct: rounded((100 * box.h) / size.H, 1e3) }),
      ...(turn && { rotation: turn }),
      ...(opacity !== undefined && { opacity }),
      ...(scale && { scaleX: scale, scaleY: scale }),
      ...(anchor && { anchorX: anchor[0], anchorY: anchor[1] }),
    },
    keyframes: keysOf(piece, frameOf, pixels, middle),
    params: {
      ...(module === 'media' ? piece.params : valuesFor(drawn, colors, kit, unit)),
      ...(curves.length && { __mivexStudio: { version: 1 as const, curves } }),
    },
    ...(look && {
      look: {
        ...look,
        ...(look.blur && { blur: look.blur * pixels }),
        ...(look.radius && { radius: look.radius * pixels }),
      },
    }),
    ...(fadeIn && { fade_in: Math.round(fadeIn * fps) }),
    ...(fadeOut && { fade_out: Math.round(fadeOut * fps) }),
    ...(skip && { source_offset: skip, source_span: skip + (end - start) / fps }),
  }
}

// Puts each clip above all earlier ones that it overlaps, on the lowest possible lane.
function layered(clips: Clip[]): Clip[] {
  const done: Clip[] = []
  for (const clip of clips) {
    const meets = (other: Clip) => other.start_frame < clip.end_frame && other.end_frame > clip.start_frame
    const layer =
      clip.kind === 'camera'
        ? clip.layer
        : 1 +
          Math.max(
            0,
            ...done
              .filter(meets)
              .filter(({ kind }) => kind !== 'camera')
              .map(({ layer }) => layer),
          )
    done.push({ ...clip, layer })
  }
  return done
}

// ---- Putting the film together

function stageOf(parts: Part[], at: number, { said, ratio, kit }: Choice): Stage<Slots> {
  const [width, height] = sizes[ratio],
    unit = Math.min(width, height) / 100
  return {
    say: said as Said<Slots>,
    c: paletteOf(kit.colors),
    ratio,
    W: width / unit,
    H: height / unit,
    seconds: parts[at]!.seconds,
    ...(at && { before: parts[at - 1]!.name }),
    until: scene => Math.max(0, (parts.find(({ name }) => name === scene)?.at ?? 0) - parts[at]!.at),
    at: ((usual: object, other: Partial<Record<Form, object>>) => ({ ...usual, ...other[forms[ratio]] })) as At,
  }
}

const screenId = (at: number) => `screen-${at + 1}`

export function buildTemplate(template: Template, choice: Choice): Built {
  const { ratio, kit, title = template.name } = choice,
    [width, height] = sizes[ratio]
  const parts = partsOf(template, choice.said),
    frameAt = (seconds: number) => Math.round(seconds * fps),
    whole = parts.at(-1)!
  const film: Film = {
    ...blank(title, width, height),
    fps,
    total_frames: frameAt(whole.at + whole.seconds),
    background_color: kit.colors.background,
    accent_color: kit.colors.accent,
    second_color: kit.colors.second,
    ...(kit.font && { font_family: kit.font }),
  }
  const clips: { clip: Clip; above: number }[] = [],
    sounds: Placed[] = []
  parts.forEach((part, at) => {
    const stage = stageOf(parts, at, choice),
      { pieces, sounds: cues = [] } = template.scenes[part.index]!
    const here: Here = { film, size: stage, part, last: part === whole, colors: stage.c, kit }
    for (const piece of pieces(stage)) {
      const clip = piece && clipOf(piece, here)
      // A clip that continues through other scenes belongs to the whole film.
      const own = clip && clip.end_frame - clip.start_frame < 1.5 * part.seconds * fps
      if (clip) clips.push({ clip: own ? { ...clip, screen_id: screenId(at) } : clip, above: piece.above ?? 0 })
    }
    for (const cue of typeof cues === 'function' ? cues(stage) : cues)
      sounds.push({ ...cue, frame: frameAt(part.at + cue.at) })
  })
  clips.sort((a, b) => a.above - b.above)
  const screens: Screen[] = parts.map(({ name, at, seconds }, index) => ({
    id: screenId(index),
    name,
    role: '',
    start_frame: frameAt(at),
    end_frame: frameAt(at + seconds),
    layout_preset: 'custom',
    transition_out: 'hard-cut',
    notes: '',
    accent: kit.colors.accent,
  }))
  return {
    scene: { ...film, screens, tracks: layered(clips.map(({ clip }) => clip)) },
    sounds,
    songs: songsOf(template, parts, film.total_frames),
  }
}

// Lists the fields that each scene shows first, because people fill them in scene by scene.
export function asksOf(template: Template, choice: Choice): { name: string; slots: string[] }[] {
  const parts = template.scenes.map(({ name }, index) => ({ name, at: index, seconds: 1, index }))
  const asked = new Set<string>()
  return template.scenes.map(({ name, needs = [], pieces }, at) => {
    const slots = new Set<string>()
    const ask = (slot: string) => {
      if (!asked.has(slot)) slots.add(slot)
      asked.add(slot)
    }
    needs.forEach(ask)
    const say = new Proxy(choice.said as Said<Slots>, {
      get(said, slot: string) {
        // If a later scene can't do without a field, it is shown there, even if this scene uses it too.
        if (!template.scenes.slice(at + 1).some(({ needs = [] }) => needs.includes(slot))) ask(slot)
        return said[slot]
      },
    })
    pieces({ ...stageOf(parts, at, choice), say })
    return { name, slots: Object.keys(template.slots).filter(slot => slots.has(slot)) }
  })
}
