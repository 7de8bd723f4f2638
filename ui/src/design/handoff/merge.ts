// Merges layers into a film that may already have them. If only the design has changed since, the film is updated. If
// only the film has changed, it is kept. If both have changed, that is a conflict, and the film is kept until somebody
// chooses.
import {
  partLists,
  partsOf,
  wordOf,
  type Artboard,
  type Layer,
  type Part,
  type Project,
  type Range,
  type Value,
} from '../../film/document/document'
import { asCommand, type Command } from '../../film/document/command'
import { lettersOf } from '../../film/edits/styles'
import type { FramePart, Wanted } from './convert'
import { isKeyed, type LetterKeys } from './keys'
import { digestOf, layerFields, notesOf, partName, rangeDigest, withNotes, type FilmLayer, type Notes } from './notes'
import type { Fields, WantedPart } from './parts'
import { clearLetters, setting, wholeOf } from './setting'

export interface Conflict {
  key: string
  node: string
  title: string
  design: unknown
  stage: unknown
} // null: it was deleted there
export type Choices = Readonly<Record<string, 'stage' | 'design'>>
export interface Merged {
  commands: Command[]
  add: { node: string; title: string }[]
  change: { key: string; title: string }[]
  remove: { key: string; title: string }[] // layers of the film
  conflicts: Conflict[]
  unused_choices: string[] // no conflict has this key
  kept: { keys: number; effects: number; ranges: number; removed: number; locked: number } // the film's own changes
}

const keyOf = ({ node, part }: { node: string; part?: string }) => (part ? `${node}/${part}` : node)
// Returns a field's name as users and agents see it, like "moon/fill-1.color".
const keyFor = ({ node, part }: { node: string; part?: string }, field: string) =>
  [node, [part, ...field.split('/')].filter(Boolean).join('.')].filter(Boolean).join('/')
const originKey = (layer: FilmLayer, doc: string) =>
  layer.meta?.origin?.source === 'design' && layer.meta.origin.doc === doc ? keyOf(layer.meta.origin) : undefined
// Returns the layers made from nodes of this design, by node.
export const layersFrom = (board: Artboard, doc: string): ReadonlyMap<string, FilmLayer> =>
  new Map(
    board.layers.flatMap(layer => {
      const key = originKey(layer, doc)
      return key ? [[key, layer] as const] : []
    }),
  )

// Finds layer IDs that are free for their parts too: everything that belongs to "moon" starts with "moon-".
class Ids {
  private readonly taken = new Set<string>()
  constructor({ scenes, artboards, media = [] }: Project) {
    for (const { id } of [
      ...scenes,
      ...artboards,
      ...media,
      ...artboards.flatMap(board => board.layers.flatMap(layer => [layer, ...partsOf(layer)])),
    ])
      this.take(id)
  }
  take(id: string) {
    for (let end = id.length; end > 0; end = id.lastIndexOf('-', end - 1)) this.taken.add(id.slice(0, end))
  }
  free(wanted: string): string {
    // The film creates IDs of this form itself and refuses them from others.
    if (/^(scene|board|layer|media|part)-\d+$/.test(wanted)) wanted = `design-${wanted}`
    let id = wanted
    for (let number = 2; this.taken.has(id); number++) id = `${wanted.slice(0, 44)}-${number}`
    this.take(id)
    return id
  }
}

// Returns the fields of the layer itself or of one of its parts.
const propsIn = (fields: Fields, part = ''): [string, unknown][] =>
  Object.entries(fields).flatMap(([field, value]) =>
    wholeOf(field) === part && !field.endsWith('/') ? [[part ? field.slice(part.length + 1) : field, value]] : [],
  )
const fixed = (props: [string, unknown][]) => Object.fromEntries(props.filter(([, value]) => !isKeyed(value)))
const note = (sent: Map<string, string>, field: string, digest: string) =>
  void (digest ? sent.set(field, digest) : sent.delete(field))

