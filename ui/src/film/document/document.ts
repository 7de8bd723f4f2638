// A film's document as it is stored, and functions that read it.
import type { PathPoint } from '../../kit/picture/paths'
import type { Edits, FilmKey, FilmMask } from '../../native/commands'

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
  tangent?: FilmKey['tangent']
}
export type Channels = Record<string, { keys: Key[] }>
export type Props = Record<string, Value>

// The text of a value or choice, or an empty string.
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
// Letters with their own style. They are counted as people see them.
export interface StyleRange {
  start: number
  end: number
  props: Props
}
export interface Layer {
  id: string
  name: string
  kind: { type: string; shape?: Edits['set_shape']['shape']; media?: string; artboard?: string }
  range: Range
  locked: boolean
  visible: boolean
  blend: NonNullable<Edits['set_layer']['blend']>
  parent?: string
  adjustment?: boolean
  isolate?: boolean
  mask?: FilmMask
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

// Files omit empty lists.
export type Stored = Omit<Project, 'scenes' | 'artboards'> & {
  scenes?: Scene[]
  artboards?: (Omit<Artboard, 'layers'> & { layers?: Layer[] })[]
}
export const complete = (stored: Stored): Project => ({
  ...stored,
  scenes: stored.scenes ?? [],
  artboards: (stored.artboards ?? []).map(board => ({ ...board, layers: (board.layers ?? []).map(levelled) })),
})

// Files have a separate record for a layer's position in space. Pages keep it with the other properties, under the
// names that edits use: "transform_3d.rotation.y".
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
// The layers whose shapes cut this one: its matte and its clipping layers.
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

// The media and artboards that fill the layer's shapes.
const fillings = new WeakMap<Layer, readonly string[]>()
export function picturesOf(layer: Layer): readonly string[] {
  let ids = fillings.get(layer)
  if (!ids) {
    ids = [...partsIn(listOf(layer, 'shapes'))].map(part => wordOf(part.props?.image)).filter(Boolean)
    fillings.set(layer, ids)
  }
  return ids
}
// Returns the artboards that are used by neither a scene nor a layer.
export function unusedBoards({ scenes, artboards, overlay }: Project): Artboard[] {
  const layers = artboards.flatMap(board => board.layers)
  const used = new Set([
    overlay,
    ...scenes.map(scene => scene.artboard),
    ...layers.flatMap(layer => [layer.kind.artboard, ...picturesOf(layer)]),
  ])
  return artboards.filter(({ id }) => !used.has(id))
}

// The keys of single letters are stored separately from the layer's own. Their properties have the program's names,
// such as "offset.y[0..2]".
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

// Returns all properties of a layer or part that have keys. Layers and parts never change, so the result can be kept.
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

export const isParticles = (kind: string) => kind.startsWith('sim_')
export const showsParticles = (layer: Layer) => listOf(layer, 'effects').some(part => isParticles(part.kind))

// The kind of a layer as people see it, which determines its icon and colour.
export type LayerLook =
  'shape' | 'text' | 'media' | 'picture' | 'sound' | 'artboard' | 'cloud' | 'html' | 'solid' | 'group'
export function lookOf(layer: Layer, media: Media[]): LayerLook {
  const { type } = layer.kind
  if (showsParticles(layer)) return 'cloud'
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
// Groups draw nothing themselves and share the grey of solids. Pictures have the colour of videos.
export const lookColor = (look: LayerLook) => (look === 'group' ? 'solid' : look === 'picture' ? 'media' : look)

export interface TreeRow {
  layer: Layer
  depth: number
  children: boolean
}

// Layers in the order of a list: the topmost first, children below their parent. Children of closed parents are
// omitted.
export function layerTree(layers: Layer[], open: (id: string) => boolean): TreeRow[] {
  // A shortcut for films without groups, which are the most common.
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
