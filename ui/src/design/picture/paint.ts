// Turns a node's own fills and strokes into parts of items, in the node's own box.
import { apply, invert, type Matrix, type Point } from '../../kit/picture/geometry'
import { limits } from '../../native/commands'
import {
  alignOf,
  filledIn,
  paints,
  type Frame,
  type Paint,
  type Radius,
  type Shape,
  type Stroke,
} from '../document/schema'
import { black, colorOf } from './colors'
import { addRect, boundsOf, max_elements, newPath, outlineOf, type Outline, outlineText } from './path'
import type { Fill, Gradient, Layer, Part } from './records'
import { ringOf, strokeOutline } from './stroke'

const { max_number, max_length, max_parts } = limits

const within = (value: number, most: number) => Math.min(most, Math.max(-most, value || 0))

type Ramped = Extract<Paint, { stops?: unknown }>
const gradient_kinds: Readonly<Record<Ramped['kind'], string>> = {
  linear: 'GRADIENT_LINEAR',
  radial: 'GRADIENT_RADIAL',
  angular: 'GRADIENT_ANGULAR',
  diamond: 'GRADIENT_DIAMOND',
}

function gradientOf(paint: Ramped, [w, h]: Point, opacity: number): Gradient {
  const { from, to, side, stops, focus } = filledIn(paint, paints[paint.kind])
  const [x, y] = [from[0] * w, from[1] * h],
    [vx, vy] = [to[0] * w - x, to[1] * h - y]
  const [px, py] = [-vy * side, vx * side]
  // Linear gradients run from 0 to 1. Round ones are centred at (0.5, 0.5) with a radius of 0.5.
  const matrix = (
    paint.kind === 'linear' ? [vx, vy, px, py, x, y] : [2 * vx, 2 * vy, 2 * px, 2 * py, x - vx - px, y - vy - py]
  ).map(value => within(value, max_number)) as Matrix
  const back = focus && invert(matrix)
  return {
    kind: gradient_kinds[paint.kind],
    matrix,
    stops: stops.map(([offset, color]) => [offset, colorOf(color, opacity)]),
    ...(back && { focus: apply(back, [focus[0] * w, focus[1] * h]).map(value => within(value, max_length)) as Point }),
  }
}

export function paintedPart(paint: Paint, path: string, size: Point, evenodd = false): Part {
  const opacity = paint.opacity ?? 1
  const rule = evenodd ? { evenodd } : {}
  if (paint.kind === 'solid') return { path, color: colorOf(paint.color ?? '#000000ff', opacity), ...rule }
  if (paint.kind === 'image' || paint.kind === 'pattern')
    return { path, color: black, ...rule, fill: { paint, size, opacity } }
  return { path, color: black, ...rule, gradient: gradientOf(paint, size, opacity) }
}

// Maps the picture's pixels to the box that it fills. `image` is its size on the canvas at a zoom of 1.
export function placeImage({ paint, size: [w, h] }: Fill, image: Point, pixels: Point): Matrix {
  const [x, y] = [w / image[0], h / image[1]]
  const fits =
    paint.kind === 'pattern' || paint.fit === 'tile' ? 1 : paint.fit === 'contain' ? Math.min(x, y) : Math.max(x, y)
  const scale = fits * (paint.zoom ?? 1)
  const at = paint.kind === 'image' ? (paint.at ?? [0.5, 0.5]) : [0, 0]
  return [
    (scale * image[0]) / pixels[0],
    0,
    0,
    (scale * image[1]) / pixels[1],
    (w - image[0] * scale) * at[0]!,
    (h - image[1] * scale) * at[1]!,
  ]
}

export const seen = (paint: Paint) =>
  !paint.off && (paint.opacity ?? 1) > 0 && !(paint.kind === 'solid' && paint.color?.endsWith('00'))

const short = (path: Outline): Outline =>
  path.verbs.length > max_elements ? { verbs: path.verbs.slice(0, max_elements), points: path.points } : path
export const textOf = (path: Outline) => outlineText(short(path))

