// Makes what a drag with a drawing tool draws, for the user's pointer as well as for agents.
import { apart } from '../../kit/color/color'
import { apply, invert, type Point } from '../../kit/picture/geometry'
import { colorOf } from '../picture/colors'
import { boxInParent, boxOf, placeOnCanvas } from './boxes'
import type { Command, NewNode } from './commands'
import { edit } from './edit'
import { childrenOf, type Design, type Node } from './schema'
import { nodeOf } from './tree'

export const drawing_tools = ['rectangle', 'ellipse', 'line', 'arrow', 'polygon', 'star', 'frame'] as const
export type DrawingTool = (typeof drawing_tools)[number]
export interface Drag {
  tool: DrawingTool
  from: Readonly<Point>
  to: Readonly<Point>
  shift?: boolean
  alt?: boolean
} // `shift`: equal sides, lines at multiples of 45 degrees; `alt`: from the centre

const made: Record<DrawingTool, NewNode> = {
  rectangle: { kind: 'shape' },
  ellipse: { kind: 'shape', shape: 'ellipse' },
  polygon: { kind: 'shape', shape: 'polygon', points: 3 },
  star: { kind: 'shape', shape: 'star' },
  line: { kind: 'shape', shape: 'path', path: 'M 0 0 L 1 0', strokes: [{ kind: 'solid', width: 2 }] },
  arrow: {
    kind: 'shape',
    shape: 'path',
    path: 'M 0 0 L 1 0',
    strokes: [{ kind: 'solid', width: 2, end: 'arrow_lines' }],
  },
  frame: { kind: 'frame', fills: [{ kind: 'solid', color: '#ffffffff' }] },
}

// Returns a colour that is visible on its background: black or white in a frame, and grey on the bare canvas, which can
// be dark or light.
export function inkIn(design: Design, parent: string | null) {
  const kind = 'solid' as const
  const frame = parent === null ? undefined : nodeOf(design, parent)
  if (frame?.kind !== 'frame') return { kind, color: '#808080ff' }
  const ground = frame.fills?.findLast(fill => !fill.off)
  const colors =
    ground?.kind === 'solid'
      ? [ground.color]
      : ground && 'stops' in ground
        ? ground.stops?.map(([, color]) => color)
        : []
  const shades = (colors?.length ? colors : [undefined]).map(color => {
    const [r, g, b] = colorOf(color ?? '#ffffffff')
    return 0.3 * r + 0.59 * g + 0.11 * b
  })
  const shade = shades.reduce((sum, one) => sum + one) / shades.length
  return { kind, color: shade < 0.45 ? '#ffffffff' : '#000000ff' }
}
const groundOf = (node: Node | undefined) =>
  node?.kind === 'shape' || node?.kind === 'frame' ? node.fills?.findLast(fill => !fill.off) : undefined

// Returns grey, or a different colour if something grey lies there, since the two would look like one shape.
export function fillIn(design: Design, parent: string | null, [x, y]: Point) {
  const frame = parent === null ? undefined : nodeOf(design, parent)
  const below = childrenOf(frame ?? design).findLast(node => {
    const { x: left, y: top, w, h } = boxInParent(node)
    return !node.hidden && groundOf(node) && x >= left && y >= top && x <= left + w && y <= top + h
  })
  const fill = groundOf(below ?? frame)
  const ground = (fill?.kind === 'solid' && fill.color) || null
  return { kind: 'solid' as const, color: `${apart(ground === '#ffffffff' ? null : ground)}ff` }
}

// Returns the new node in the space of the points.
export function drawn({ tool, from, to, shift, alt }: Drag): NewNode {
  let [dx, dy] = [to[0] - from[0], to[1] - from[1]]
  const isLine = tool === 'line' || tool === 'arrow'
  if (shift && isLine) {
    const angle = Math.round(Math.atan2(dy, dx) / (Math.PI / 4)) * (Math.PI / 4)
    const length = Math.hypot(dx, dy)
    ;[dx, dy] = [length * Math.cos(angle), length * Math.sin(angle)]
  } else if (shift) {
    const side = Math.max(Math.abs(dx), Math.abs(dy))
    ;[dx, dy] = [dx < 0 ? -side : side, dy < 0 ? -side : side]
  }
  const [x, y] = alt ? [from[0] - dx, from[1] - dy] : from
  if (alt) [dx, dy] = [2 * dx, 2 * dy]
  const round = (value: number) => Math.round(value * 100) / 100 + 0
  if (!isLine)
    return {
      ...made[tool],
      x: round(Math.min(x, x + dx)),
      y: round(Math.min(y, y + dy)),
      w: round(Math.abs(dx)),
      h: round(Math.abs(dy)),
    } as NewNode
  // A line is horizontal and then rotated, so that its box has no height.
  const length = Math.hypot(dx, dy)
  return {
    ...made[tool],
    x: round(x + dx / 2 - length / 2),
    y: round(y + dy / 2),
    w: round(length),
    h: 0,
    rotation: round((Math.atan2(dy, dx) * 180) / Math.PI),
  } as NewNode
}

// Returns the innermost frame at a point that is visible and can be changed, or null for the canvas. `skip` holds the
// nodes that are being moved.
export function frameUnder(design: Design, [x, y]: Readonly<Point>, skip?: ReadonlySet<string>): string | null {
  const under = (nodes: readonly Node[], found: string | null): string | null => {
    const hit = nodes.findLast(node => {
      if (node.kind !== 'frame' || node.hidden || node.locked || skip?.has(node.id)) return false
      const { w, h } = boxOf(node)
      const back = invert(placeOnCanvas(design, node.id))
      const [px, py] = back ? apply(back, [x, y]) : [-1, -1]
      return px >= 0 && py >= 0 && px < w && py < h
    })
    return hit ? under(childrenOf(hit), hit.id) : found
  }
  return under(childrenOf(design), null)
}

export function drawCommand(design: Design, drag: Drag): Command {
  const parent = frameUnder(design, drag.from)
  const back = parent === null ? null : invert(placeOnCanvas(design, parent))
  const own = back ? { ...drag, from: apply(back, drag.from), to: apply(back, drag.to) } : drag
  const node = drawn(own)
  if (node.kind !== 'shape') return { op: 'add', node, parent }
  const middle: Point = [(own.from[0] + own.to[0]) / 2, (own.from[1] + own.to[1]) / 2]
  const seen = node.strokes
    ? { ...node, strokes: node.strokes.map(stroke => ({ ...stroke, ...inkIn(design, parent) })) }
    : { ...node, fills: [fillIn(design, parent, middle)] }
  return { op: 'add', node: seen, parent }
}
// Handles one drag after another, so that something drawn onto a new frame ends up in it.
export function drawCommands(design: Design, drags: readonly Drag[]): Command[] {
  return drags.map(drag => {
    const command = drawCommand(design, drag)
    design = edit(design, [command]).design
    return command
  })
}
