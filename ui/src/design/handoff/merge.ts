// Sends layers into a film that may hold them already. Where only the design has changed since, the film follows;
// where only the film has, it stays. Where both have, that's a conflict, and the film stays until somebody chooses.
import { partLists, partsOf, type Artboard, type Layer, type Part, type Project, type Range } from '../../film/document'
import type { Command } from '../../film/film.svelte'
import type { Member, Wanted } from './convert'
import { isKeyed, type LetterKeys } from './keys'
import { digestOf, fieldsOf, notesOf, partName, rangeDigest, withNotes, type FilmLayer, type Notes } from './notes'
import type { Fields, WantedPart } from './parts'

export interface Conflict { key: string; node: string; title: string; design: unknown; stage: unknown }  // null: it's gone there
export type Choices = Readonly<Record<string, 'stage' | 'design'>>
export interface Merged {
  commands: Command[]
  add: { node: string; title: string }[]
  change: { key: string; title: string }[]
  conflicts: Conflict[]
  kept: { keys: number; effects: number; ranges: number; removed: number }  // what the film did on its own
}

const keyOf = ({ node, part }: { node: string; part?: string }) => (part ? `${node}/${part}` : node)
const wholeOf = (field: string) => field.slice(0, Math.max(0, field.indexOf('/')))  // the part that a field belongs to, or ''
// As people and agents name a field: "moon/fill-1.color".
const keyFor = ({ node, part }: { node: string; part?: string }, field: string) => [node, [part, ...field.split('/')].filter(Boolean).join('.')].filter(Boolean).join('/')
const originKey = (layer: FilmLayer, doc: string) => (layer.meta?.origin?.source === 'design' && layer.meta.origin.doc === doc ? keyOf(layer.meta.origin) : undefined)
export const homesIn = (board: Artboard, doc: string) => new Set(board.layers.flatMap(layer => (layer.kind.type === 'group' && originKey(layer, doc)) || []))

// IDs of layers whose parts are free too: all that belongs to "moon" begins with "moon-".
class Ids {
  private readonly taken = new Set<string>()
  constructor({ scenes, artboards, media = [] }: Project) {
    for (const { id } of [...scenes, ...artboards, ...media, ...artboards.flatMap(board => board.layers.flatMap(layer => [layer, ...partsOf(layer)]))]) this.take(id)
  }
  take(id: string) {
    for (let end = id.length; end > 0; end = id.lastIndexOf('-', end - 1)) this.taken.add(id.slice(0, end))
  }
  free(wanted: string): string {
    let id = wanted
    for (let number = 2; this.taken.has(id); number++) id = `${wanted.slice(0, 44)}-${number}`
    this.take(id)
    return id
  }
}

// Commands for one layer. A value that isn't given becomes the default.
function setting(id: string, field: string, value: unknown, before: unknown, layerOf: (key: string) => string | undefined): Command[] {
  const layer = (op: string, more: object) => [{ op, layer: id, ...more }]
  const members: Record<Member, () => Command[]> = {
    name: () => layer('set_layer', { name: value }),
    visible: () => layer('set_layer', { visible: value ?? true }),
    blend: () => layer('set_layer', { blend: value ?? 'normal' }),
    isolate: () => layer('set_layer', { isolate: value ?? false }),
    space: () => layer('set_layer', { transform_3d: value ?? null }),
    styles: () => layer('set_text_styles', { styles: value ?? [] }),
    parent: () => layer('set_parent', { parent: (value && layerOf(value as string)) || null }),
    mask: () => {
      const { layer: source, mode } = (value ?? {}) as { layer?: string; mode?: string }
      const known = source && layerOf(source)
      return layer('set_mask', { mask: known ? { layer: known, mode } : null })
    },
    letters: () => {
      const path = ({ prop, start, end }: LetterKeys) => ({ target: id, prop, sub: { type: 'chars', start, end } })
      return [
        ...((before ?? []) as LetterKeys[]).map(old => ({ op: 'clear_channel', path: path(old) })),
        ...((value ?? []) as LetterKeys[]).map(letters => ({ op: 'set_channel', path: path(letters), keys: letters.keys })),
      ]
    },
  }
  if (Object.hasOwn(members, field)) return members[field as Member]()
  const part = wholeOf(field)
  const path = part ? { target: `${id}-${part}`, prop: field.slice(part.length + 1) } : { target: id, prop: field }
  if (isKeyed(value)) return [{ op: 'set_channel', path, keys: value.keys }]
  return [...(isKeyed(before) ? [{ op: 'clear_channel', path }] : []), value === undefined ? { op: 'reset_prop', path } : { op: 'set_prop', path, value }]
}

