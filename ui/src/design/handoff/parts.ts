// Turns a node's paints, strokes and effects into the parts of a film's layer. Each part has its own name in the node,
// by which it is found again. The name of one kind is never reused for another, because films don't accept an ID for
// two kinds. In `fields`, "fill-1/color" is a value of a part and "fill-1/" its kind.
import type { Point } from '../../kit/picture/geometry'
import type { Value } from '../../film/document/document'
import type { PathPoint } from '../../kit/picture/paths'
import { boxOf, identity } from '../document/boxes'
import {
  alignOf,
  filledIn,
  paints,
  type Blend,
  type Frame,
  type Node,
  type Paint,
  type Shape,
  type Stroke,
} from '../document/schema'
import { fromLight, hexOf } from '../picture/colors'
import { effectOf } from '../picture/effects'
import { edges } from '../picture/ink'
import { placeImage } from '../picture/paint'
import { contoursOf, outlineOf, radiiOf, type Outline } from '../picture/path'
import type { Grain, Shadow } from '../picture/records'

export type Fields = Record<string, unknown>
export type PartList = 'shapes' | 'effects' | 'masks'
export interface WantedPart {
  name: string
  kind: string
  list: PartList
  parent?: string
}
type Props = Record<string, Value>

export class Parts {
  readonly all: WantedPart[] = []
  readonly fields: Fields = {}
  add(list: PartList, name: string, kind: string, props: Props, parent?: string) {
    this.all.push({ name, kind, list, ...(parent && { parent }) })
    this.fields[`${name}/`] = kind
    for (const [prop, value] of Object.entries(props))
      this.fields[`${name}/${prop}`] = typeof value === 'number' ? tidy(value) : value
  }
}
export const tidy = (value: number) => Math.round(value * 1e4) / 1e4 + 0
export const word = (text: string): Value => ({ text })
// Design tools calculate two blend modes differently, so films have separate names for those.
const own_blends: Partial<Record<Blend, string>> = {
  soft_light: 'soft_light_figma',
  linear_dodge: 'linear_dodge_clamped',
}
export const blendOf = (blend: Blend | 'none' = 'none') => (blend === 'none' ? 'normal' : (own_blends[blend] ?? blend))

// Outlines

// Returns paths in the form that films use: points, with handles relative to them.
export function filmPaths(path: Outline): Value[] {
  return contoursOf(path).map(({ closed, curves }) => {
    const corner = (x: number, y: number): PathPoint => ({ pos: [tidy(x), tidy(y)], in: [0, 0], out: [0, 0] })
    const points = curves.map(([x, y]) => corner(x!, y!))
    const last = curves.at(-1)!
    if (!closed) points.push(corner(last.at(-2)!, last.at(-1)!))
    curves.forEach((curve, at) => {
      if (curve.length < 8) return
      const [x0, y0, x1, y1, x2, y2, x3, y3] = curve as [number, number, number, number, number, number, number, number]
      points[at]!.out = [tidy(x1 - x0), tidy(y1 - y0)]
      points[(at + 1) % points.length]!.in = [tidy(x2 - x3), tidy(y2 - y3)]
    })
    return { closed, points }
  })
}
export function addOutline(parts: Parts, path: Outline, parent: string, name = 'path') {
  filmPaths(path).forEach((contour, at) =>
    parts.add('shapes', at ? `${name}-${at + 1}` : name, 'shape_bezier', { path: contour }, parent),
  )
}
// Keeps boxes and ellipses as such, so that their size can be changed in the film.
function addShape(parts: Parts, node: Shape | Frame, parent: string) {
  const { w, h } = boxOf(node)
  const middle = { 'center.x': w / 2, 'center.y': h / 2 }
  const kind = node.kind === 'frame' ? 'rect' : (node.shape ?? 'rect')
  if (kind === 'ellipse')
    return parts.add('shapes', 'ellipse', 'shape_ellipse', { ...middle, 'radius.x': w / 2, 'radius.y': h / 2 }, parent)
  if (kind !== 'rect') return addOutline(parts, outlineOf(node), parent)
  const [tl, tr, br, bl] = radiiOf(node.radius, w, h)
  const corners: Props =
    node.radius === undefined ? {} : { 'corners.tl': tl, 'corners.tr': tr, 'corners.br': br, 'corners.bl': bl }
  parts.add('shapes', 'rect', 'shape_rect', { ...middle, width: w, height: h, ...corners }, parent)
}

// Paints

// Returns the film's name for a picture or a repeated node, its size on the canvas, and its pixels if they differ.
export type PictureOf = (
  paint: Extract<Paint, { kind: 'image' | 'pattern' }>,
) => { media: string; size: Point; pixels?: Point } | null

