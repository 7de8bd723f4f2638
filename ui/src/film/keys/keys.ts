// Creates the commands for editing many keys at once. Has no state, so tests can run it.
import { newInterp, type InterpType } from './curves'
import {
  isInSpace,
  isLayer,
  keysOf,
  pathName,
  pathOf,
  wordOf,
  type Key,
  type Layer,
  type Owner,
  type Value,
} from '../document/document'
import { holdStill, keyAt, makeWay } from '../edits/edits'
import { keysAlong, suitOthers, type Channel } from '../edits/letters'
import type { Command } from '../document/command'

export interface KeyRef {
  owner: string
  prop: string
  time: number
}
export const refId = ({ owner, prop, time }: KeyRef) => `${owner} ${prop} ${time}`

// The selected keys of one property.
export interface Chosen {
  owner: Owner
  prop: string
  keys: Key[]
  picked: Key[]
  speed?: number // how fast their own time runs
}

// The properties .x, .y and .z share a row, as in the inspector. So do all letters with the same property.
export function rowOf(name: string): string {
  const { prop, sub } = pathOf({ id: '' }, name)
  return (sub ? '글자 · ' : '') + prop.replace(/\.[xyz]$/, '')
}
// Returns how many keys users see, who have one diamond in a row for all of its properties.
export const countKeys = (list: Chosen[]): number =>
  new Set(list.flatMap(({ owner, prop, picked }) => picked.map(({ time }) => `${owner.id} ${rowOf(prop)} ${time}`)))
    .size

export function chosen(refs: KeyRef[], ownerOf: (id: string) => Owner | undefined): Chosen[] {
  const groups = new Map<string, Chosen>()
  for (const { owner: id, prop, time } of refs) {
    const name = `${id} ${prop}`
    let group = groups.get(name)
    if (!group) {
      const owner = ownerOf(id)
      if (!owner) continue
      groups.set(name, (group = { owner, prop, keys: keysOf(owner, prop), picked: [] }))
    }
    const key = keyAt(group.keys, time)
    if (key) group.picked.push(key)
  }
  return [...groups.values()].filter(({ picked }) => picked.length)
}

// Returns how far the selected keys can move towards the start.
export const earliest = (list: Chosen[]) =>
  Math.min(...list.flatMap(({ picked, speed = 1 }) => (speed > 0 ? picked.map(key => key.time / speed) : [Infinity])))

// Moves keys in time. They replace keys at the same times, and `copy` keeps the old ones.
export function movedKeys({ keys, picked, speed = 1 }: Chosen, by: number, copy = false): Key[] {
  const gone = new Set(copy ? [] : picked)
  const next = picked.map(key => ({ ...key, time: Math.max(0, key.time + by * speed) }))
  const taken = new Set(next.map(key => Math.round(key.time * 1e6)))
  return [...keys.filter(key => !gone.has(key) && !taken.has(Math.round(key.time * 1e6))), ...next].sort(
    (a, b) => a.time - b.time,
  )
}
export function moveKeys(list: Chosen[], by: number, copy = false): Command[] {
  return list.map((one): Command => {
    const keys = movedKeys(one, by, copy)
    if (one.picked.length === 1 && keys.length === one.keys.length && !copy)
      return {
        op: 'move_key',
        path: pathOf(one.owner, one.prop),
        time: one.picked[0]!.time,
        to: Math.max(0, one.picked[0]!.time + by * (one.speed ?? 1)),
      }
    return { op: 'set_channel', path: pathOf(one.owner, one.prop), keys }
  })
}
// A number set at a selected key moves the other selected keys of its property by the same amount, as in the curves.
export function raiseOthers(
  list: Chosen[],
  owner: Owner,
  prop: string,
  value: Value,
  time: number,
  [min, max]: [number, number],
): Command[] {
  const picked = list.find(one => one.owner.id === owner.id && one.prop === prop)?.picked ?? []
  const here = keyAt(picked, time)
  if (typeof value !== 'number' || typeof here?.value !== 'number' || value === here.value) return []
  const by = value - here.value
  return picked
    .filter(key => key !== here)
    .map(key => {
      const next = Number(((key.value as number) + by).toPrecision(12))
      return { op: 'set_key', path: pathOf(owner, prop), time: key.time, value: Math.min(max, Math.max(min, next)) }
    })
}
export const removeKeys = (list: Chosen[], now: (one: Chosen) => Value): Command[] =>
  list.flatMap(one =>
    one.picked.length === one.keys.length
      ? holdStill(one.owner, one.prop, now(one))
      : one.picked.map(({ time }) => ({ op: 'remove_key', path: pathOf(one.owner, one.prop), time })),
  )