// What is said of the layer itself, or of one of its parts.
const propsIn = (fields: Fields, part = ''): [string, unknown][] =>
  Object.entries(fields).flatMap(([field, value]) => (wholeOf(field) === part && !field.endsWith('/') ? [[part ? field.slice(part.length + 1) : field, value]] : []))
const fixed = (props: [string, unknown][]) => Object.fromEntries(props.filter(([, value]) => !isKeyed(value)))
const note = (sent: Map<string, string>, field: string, digest: string) => void (digest ? sent.set(field, digest) : sent.delete(field))

class Merge implements Merged {
  commands: Command[] = []
  add: Merged['add'] = []
  change: Merged['change'] = []
  conflicts: Conflict[] = []
  kept = { keys: 0, effects: 0, ranges: 0, removed: 0 }
  private readonly layers = new Map<string, FilmLayer>()  // by what they were made of
  private readonly ids = new Map<string, string>()        // of their layers, new ones too
  private readonly origins = new Map<string, string>()    // and back
  private readonly free: Ids
  private order: string[]
  private readonly parents = new Map<string, string | undefined>()
  private readonly sorted: string[][] = []                // what must change its order at last
  private last: string | undefined                        // handled last: the next new layer lies above it

  constructor(film: Project, private readonly board: Artboard, private readonly range: Range, private readonly doc: string, private readonly choices: Choices) {
    this.free = new Ids(film)
    this.order = board.layers.map(layer => layer.id)
    for (const layer of board.layers) {
      this.parents.set(layer.id, layer.parent)
      const key = originKey(layer, doc)
      if (key) this.know(key, layer.id)
      if (key) this.layers.set(key, layer)
    }
  }
  private know(key: string, id: string) {
    this.ids.set(key, id)
    this.origins.set(id, key)
  }
  private layerOf = (key: string) => this.ids.get(key)
  private now = (layer: FilmLayer) => fieldsOf(layer, id => this.origins.get(id))

  run(wanted: readonly Wanted[]) {
    const inside = new Map<string | undefined, Wanted[]>()
    for (const layer of wanted) {
      const list = inside.get(layer.parent)
      if (list) list.push(layer)
      else inside.set(layer.parent, [layer])
    }
    const nodes = new Set(wanted.filter(layer => !layer.part).map(layer => layer.node))
    const gone = new Set<string>()
    for (const layer of wanted) {
      const key = keyOf(layer)
      const children = layer.part ? [] : (inside.get(layer.node) ?? []).map(keyOf)
      const known = this.layers.get(key)
      if (known) this.update(layer, known, children)
      else if (layer.parent && nodes.has(layer.parent) && (gone.has(layer.parent) || notesOf(this.layers.get(layer.parent)).inside.includes(digestOf(key)))) {
        // What was deleted in the film stays deleted, with all that lay in it, unless it is sent by itself.
        if (!layer.part) gone.add(layer.node)
        this.kept.removed++
      } else this.create(layer, children)
    }
    this.removeLeft(new Set(wanted.map(keyOf)), nodes)
    for (const keys of this.sorted) this.arrange(keys)
  }

  // Whether the film takes what the design wants. Only where both have changed somebody must choose.
  private takes(layer: Wanted, field: string, { design, stage }: { design?: unknown; stage?: unknown }, isFilmChanged: boolean): 'yes' | 'no' | 'open' {
    if (!isFilmChanged) return 'yes'
    const { node, part, title } = layer
    const key = keyFor({ node, part }, field)
    const choice = Object.hasOwn(this.choices, key) ? this.choices[key] : undefined
    if (!choice) this.conflicts.push({ key, node, title, design: design ?? null, stage: stage ?? null })
    return choice === 'design' ? 'yes' : choice ? 'no' : 'open'
  }
  private changed(layer: Wanted, field: string, commands: readonly Command[]) {
    this.commands.push(...commands)
    this.change.push({ key: keyFor(layer, field), title: layer.title })
  }

  // New layers

