// Notes in a film's layer what it was sent, as a short digest of each field. They later show who has changed what.
import type { Layer, Part, Range } from '../../film/document/document'
import { partsOf } from '../../film/document/document'
import { isRecord } from '../document/read'
import type { LetterKeys } from './keys'
import type { Fields } from './parts'

export type FilmLayer = Layer & {
  meta?: { origin?: { source: string; doc: string; node: string; part?: string }; data?: Record<string, string> }
  text_styles?: unknown[]
  char_channels?: LetterKeys[]
}

// Films store numbers and paths in a slightly different form than they were sent.
function plain(value: unknown): unknown {
  if (typeof value === 'number') return Math.round(value * 1e4) / 1e4 + 0
  if (Array.isArray(value)) return value.map(plain)
  if (!isRecord(value)) return value
  const isUsual = ([name, part]: [string, unknown]) =>
    ((name === 'in' || name === 'out') && String(part) === '0,0') || (name === 'tangent' && part === 'broken')
  return Object.fromEntries(
    Object.entries(value)
      .filter(entry => !isUsual(entry))
      .sort(([a], [b]) => (a < b ? -1 : 1))
      .map(([name, part]) => [name, plain(part)]),
  )
}
// Returns an empty text for a missing value.
export function digestOf(value: unknown): string {
  if (value === undefined) return ''
  const text = JSON.stringify(plain(value))
  let [a, b] = [0xdeadbeef, 0x41c6ce57]
  for (let at = 0; at < text.length; at++) {
    const code = text.charCodeAt(at)
    a = Math.imul(a ^ code, 2654435761)
    b = Math.imul(b ^ code, 1597334677)
  }
  return ((a ^ (b >>> 15)) >>> 1).toString(36)
}

export interface Notes {
  sent: Map<string, string>
  inside: string[] // digests of the layers that were sent inside it
  beside: readonly string[] // the other frames beside which it was placed
}

const max_text = 4000 // one note may have 4 KB,
const max_all = 32_000 // and all notes of a layer 32 KB
// Anything that doesn't fit counts as never sent.
function write(notes: Record<string, string>, name: string, words: readonly string[]) {
  let left = max_all - Object.entries(notes).reduce((sum, entry) => sum + entry.join('').length, 0)
  const texts: string[] = []
  for (const word of words) {
    if ((left -= word.length + 1) < 0) break
    if (texts.length && texts.at(-1)!.length + word.length < max_text) texts.push(`${texts.pop()} ${word}`)
    else texts.push(word)
  }
  texts.forEach((text, at) => {
    notes[`${name}-${at}`] = text
  })
}
function read(data: Record<string, string>, name: string): string[] {
  const words: string[] = []
  for (let at = 0; data[`${name}-${at}`]; at++) words.push(...data[`${name}-${at}`]!.split(' '))
  return words
}
export function notesOf(layer?: FilmLayer): Notes {
  const data = layer?.meta?.data ?? {}
  return {
    sent: new Map(read(data, 'sent').map(word => word.split(':') as [string, string])),
    inside: read(data, 'inside'),
    beside: read(data, 'beside'),
  }
}
// Keeps notes made by others.
export function withNotes(data: Record<string, string> = {}, { sent, inside, beside }: Notes): Record<string, string> {
  const notes = Object.fromEntries(Object.entries(data).filter(([name]) => !/^(sent|inside|beside)-\d+$/.test(name)))
  write(
    notes,
    'sent',
    [...sent].map(([name, digest]) => `${name}:${digest}`),
  )
  write(notes, 'inside', inside)
  write(notes, 'beside', beside)
  return notes
}

// Returns the name under which a part was sent. Parts added in the film have none.
export const partName = (layer: string, part: string) =>
  part.startsWith(`${layer}-`) ? part.slice(layer.length + 1) : undefined

function addProps(fields: Fields, { props = {}, channels = {} }: Layer | Part, start = '') {
  for (const [prop, value] of Object.entries(props)) fields[start + prop] = value
  for (const [prop, { keys }] of Object.entries(channels)) if (keys.length) fields[start + prop] = { keys }
}
export function layerFields(layer: FilmLayer, originOf: (layer: string) => string | undefined): Fields {
  const {
    name,
    parent,
    visible,
    blend,
    isolate,
    mask,
    transform_3d: space,
    text_styles: styles,
    char_channels: letters,
  } = layer
  const fields: Fields = {
    name,
    ...(parent && { parent: originOf(parent) ?? parent }),
    ...(!visible && { visible }),
    ...(blend !== 'normal' && { blend }),
    ...(isolate && { isolate }),
    ...(mask && { mask: { layer: originOf(mask.layer) ?? mask.layer, mode: mask.mode } }),
    ...(space && { space }),
    ...(styles?.length && { styles }),
    ...(letters?.length && { letters }),
  }
  addProps(fields, layer)
  for (const part of partsOf(layer)) {
    const name = partName(layer.id, part.id)
    if (!name) continue
    fields[`${name}/`] = part.kind
    addProps(fields, part, `${name}/`)
  }
  return fields
}
export const rangeDigest = ({ start, end }: Range) => digestOf([start, end])