export interface PaintedOutline {
  path: Outline
  evenodd?: boolean
  kind?: 'rect' | 'ellipse'
  radius?: Radius
}

// Strokes on one side of the line are drawn twice as wide and then clipped at the line.
function strokeLayer(stroke: Stroke, { path, evenodd = false, kind, radius }: PaintedOutline, size: Point): Layer {
  const ring = kind && ringOf(kind, size[0], size[1], radius, stroke)
  if (ring) return { parts: [paintedPart(stroke, textOf(ring), size, true)] }
  const { align = 'center', width = 1 } = stroke
  const open = path.verbs.length > 0 && !path.verbs.includes('Z') // an open path has no inside
  if (align === 'center' || open) return { parts: [paintedPart(stroke, textOf(strokeOutline(path, stroke)), size)] }
  const parts = [paintedPart(stroke, textOf(strokeOutline(path, stroke, width * 2)), size)]
  if (align === 'inside') return { parts, clip: { path: textOf(path), evenodd } }
  const around = newPath()
  const [x0, y0, x1, y1] = boundsOf(path)
  const far = width * 8 + 1
  addRect(around, [x0 - far, y0 - far, x1 + far, y1 + far])
  return {
    parts,
    clip: {
      path: textOf({ verbs: [...around.verbs, ...path.verbs], points: [...around.points, ...path.points] }),
      evenodd: true,
    },
  }
}

// Merges neighbouring layers without a clip into one item.
export function joined(layers: readonly Layer[]): Layer[] {
  const all: Layer[] = []
  for (const layer of layers) {
    const parts = layer.parts.filter(part => part.path.length > 1)
    const last = all.at(-1)
    if (!parts.length) continue
    if (
      last &&
      !last.clip &&
      !layer.clip &&
      !last.matrix &&
      !layer.matrix &&
      last.parts.length + parts.length <= max_parts
    )
      all[all.length - 1] = { parts: [...last.parts, ...parts] }
    else
      all.push(
        parts.length === layer.parts.length && parts.length <= max_parts
          ? layer
          : { ...layer, parts: parts.slice(0, max_parts) },
      )
  }
  return all
}

export function paintOutline(
  outline: PaintedOutline,
  size: Point,
  fills: readonly Paint[],
  strokes: readonly Stroke[],
): Layer[] {
  const shown = fills.filter(seen),
    lines = strokes.filter(stroke => seen(stroke) && (stroke.width ?? 1) > 0)
  const [only] = shown
  const plain =
    outline.kind && !outline.radius && shown.length === 1 && only!.kind === 'solid' && size[0] > 0 && size[1] > 0
  if (plain && !lines.length)
    return [
      {
        parts: [],
        plain: { ellipse: outline.kind === 'ellipse', color: colorOf(only!.color ?? '#000000ff', only!.opacity) },
      },
    ]
  const path = textOf(outline.path)
  return joined([
    { parts: shown.map(paint => paintedPart(paint, path, size, outline.evenodd)) },
    ...lines.map(line => strokeLayer(line, outline, size)),
  ])
}

// A frame's strokes lie over its content.
export function paintNode(node: Shape | Frame): Layer[] {
  const { w = 100, h = 100, fills = [], strokes = [] } = node
  const kind =
    node.kind === 'frame' || !node.shape || node.shape === 'rect'
      ? 'rect'
      : node.shape === 'ellipse'
        ? 'ellipse'
        : undefined
  const outline = {
    path: outlineOf(node),
    kind,
    radius: kind === 'rect' ? node.radius : undefined,
    evenodd: node.kind === 'shape' && node.evenodd,
  } as const
  if (node.kind === 'shape') return paintOutline(outline, [w, h], fills, strokes)
  const lines = strokes.map(stroke => ({ ...stroke, align: alignOf(node, stroke) }))
  return [
    ...paintOutline(outline, [w, h], fills, []),
    ...paintOutline(outline, [w, h], [], lines).map(layer => ({ ...layer, over: true })),
  ]
}