  private metaOf({ node, part }: Wanted, notes: Notes, known?: FilmLayer) {
    return { origin: { source: 'design', doc: this.doc, node, ...(part && { part }) }, data: withNotes(known?.meta?.data, notes) }
  }
  private create(layer: Wanted, children: string[]) {
    const { node, part, title, kind, parent, parts } = layer
    const fields: Fields = { ...layer.fields, ...(parent && { parent }) }
    const id = this.free.free(part ? `${this.ids.get(node)}-${part}` : node)
    parts.forEach(part => this.free.take(`${id}-${part.name}`))
    const sent = new Map([...Object.entries(fields).map(([field, value]): [string, string] => [field, digestOf(value)]), ['range', rangeDigest(this.range)]])
    const home = parent && this.ids.get(parent)
    this.last ??= home && this.blockOf(home).at(-1)
    const at = this.last === undefined || this.last === this.order.at(-1) ? this.order.length : this.order.indexOf(this.last) + 1
    const { name, visible, blend, isolate, space, styles, letters, mask, parent: _, ...props } = Object.fromEntries(propsIn(fields))
    this.commands.push({
      op: 'add_layer', id, artboard: this.board.id, name, kind, range: this.range, ...(home && { parent: home }), ...(at < this.order.length && { index: at }),
      ...(blend !== undefined && { blend }), ...(isolate !== undefined && { isolate }), ...(space !== undefined && { transform_3d: space }), meta: this.metaOf(layer, { sent, inside: children.map(digestOf) }), props: fixed(Object.entries(props)),
    })
    this.order.splice(at, 0, id)
    this.parents.set(id, home || undefined)
    this.know(keyOf(layer), id)
    this.last = id
    const keyed = Object.fromEntries(Object.entries(props).filter(([, value]) => isKeyed(value)))
    for (const [field, value] of Object.entries({ ...keyed, styles, letters, mask, visible })) if (value !== undefined) this.commands.push(...setting(id, field, value, undefined, this.layerOf))
    for (const part of parts) this.addPart(id, part, fields)
    if (!part) this.add.push({ node, title })
  }
  private addPart(layer: string, { name, kind, list, parent }: WantedPart, fields: Fields, index?: number) {
    const props = propsIn(fields, name)
    this.commands.push({ op: 'add_part', id: `${layer}-${name}`, layer, list, kind, ...(parent && { parent: `${layer}-${parent}` }), ...(index !== undefined && { index }), props: fixed(props) })
    for (const [prop, value] of props) if (isKeyed(value)) this.commands.push(...setting(layer, `${name}/${prop}`, value, undefined, this.layerOf))
  }

  // Layers that are there

  private update(layer: Wanted, known: FilmLayer, children: string[]) {
    const notes = notesOf(known)
    const [now, sent] = [this.now(known), new Map(notes.sent)]
    if (known.kind.type !== layer.kind.type) return this.replace(layer, known, children)
    const before = this.commands.length
    const fields: Fields = { ...layer.fields, ...(layer.parent && { parent: layer.parent }) }
    const parts = this.updateParts(layer, known, now, sent)
    for (const field of new Set([...Object.keys(fields), ...sent.keys()])) {
      const part = wholeOf(field)
      if (field === 'range' || field.endsWith('/') || (part && !parts.has(part))) continue
      const [wanted, old, current] = [digestOf(fields[field]), notes.sent.get(field) ?? '', digestOf(now[field])]
      if (wanted === old) continue
      const answer = wanted === current ? 'no' : this.takes(layer, field, { design: fields[field], stage: now[field] }, current !== old)
      if (answer === 'open') continue
      if (answer === 'yes') this.changed(layer, field, setting(known.id, field, fields[field], now[field], this.layerOf))
      if (answer === 'yes' && field === 'parent') this.putAbove(known.id, this.ids.get(fields.parent as string))
      // Where the film's value was chosen nobody is asked again until the design changes once more.
      note(sent, field, wanted)
    }
    this.countKept(known, now, sent)
    this.last = known.id
    const inside = this.orderOf(layer, notes.inside, children)
    if (this.commands.length > before || String(inside) !== String(notes.inside) || String([...sent]) !== String([...notes.sent]))
      this.commands.push({ op: 'set_layer', layer: known.id, meta: this.metaOf(layer, { sent, inside }, known) })
  }