const plain = new Set(['hold'])
const turning = new Set(['hold', 'linear', 'smooth', 'bezier', 'elastic', 'spring', 'spring_fit'])
// Texts and switches can only jump. Only numbers can have value curves.
export const canGo = (key: Key, type: string) =>
  typeof key.value === 'number' ||
  (typeof key.value === 'boolean' || (typeof key.value === 'object' && 'text' in key.value) ? plain : turning).has(type)

// The easing belongs to the key at its start. If only the last key is selected, the easing before it is meant.
export const waysOf = (list: Chosen[]): Chosen[] =>
  list.map(one =>
    one.keys.length > 1 && one.picked.length === 1 && one.picked[0] === one.keys.at(-1)
      ? { ...one, picked: [one.keys.at(-2)!] }
      : one,
  )
export const setInterp = (list: Chosen[], type: InterpType): Command[] =>
  list.flatMap(one =>
    one.picked
      .filter(key => canGo(key, type))
      .map(key => ({
        op: 'set_key_interp',
        path: pathOf(one.owner, one.prop),
        time: key.time,
        interp: newInterp(type, key, one.keys[one.keys.indexOf(key) + 1]),
      })),
  )
export const setTangent = (list: Chosen[], tangent: NonNullable<Key['tangent']>): Command[] =>
  list.flatMap(one =>
    one.picked.map(({ time }) => ({ op: 'set_key_tangent', path: pathOf(one.owner, one.prop), time, tangent })),
  )

// Copied keys with their owner and their distance from the first one.
export interface CopiedKeys {
  kind: string | null
  owner: string
  text: string // of the owner, for the keys of its letters
  prop: string
  after: number
  keys: Key[]
}
export function copyKeys(list: Chosen[]): CopiedKeys[] {
  const first = Math.min(...list.flatMap(({ picked }) => picked.map(key => key.time)))
  return list.map(({ owner, prop, picked }) => {
    const keys = [...picked].sort((a, b) => a.time - b.time)
    const about = { kind: isLayer(owner) ? null : owner.kind, owner: owner.id, text: wordOf(owner.props?.text) }
    return { ...about, prop, after: keys[0]!.time - first, keys }
  })
}
const isOfLetters = ({ prop }: CopiedKeys) => prop.endsWith(']')

// If all letters of a text come in order, so do all letters of the text into which these keys are pasted.
function suitText(copied: CopiedKeys[], target: Layer): CopiedKeys[] {
  return [...new Set(copied.map(({ owner }) => owner))].flatMap(owner => {
    const own = copied.filter(one => one.owner === owner)
    const one = own[0]!
    const channels = own.map(({ prop, keys }): Channel => {
      const path = pathOf(target, prop)
      return { prop: path.prop, start: path.sub!.start, end: path.sub!.end, keys }
    })
    if (!suitOthers(channels, one.text)) return own
    const first = one.keys[0]!.time - one.after
    return keysAlong(channels, one.text, wordOf(target.props?.text)).map(({ prop, start, end, keys }) => ({
      ...one,
      prop: pathName({ prop, sub: { type: 'chars', start, end } }),
      after: keys[0]!.time - first,
      keys,
    }))
  })
}

// Pastes keys into the same properties of other layers. Keys of a part go to the same part, or to the first one of that
// kind.
export function pasteKeys(
  copied: CopiedKeys[],
  owners: Owner[],
  at: number,
  takes: (owner: Owner, prop: string) => boolean = () => true,
): Command[] {
  const paste = (target: Owner, { prop, after, keys }: CopiedKeys): Command[] => [
    ...makeWay(target, prop),
    { op: 'paste_keys', path: pathOf(target, prop), keys, at: at + after },
  ]
  const [letters, others] = [copied.filter(isOfLetters), copied.filter(one => !isOfLetters(one))]
  // Flat layers go into space with the keys that need it.
  const raised = owners
    .filter(isLayer)
    .filter(layer => !layer.transform_3d && copied.some(({ prop }) => isInSpace(prop) && takes(layer, prop)))
  return [
    ...raised.map(({ id }): Command => ({ op: 'set_layer', layer: id, transform_3d: {} })),
    ...others.flatMap(one => {
      const { kind, owner: id, prop } = one
      const fitting = owners.filter(
        owner => (isLayer(owner) ? kind === null : owner.kind === kind) && takes(owner, prop),
      )
      const own = fitting.find(owner => owner.id === id)
      const targets = own && fitting.length === 1 ? [own] : kind === null ? fitting : own ? [own] : fitting.slice(0, 1)
      return targets.flatMap(target => paste(target, one))
    }),
    ...owners.filter(isLayer).flatMap(layer =>
      suitText(letters, layer)
        .filter(({ prop }) => takes(layer, prop))
        .flatMap(one => paste(layer, one)),
    ),
  ]
}
