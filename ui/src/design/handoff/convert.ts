// Turns nodes into layers of a film. Tells for each what its layer should contain, under names that stay the same.
import { multiply, invert, type Matrix, type Point } from '../../kit/picture/geometry'
import { withAlpha } from '../../kit/color/color'
import type { Fps, Layer, Value } from '../../film/document/document'
import { boxOf, centerOf, identity, placeOfWay, placeOnCanvas, union, type Box } from '../document/boxes'
import { rehomed } from '../document/edit'
import {
  alignOf,
  childrenOf,
  filledIn,
  isMask,
  text_style,
  titleOf,
  valueOf,
  type Design,
  type Frame,
  type Motion,
  type Node,
  type Paint,
  type RangeStyle,
  type Text,
  type TextStyle,
} from '../document/schema'
import { nodeOf, nodesIn, wayTo } from '../document/tree'
import { moves, type Pose } from '../motion/sample'
import { contoursOf, outlineOf } from '../picture/path'
import { outlinesOf, turnsOf } from '../text/draw'
import { layOut, lettersOf } from '../text/layout'
import { withNarrowColors } from './colors'
import { animated, isKeyed, letterKeys, type LetterKeys } from './keys'
import { notesOf, type FilmLayer } from './notes'
import {
  addDrawing,
  addEffects,
  addOutline,
  addPaints,
  blendOf,
  filmPaths,
  Parts,
  tidy,
  word,
  type Fields,
  type PictureOf,
  type WantedPart,
} from './parts'

// Layers that a frame has besides its group: one for its fills, and one above its content for its strokes. If these
// reach beyond its edge, they can't be in the group that is cut there, so the content has such a group of its own.
export type FramePart = 'ground' | 'border' | 'content'
export interface Wanted {
  node: string
  part?: FramePart
  form?: 'picture' | 'letters' // what represents the node if its own kind of layer can't
  title: string
  kind: Layer['kind']
  parent?: string // the node that contains it, or its part, like "forest/content"
  beside?: readonly string[] // the other frames beside which it is placed
  parts: WantedPart[] // each after the part that contains it
  fields: Fields // values or {keys} of properties, a part's as "fill-1/color"; and `Member`s of the layer
}
export type Member = 'parent' | 'name' | 'visible' | 'blend' | 'isolate' | 'mask' | 'space' | 'styles' | 'letters'

// A node that is sent as a picture, with its box on the canvas.
export interface Picture {
  media: string
  x: number
  y: number
  w: number
  h: number
  pixels: Point
}
export interface Surroundings {
  design: Design
  fps: Fps
  board: { width: number; height: number } // the artboard
  known: ReadonlyMap<string, FilmLayer> // the layers on it that were made from nodes
  pictures: ReadonlyMap<string, Picture>
  pictureOf: PictureOf
  familyOf: (style: TextStyle) => string // a font's name in the film
}

// What can only be sent as a picture

export type Reason = 'asked' | 'depth' | 'invert' | 'glass' | 'letters'
const max_contours = 1000 // for letters that are sent as outlines

function reasonOf(node: Node): Reason | undefined {
  if (node.kind === 'group' && node.depth) return 'depth'
  const found = node.effects?.find(
    effect => !effect.off && (effect.kind === 'glass' || (effect.kind === 'invert' && effect.amount !== 0)),
  )
  if (found) return found.kind as Reason
  return node.kind === 'text' && isDrawn(node) && !fewOutlines(node) ? 'letters' : undefined
}
// Returns the outermost nodes that have to be sent as pictures.
export function picturedIn(design: Design, ids: readonly string[], asked: readonly string[]): Map<string, Reason> {
  const found = new Map<string, Reason>()
  const look = (node: Node) => {
    const reason = asked.includes(node.id) ? 'asked' : reasonOf(node)
    if (reason) found.set(node.id, reason)
    else childrenOf(node).forEach(look)
  }
  ids.forEach(id => look(nodeOf(design, id)!))
  return found
}