  // Those that the film still has as they were sent, with the ones that come anew left out: they are complete.
  private updateParts(layer: Wanted, known: FilmLayer, now: Fields, sent: Map<string, string>): Set<string> {
    const [here, fresh] = [new Set<string>(), new Set<string>()]
    const lists = siblingsOf(known)
    const forget = (name: string) => {
      for (const { id } of partsUnder(known, `${known.id}-${name}`)) for (const field of [...sent.keys()]) if (wholeOf(field) === partName(known.id, id)) sent.delete(field)
    }
    const isChanged = (name: string) => partsUnder(known, `${known.id}-${name}`).some(({ id }) => {
      const part = partName(known.id, id)
      return !part || Object.entries(now).some(([field, value]) => wholeOf(field) === part && digestOf(value) !== sent.get(field))
    })
    const remove = (name: string) => {
      forget(name)
      return { op: 'remove_part', part: `${known.id}-${name}`, with_children: true }
    }
    const add = (part: WantedPart, before: Command[]) => {
      const list = lists(part.parent ? `${known.id}-${part.parent}` : part.list)
      const previous = layer.parts.slice(0, layer.parts.indexOf(part)).findLast(other => other.list === part.list && other.parent === part.parent && list.includes(`${known.id}-${other.name}`))
      const index = previous ? list.indexOf(`${known.id}-${previous.name}`) + 1 : 0
      list.splice(index, 0, `${known.id}-${part.name}`)
      this.commands.push(...before)
      this.addPart(known.id, part, layer.fields, fresh.has(part.parent ?? '') ? undefined : index)
      fresh.add(part.name)
      for (const [field, value] of Object.entries(layer.fields)) if (wholeOf(field) === part.name) note(sent, field, digestOf(value))
    }
    for (const part of layer.parts) {
      const field = `${part.name}/`
      const [old, current] = [sent.get(field), now[field]]
      if (fresh.has(part.parent ?? '')) add(part, [])
      else if (part.parent && !here.has(part.parent)) continue
      else if (current === part.kind) here.add(part.name)
      else if (current === undefined && old) this.kept.removed++
      else if (current === undefined || this.takes(layer, field, { design: part.kind, stage: current }, isChanged(part.name)) === 'yes') {
        this.change.push({ key: keyFor(layer, part.name), title: layer.title })
        add(part, current === undefined ? [] : [remove(part.name)])
      }
    }
    for (const field of [...sent.keys()]) {
      const name = wholeOf(field)
      if (!field.endsWith('/') || !sent.has(field) || layer.fields[field] !== undefined) continue
      if (now[field] === undefined) forget(name)
      else if (this.takes(layer, field, { stage: now[field] }, isChanged(name)) === 'yes') this.changed(layer, field, [remove(name)])
    }
    return here
  }

  // A layer's kind is fixed: another one takes its place.
  private replace(layer: Wanted, known: FilmLayer, children: string[]) {
    if (this.takes(layer, 'kind', { design: layer.kind.type, stage: known.kind.type }, this.isChanged(known)) !== 'yes') {
      this.last = known.id
      return
    }
    this.removeLayer(known)
    this.create(layer, children)
  }
  // Whether the film has touched it, or put something into it.
  private isChanged(layer: FilmLayer): boolean {
    const { sent } = notesOf(layer)
    const now = this.now(layer)
    return [...partsOf(layer)].some(part => !partName(layer.id, part.id)) || [...Object.keys(now), ...sent.keys()].some(field => field !== 'range' && digestOf(now[field]) !== (sent.get(field) ?? ''))
      || this.board.layers.some(child => child.parent === layer.id && (!this.origins.has(child.id) || this.isChanged(child)))
  }
  private removeLayer(layer: FilmLayer) {
    this.commands.push({ op: 'remove_layer', layer: layer.id, with_children: true })
    const gone = new Set(this.blockOf(layer.id))
    this.order = this.order.filter(id => !gone.has(id))
    for (const id of gone) {
      const key = this.origins.get(id)
      if (key === undefined) continue
      this.origins.delete(id)
      this.ids.delete(key)
      this.layers.delete(key)
    }
    if (this.last && gone.has(this.last)) this.last = undefined
  }
  // What the design has taken out of a group that is sent again.
  private removeLeft(wanted: ReadonlySet<string>, groups: ReadonlySet<string>) {
    for (const [key, layer] of [...this.layers]) {
      const parent = layer.parent && this.origins.get(layer.parent)
      if (wanted.has(key) || !parent || !groups.has(parent) || !this.layers.has(key)) continue
      const [node, part] = key.split('/') as [string, 'ground' | undefined]
      const gone: Wanted = { node, part, title: layer.name, kind: layer.kind, parts: [], fields: {} }
      if (this.takes(gone, '', { stage: layer.name }, this.isChanged(layer)) !== 'yes') continue
      this.change.push({ key, title: layer.name })
      this.removeLayer(layer)
    }
  }
  private countKept(layer: FilmLayer, now: Fields, sent: ReadonlyMap<string, string>) {
    for (const [field, value] of Object.entries(now)) if (isKeyed(value) && digestOf(value) !== sent.get(field)) this.kept.keys += value.keys.length
    this.kept.effects += (layer.parts?.effects ?? []).filter(part => !partName(layer.id, part.id)).length
    if (sent.has('range') && sent.get('range') !== rangeDigest(layer.range)) this.kept.ranges++
  }

