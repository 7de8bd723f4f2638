// A node's effects as the program draws them: in the canvas's units, scaled as the node is.
import { apply, type Matrix, type Point, turn } from '../../kit/picture/geometry'
import {
  type Effect as Wanted,
  effects,
  filledIn,
  max_reach,
  max_shadows,
  type Node,
  type Ramp as WantedRamp,
} from '../document/schema'
import { type Color, colorOf, toLight } from './colors'
import type { Box } from './path'
import type { Effect, Grain, Ramp, Shadow } from './records'

const clamp = (value: number, most = max_reach) => Math.min(most, Math.max(-most, value))
const linear = (color: string): Color => {
  const [r, g, b, a] = colorOf(color)
  return [toLight(r), toLight(g), toLight(b), a]
}

// The same node always has the same grain.
function seedOf(id: string, index: number): number {
  let seed = 2166136261
  for (const letter of `${id}/${index}`) seed = Math.imul(seed ^ letter.codePointAt(0)!, 16777619) >>> 0
  return seed
}

// Thousands of times for each picture: no arrays but the result.
export function mapBox(matrix: Readonly<Matrix>, box: Readonly<Box>): Box {
  const x0 = box[0],
    y0 = box[1],
    x1 = box[2],
    y1 = box[3]
  const ax0 = matrix[0] * x0,
    ax1 = matrix[0] * x1,
    cy0 = matrix[2] * y0,
    cy1 = matrix[2] * y1
  const bx0 = matrix[1] * x0,
    bx1 = matrix[1] * x1,
    dy0 = matrix[3] * y0,
    dy1 = matrix[3] * y1
  return [
    matrix[4] + Math.min(ax0, ax1) + Math.min(cy0, cy1),
    matrix[5] + Math.min(bx0, bx1) + Math.min(dy0, dy1),
    matrix[4] + Math.max(ax0, ax1) + Math.max(cy0, cy1),
    matrix[5] + Math.max(bx0, bx1) + Math.max(dy0, dy1),
  ]
}

export const scaleOf = ([a, b, c, d]: Readonly<Matrix>) => Math.sqrt(Math.abs(a * d - b * c))
function largestScale([a, b, c, d]: Readonly<Matrix>): number {
  const sum = a * a + b * b + c * c + d * d,
    size = a * d - b * c
  return Math.sqrt((sum + Math.sqrt(Math.max(0, sum * sum - 4 * size * size))) / 2)
}

const full = <K extends Wanted['kind']>(effect: Extract<Wanted, { kind: K }>) => filledIn(effect, effects[effect.kind])
const isKind =
  <K extends Wanted['kind']>(kind: K) =>
  (effect: Wanted): effect is Extract<Wanted, { kind: K }> =>
    effect.kind === kind && !effect.off

// A spread grows outlines, which only simple shapes have.
const spreads = (node: Node) =>
  (node.kind === 'shape' && (!node.shape || node.shape === 'rect' || node.shape === 'ellipse')) ||
  (node.kind === 'frame' && node.clip !== false && !!node.fills?.some(fill => !fill.off))