function addPlace(parts: Parts, parent: string, props: Props) {
  parts.add('shapes', `${parent}-place`, 'shape_transform', props, parent)
}
function addRamp(parts: Parts, name: string, paint: Extract<Paint, { from?: unknown }>, [w, h]: Point) {
  const { from, to, side, stops, focus } = filledIn(paint, paints[paint.kind])
  const [x, y] = [from[0] * w, from[1] * h],
    [dx, dy] = [to[0] * w - x, to[1] * h - y]
  const gradient: Value = { stops: stops.map(([offset, color]) => ({ offset, color })) }
  const brush = `${name}-${paint.kind}`
  if (paint.kind === 'linear')
    return parts.add(
      'shapes',
      brush,
      'shape_linear',
      { gradient, 'start.x': x, 'start.y': y, 'end.x': x + dx, 'end.y': y + dy },
      name,
    )
  const radius = Math.max(Math.hypot(dx, dy), 1e-3),
    angle = (Math.atan2(dy, dx) * 180) / Math.PI
  const center = { 'center.x': x, 'center.y': y }
  // Stretched gradients are defined without rotation and then rotated with their position.
  const turned = side === 1 ? angle : 0
  const kinds = { radial: 'shape_radial', angular: 'shape_conic', diamond: 'shape_diamond' } as const
  const own: Props =
    paint.kind === 'angular'
      ? { angle: turned }
      : paint.kind === 'diamond'
        ? { radius, angle: turned }
        : { radius, ...focusOf(focus && [focus[0] * w - x, focus[1] * h - y], [x, y], radius, side, angle) }
  parts.add('shapes', brush, kinds[paint.kind], { gradient, ...center, ...own }, name)
  if (side !== 1)
    addPlace(parts, name, {
      'position.x': x,
      'position.y': y,
      'anchor.x': x,
      'anchor.y': y,
      rotation: angle,
      'scale.y': side,
    })
}
// Keeps the focus inside the circle, since it couldn't be drawn otherwise.
function focusOf(focus: Point | undefined, [x, y]: Point, radius: number, side: number, angle: number): Props {
  let [dx, dy] = focus ?? [0, 0]
  if (side !== 1) {
    const turn = (-angle * Math.PI) / 180
    ;[dx, dy] = [dx * Math.cos(turn) - dy * Math.sin(turn), (dx * Math.sin(turn) + dy * Math.cos(turn)) / side]
  }
  const fit = Math.min(1, (0.999 * radius) / (Math.hypot(dx, dy) || 1))
  return { 'focus.x': x + dx * fit, 'focus.y': y + dy * fit }
}

// Returns false if the paint's picture is missing.
function addPaint(
  parts: Parts,
  name: string,
  kind: 'shape_fill' | 'shape_stroke',
  paint: Paint,
  size: Point,
  props: Props,
  parent: string,
  pictureOf: PictureOf,
): boolean {
  const opacity = paint.opacity ?? 1
  const own: Props = { ...props, ...(opacity !== 1 && { opacity }) }
  if (paint.kind === 'solid') {
    parts.add('shapes', name, kind, { color: paint.color ?? '#000000ff', ...own }, parent)
    return true
  }
  if (paint.kind !== 'image' && paint.kind !== 'pattern') {
    parts.add('shapes', name, kind, { space: word('gamma'), ...own }, parent)
    addRamp(parts, name, paint, size)
    return true
  }
  const picture = pictureOf(paint)
  if (!picture) return false
  const [a, , , d, e, f] = placeImage({ paint, size, opacity }, picture.size, picture.pixels ?? picture.size)
  const tiled = paint.kind === 'pattern' || paint.fit === 'tile'
  parts.add('shapes', name, kind, own, parent)
  parts.add(
    'shapes',
    `${name}-picture`,
    'shape_pattern',
    {
      image: word(picture.media),
      mode: word(tiled ? 'repeat' : 'pad'),
      ...(!tiled && { outside: word('transparent') }),
    },
    name,
  )
  addPlace(parts, name, { 'position.x': e, 'position.y': f, 'scale.x': a, 'scale.y': d })
  return true
}

function addLine(
  parts: Parts,
  name: string,
  stroke: Stroke,
  size: Point,
  align: Stroke['align'],
  parent: string,
  pictureOf: PictureOf,
) {
  const { width = 1, cap = 'butt', join = 'miter', start = 'same', end = 'same', dash = [] } = stroke
  const props: Props = {
    width,
    ...(align !== 'center' && { align: word(align!), open_align: word('figma') }),
    ...(cap !== 'butt' && { cap: word(cap) }),
    ...(join !== 'miter' && { join: word(join) }),
    ...(start !== 'same' && { start_cap: word(start) }),
    ...(end !== 'same' && { end_cap: word(end) }),
  }
  if (
    !addPaint(parts, name, 'shape_stroke', stroke, size, props, parent, pictureOf) ||
    !dash.some(length => length > 0)
  )
    return
  parts.add('shapes', `${name}-dash`, 'shape_dash', {}, name)
  dash.forEach((length, at) =>
    parts.add('shapes', `${name}-dash-${at + 1}`, 'shape_dash_length', { length }, `${name}-dash`),
  )
}