  // Order

  private blockOf(id: string): string[] {
    const isInside = (other: string | undefined): boolean => other !== undefined && (other === id || isInside(this.parents.get(other)))
    return this.order.filter(isInside)
  }
  private reorder(next: string[]) {
    next.forEach((id, index) => {
      if (this.order[index] === id) return
      this.commands.push({ op: 'reorder_layer', layer: id, index })
      this.order.splice(this.order.indexOf(id), 1)
      this.order.splice(index, 0, id)
    })
  }
  // With all that lies in it, above what was handled last.
  private putAbove(id: string, parent: string | undefined) {
    this.parents.set(id, parent)
    const block = this.blockOf(id)
    const rest = this.order.filter(id => !block.includes(id))
    const at = this.last === undefined ? rest.length : rest.indexOf(this.last) + 1
    this.reorder([...rest.slice(0, at), ...block, ...rest.slice(at)])
  }
  // What a group notes of its content, in the order that was sent. When the design has changed it since, the film
  // follows.
  private orderOf(layer: Wanted, before: readonly string[], children: readonly string[]): string[] {
    const wanted = children.map(digestOf)
    const after = [...new Set([...wanted, ...before])]
    const known = children.filter(key => this.layers.has(key) && before.includes(digestOf(key)))
    const sorted = (places: readonly string[], placeOf: (key: string) => string) => [...known].sort((a, b) => places.indexOf(placeOf(a)) - places.indexOf(placeOf(b)))
    const byNote = sorted(before, digestOf)
    if (String(known) === String(byNote)) return after
    const byFilm = sorted(this.order, key => this.ids.get(key)!)
    if (String(byFilm) === String(known)) return after
    const answer = this.takes(layer, 'order', { design: known, stage: byFilm }, String(byFilm) !== String(byNote))
    if (answer === 'yes') this.sorted.push(known)
    if (answer === 'yes') this.change.push({ key: keyFor(layer, 'order'), title: layer.title })
    return answer === 'open' ? [...new Set([...before, ...wanted])] : after
  }
  private arrange(keys: readonly string[]) {
    const blocks = keys.filter(key => this.layers.has(key)).flatMap(key => this.blockOf(this.ids.get(key)!))
    const moved = new Set(blocks)
    this.reorder(this.order.map(id => (moved.has(id) ? blocks.shift()! : id)))
  }
}

const partsUnder = (layer: Layer, id: string): Part[] => {
  const root = [...partsOf(layer)].find(part => part.id === id)
  const all = (part: Part): Part[] => [part, ...(part.children ?? []).flatMap(all)]
  return root ? all(root) : []
}
// Which parts stand beside each other: in a list of the layer, or in another part.
function siblingsOf(layer: Layer) {
  const lists = new Map<string, string[]>()
  for (const list of partLists) lists.set(list, (layer.parts?.[list] ?? []).map(part => part.id))
  for (const part of partsOf(layer)) lists.set(part.id, (part.children ?? []).map(child => child.id))
  return (of: string) => lists.get(of) ?? lists.set(of, []).get(of)!
}

export function merge(film: Project, board: Artboard, range: Range, doc: string, wanted: readonly Wanted[], choices: Choices = {}): Merged {
  const merged = new Merge(film, board, range, doc, choices)
  merged.run(wanted)
  const { commands, add, change, conflicts, kept } = merged
  return { commands, add, change, conflicts, kept }
}
