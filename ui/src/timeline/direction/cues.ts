// Finds the moments of a film that need sound effects, and a sound for each.
import { bezierAt } from '../../frames/player/transform'
import { isCaption } from '../scene/clips'
import type { TimelineModule } from '../scene/modules'
import type { Clip, Scene, Transition } from '../scene/scene'

export const densities = { few: 1, normal: 2, rich: 3 } as const
export type Density = keyof typeof densities
export interface Cue {
  frame: number
  weight: 1 | 2 | 3 // the lowest density at which it is used
  trigger: string // the transition or module that causes it
  clip: string
  what: string
  sound: string // used unless the user has chosen another sound for this trigger
}

// ---- Transitions

const cuts: Record<Transition['kind'], string> = {
  dissolve: 'whoosh-soft',
  'dip-black': 'sub-bass',
  'dip-white': 'shutter',
  push: 'whoosh-heavy',
  slide: 'whoosh-soft',
  wipe: 'swish-fast',
  iris: 'whoosh-soft',
  'zoom-in': 'zoom-in',
  'zoom-out': 'zoom-out',
  blur: 'whoosh-soft',
}

// ---- Modules: when something happens in them, in seconds of their own time

// without a trigger, the module itself is used
type Moment = [seconds: number, sound: string, weight: Cue['weight'], trigger?: string]
type Moments = (value: (key: string) => number, length: number, lines: number) => Moment[]
const turns = (every: number, count: number, sound: string, weight: Cue['weight'], first = 0): Moment[] =>
  every > 0 ? Array.from({ length: Math.min(60, count) }, (_, at) => [first + at * every, sound, weight]) : []

const moments: Record<string, Moments> = {
  'cam-punch-in': value => [[value('at') + value('time'), 'zoom-in', 1]],
  'cam-crash-zoom': value => [[value('at') + value('time'), 'impact', 1]],
  'cam-whip-pan': (_, length) => [[length / 2, 'swish-fast', 1]],
  'cam-roll-cut': (_, length) => [[length / 2, 'whoosh-heavy', 1]],
  'cam-target': value => [[value('at') + value('time') / 2, 'whoosh-soft', 2]],
  'cam-robo': (_, length, lines) => turns(length / Math.max(1, lines), lines - 1, 'swish-fast', 3, length / lines),
  logo: () => [[0, 'impact', 1]],
  'notice-card': () => [[0, 'ding', 2]],
  light: () => [[0, 'shimmer', 2]],
  counter: value => [[value('time'), 'pop', 2]],
  field: value => [[value('delay'), 'typing', 2]],
  'code-window': () => [[0, 'typing', 2]],
  'big-letters': (value, _, lines) => turns(value('every'), lines, 'pop', 2),
  drawers: (value, _, lines) => turns(value('every'), lines, 'swish-fast', 2, value('closed')),
  wheel: (value, length) => turns(value('every'), Math.ceil(length / value('every')), 'tick', 3),
  checklist: (value, _, lines) => turns(value('every'), lines, 'tick', 3),
}
const silent = new Set(['wireframe-slot-box', 'basic-pattern', 'basic-shape', 'basic-path'])

const linesIn = (module: TimelineModule | undefined, params: Clip['params']) => {
  const field = module?.params_schema.find(({ field_type }) => field_type === 'textarea')
  return field ? `${params[field.key] ?? ''}`.split('\n').filter(line => line.trim()).length : 0
}

function momentsOf(clip: Clip, module: TimelineModule | undefined, fps: number): Moment[] {
  const params = { ...module?.default_params, ...clip.params }
  const value = (key: string) => Number(params[key]) || 0
  const length = (clip.end_frame - clip.start_frame) / fps
  // All modules with a tap have this value, and a tap always sounds the same.
  const taps: Moment[] = typeof params.press === 'number' ? [[params.press, 'click', 2, 'tap']] : []
  const own = moments[clip.module_id]?.(value, length, linesIn(module, params))
  if (own || clip.kind === 'camera' || silent.has(clip.module_id)) return [...(own ?? []), ...taps]
  if (clip.kind === 'transition') return [[length / 2, 'whoosh-soft', 1]]
  return [[0, clip.kind === 'three-3d' ? 'whoosh-soft' : 'pop-soft', clip.kind === 'vfx-shader' ? 3 : 2], ...taps]
}

// ---- Movements by keys: when they are fastest

function movements(clip: Clip): number[] {
  const moving = clip.keyframes.filter(({ prop }) => prop !== 'volume' && prop !== 'opacity')
  return moving.flatMap(key => {
    const next = moving.filter(({ prop, frame }) => prop === key.prop && frame > key.frame)
    if (!next.length) return []
    const to = next.reduce((a, b) => (a.frame < b.frame ? a : b))
    const way =
      Math.abs(to.value - key.value) / (key.prop === 'x' || key.prop === 'y' ? 60 : key.prop === 'rotation' ? 15 : 0.1)
    if (way < 1) return []
    const curve = key.bezier ?? [0.16, 1, 0.3, 1]
    const steps = Array.from({ length: 16 }, (_, at) => bezierAt(curve, (at + 1) / 16) - bezierAt(curve, at / 16))
    return [Math.round(key.frame + ((steps.indexOf(Math.max(...steps)) + 0.5) / 16) * (to.frame - key.frame))]
  })
}

// ---- All moments

const least = 0.14 // seconds between two effects; if they are closer, they sound like a single noise

export function cuesOf(
  { tracks, fps, total_frames }: Pick<Scene, 'tracks' | 'fps' | 'total_frames'>,
  moduleOf: (clip: Clip) => TimelineModule | undefined,
  density: Density = 'normal',
): Cue[] {
  const all = tracks.flatMap((clip): Cue[] => {
    if (clip.muted || clip.kind === 'audio' || isCaption(clip)) return []
    const cue = (frame: number, trigger: string, what: string, sound: string, weight: Cue['weight']): Cue => ({
      ...{ frame: Math.round(frame), trigger, what, weight },
      ...{ clip: clip.id, sound: `sfx:${sound}` },
    })
    const { transition_in: cut, module_id, label, start_frame: start } = clip
    const joined = cut ? [cue(start, cut.kind, '전환', cuts[cut.kind], 1)] : []
    const moved = movements(clip).map(frame => cue(frame, 'movement', `움직임: ${label}`, 'swish-fast', 3))
    if (clip.kind === 'media') return [...joined, ...moved]
    const module = moduleOf(clip)
    const own = momentsOf(clip, module, fps)
      .map(([seconds, ...rest]) => [start + (seconds - (clip.source_offset ?? 0)) * fps, ...rest] as const)
      .filter(([frame]) => frame > start - 0.5 && frame < clip.end_frame)
      // If a clip appears by a transition, that has its own sound.
      .filter(([frame]) => !cut || frame > start + cut.frames / 2)
      .map(([frame, sound, weight, trigger = module_id]) => cue(frame, trigger, module?.title ?? label, sound, weight))
    return [...joined, ...own, ...moved]
  })
  const wanted = all.filter(({ weight, frame }) => weight <= densities[density] && frame >= 0 && frame < total_frames)
  const kept: Cue[] = []
  for (const cue of wanted.sort((a, b) => a.weight - b.weight || a.frame - b.frame))
    if (kept.every(({ frame }) => Math.abs(frame - cue.frame) >= least * fps)) kept.push(cue)
  return kept.sort((a, b) => a.frame - b.frame)
}