// Shapes after the first begin the names of their paints with their own.
export function addPaints(
  parts: Parts,
  node: Exclude<Node, { kind: 'group' }>,
  parent: string,
  pictureOf: PictureOf,
  start = '',
) {
  const { w, h } = boxOf(node)
  const evenodd: Props = node.kind === 'shape' && node.evenodd ? { rule: word('even_odd') } : {}
  node.fills?.forEach((paint, at) => {
    if (!paint.off) addPaint(parts, `${start}fill-${at + 1}`, 'shape_fill', paint, [w, h], evenodd, parent, pictureOf)
  })
  node.strokes?.forEach((stroke, at) => {
    if (!stroke.off && stroke.width !== 0)
      addLine(parts, `${start}line-${at + 1}`, stroke, [w, h], alignOf(node, stroke), parent, pictureOf)
  })
}
export function addDrawing(parts: Parts, node: Shape | Frame, pictureOf: PictureOf) {
  parts.add('shapes', 'shape', 'shape', {})
  addShape(parts, node, 'shape')
  addPaints(parts, node, 'shape', pictureOf)
}

// Effects

const seeds = (seed: number) => ({ seed: seed & 0xffffff, seed_high: seed >>> 24 })
const triangle = { kernel: word('triangle') }

function shadowProps({ offset: [x, y], color: [r, g, b, a], spread }: Shadow, gain: Props): Props {
  return {
    color: hexOf([fromLight(r), fromLight(g), fromLight(b), 1]),
    opacity: a,
    distance: Math.hypot(x, y),
    direction: (Math.atan2(x, -y) * 180) / Math.PI,
    spread,
    ...triangle,
    ...gain,
  }
}
const grainProps = ({ kind, blend, density, opacity, color, other, seed, size }: Grain): Props => ({
  noise_type: word(kind),
  blend_mode: word(blend),
  space: word('gamma'),
  density,
  opacity,
  color: hexOf(color),
  secondary_color: hexOf(other),
  ...seeds(seed),
  size_x: size[0],
  size_y: size[1],
})

// Adds effects in the order and with the sizes that the canvas uses. Films have no equivalent for glass and inverted
// colours.
export function addEffects(parts: Parts, node: Node) {
  const effect = effectOf(node, identity, edges(boxOf(node)), 1)
  if (!effect) return
  const add = (name: string, kind: string, props: Props) => parts.add('effects', name, kind, props)
  const gain: Props = effect.gain ? { silhouette_gain: effect.gain } : {}
  const ends = ({ start, end }: { start: Point; end: Point }): Props => ({
    start_x: start[0],
    start_y: start[1],
    end_x: end[0],
    end_y: end[1],
  })
  const { backdrop, ramp, texture } = effect
  if (backdrop && !backdrop.glass) {
    const progress: Props = backdrop.ramp
      ? { progressive: true, start_blurriness: backdrop.ramp.radius, ...ends(backdrop.ramp) }
      : {}
    add('backdrop', 'backdrop_blur', {
      blurriness: backdrop.radius,
      ...triangle,
      edge: word('mirror'),
      region: word('layer'),
      composite: word('under'),
      ...gain,
      ...progress,
    })
  }
  effect.inner?.forEach((shadow, at) =>
    add(`inner-${at + 1}`, 'inner_shadow', {
      ...shadowProps(shadow, gain),
      size: shadow.radius,
      blend_mode: word(shadow.blend ?? 'normal'),
      composite: word('over'),
    }),
  )
  ;[effect.shadow, ...(effect.additional ?? [])].forEach((shadow, at) => {
    if (shadow)
      add(`${shadow.blend ? 'blended' : 'shadow'}-${at + 1}`, shadow.blend ? 'blended_shadow' : 'drop_shadow', {
        ...shadowProps(shadow, gain),
        softness: shadow.radius,
        show_behind: shadow.behind,
        source: word('original'),
        ...(shadow.blend && { blend_mode: word(shadow.blend) }),
      })
  })
  if (ramp) add('ramp', 'progressive_blur', { start_radius: ramp.radius, end_radius: effect.blur, ...ends(ramp) })
  else if (effect.blur) add('blur', 'gaussian_blur', { blurriness: effect.blur, ...triangle })
  effect.noise?.forEach((grain, at) => add(`noise-${at + 1}`, 'noise', grainProps(grain)))
  if (texture)
    add('texture', 'texture', {
      clip_to_shape: texture.clip,
      ...gain,
      radius: texture.radius,
      ...seeds(texture.seed),
      size_x: texture.size[0],
      size_y: texture.size[1],
    })
}