// Texts

export const shown = <P extends Paint>(paints: readonly P[] = []) => paints.filter(paint => !paint.off)
// Films only draw letters in one plain colour without a stroke.
export const isDrawn = (text: Text) =>
  shown(text.strokes).length > 0 ||
  shown(text.fills).length > 1 ||
  shown(text.fills).some(fill => fill.kind !== 'solid')

const black = '#000000ff'
function fewOutlines(text: Text) {
  const outlines = outlinesOf(text)
  const contours = outlines?.reduce((sum, { path }) => sum + contoursOf(path).length, 0) ?? Infinity
  return contours <= max_contours ? outlines : null
}

function addLetters(parts: Parts, text: Text, pictureOf: PictureOf) {
  fewOutlines(text)?.forEach(({ path, color, stroked }, at) => {
    const name = at ? `shape-${at + 1}` : 'shape'
    parts.add('shapes', name, 'shape', {})
    addOutline(parts, path, name, at ? `${name}-path` : 'path') // each contour gets a number after its name
    const strokes = stroked ? text.strokes : []
    // A stroke would also follow the edges within letters, where their strokes of the pen overlap. The first part makes
    // one path of all contours, which keeps their holes, and the second one joins what overlaps.
    if (shown(strokes).length)
      for (const [end, mode] of [
        ['joined', 'compound'],
        ['outline', 'union'],
      ] as const)
        parts.add('shapes', `${name}-${end}`, 'shape_merge', { mode: word(mode), rule: word('non_zero') }, name)
    if (color) parts.add('shapes', `${name}-fill`, 'shape_fill', { color }, name)
    addPaints(parts, { ...text, strokes, ...(color && { fills: [] }) }, name, pictureOf, at ? `${name}-` : '')
  })
}

const film_only: readonly string[] = ['font.face', 'font.family']
function styleProps(style: TextStyle | RangeStyle): Record<string, Value> {
  return Object.fromEntries(
    Object.entries(style)
      .filter(([name]) => !film_only.includes(name))
      .map(([name, value]) => [name, typeof value === 'string' && name !== 'fill.color' ? word(value) : value]),
  )
}
function textFields(text: Text, { familyOf }: Surroundings): Fields {
  const { style = {}, ranges = [] } = text
  const [fill] = shown(text.fills)
  const color = fill?.kind === 'solid' ? (fill.color ?? black) : '#00000000'
  const { w, h } = boxOf(text)
  const count = lettersOf(text.text ?? '').length
  const styles = ranges
    .filter(({ start }) => start < count) // films refuse ranges after the last letter
    .map(({ start, end, style: own }) => ({
      start,
      end: Math.min(end, count),
      props: {
        ...styleProps(own),
        ...(['font.family', 'font.face', 'font.weight', 'font.italic'].some(name => name in own) && {
          'font.family': word(familyOf({ ...style, ...own })),
        }),
      },
    }))
    .filter(range => Object.keys(range.props).length)
  return {
    text: word(text.text ?? ''),
    ...styleProps(filledIn(style, { 'text.box': text_style['text.box'] })),
    'font.family': word(familyOf(style)),
    'fill.color': withAlpha(color, (parseInt(color.slice(7), 16) / 255) * (fill?.opacity ?? 1)),
    'text.width': tidy(Math.max(w, 0.01)), // films refuse a box without width
    'text.height': tidy(h),
    'text.layout_rules': word('figma'),
    'text.missing': word('notdef'),
    ...(styles.length && { styles }),
  }
}

function turnsIn(text: Text, fps: Fps): LetterKeys[] {
  const preset = text.motion?.presets?.find(preset => preset.style === 'TextStagger')
  if (!preset) return []
  const { turns, count } = turnsOf(layOut(text), text.text ?? '', preset.props?.by ?? 'letter')
  return letterKeys(preset, turns, count, fps)
}

// Layers