// `box`: the node's own. Null when nothing is seen of its effects.
export function effectOf(node: Node, matrix: Readonly<Matrix>, box: Readonly<Box>, opacity: number): Effect | null {
  const all = node.effects ?? []
  if (!all.length) return null
  const s = scaleOf(matrix)
  const find = <K extends Wanted['kind']>(kind: K) => {
    const found = all.find(isKind(kind))
    return found && full(found)
  }
  const length = (value: number) => clamp(value * s)
  const ramp = (wanted: WantedRamp | undefined): { ramp?: Ramp } => {
    if (!wanted) return {}
    const { from = [0.5, 0], to = [0.5, 1], radius = 0 } = wanted
    const at = ([x, y]: readonly [number, number]) =>
      apply(matrix, [box[0] + (box[2] - box[0]) * x, box[1] + (box[3] - box[1]) * y])
    return { ramp: { radius: length(radius), start: at(from), end: at(to) } }
  }
  const shadow = (wanted: Extract<Wanted, { kind: 'drop_shadow' | 'inner_shadow' }>): Shadow => {
    const { x, y, blur, spread, color, blend, behind } = filledIn(wanted, effects[wanted.kind])
    const [dx, dy] = turn(matrix, [x, y])
    const inner = wanted.kind === 'inner_shadow'
    return {
      offset: [clamp(dx), clamp(dy)],
      color: linear(color),
      radius: length(blur),
      spread: spreads(node) ? length(spread) : 0,
      behind: !inner && behind,
      ...((inner || blend !== 'normal') && { blend }),
    }
  }
  const [first, ...more] = all.filter(isKind('drop_shadow')).slice(0, max_shadows).map(shadow)
  const inner = all
    .filter(isKind('inner_shadow'))
    .slice(0, max_shadows - more.length)
    .map(shadow)
  const largest = largestScale(matrix)
  const cell = ([x, y]: readonly [number, number]): Point => [Math.max(0.05, x) * largest, Math.max(0.05, y) * largest]
  const noise = all
    .flatMap((effect, index): Grain[] => {
      if (effect.kind !== 'noise' || effect.off) return []
      const { type, size, color, other, opacity: own, density, blend } = full(effect)
      return [
        {
          size: cell(size),
          seed: seedOf(node.id, index),
          kind: type,
          color: colorOf(color),
          other: colorOf(type === 'duo' ? other : color),
          opacity: type === 'multi' ? own : 1,
          density,
          blend,
        },
      ]
    })
    .slice(0, max_shadows)
  const texture = find('texture'),
    glass = find('glass'),
    backdrop = find('backdrop'),
    blur = find('blur'),
    invert = find('invert')
  if (!first && !inner.length && !noise.length && !texture && !glass && !backdrop && !blur && !invert) return null

  const fills = 'fills' in node ? (node.fills?.filter(fill => !fill.off) ?? []) : []
  const filled =
    fills.length === 1 && fills[0]!.kind === 'solid' ? colorOf(fills[0]!.color ?? '#000000ff', fills[0]!.opacity)[3] : 1
  const rect = mapBox(matrix, box)
  return {
    id: node.id,
    opacity,
    blur: blur ? length(blur.radius) : 0,
    ...(blur && ramp(blur.ramp)),
    ...(first && { shadow: first }),
    ...(more.length && { additional: more }),
    ...(inner.length && { inner }),
    ...(filled > 0 && filled < 1 && { gain: Math.min(1000, 1 / filled) }),
    ...(invert && { invert: invert.amount }),
    ...((noise.length || texture) && {
      grid: matrix.map((value, i) => (i < 4 && largest ? value / largest : value)) as Matrix,
    }),
    ...(noise.length && { noise }),
    ...(texture && {
      texture: {
        size: cell(texture.size),
        seed: seedOf(node.id, all.findIndex(isKind('texture'))),
        radius: clamp(texture.radius * largest),
        clip: texture.clip,
      },
    }),
    ...(glass
      ? {
          backdrop: {
            radius: length(glass.radius),
            rect,
            glass: {
              depth: Math.max(1, glass.depth) * s,
              refraction: glass.refraction,
              dispersion: glass.dispersion,
              angle: glass.angle,
              intensity: glass.intensity,
              splay: glass.splay,
            },
          },
        }
      : backdrop && { backdrop: { radius: length(backdrop.radius), rect, ...ramp(backdrop.ramp) } }),
  }
}

// How far beyond the shape an effect is seen, as the program reckons it.
export function reachOf(effect: Effect): number {
  let reach = effect.blur + (effect.texture?.radius ?? 0)
  reach = Math.max(reach, effect.ramp?.radius ?? 0, effect.backdrop?.ramp?.radius ?? 0) + (effect.backdrop?.radius ?? 0)
  for (const shadow of [effect.shadow, ...(effect.additional ?? []), ...(effect.inner ?? [])])
    if (shadow) reach += shadow.radius + Math.abs(shadow.spread) + Math.hypot(...shadow.offset)
  return reach + 2
}
