// Turns what an agent draws with its cursors into edits. Has no state, so tests can run it.
import { bounds } from '../../kit/picture/geometry'
import {
  isLayer,
  listOf,
  partsIn,
  type Interp,
  type Layer,
  type Owner,
  type Part,
  type PartList,
  type Range,
  type Value,
} from '../document/document'
import { keyAt, setValue } from '../edits/edits'
import { asCommand, type Command } from '../document/command'

export interface CursorStep {
  tool: string
  id: string
  points?: number[][] // [x, y], or [x, y, inX, inY, outX, outY] with both handles
  closed?: boolean
  color?: string
  stroke?: number
  name?: string
  text?: string
  size?: number
  target?: string
  inverted?: boolean
  feather?: number
  prop?: string
  value?: unknown
  time?: number
  ease?: string | number[]
  start?: number
  end?: number
}
export interface Plan {
  base_revision: number
  artboard?: string
  lanes: { agent: string; steps: CursorStep[] }[]
}
export interface DrawingPlace {
  board: string
  range: Range
  time: number
  find: (id: string) => Owner | undefined
}
export interface Planned {
  lane: number
  step: number
  id: string
  commands: Command[]
  path: [number, number][]
}

type Point = [number, number]
const corners = ({ points }: CursorStep): [Point, Point] => {
  const [a, b] = [points?.[0], points?.at(-1)]
  if (!a || !b || points!.length < 2) throw new Error('points에 드래그 시작점과 끝점이 필요합니다.')
  return [
    [a[0]!, a[1]!],
    [b[0]!, b[1]!],
  ]
}
const colorOf = (step: CursorStep, otherwise: string) =>
  `${step.color ?? otherwise}`.toLowerCase().replace(/^#[0-9a-f]{6}$/, '$&ff')
const names: Record<string, string> = {
  rect: '사각형',
  ellipse: '타원',
  line: '선',
  arrow: '화살표',
  star: '별',
  polygon: '다각형',
  text: '글',
  pencil: '연필',
  pen: '펜',
  mask: '마스크',
}

// Adds a layer at the place for all new layers.
const layer = (
  step: CursorStep,
  place: DrawingPlace,
  kind: Layer['kind'],
  props: Record<string, unknown>,
): Command => ({
  op: 'add_layer',
  id: step.id,
  artboard: place.board,
  name: step.name ?? names[step.tool]!,
  kind,
  range: place.range,
  props,
})
// Free shapes are in a layer with the artboard's coordinates and its anchor at their centre. This takes at most four
// commands, including the one for the layer.
function shape(
  step: CursorStep,
  place: DrawingPlace,
  source: string,
  props: Record<string, unknown>,
  filled: boolean,
  ends: object = {},
): Command[] {
  const box = bounds(step.points!.map(([x, y]): Point => [x!, y!]))
  const [x, y] = [(box.left + box.right) / 2, (box.top + box.bottom) / 2]
  const group = `${step.id}-shape`
  const paint = { id: `${step.id}-paint`, parent: group } // later steps can change its colour
  const part = (kind: string, props: Record<string, unknown>, more: object = {}): Command => ({
    op: 'add_part',
    layer: step.id,
    list: 'shapes',
    kind,
    props,
    ...more,
  })
  return [
    layer(
      step,
      place,
      { type: 'shape', shape: 'rect' },
      { 'anchor.x': x, 'anchor.y': y, 'position.x': x, 'position.y': y },
    ),
    part('shape', {}, { id: group }),
    part(source, props, { parent: group }),
    filled
      ? part('shape_fill', { color: colorOf(step, '#d9d9d9') }, paint)
      : part(
          'shape_stroke',
          {
            color: colorOf(step, '#d9d9d9'),
            width: step.stroke ?? 4,
            cap: { text: 'round' },
            join: { text: 'round' },
            ...ends,
          },
          paint,
        ),
  ]
}
function box(step: CursorStep, place: DrawingPlace): Command[] {
  const [a, b] = corners(step)
  const [width, height] = [Math.max(1, Math.abs(a[0] - b[0])), Math.max(1, Math.abs(a[1] - b[1]))]
  const line = step.stroke ? { 'stroke.width': step.stroke, 'stroke.color': colorOf(step, '#000000') } : {}
  return [
    layer(
      step,
      place,
      { type: 'shape', shape: step.tool as Layer['kind']['shape'] },
      {
        'size.width': width,
        'size.height': height,
        'anchor.x': width / 2,
        'anchor.y': height / 2,
        'position.x': (a[0] + b[0]) / 2,
        'position.y': (a[1] + b[1]) / 2,
        'fill.color': colorOf(step, '#d9d9d9'),
        ...line,
      },
    ),
  ]
}
// Adds a polygon or star in the middle of the dragged box.
function round(step: CursorStep, place: DrawingPlace): Command[] {
  const [a, b] = corners(step)
  const radius = Math.max(1, Math.min(Math.abs(a[0] - b[0]), Math.abs(a[1] - b[1])) / 2)
  const center = { 'center.x': (a[0] + b[0]) / 2, 'center.y': (a[1] + b[1]) / 2 }
  const size = step.tool === 'star' ? { outer: radius, inner: radius / 2 } : { radius }
  return shape(step, place, `shape_${step.tool}`, { ...center, ...size }, true)
}
const curve = (points: number[][], closed: boolean, to: (point: Point) => Point = point => point) => {
  const handle = ([x, y]: Point, dx = 0, dy = 0): Point => {
    const [from, at] = [to([x, y]), to([x + dx, y + dy])]
    return [at[0] - from[0], at[1] - from[1]]
  }
  return {
    closed,
    points: points.map(([x = 0, y = 0, ix, iy, ox, oy]) => ({
      pos: to([x, y]),
      in: handle([x, y], ix, iy),
      out: handle([x, y], ox, oy),
    })),
  }
}
function free(step: CursorStep, place: DrawingPlace): Command[] {
  corners(step)
  const closed = step.closed ?? false
  const arrow = step.tool === 'arrow' ? { end_cap: { text: 'arrow_equilateral' } } : {}
  return shape(step, place, 'shape_bezier', { path: curve(step.points!, closed) }, closed && !step.stroke, arrow)
}

// Converts points of the artboard to the layer's coordinates. Only for flat layers that don't move.
function intoLayer(target: Layer, place: DrawingPlace): (point: Point) => Point {
  const parent = target.parent ? place.find(target.parent) : undefined
  const outer = parent && isLayer(parent) ? intoLayer(parent, place) : (point: Point) => point
  const number = (prop: string, otherwise: number) => {
    if (target.transform_3d || target.channels?.[prop]?.keys.length)
      throw new Error('움직이거나 3D인 레이어의 마스크는 add_part로 넣으세요.')
    return Number(target.props?.[prop] ?? otherwise)
  }
  const [x, y, ax, ay] = ['position.x', 'position.y', 'anchor.x', 'anchor.y'].map(prop => number(prop, 0)) as [
    number,
    number,
    number,
    number,
  ]
  const [sx, sy, angle] = [number('scale.x', 1), number('scale.y', 1), (-number('rotation', 0) * Math.PI) / 180]
  if (!sx || !sy) throw new Error('배율이 0인 레이어에는 마스크를 그릴 수 없습니다.')
  return point => {
    const [px, py] = outer(point)
    const [dx, dy] = [px - x, py - y]
    return [
      (dx * Math.cos(angle) - dy * Math.sin(angle)) / sx + ax,
      (dx * Math.sin(angle) + dy * Math.cos(angle)) / sy + ay,
    ]
  }
}
function mask(step: CursorStep, place: DrawingPlace): Command[] {
  const target = place.find(step.target ?? '')
  if (!target || !isLayer(target)) throw new Error('target에 레이어 ID가 필요합니다.')
  corners(step)
  const feather = step.feather ?? 0
  return [
    {
      op: 'add_part',
      layer: target.id,
      list: 'masks',
      id: step.id,
      kind: 'path_mask',
      name: step.name ?? '',
      props: {
        path: curve(step.points!, true, intoLayer(target, place)),
        inverted: step.inverted ?? false,
        'feather.x': feather,
        'feather.y': feather,
      },
    },
  ]
}

const eases: Record<string, Interp> = {
  linear: { type: 'linear' },
  smooth: { type: 'smooth' },
  hold: { type: 'hold' },
  in: { type: 'bezier', x1: 0.42, y1: 0, x2: 1, y2: 1 },
  out: { type: 'bezier', x1: 0, y1: 0, x2: 0.58, y2: 1 },
}
function easeOf(given: CursorStep['ease']): Interp {
  const ease = given ?? 'smooth'
  if (typeof ease === 'string' && Object.hasOwn(eases, ease)) return eases[ease]!
  if (!Array.isArray(ease) || ease.length !== 4)
    throw new Error(`모르는 ease입니다: ${ease}. ${Object.keys(eases).join(' · ')} 또는 [x1,y1,x2,y2]`)
  const [x1, y1, x2, y2] = ease
  return { type: 'bezier', x1, y1, x2, y2 }
}
const valueOf = (value: unknown) =>
  (typeof value === 'string' && !value.startsWith('#') ? { text: value } : value) as Value
// A shape that consists of parts is painted by them, and the colours of its layer do nothing.
const painted: Record<string, [kind: string, prop: string]> = {
  'fill.color': ['shape_fill', 'color'],
  'stroke.color': ['shape_stroke', 'color'],
  'stroke.width': ['shape_stroke', 'width'],
}
function known(step: CursorStep, place: DrawingPlace): { owner: Owner; prop: string } {
  const owner = place.find(step.id)
  if (!owner) throw new Error(`없는 대상입니다: ${step.id}. stage_summary에서 ID를 확인하세요.`)
  if (!step.prop) throw new Error('prop이 필요합니다.')
  const parts = isLayer(owner) ? listOf(owner, 'shapes') : []
  if (!parts.length || !Object.hasOwn(painted, step.prop)) return { owner, prop: step.prop }
  const [kind, prop] = painted[step.prop]!
  const paint = [...partsIn(parts)].find(part => part.kind === kind)
  if (!paint) throw new Error(`${step.id}에는 ${kind} 부품이 없어 ${step.prop}이(가) 보이지 않습니다.`)
  return { owner: place.find(paint.id) ?? paint, prop }
}

const tools: Record<string, (step: CursorStep, place: DrawingPlace) => Command[]> = {
  rect: box,
  ellipse: box,
  star: round,
  polygon: round,
  line: free,
  arrow: free,
  pencil: free,
  pen: free,
  mask,
  text: (step, place) => {
    const [x = 0, y = 0] = step.points?.[0] ?? []
    if (!step.text) throw new Error('text에 문구가 필요합니다.')
    return [
      layer(
        { ...step, name: step.name ?? step.text },
        place,
        { type: 'text' },
        {
          'position.x': x,
          'position.y': y,
          text: { text: step.text },
          'font.size': step.size ?? 64,
          'fill.color': colorOf(step, '#ffffff'),
        },
      ),
    ]
  },
  style: (step, place) => {
    const { owner, prop } = known(step, place)
    return [setValue(owner, prop, valueOf(step.value), place.time)]
  },
  // The first key replaces the fixed value.
  key: (step, place) => {
    const { owner, prop } = known(step, place)
    const path = { target: owner.id, prop }
    const time = step.time ?? place.time
    const fixed = owner.props?.[prop] !== undefined && !keyAt(owner.channels?.[prop]?.keys ?? [], time, Infinity)
    return [
      ...(fixed ? [asCommand({ op: 'reset_prop', path })] : []),
      { op: 'set_key', path, time, value: valueOf(step.value), interp: easeOf(step.ease) },
    ]
  },
  range: step => [{ op: 'set_layer_range', layer: step.id, range: { start: step.start ?? 0, end: step.end! } }],
  select: () => [],
}

// Names every field of a step, or it doesn't compile.
const stepFields: Record<keyof CursorStep, true> = {
  tool: true,
  id: true,
  points: true,
  closed: true,
  color: true,
  stroke: true,
  name: true,
  text: true,
  size: true,
  target: true,
  inverted: true,
  feather: true,
  prop: true,
  value: true,
  time: true,
  ease: true,
  start: true,
  end: true,
}
const fields = Object.keys(stepFields)
const isPoint = (point: unknown) =>
  Array.isArray(point) && (point.length === 2 || point.length === 6) && point.every(Number.isFinite)

// Later steps can use what earlier ones have added.
export function planned(plan: Plan, place: DrawingPlace): Planned[] {
  const made = new Map<string, Owner>()
  const find = (id: string) => made.get(id) ?? place.find(id)
  return plan.lanes.flatMap(({ steps }, lane) =>
    steps.map((step, index) => {
      try {
        const run = Object.hasOwn(tools, step.tool) && tools[step.tool]
        if (!run) throw new Error(`모르는 도구입니다: ${step.tool}. 쓸 수 있는 도구: ${Object.keys(tools).join(' · ')}`)
        const strange = Object.keys(step).find(name => !fields.includes(name))
        if (strange) throw new Error(`모르는 칸입니다: ${strange}. 쓸 수 있는 칸: ${fields.slice(2).join(' · ')}`)
        if (step.points && !(Array.isArray(step.points) && step.points.every(isPoint)))
          throw new Error('점은 [x,y] 또는 [x,y,inX,inY,outX,outY]입니다.')
        const commands = run(step, { ...place, find })
        commands.forEach(command => note(command, made, find))
        return { lane, step: index, id: step.id, commands, path: (step.points ?? []).map(([x, y]): Point => [x!, y!]) }
      } catch (failure) {
        throw new Error(`${lane + 1}번 커서의 ${index + 1}단계: ${(failure as Error).message}`)
      }
    }),
  )
}

function note(command: Command, made: Map<string, Owner>, find: (id: string) => Owner | undefined) {
  if (command.op === 'add_layer') made.set(command.id as string, { ...(command as unknown as Layer), channels: {} })
  const into = command.op === 'add_part' && command.id ? find(command.layer as string) : undefined
  if (into && isLayer(into)) {
    const [part, list] = [command as unknown as Part, command.list as PartList]
    made.set(part.id, part)
    made.set(into.id, { ...into, parts: { ...into.parts, [list]: [...listOf(into, list), part] } })
  }
  const path = command.path as { target: string; prop: string } | undefined
  const owner = path && find(path.target)
  if (!path || !owner) return
  const { [path.prop]: _, ...props } = owner.props ?? {}
  const keys = owner.channels?.[path.prop]?.keys ?? []
  const value = command.value as Value
  if (command.op === 'set_prop') made.set(owner.id, { ...owner, props: { ...props, [path.prop]: value } })
  else if (command.op === 'reset_prop') made.set(owner.id, { ...owner, props })
  else if (command.op === 'set_key') {
    const key = { time: command.time as number, value, interp: { type: 'linear' } }
    made.set(owner.id, { ...owner, channels: { ...owner.channels, [path.prop]: { keys: [...keys, key] } } })
  }
}