const at_rest: Fields = {
  'position.x': 0,
  'position.y': 0,
  'anchor.x': 0,
  'anchor.y': 0,
  rotation: 0,
  opacity: 1,
  'scale.x': 1,
  'scale.y': 1,
}
const withoutDefaults = (fields: Fields): Fields =>
  Object.fromEntries(Object.entries(fields).filter(([name, value]) => value !== at_rest[name]))

function placing(node: Node, pose?: Pose): Fields {
  const [cx, cy] = centerOf(node)
  const { x = 0, y = 0, rotation = 0, flip = 'none', opacity = 1 } = node
  const [sx, sy] = pose?.scale ?? [1, 1]
  return {
    'position.x': tidy(x + cx),
    'position.y': tidy(y + cy),
    'anchor.x': tidy(cx),
    'anchor.y': tidy(cy),
    rotation: tidy(rotation),
    opacity: tidy(opacity),
    'scale.x': tidy(flip.includes('x') ? -sx : sx),
    'scale.y': tidy(flip.includes('y') ? -sy : sy),
  }
}

const hasContentGroup = (node: Node) =>
  node.kind === 'frame' &&
  node.clip !== false &&
  !!node.nodes?.length &&
  shown(node.strokes).some(stroke => alignOf(node, stroke) !== 'inside')
function addClip(parts: Parts, frame: Frame) {
  if (frame.clip === false) return
  const [path] = filmPaths(outlineOf(frame))
  parts.add('masks', 'clip', 'path_mask', { path: path! })
}

// Returns everything that a layer says about a node at one moment. The parts are the same at all times.
function look(node: Node, around: Surroundings, pose?: Pose): Parts {
  const parts = new Parts()
  Object.assign(parts.fields, placing(node, pose))
  if (node.kind === 'frame' && !hasContentGroup(node)) addClip(parts, node)
  if (node.kind === 'shape') addDrawing(parts, node, around.pictureOf)
  if (node.kind === 'text' && isDrawn(node)) addLetters(parts, node, around.pictureOf)
  else if (node.kind === 'text') Object.assign(parts.fields, textFields(node, around))
  addEffects(parts, node)
  return parts
}

function memberFields(node: Node, fields: Fields, fps: Fps): Fields {
  const [aboutX, aboutY, away] = valueOf(node, 'turn')
  const holds = node.kind === 'frame' || node.kind === 'group'
  const letters = node.kind === 'text' && !isDrawn(node) ? turnsIn(node, fps) : []
  return {
    name: titleOf(node),
    ...((node.hidden || isMask(node)) && { visible: false }),
    ...(blendOf(node.blend) !== 'normal' && { blend: blendOf(node.blend) }),
    ...(holds &&
      (node.kind === 'frame' || (node.blend ?? 'none') !== 'none' || 'opacity' in fields || isMask(node)) && {
        isolate: true,
      }),
    ...((aboutX || aboutY || away) && {
      space: {
        ...(away && { 'position.z': away }),
        ...(aboutX && { 'rotation.x': aboutX }),
        ...(aboutY && { 'rotation.y': aboutY }),
      },
    }),
    ...(letters.length && { letters }),
  }
}

