// Reads a node's keys and presets, and makes the commands that set them.
import type { Command } from '../document/commands'
import { share, valueOf, type Field, type Key, type Node, type Preset } from '../document/schema'
import { trackAt } from './sample'

interface FieldLook {
  label: string
  unit: string
  scale: number
  min: number
  max?: number
  rest: (node: Node) => number
}
const sizeOf = (member: 'w' | 'h') => (node: Node) => (node.kind === 'group' ? 0 : valueOf(node, member))
export const fieldLooks: Readonly<Record<Field, FieldLook>> = {
  TRANSLATION_X: { label: '위치 X', unit: 'px', scale: 1, min: -Infinity, rest: () => 0 },
  TRANSLATION_Y: { label: '위치 Y', unit: 'px', scale: 1, min: -Infinity, rest: () => 0 },
  SCALE_X: { label: '크기 X', unit: '%', scale: 100, min: -Infinity, rest: () => 1 },
  SCALE_Y: { label: '크기 Y', unit: '%', scale: 100, min: -Infinity, rest: () => 1 },
  ROTATION: { label: '회전', unit: '°', scale: 1, min: -Infinity, rest: () => 0 },
  OPACITY: { label: '불투명도', unit: '%', scale: 100, min: share.min, max: share.max, rest: () => 1 },
  WIDTH: { label: '너비', unit: 'px', scale: 1, min: 0, rest: sizeOf('w') },
  HEIGHT: { label: '높이', unit: 'px', scale: 1, min: 0, rest: sizeOf('h') },
  CORNER_RADIUS: {
    label: '모서리',
    unit: 'px',
    scale: 1,
    min: 0,
    rest: node => ('radius' in node && typeof node.radius === 'number' ? node.radius : 0),
  },
}
export const fieldsOf = (node: Node) => (Object.keys(fieldLooks) as Field[]).filter(field => fits(node, field))
const fits = (node: Node, field: Field) =>
  !(node.kind === 'group' && /WIDTH|HEIGHT|RADIUS/.test(field)) &&
  !(field === 'CORNER_RADIUS' && (node.kind === 'text' || (node.kind === 'shape' && node.shape === 'ellipse')))

const frame = 17 // ms; keys closer than this count as one
export const keysOf = (node: Node, field: Field): readonly Key[] => node.motion?.tracks?.[field] ?? []
export const keyAt = (keys: readonly Key[], time: number) => keys.find(key => Math.abs(key.time - time) < frame)
// Adds a key, replacing one at the same time.
export function withKey(keys: readonly Key[], time: number, value: number): Key[] {
  const at = Math.round(time)
  const old = keyAt(keys, at)
  return [
    ...keys.filter(key => key !== old),
    { ...old, time: old?.time ?? at, value: Number(value.toFixed(4)) + 0 },
  ].sort((a, b) => a.time - b.time)
}
export const fieldValueAt = (node: Node, field: Field, time: number) =>
  keysOf(node, field).length ? trackAt(keysOf(node, field), time) : fieldLooks[field].rest(node)

export const setTrack = (node: Node, field: Field, keys: readonly Key[]): Command => ({
  op: 'set',
  ids: [node.id],
  props: { motion: { tracks: { [field]: keys.length ? keys : null } } },
})
export const setKey = (node: Node, field: Field, time: number, value: number) =>
  setTrack(node, field, withKey(keysOf(node, field), time, value))
export function toggleKey(node: Node, field: Field, time: number): Command {
  const keys = keysOf(node, field)
  const here = keyAt(keys, time)
  return here
    ? setTrack(
        node,
        field,
        keys.filter(key => key !== here),
      )
    : setKey(node, field, time, fieldValueAt(node, field, time))
}
// Moves or copies keys by a drag, within the frame's time. They replace those on which they land.
export function movedKeys(
  keys: readonly Key[],
  moved: ReadonlySet<number>,
  by: number,
  length: number,
  copy = false,
): Key[] {
  const next = keys.map((key, at) =>
    moved.has(at) ? { ...key, time: Math.round(Math.max(0, Math.min(length, key.time + by))) } : key,
  )
  const taken = new Map(keys.filter((_, at) => copy || !moved.has(at)).map(key => [key.time, key]))
  for (const [at, key] of next.entries()) if (moved.has(at)) taken.set(key.time, key)
  return [...taken.values()].sort((a, b) => a.time - b.time)
}

export const presetsOf = (node: Node): readonly Preset[] => node.motion?.presets ?? []
export const setPresets = (node: Node, presets: readonly Preset[]): Command => ({
  op: 'set',
  ids: [node.id],
  props: { motion: { presets } },
})
export const spanOf = ({ start = 0, duration = 500 }: Preset): [number, number] => [start, start + duration]
