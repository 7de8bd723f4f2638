// A film's document as its file has it, and what pages read out of it.
import type { PathPoint } from '../../kit/picture/paths'

export interface Range {
  start: number
  end: number
}
export type Value =
  number | boolean | string | { text: string } | { closed: boolean; points: PathPoint[] } | { stops: unknown[] }
export interface Interp {
  type: string
  [member: string]: unknown
}
export interface Key {
  time: number
  value: Value
  interp: Interp
  tangent?: string
}
export type Channels = Record<string, { keys: Key[] }>
export type Props = Record<string, Value>

// A text or choice as a word; empty where there is none.
export const wordOf = (value: Value | undefined): string =>
  typeof value !== 'object' ? `${value ?? ''}` : 'text' in value ? value.text : ''

export const partLists = ['effects', 'shapes', 'masks', 'animators', 'modifiers'] as const
export type PartList = (typeof partLists)[number]
export interface Part {
  id: string
  kind: string
  name?: string
  enabled: boolean
  props?: Props
  channels?: Channels
  children?: Part[]
}
export interface Clip {
  layer: string
  inverted?: boolean
}
// Letters of a text with a look of their own, counted as people see them.
export interface StyleRange {
  start: number
  end: number
  props: Props
}
export interface Layer {
  id: string
  name: string
  kind: { type: string; shape?: string; media?: string; artboard?: string }
  range: Range
  locked: boolean
  visible: boolean
  blend: string
  parent?: string
  adjustment?: boolean
  isolate?: boolean
  mask?: { layer: string; mode: string }
  clips?: Clip[]
  transform_3d?: Record<string, unknown> | null
  props?: Props
  channels?: Channels
  text_styles?: StyleRange[]
  char_channels?: { prop: string; start: number; end: number; keys: Key[] }[]
  parts?: Partial<Record<PartList, Part[]>>
  motion_links?: unknown[]
}
export interface Artboard {
  id: string
  name: string
  width: number
  height: number
  layers: Layer[]
}
export interface Scene {
  id: string
  name: string
  range: Range
  artboard: string
  source_in?: number
}
export interface Marker {
  id: string
  time: number
  label: string
  color: string
  owner?: string
  duration?: number
}
export interface Media {
  id: string
  kind: 'video' | 'image' | 'audio'
  path: string
}
export interface Font {
  family: string
  path: string
}
export interface Fps {
  num: number
  den: number
}
export interface Project {
  width: number
  height: number
  fps: Fps
  background: string
  working_space?: string
  soundtrack?: string | null
  overlay?: string | null
  optics?: Record<string, number | boolean>
  fonts?: Font[]
  media?: Media[]
  scenes: Scene[]
  artboards: Artboard[]
  annotations?: { markers?: Marker[]; [member: string]: unknown }
}

// Files leave out lists that are empty.
export type Stored = Omit<Project, 'scenes' | 'artboards'> & {
  scenes?: Scene[]
  artboards?: (Omit<Artboard, 'layers'> & { layers?: Layer[] })[]
}
export const complete = (stored: Stored): Project => ({
  ...stored,
  scenes: stored.scenes ?? [],
  artboards: (stored.artboards ?? []).map(board => ({ ...board, layers: (board.layers ?? []).map(levelled) })),
})

// Where a layer stands in space is a record of its own in files. Here it lies among all other properties, under the
// names that edits have for it: "transform_3d.rotation.y".
const inSpace = 'transform_3d.'
export const isInSpace = (prop: string) => prop.startsWith(inSpace)
export function levelled(layer: Layer): Layer {
  if (!layer.transform_3d) return layer
  const { channels = {}, ...props } = layer.transform_3d as Props & { channels?: Channels }
  const named = <T>(record: Record<string, T>) =>
    Object.fromEntries(Object.entries(record).map(([name, value]) => [inSpace + name, value]))
  return {
    ...layer,
    props: { ...layer.props, ...named(props as Props) },
    channels: { ...layer.channels, ...named(channels) },
  }
}

export type Owner = Layer | Part
export const isLayer = (owner: Owner): owner is Layer => 'range' in owner

export const clipsOf = (layer: Layer): Clip[] => layer.clips ?? []
// Whose shapes cut a layer: its matte, and what it is clipped by.
export const cuttersOf = (layer: Layer): string[] => [
  ...(layer.mask ? [layer.mask.layer] : []),
  ...clipsOf(layer).map(clip => clip.layer),
]
export const listOf = (layer: Layer, list: PartList): Part[] => layer.parts?.[list] ?? []

export function* partsIn(parts: Part[]): Generator<Part> {
  for (const part of parts) {
    yield part
    if (part.children) yield* partsIn(part.children)
  }
}
export function* partsOf(layer: Layer): Generator<Part> {
  for (const list of partLists) yield* partsIn(listOf(layer, list))
}