const part_titles: Readonly<Record<FramePart, string>> = { ground: '바탕', border: '선', content: '내용' }
function framePart(
  frame: Frame,
  part: FramePart,
  parent: string,
  { fps }: Surroundings,
  draw: (parts: Parts, now: Frame) => void,
): Wanted {
  const drawn = (now: Frame) => {
    const parts = new Parts()
    draw(parts, now)
    return parts
  }
  const group = part === 'content'
  return {
    node: frame.id,
    part,
    title: titleOf(frame),
    kind: group ? { type: 'group' } : { type: 'shape', shape: 'rect' },
    parent,
    parts: drawn(frame).all,
    fields: {
      name: `${titleOf(frame)} ${part_titles[part]}`,
      ...(group && { isolate: true }),
      ...animated(frame, fps, now => drawn(now).fields),
    },
  }
}
function layersInFrame(frame: Frame, around: Surroundings, space: Matrix): Wanted[] {
  const paints = (part: FramePart, parent: string, none: Partial<Frame>) =>
    framePart(frame, part, parent, around, (parts, now) => addDrawing(parts, { ...now, ...none }, around.pictureOf))
  const apart = hasContentGroup(frame)
  const inner = apart ? `${frame.id}/content` : frame.id
  return [
    ...(apart ? [framePart(frame, 'content', frame.id, around, addClip)] : []),
    ...(shown(frame.fills).length ? [paints('ground', inner, { strokes: [] })] : []),
    ...siblings(childrenOf(frame), around, space, inner),
    ...(shown(frame.strokes).length ? [paints('border', frame.id, { fills: [] })] : []),
  ]
}

// Leaves out changes of size, since pictures and outlines of letters keep theirs.
function withoutSizes({ tracks = {}, presets = [] }: Motion = {}): Motion {
  const { WIDTH, HEIGHT, CORNER_RADIUS, ...moves } = tracks
  return { tracks: moves, presets: presets.filter(({ style }) => style !== 'TextStagger' && style !== 'Size') }
}

// A picture is upright on the canvas, even if its node is rotated.
function pictured(node: Node, { media, x, y, w, h, pixels }: Picture, space: Matrix, { fps }: Surroundings): Wanted {
  const box = rehomed(
    {
      id: node.id,
      kind: 'shape',
      x,
      y,
      w,
      h,
      motion: withoutSizes(node.motion),
    },
    invert(space)!,
  )
  const fields = animated(box, fps, (now, pose) => {
    const placed = placing(now, pose)
    const scaled = (name: string, by: number) => ({ [name]: tidy((placed[name] as number) * by) })
    return {
      ...placed,
      'anchor.x': tidy(pixels[0] / 2),
      'anchor.y': tidy(pixels[1] / 2),
      ...scaled('scale.x', w / pixels[0]),
      ...scaled('scale.y', h / pixels[1]),
    }
  })
  const blend = blendOf(node.blend)
  return {
    node: node.id,
    form: 'picture',
    title: titleOf(node),
    kind: { type: 'media', media },
    parts: [],
    fields: {
      name: titleOf(node),
      ...((node.hidden || isMask(node)) && { visible: false }),
      ...(blend !== 'normal' && { blend }),
      ...withoutDefaults(fields),
    },
  }
}

function layersOf(node: Node, around: Surroundings, space: Matrix, parent?: string, placed: Node = node): Wanted[] {
  const picture = around.pictures.get(node.id)
  if (picture) return [{ ...pictured(node, picture, space, around), ...(parent && { parent }) }]
  if (placed.kind === 'text' && isDrawn(placed)) placed = { ...placed, motion: withoutSizes(placed.motion) }
  const { all: parts } = look(placed, around)
  const fields = withoutDefaults(animated(placed, around.fps, (now, pose) => look(now, around, pose).fields))
  const kind: Layer['kind'] =
    node.kind === 'shape' || (node.kind === 'text' && isDrawn(node))
      ? { type: 'shape', shape: 'rect' }
      : { type: node.kind === 'text' ? 'text' : 'group' }
  const layer: Wanted = {
    node: node.id,
    ...(node.kind === 'text' && kind.type === 'shape' && { form: 'letters' }),
    title: titleOf(node),
    kind,
    ...(parent && { parent }),
    parts,
    fields: { ...memberFields(node, fields, around.fps), ...fields },
  }
  const inside = placeOnCanvas(around.design, node.id)
  return [
    layer,
    ...(node.kind === 'frame'
      ? layersInFrame(node, around, inside)
      : siblings(childrenOf(node), around, inside, node.id)),
  ]
}

