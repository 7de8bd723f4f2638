// Calculates a node's motion at a time of its top frame. Movement and rotation are added to the node's own values,
// scale and opacity multiply them, and size and corners replace them.
import { between, type BezierCurve } from '../../film/keys/curves'
import type { Interp } from '../../film/document/document'
import {
  type Ease,
  type Field,
  filledIn,
  type Key,
  type Motion,
  type Node,
  type Pair,
  type Preset,
  presets,
} from '../document/schema'
import { readPath } from '../picture/path'
import { pointAlong } from '../picture/stroke'

const ease_curves: Readonly<Record<Exclude<Ease, 'HOLD' | 'LINEAR'>, BezierCurve>> = {
  EASE_IN: [0.42, 0, 1, 1],
  EASE_OUT: [0, 0, 0.58, 1],
  EASE_IN_AND_OUT: [0.42, 0, 0.58, 1],
}
export function interpOf(ease: Ease = 'LINEAR'): Interp {
  if (ease === 'HOLD' || ease === 'LINEAR') return { type: ease.toLowerCase() } as Interp
  const [x1, y1, x2, y2] = ease_curves[ease]
  return { type: 'bezier', x1, y1, x2, y2 } as Interp
}

// Letters, words or lines that appear one after another.
export interface Stagger {
  by: 'letter' | 'word' | 'line'
  at: number
  duration: number
  move: (share: number) => [number, number]
  ease: Ease
}
export interface Pose {
  x: number
  y: number
  rotation: number
  scale: [number, number]
  opacity: number
  size: [number, number] // factors for its own size
  w?: number
  h?: number
  radius?: number
  stagger?: Stagger
}

const mix = (a: number, b: number, share: number) => a + (b - a) * share
export const eased = (ease: Ease | undefined, share: number) =>
  between({ time: 0, value: 0, interp: interpOf(ease) }, { time: 1, value: 1, interp: interpOf() }, share)

// Before the first key and after the last, a track keeps their value.
export function trackAt(keys: readonly Key[], time: number): number {
  const next = keys.findIndex(key => key.time > time)
  if (next === 0) return keys[0]!.value
  if (next < 0) return keys.at(-1)!.value
  const [from, to] = [keys[next - 1]!, keys[next]!]
  return mix(from.value, to.value, eased(from.ease, (time - from.time) / (to.time - from.time)))
}

// Returns when a unit begins and how long it takes. Each one begins when a quarter of the one before has passed.
export function turnOf(index: number, count: number, duration: number): { start: number; length: number } {
  const length = (duration * 4) / (count + 3)
  return { start: (index * length) / 4, length }
}
// Returns the state of a unit `at` ms into the preset.
export function staggered({ at, duration, move, ease }: Stagger, index: number, count: number) {
  const { start, length } = turnOf(index, count, duration)
  const share = eased(ease, Math.min(1, Math.max(0, (at - start) / length)))
  const [x, y] = move(share)
  return { x, y, opacity: Math.min(1, Math.max(0, share)) }
}

const along =
  (from: Pair, to: Pair) =>
  (share: number): [number, number] => [mix(from[0], to[0], share), mix(from[1], to[1], share)]

function addPreset(pose: Pose, preset: Preset, time: number) {
  const { start = 0, duration = 500 } = preset
  const share = Math.min(1, Math.max(0, (time - start) / duration))
  if (preset.style === 'Path') {
    const { path = '', ease = 'EASE_OUT' } = preset.props ?? {}
    const way = readPath(path)
    if (!way) return
    const [x, y] = pointAlong(way, eased(ease, share))
    pose.x += x
    pose.y += y
    return
  }
  if (preset.style === 'Opacity' || preset.style === 'Rotation') {
    const { from, to, ease } = filledIn(preset.props ?? {}, presets[preset.style])
    const value = mix(from, to, eased(ease, share))
    if (preset.style === 'Opacity') pose.opacity *= value
    else pose.rotation += value
    return
  }
  const { from, to, ease } = filledIn(preset.props ?? {}, presets[preset.style]) as {
    from: Pair
    to: Pair
    ease: Ease
  }
  const move = along(from, to)
  if (preset.style === 'TextStagger') {
    pose.stagger = { by: preset.props?.by ?? 'letter', at: time - start, duration, move, ease }
    return
  }
  const [x, y] = move(eased(ease, share))
  if (preset.style === 'Position') {
    pose.x += x
    pose.y += y
  } else {
    const by = preset.style === 'Scale' ? pose.scale : pose.size
    by[0] *= x
    by[1] *= y
  }
}

const fields: Readonly<Record<Field, (pose: Pose, value: number) => void>> = {
  OPACITY: (pose, value) => {
    pose.opacity *= value
  },
  TRANSLATION_X: (pose, value) => {
    pose.x += value
  },
  TRANSLATION_Y: (pose, value) => {
    pose.y += value
  },
  SCALE_X: (pose, value) => {
    pose.scale[0] *= value
  },
  SCALE_Y: (pose, value) => {
    pose.scale[1] *= value
  },
  ROTATION: (pose, value) => {
    pose.rotation += value
  },
  WIDTH: (pose, value) => {
    pose.w = Math.max(0, value)
  },
  HEIGHT: (pose, value) => {
    pose.h = Math.max(0, value)
  },
  CORNER_RADIUS: (pose, value) => {
    pose.radius = Math.max(0, value)
  },
}

export function poseAt(motion: Motion, time: number): Pose {
  const pose: Pose = { x: 0, y: 0, rotation: 0, scale: [1, 1], opacity: 1, size: [1, 1] }
  for (const [field, keys] of Object.entries(motion.tracks ?? {}) as [Field, readonly Key[]][])
    if (keys.length) fields[field](pose, trackAt(keys, time))
  for (const preset of motion.presets ?? []) addPreset(pose, preset, time)
  pose.opacity = Math.min(1, Math.max(0, pose.opacity))
  return pose
}

export const moves = (node: Node) =>
  !!node.motion && !!(Object.keys(node.motion.tracks ?? {}).length || node.motion.presets?.length)

// Returns the node's record at a time. What a record can't express (scale, letters one by one) is in the pose.
export function posed<N extends Node>(node: N, time: number | undefined): { node: N; pose?: Pose } {
  if (time === undefined || !moves(node)) return { node }
  const pose = poseAt(node.motion!, time)
  const { x = 0, y = 0, rotation = 0, opacity = 1 } = node
  const own: Record<string, unknown> = {
    ...node,
    x: x + pose.x,
    y: y + pose.y,
    rotation: rotation + pose.rotation,
    opacity: opacity * pose.opacity,
  }
  if (node.kind !== 'group') {
    const w = node.w ?? 100,
      h = node.h ?? 100
    own.w = (pose.w ?? w) * Math.abs(pose.size[0])
    own.h = (pose.h ?? h) * Math.abs(pose.size[1])
    if (pose.radius !== undefined && node.kind !== 'text') own.radius = pose.radius
  }
  return { node: own as N, pose }
}