// The media and artboards that its shapes are filled with.
const fillings = new WeakMap<Layer, readonly string[]>()
export function picturesOf(layer: Layer): readonly string[] {
  let ids = fillings.get(layer)
  if (!ids) {
    ids = [...partsIn(listOf(layer, 'shapes'))].map(part => wordOf(part.props?.image)).filter(Boolean)
    fillings.set(layer, ids)
  }
  return ids
}
// Artboards that neither a scene nor a layer shows.
export function unusedBoards({ scenes, artboards, overlay }: Project): Artboard[] {
  const layers = artboards.flatMap(board => board.layers)
  const used = new Set([
    overlay,
    ...scenes.map(scene => scene.artboard),
    ...layers.flatMap(layer => [layer.kind.artboard, ...picturesOf(layer)]),
  ])
  return artboards.filter(({ id }) => !used.has(id))
}

// Letters that move by themselves lie beside the layer's own movements. Their properties are named as the program
// names them: "offset.y[0..2]".
export interface PropPath {
  target: string
  prop: string
  sub?: { type: 'chars'; start: number; end: number }
}
export const pathName = ({ prop, sub }: Pick<PropPath, 'prop' | 'sub'>) =>
  sub ? `${prop}[${sub.start}..${sub.end}]` : prop
export function pathOf(owner: { id: string }, name: string): PropPath {
  const [, prop, start, end] = /^(.+)\[(\d+)\.\.(\d+)\]$/.exec(name) ?? []
  return prop
    ? { target: owner.id, prop, sub: { type: 'chars', start: Number(start), end: Number(end) } }
    : { target: owner.id, prop: name }
}

// All properties of a layer or part that have keys. Neither ever changes: what was read out of one holds as long.
const known = new WeakMap<Owner, ReadonlyMap<string, Key[]>>()
export function keyed(owner: Owner): ReadonlyMap<string, Key[]> {
  let all = known.get(owner)
  if (!all) {
    const letters = (isLayer(owner) && owner.char_channels) || []
    all = new Map([
      ...Object.entries(owner.channels ?? {}).flatMap(([name, { keys }]) =>
        keys.length ? [[name, keys] as const] : [],
      ),
      ...letters.map(
        ({ prop, start, end, keys }) => [pathName({ prop, sub: { type: 'chars', start, end } }), keys] as const,
      ),
    ])
    known.set(owner, all)
  }
  return all
}
export const keysOf = (owner: Owner, name: string): Key[] =>
  owner.channels?.[name]?.keys ?? (name.endsWith(']') ? keyed(owner).get(name) : undefined) ?? []

// What a layer is to a person: it gives the icon and the colour.
export type LayerLook =
  'shape' | 'text' | 'media' | 'picture' | 'sound' | 'artboard' | 'cloud' | 'html' | 'solid' | 'group'
export function lookOf(layer: Layer, media: Media[]): LayerLook {
  const { type } = layer.kind
  if (listOf(layer, 'effects').some(part => part.kind.startsWith('sim_'))) return 'cloud'
  if (listOf(layer, 'shapes').some(part => part.kind === 'cloud_3d')) return 'cloud'
  if (type === 'media') {
    const item = media.find(item => item.id === layer.kind.media)
    return item?.path.startsWith('assets/html-')
      ? 'html'
      : item?.kind === 'audio'
        ? 'sound'
        : item?.kind === 'image'
          ? 'picture'
          : 'media'
  }
  return type as LayerLook
}
export const lookIcons: Record<LayerLook, string> = {
  shape: 'shapes',
  text: 'type',
  media: 'film',
  picture: 'image',
  sound: 'audio-lines',
  artboard: 'component',
  cloud: 'sparkles',
  html: 'code',
  solid: 'square',
  group: 'folder',
}
// Groups draw nothing themselves and share the solids' grey; pictures have the colour of films.
export const lookColor = (look: LayerLook) => (look === 'group' ? 'solid' : look === 'picture' ? 'media' : look)

export interface TreeRow {
  layer: Layer
  depth: number
  children: boolean
}

// Layers as a list shows them: the topmost first, children below their parent, closed parents without theirs.
export function layerTree(layers: Layer[], open: (id: string) => boolean): TreeRow[] {
  // Most films are flat.
  if (!layers.some(layer => layer.parent))
    return layers.map((_, index) => ({ layer: layers[layers.length - 1 - index]!, depth: 0, children: false }))
  const known = new Set(layers.map(layer => layer.id))
  const children = new Map<string, Layer[]>()
  const roots: Layer[] = []
  for (let index = layers.length; index--;) {
    const layer = layers[index]!
    if (!layer.parent || !known.has(layer.parent)) roots.push(layer)
    else {
      const own = children.get(layer.parent)
      if (own) own.push(layer)
      else children.set(layer.parent, [layer])
    }
  }
  const rows: TreeRow[] = []
  const add = (layer: Layer, depth: number) => {
    const own = children.get(layer.id) ?? []
    rows.push({ layer, depth, children: own.length > 0 })
    if (open(layer.id)) own.forEach(child => add(child, depth + 1))
  }
  roots.forEach(layer => add(layer, 0))
  return rows
}

export const endOf = (project: Project) => project.scenes.reduce((end, scene) => Math.max(end, scene.range.end), 0)