// A mask applies to what follows it, up to the next mask.
function siblings(nodes: readonly Node[], around: Surroundings, space: Matrix, parent: string): Wanted[] {
  let mask: object | undefined
  return nodes.flatMap(node => {
    const [layer, ...inside] = layersOf(node, around, space, parent)
    if (isMask(node) && !node.hidden) mask = { layer: node.id, mode: node.mask }
    else if (mask) layer!.fields.mask = mask
    return [layer!, ...inside]
  })
}

// If a layer is smaller in the film, its movements shrink too, relative to its position without motion.
function shrunk(layer: Wanted, still: Wanted, by: number): Wanted {
  const fields = { ...layer.fields }
  for (const name of ['scale.x', 'scale.y', 'position.x', 'position.y']) {
    const [old, rest] = [fields[name], still.fields[name]].map(value => value ?? at_rest[name]!)
    const from = name.startsWith('scale') ? 0 : (rest as number)
    const next = (value: unknown) => tidy(from + ((value as number) - from) * by)
    fields[name] = isKeyed(old) ? { keys: old.keys.map(key => ({ ...key, value: next(key.value) })) } : next(old)
  }
  return { ...layer, fields: withoutDefaults(fields) }
}

// Places nodes in the film. Top frames keep their arrangement, which is centred on the artboard, and shrunk if it wouldn't
// fit; their content stays in place within them. A frame that is sent again alone keeps its place beside the others.
// Without frames, nodes on the canvas keep their position. A node whose parent is already in the film is put into its
// parent's layer.
export function convert(around: Surroundings, ids: readonly string[]): Wanted[] {
  const { board, known } = around
  const design = around.design.p3 ? withNarrowColors(around.design) : around.design
  const wanted = new Set(ids)
  const parentsOf = (node: Node) => wayTo(design, node.id).slice(0, -1)
  const tops = [...nodesIn(design)].filter(
    node => wanted.has(node.id) && !parentsOf(node).some(parent => wanted.has(parent.id)),
  )
  const homeOf = (node: Node) => parentsOf(node).findLast(parent => known.get(parent.id)?.kind.type === 'group')
  const arranged = new Set(
    tops
      .filter(node => !homeOf(node))
      .flatMap(node => [wayTo(design, node.id)[0]!.id, ...notesOf(known.get(node.id)).beside]),
  )
  const frames = childrenOf(design).filter(node => node.kind === 'frame' && arranged.has(node.id))
  const stage = frames.length ? centred(union(frames.map(framed))!, board) : identity
  return tops.flatMap(node => {
    const [way, home] = [parentsOf(node), homeOf(node)]
    const to = home ? placeOnCanvas(design, home.id) : stage
    const content = home && `${home.id}/content`
    const parent = content && known.has(content) ? content : home?.id
    const layers = (node: Node) =>
      layersOf(node, around, to, parent, rehomed(node, multiply(invert(to)!, placeOfWay(way))))
    const [layer, ...inside] = layers(node)
    if (home) return [layer!, ...inside]
    const beside = frames.filter(frame => frame !== (way[0] ?? node)).map(({ id }) => id)
    const by = 1 / to[0]
    const [still] = by !== 1 && moves(node) ? layers({ ...node, motion: undefined }) : [layer]
    return [{ ...(by === 1 ? layer! : shrunk(layer!, still!, by)), ...(beside.length && { beside }) }, ...inside]
  })
}
// Ignores rotation, so that a frame keeps its place while it turns.
const framed = (frame: Node): Box => ({ ...boxOf(frame), x: frame.x ?? 0, y: frame.y ?? 0 })
function centred({ x, y, w, h }: Box, board: { width: number; height: number }): Matrix {
  const by = Math.max(1, w / board.width, h / board.height)
  const edge = (start: number, size: number, room: number) => {
    const left = (room - size / by) / 2
    return start - (by === 1 ? Math.round(left) : left) * by
  }
  return [by, 0, 0, by, edge(x, w, board.width), edge(y, h, board.height)]
}