// Adds what one artboard needs to `merged`.
class Merge implements Merged {
  commands!: Command[]
  add!: Merged['add']
  change!: Merged['change']
  remove!: Merged['remove']
  conflicts!: Conflict[]
  unused_choices!: string[]
  kept!: Merged['kept']
  private readonly layers = new Map<string, FilmLayer>() // by the node that they were made from
  private readonly ids = new Map<string, string>() // IDs of their layers, including new ones
  private readonly origins = new Map<string, string>() // the reverse of `ids`
  private readonly parents = new Map<string, string | undefined>()
  private readonly groups = new Map<string, string[]>() // the content of each group, lowest first
  private inside = new Map<string | undefined, string[]>() // the content that the design wants, by origin
  private readonly moved = new Set<string>() // groups whose content has been reordered
  private readonly locks = new Set<string>() // locked layers, which only the film's users may unlock
  private readonly masks = new Map<string, string>() // the mask of each layer that has one
  private readonly bare = new Set<string>() // layers whose mask had to be removed

  constructor(
    merged: Merged,
    private readonly free: Ids,
    private readonly board: Artboard,
    private readonly range: Range,
    private readonly doc: string,
    private readonly choices: Choices,
  ) {
    Object.assign(this, merged)
    for (const layer of board.layers) {
      this.parents.set(layer.id, layer.parent)
      if (layer.parent) this.groups.set(layer.parent, [...(this.groups.get(layer.parent) ?? []), layer.id])
      if (layer.mask) this.masks.set(layer.id, layer.mask.layer)
      if (layer.locked) this.locks.add(layer.id)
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
  private now = (layer: FilmLayer) => layerFields(layer, id => this.origins.get(id))

  run(wanted: readonly Wanted[]) {
    for (const layer of wanted) {
      const list = this.inside.get(layer.parent)
      if (list) list.push(keyOf(layer))
      else this.inside.set(layer.parent, [keyOf(layer)])
    }
    const keys = new Set(wanted.map(keyOf))
    const left = new Set<string>() // layers that are left out, along with their content
    for (const layer of wanted) {
      const key = keyOf(layer)
      const known = this.layers.get(key)
      const home = layer.parent && keys.has(layer.parent) ? this.layers.get(layer.parent) : undefined
      if (known) this.update(layer, known)
      else if (layer.parent && left.has(layer.parent)) left.add(key)
      // Layers deleted in the film stay deleted, unless they are sent by themselves.
      else if (notesOf(home).inside.includes(digestOf(key))) {
        this.kept.removed++
        left.add(key)
      } else if (layer.parent && this.isLocked(this.ids.get(layer.parent))) {
        this.kept.locked++
        left.add(key)
      } else this.create(layer)
    }
    this.removeLeft(keys)
    this.reorder()
  }

  private isLocked = (id: string | undefined): boolean =>
    id !== undefined && (this.locks.has(id) || this.isLocked(this.parents.get(id)))
  // Tells whether the layer may be removed: nothing in it, and nothing that uses it as a mask, is locked.
  private mayGo(id: string): boolean {
    const block = this.blockOf(id)
    const isFree =
      !block.some(this.isLocked) && ![...this.masks].some(([user, mask]) => block.includes(mask) && this.isLocked(user))
    if (!isFree) this.kept.locked++
    return isFree
  }

  // Decides whether the film accepts the design's value. Only if both have changed does somebody have to choose.
  private takes(
    layer: Wanted,
    field: string,
    { design, stage }: { design?: unknown; stage?: unknown },
    isFilmChanged: boolean,
  ): 'yes' | 'no' | 'open' {
    if (!isFilmChanged) return 'yes'
    const { node, part, title } = layer
    const key = keyFor({ node, part }, field)
    const choiceOf = (key: string) => (Object.hasOwn(this.choices, key) ? this.choices[key] : undefined)
    // Nobody is asked about names. Texts are called after their words, so their name follows these.
    const isName = field === 'name'
    const choice = choiceOf(key) ?? (isName ? choiceOf(keyFor({ node, part }, 'text')) : undefined)
    if (choice && this.unused_choices.includes(key)) this.unused_choices.splice(this.unused_choices.indexOf(key), 1)
    if (!choice && !isName) this.conflicts.push({ key, node, title, design: design ?? null, stage: stage ?? null })
    return choice === 'design' ? 'yes' : choice ? 'no' : 'open'
  }
  private changed(layer: Wanted, field: string, commands: readonly Command[]) {
    this.commands.push(...commands)
    this.change.push({ key: keyFor(layer, field), title: layer.title })
  }

  // New layers

  private metaOf({ node, part }: Wanted, notes: Notes, known?: FilmLayer) {
    return {
      origin: { source: 'design', doc: this.doc, node, ...(part && { part }) },
      data: withNotes(known?.meta?.data, notes),
    }
  }
  private create(layer: Wanted) {
    const { node, part, form, title, kind, parent, parts } = layer
    const fields: Fields = { ...layer.fields, ...(parent && { parent }) }
    const id = this.free.free(part ? `${this.ids.get(node)}-${part}` : form ? `${node}-${form}` : node)
    parts.forEach(part => this.free.take(`${id}-${part.name}`))
    const sent = new Map([
      ...Object.entries(fields).map(([field, value]): [string, string] => [field, digestOf(value)]),
      ['range', rangeDigest(this.range)],
    ])
    const home = parent && this.ids.get(parent)
    const {
      name,
      visible,
      blend,
      isolate,
      space,
      styles,
      letters,
      mask,
      parent: _,
      ...props
    } = Object.fromEntries(propsIn(fields)) as Record<string, any>
    const width = props['text.width'] // a box needs a width before it gets keys
    this.commands.push({
      op: 'add_layer',
      id,
      artboard: this.board.id,
      name,
      kind,
      range: this.range,
      ...(home && { parent: home }),
      ...(blend !== undefined && { blend }),
      ...(isolate !== undefined && { isolate }),
      ...(space !== undefined && { transform_3d: space }),
      meta: this.metaOf(layer, { sent, inside: this.childrenOf(layer).map(digestOf), beside: layer.beside ?? [] }),
      props: { ...(isKeyed(width) && { 'text.width': width.keys[0]!.value }), ...fixed(Object.entries(props)) },
    })
    this.know(keyOf(layer), id)
    this.put(id, layer, home || undefined)
    const keyed = Object.fromEntries(Object.entries(props).filter(([, value]) => isKeyed(value)))
    for (const [field, value] of Object.entries({ ...keyed, styles, letters, mask, visible }))
      if (value !== undefined) this.commands.push(...setting(id, field, value, undefined, this.layerOf))
    for (const part of parts) this.addPart(id, part, fields)
    if (!part) this.add.push({ node, title })
  }
  private addPart(layer: string, { name, kind, list, parent }: WantedPart, fields: Fields, index?: number) {
    const props = propsIn(fields, name)
    this.commands.push({
      op: 'add_part',
      id: `${layer}-${name}`,
      layer,
      list,
      kind,
      ...(parent && { parent: `${layer}-${parent}` }),
      ...(index !== undefined && { index }),
      props: fixed(props),
    })
    for (const [prop, value] of props)
      if (isKeyed(value)) this.commands.push(...setting(layer, `${name}/${prop}`, value, undefined, this.layerOf))
  }

  // Existing layers

  private update(layer: Wanted, known: FilmLayer) {
    const notes = notesOf(known)
    const [now, sent] = [this.now(known), new Map(notes.sent)]
    const fields: Fields = { ...layer.fields, ...(layer.parent && { parent: layer.parent }) }
    if (this.isLocked(known.id)) {
      // The design's changes are sent once the layer is unlocked.
      if (
        [...Object.keys(fields), ...sent.keys()].some(
          field => field !== 'range' && digestOf(fields[field]) !== (sent.get(field) ?? ''),
        )
      )
        this.kept.locked++
      return
    }
    if (known.kind.type !== layer.kind.type) return this.replace(layer, known)
    const before = this.commands.length
    this.updateFields(layer, known, fields, now, sent)
    this.countKept(known, now, sent)
    const inside = this.orderOf(layer, known.id, notes.inside)
    const { beside = [] } = layer
    if (
      this.commands.length > before ||
      String(inside) !== String(notes.inside) ||
      String(beside) !== String(notes.beside) ||
      String([...sent]) !== String([...notes.sent])
    )
      this.commands.push({
        op: 'set_layer',
        layer: known.id,
        meta: this.metaOf(layer, { sent, inside, beside }, known),
      })
  }

  // `now` holds the film's values and takes on those that change, and `sent` what the layer will have been sent.
  private updateFields(layer: Wanted, known: FilmLayer, fields: Fields, now: Fields, sent: Map<string, string>) {
    const before = new Map(sent)
    const parts = this.updateParts(layer, known, now, sent)
    const names = new Set([...Object.keys(fields), ...sent.keys()])
    const ofLetters = ['styles', 'letters'].filter(name => names.delete(name)) // set after the text
    const answers = new Map<string, 'yes' | 'no' | 'open'>()
    // A text's anchor is half its width, which its words change. So it only comes along with the place it belongs to, or
    // the text that the film keeps would jump.
    const anchors = layer.kind.type === 'text' ? ['anchor.x', 'anchor.y'].filter(name => names.delete(name)) : []
    const leaderOf = (field: string) =>
      anchors.includes(field) ? (answers.get(field.replace('anchor', 'position')) ?? answers.get('text')) : undefined
    let letters = (now.letters ?? []) as LetterKeys[]
    let isTextNew = false
    for (const field of [...names, ...anchors, ...ofLetters]) {
      const part = wholeOf(field)
      if (field === 'range' || field.endsWith('/') || (part && !parts.has(part))) continue
      const value = ofLetters.includes(field) ? upTo(now.text, fields[field]) : fields[field]
      const [wanted, old, current] = [digestOf(value), before.get(field) ?? '', digestOf(now[field])]
      // A recreated mask is a different layer, and films move styles in their own way when a text changes.
      const isLost = field === 'mask' ? this.bare.delete(known.id) : field === 'styles' && isTextNew
      if (isLost && wanted === current) this.commands.push(...setting(known.id, field, value, undefined, this.layerOf))
      // If the film's words are given up, so is the name that it made of them.
      const isOfWords = field === 'name' && this.choices[keyFor(layer, 'text')] === 'design'
      if (wanted === old && !isOfWords) continue
      const led = leaderOf(field) ?? 'yes'
      const answer =
        wanted === current
          ? 'no'
          : led === 'yes'
            ? this.takes(layer, field, { design: value, stage: now[field] }, current !== old)
            : led
      answers.set(field, wanted === current ? 'yes' : answer)
      if (answer === 'open') continue
      if (answer === 'yes' && field === 'text') {
        isTextNew = true
        // Films also refuse a text that lacks letters which have their own keys.
        const count = lettersOf(wordOf(fields.text as Value)).length
        const gone = letters.filter(({ end }) => end > count)
        this.commands.push(...clearLetters(known.id, gone))
        letters = letters.filter(one => !gone.includes(one))
      }
      if (answer === 'yes') {
        const there = field === 'letters' ? letters : now[field]
        this.changed(layer, field, setting(known.id, field, value, there, this.layerOf))
        now[field] = value
      }
      if (answer === 'yes' && field === 'mask') this.masks.delete(known.id)
      if (answer === 'yes' && field === 'parent') this.put(known.id, layer, this.ids.get(fields.parent as string))
      // If the film's value was chosen, nobody is asked again until the design changes again.
      note(sent, field, wanted)
    }
  }

  // Updates parts, and returns those that the film still has as they were sent. New ones are left out, because they are
  // complete.
  private updateParts(layer: Wanted, known: FilmLayer, now: Fields, sent: Map<string, string>): Set<string> {
    const [here, fresh] = [new Set<string>(), new Set<string>()]
    const lists = siblingsOf(known)
    const forget = (name: string) => {
      for (const { id } of partsUnder(known, `${known.id}-${name}`))
        for (const field of [...sent.keys(), ...Object.keys(now)]) {
          if (wholeOf(field) !== partName(known.id, id)) continue
          sent.delete(field)
          delete now[field]
        }
    }
    const isChanged = (name: string) =>
      partsUnder(known, `${known.id}-${name}`).some(({ id }) => {
        const part = partName(known.id, id)
        return (
          !part ||
          Object.entries(now).some(([field, value]) => wholeOf(field) === part && digestOf(value) !== sent.get(field))
        )
      })
    const remove = (name: string) => {
      forget(name)
      return asCommand({ op: 'remove_part', part: `${known.id}-${name}`, with_children: true })
    }
    const add = (part: WantedPart, before: Command[]) => {
      const list = lists(part.parent ? `${known.id}-${part.parent}` : part.list)
      const previous = layer.parts
        .slice(0, layer.parts.indexOf(part))
        .findLast(
          other =>
            other.list === part.list && other.parent === part.parent && list.includes(`${known.id}-${other.name}`),
        )
      const index = previous ? list.indexOf(`${known.id}-${previous.name}`) + 1 : 0
      list.splice(index, 0, `${known.id}-${part.name}`)
      this.commands.push(...before)
      this.addPart(known.id, part, layer.fields, fresh.has(part.parent ?? '') ? undefined : index)
      fresh.add(part.name)
      for (const [field, value] of Object.entries(layer.fields))
        if (wholeOf(field) === part.name) note(sent, field, digestOf(value))
    }
    for (const part of layer.parts) {
      const field = `${part.name}/`
      const [old, current] = [sent.get(field), now[field]]
      if (fresh.has(part.parent ?? '')) add(part, [])
      else if (part.parent && !here.has(part.parent)) continue
      else if (current === part.kind) here.add(part.name)
      else if (current === undefined && old) this.kept.removed++
      else if (
        current === undefined ||
        this.takes(layer, field, { design: part.kind, stage: current }, isChanged(part.name)) === 'yes'
      ) {
        this.change.push({ key: keyFor(layer, part.name), title: layer.title })
        add(part, current === undefined ? [] : [remove(part.name)])
      }
    }
    for (const field of [...sent.keys()]) {
      const name = wholeOf(field)
      if (!field.endsWith('/') || !sent.has(field) || layer.fields[field] !== undefined) continue
      if (now[field] === undefined) forget(name)
      else if (this.takes(layer, field, { stage: now[field] }, isChanged(name)) === 'yes')
        this.changed(layer, field, [remove(name)])
    }
    return here
  }

  // A layer's kind can't change, so the layer is replaced by a new one.
  private replace(layer: Wanted, known: FilmLayer) {
    if (
      !this.mayGo(known.id) ||
      this.takes(layer, 'kind', { design: layer.kind.type, stage: known.kind.type }, this.isChanged(known)) !== 'yes'
    )
      return
    this.removeLayer(known)
    this.create(layer)
  }
  // Tells whether the layer was changed in the film, or something was added to it.
  private isChanged(layer: FilmLayer): boolean {
    const { sent } = notesOf(layer)
    const now = this.now(layer)
    return (
      [...partsOf(layer)].some(part => !partName(layer.id, part.id)) ||
      [...Object.keys(now), ...sent.keys()].some(
        field => field !== 'range' && digestOf(now[field]) !== (sent.get(field) ?? ''),
      ) ||
      this.board.layers.some(
        child => this.parents.get(child.id) === layer.id && (!this.origins.has(child.id) || this.isChanged(child)),
      )
    )
  }
  private removeLayer(layer: FilmLayer) {
    const gone = new Set(this.blockOf(layer.id))
    this.takeOut(layer.id)
    for (const [id, mask] of this.masks) {
      if (!gone.has(mask) || gone.has(id)) continue
      this.commands.push({ op: 'set_mask', layer: id, mask: null })
      this.masks.delete(id)
      this.bare.add(id)
    }
    this.commands.push({ op: 'remove_layer', layer: layer.id, with_children: true })
    for (const id of gone) {
      this.parents.delete(id)
      this.masks.delete(id)
      const key = this.origins.get(id)
      if (key === undefined) continue
      this.ids.delete(key)
      this.layers.delete(key)
    }
  }
  // Removes what the design has removed from a group that is sent again.
  private removeLeft(wanted: ReadonlySet<string>) {
    for (const [key, layer] of [...this.layers]) {
      const parent = layer.parent && this.origins.get(layer.parent)
      if (wanted.has(key) || !parent || !wanted.has(parent) || !this.layers.has(key) || !this.mayGo(layer.id)) continue
      const [node, part] = key.split('/') as [string, FramePart | undefined]
      const gone: Wanted = { node, part, title: layer.name, kind: layer.kind, parts: [], fields: {} }
      if (this.takes(gone, '', { stage: layer.name }, this.isChanged(layer)) !== 'yes') continue
      for (const { id, name } of this.board.layers)
        if (this.blockOf(layer.id).includes(id)) this.remove.push({ key: this.origins.get(id) ?? id, title: name })
      this.removeLayer(layer)
    }
  }
  private countKept(layer: FilmLayer, now: Fields, sent: ReadonlyMap<string, string>) {
    for (const [field, value] of Object.entries(now))
      if (isKeyed(value) && digestOf(value) !== sent.get(field)) this.kept.keys += value.keys.length
    this.kept.effects += (layer.parts?.effects ?? []).filter(part => !partName(layer.id, part.id)).length
    if (sent.has('range') && sent.get('range') !== rangeDigest(layer.range)) this.kept.ranges++
  }

  // Order

  private childrenOf = (layer: Wanted) => this.inside.get(keyOf(layer)) ?? []
  private blockOf = (id: string): string[] => [id, ...(this.groups.get(id) ?? []).flatMap(this.blockOf)]
  private takeOut(id: string) {
    const parent = this.parents.get(id)
    if (parent)
      this.groups.set(
        parent,
        this.groups.get(parent)!.filter(other => other !== id),
      )
  }
  // Puts a layer into a group, right above the one that is below it in the design.
  private put(id: string, layer: Wanted, parent: string | undefined) {
    this.takeOut(id)
    this.parents.set(id, parent)
    if (!parent) return
    const list = this.groups.get(parent) ?? []
    const siblings = this.inside.get(layer.parent)!
    const below = siblings.slice(0, siblings.indexOf(keyOf(layer))).findLast(key => list.includes(this.ids.get(key)!))
    const at = below
      ? list.indexOf(this.ids.get(below)!) + 1
      : layer.parent && this.ids.get(layer.parent) === parent && siblings.length > 1
        ? 0
        : list.length
    this.groups.set(parent, list.toSpliced(at, 0, id))
    this.moved.add(parent)
  }
  // Returns what a group notes about the order of its content as it was sent. If the design has changed the order
  // since, the film follows.
  private orderOf(layer: Wanted, group: string, before: readonly string[]): string[] {
    const children = this.childrenOf(layer)
    const wanted = children.map(digestOf)
    const list = this.groups.get(group) ?? []
    const known = children.filter(key => list.includes(this.ids.get(key)!) && before.includes(digestOf(key)))
    const sorted = (places: readonly string[], placeOf: (key: string) => string) =>
      [...known].sort((a, b) => places.indexOf(placeOf(a)) - places.indexOf(placeOf(b)))
    const byNote = sorted(before, digestOf)
    if (String(known) === String(byNote)) return wanted
    const byFilm = sorted(list, key => this.ids.get(key)!)
    if (String(byFilm) === String(known)) return wanted
    const answer = this.takes(layer, 'order', { design: known, stage: byFilm }, String(byFilm) !== String(byNote))
    if (answer === 'yes') {
      const ids = known.map(key => this.ids.get(key)!),
        places = new Set(ids)
      this.groups.set(
        group,
        list.map(id => (places.has(id) ? ids.shift()! : id)),
      )
      this.moved.add(group)
      this.change.push({ key: keyFor(layer, 'order'), title: layer.title })
    }
    return answer === 'open'
      ? [...before.filter(key => wanted.includes(key)), ...wanted.filter(key => !before.includes(key))]
      : wanted
  }
  // Puts the content of changed groups together again, and leaves everything else in place.
  private reorder() {
    const rootOf = (id: string): string => (this.parents.get(id) ? rootOf(this.parents.get(id)!) : id)
    const roots = new Set([...this.moved].filter(id => this.parents.has(id)).map(rootOf))
    if (!roots.size) return
    const order = [...this.parents.keys()]
    const pieces = new Map([...roots].map(root => [root, this.blockOf(root)]))
    const inPieces = new Set([...pieces.values()].flat())
    const moves: Command[] = []
    order
      .flatMap(id => pieces.get(id) ?? (inPieces.has(id) ? [] : id))
      .forEach((id, index) => {
        if (order[index] === id) return
        moves.push({ op: 'reorder_layer', layer: id, index })
        order.splice(order.indexOf(id, index), 1)
        order.splice(index, 0, id)
      })
    if (moves.some(move => this.isLocked(move.layer as string))) this.kept.locked++
    else this.commands.push(...moves)
  }
}

// Leaves out what applies to letters behind the end of a text. The film may have kept a shorter one than the design's.
function upTo(text: unknown, ranges: unknown) {
  if (!Array.isArray(ranges)) return ranges
  const count = lettersOf(wordOf(text as Value)).length
  const left = (ranges as { start: number; end: number }[]).filter(({ end }) => end <= count)
  return left.length ? left : undefined
}

const partsUnder = (layer: Layer, id: string): Part[] => {
  const root = [...partsOf(layer)].find(part => part.id === id)
  const all = (part: Part): Part[] => [part, ...(part.children ?? []).flatMap(all)]
  return root ? all(root) : []
}
// Returns which parts are siblings: those in the same list of the layer, or in the same part.
function siblingsOf(layer: Layer) {
  const lists = new Map<string, string[]>()
  for (const list of partLists)
    lists.set(
      list,
      (layer.parts?.[list] ?? []).map(part => part.id),
    )
  for (const part of partsOf(layer))
    lists.set(
      part.id,
      (part.children ?? []).map(child => child.id),
    )
  return (of: string) => lists.get(of) ?? lists.set(of, []).get(of)!
}

export function merge(
  film: Project,
  doc: string,
  places: readonly { board: Artboard; range: Range; wanted: readonly Wanted[] }[],
  choices: Choices = {},
): Merged {
  const kept = { keys: 0, effects: 0, ranges: 0, removed: 0, locked: 0 }
  const unused_choices = Object.keys(choices)
  const merged: Merged = { commands: [], add: [], change: [], remove: [], conflicts: [], unused_choices, kept }
  const free = new Ids(film)
  for (const { board, range, wanted } of places) new Merge(merged, free, board, range, doc, choices).run(wanted)
  return merged
}
