// Turns a node's effects into the form that the program draws: in the canvas's units and scaled like the node.
import { apply, type Matrix, type Point, turn } from '../../kit/picture/geometry'
import { type Effect, effects, filledIn, max_reach, max_shadows, type Node, type Ramp } from '../document/schema'
import { type Color, colorOf, toLight } from './colors'
import type { Edges } from './path'
import type { EffectRecord, Grain, RampRecord, Shadow } from './records'

const clamp = (value: number, most = max_reach) => Math.min(most, Math.max(-most, value))
const linear = (color: string): Color => {
  const [r, g, b, a] = colorOf(color)
  return [toLight(r), toLight(g), toLight(b), a]
}

// A node always gets the same grain.
function seedOf(id: string, index: number): number {
  let seed = 2166136261
  for (const letter of `${id}/${index}`) seed = Math.imul(seed ^ letter.codePointAt(0)!, 16777619) >>> 0
  return seed
}

// Runs thousands of times for each picture, so it creates no arrays except the result.
export function mapBox(matrix: Readonly<Matrix>, box: Readonly<Edges>): Edges {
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

const full = <K extends Effect['kind']>(effect: Extract<Effect, { kind: K }>) => filledIn(effect, effects[effect.kind])
const isKind =
  <K extends Effect['kind']>(kind: K) =>
  (effect: Effect): effect is Extract<Effect, { kind: K }> =>
    effect.kind === kind && !effect.off

// A shadow can only spread if the outline can grow, which only works for simple shapes.
const spreads = (node: Node) =>
  (node.kind === 'shape' && (!node.shape || node.shape === 'rect' || node.shape === 'ellipse')) ||
  (node.kind === 'frame' && node.clip !== false && !!node.fills?.some(fill => !fill.off))

// `box` is the node's own box. Returns null if none of its effects can be seen.
export function effectOf(
  node: Node,
  matrix: Readonly<Matrix>,
  box: Readonly<Edges>,
  opacity: number,
): EffectRecord | null {
  const all = node.effects ?? []
  if (!all.length) return null
  const s = scaleOf(matrix)
  const find = <K extends Effect['kind']>(kind: K) => {
    const found = all.find(isKind(kind))
    return found && full(found)
  }
  const length = (value: number) => clamp(value * s)
  const ramp = (wanted: Ramp | undefined): { ramp?: RampRecord } => {
    if (!wanted) return {}
    const { from = [0.5, 0], to = [0.5, 1], radius = 0 } = wanted
    const at = ([x, y]: readonly [number, number]) =>
      apply(matrix, [box[0] + (box[2] - box[0]) * x, box[1] + (box[3] - box[1]) * y])
    return { ramp: { radius: length(radius), start: at(from), end: at(to) } }
  }
  const shadow = (wanted: Extract<Effect, { kind: 'drop_shadow' | 'inner_shadow' }>): Shadow => {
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

// Returns how far an effect reaches beyond the shape, calculated as the program does.
export function reachOf(effect: EffectRecord): number {
  let reach = effect.blur + (effect.texture?.radius ?? 0)
  reach = Math.max(reach, effect.ramp?.radius ?? 0, effect.backdrop?.ramp?.radius ?? 0) + (effect.backdrop?.radius ?? 0)
  for (const shadow of [effect.shadow, ...(effect.additional ?? []), ...(effect.inner ?? [])])
    if (shadow) reach += shadow.radius + Math.abs(shadow.spread) + Math.hypot(...shadow.offset)
  return reach + 2
}
