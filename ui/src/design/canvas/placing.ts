// Turns drags on the canvas into commands, based on the design and where the pointer moved.
import { apply, invert, multiply, turn, type Matrix, type Point } from '../../kit/picture/geometry'
import { handlePoint } from '../../kit/picture/handles'
import {
  boxInParent,
  boxOf,
  boxOnCanvas,
  centerOf,
  cornersOf,
  identity,
  placeOf,
  placeOfWay,
  type Box,
} from '../document/boxes'
import type { Command } from '../document/commands'
import { edit } from '../document/edit'
import { childrenOf, text_style, type Design, type Field, type Key, type Node } from '../document/schema'
import { nodeOf, parentOf, wayTo } from '../document/tree'
import { posed, trackAt } from '../motion/sample'
import { withKey } from '../motion/tracks'
import { edges, joinedBox, matrixOf } from '../picture/ink'

const round = (value: number, digits = 2) => Number(value.toFixed(digits)) + 0

// Chooses among the nodes under the pointer: a neighbour of the selection, or else the outermost node in a frame.
export function chosenOf(
  way: readonly Node[],
  selection: readonly (readonly Node[])[],
  how: 'outer' | 'next' | 'inner',
): Node | undefined {
  if (how === 'inner') return way.at(-1)
  const outer = way.length > 1 && way[0]!.kind === 'frame' ? 1 : 0
  const shared = Math.max(
    outer,
    ...selection.map(chosen => {
      let at = 0
      while (at < chosen.length - 1 && chosen[at]!.id === way[at]?.id) at++
      return at
    }),
  )
  return way[
    Math.min(
      way.length - 1,
      how === 'next'
        ? Math.max(
            shared,
            way.findLastIndex(node => selection.some(chosen => chosen.at(-1)!.id === node.id)),
          ) + 1
        : shared,
    )
  ]
}

// Values that have keys get a key at the current time. Others are changed directly.
function added(node: Node, by: { x?: number; y?: number; rotation?: number }, time: number | undefined): Command[] {
  const fields = { x: 'TRANSLATION_X', y: 'TRANSLATION_Y', rotation: 'ROTATION' } as const
  const props: Record<string, unknown> = {}
  const tracks: Partial<Record<Field, Key[]>> = {}
  for (const [name, value] of Object.entries(by) as [keyof typeof fields, number][]) {
    const keys = time === undefined ? undefined : node.motion?.tracks?.[fields[name]]
    if (keys) tracks[fields[name]] = withKey(keys, time!, trackAt(keys, time!) + value)
    else props[name] = round((node[name] ?? 0) + value)
  }
  return [{ op: 'set', ids: [node.id], props: { ...props, ...(Object.keys(tracks).length && { motion: { tracks } }) } }]
}

// Calculates where a node is at a time, for its outline and handles.
const wayAt = (design: Design, id: string, time: number | undefined) => wayTo(design, id).map(node => posed(node, time))
const placeOfPoses = (way: ReturnType<typeof wayAt>) =>
  way.reduce<Matrix>((matrix, { node, pose }) => multiply(matrix, matrixOf(node, pose)), identity)
export const placeAt = (design: Design, id: string, time: number | undefined): Matrix =>
  placeOfPoses(wayAt(design, id, time))
export function cornersAt(design: Design, id: string, time: number | undefined): Point[] {
  const way = wayAt(design, id, time)
  const last = way.at(-1)
  return last ? cornersOf(boxOf(last.node)).map(corner => apply(placeOfPoses(way), corner)) : []
}

// Returns a function that maps the canvas to the space of a node's parent.
function inward(design: Design) {
  const known = new Map<string, Matrix | null>()
  return (way: readonly Node[]): Matrix | null => {
    const parent = way.at(-2)?.id ?? ''
    let back = known.get(parent)
    if (back === undefined) known.set(parent, (back = invert(placeOfWay(way.slice(0, -1)))))
    return back
  }
}

export function moved(design: Design, ids: readonly string[], by: Point, time?: number): Command[] {
  const into = inward(design)
  return ids.flatMap(id => {
    const way = wayTo(design, id)
    const back = into(way)
    if (!back || !way.length) return []
    const [x, y] = turn(back, by)
    return added(way.at(-1)!, { x, y }, time)
  })
}

// Rotates nodes about a point of the canvas.
export function turned(
  design: Design,
  ids: readonly string[],
  about: Point,
  degrees: number,
  time?: number,
): Command[] {
  const into = inward(design)
  const [cos, sin] = [Math.cos((degrees * Math.PI) / 180), Math.sin((degrees * Math.PI) / 180)]
  return ids.flatMap(id => {
    const way = wayTo(design, id)
    const back = into(way)
    const node = way.at(-1)
    if (!back || !node) return []
    const center = apply(placeOfWay(way), centerOf(node))
    const [dx, dy] = [center[0] - about[0], center[1] - about[1]]
    const [x, y] = turn(back, [dx * cos - dy * sin - dx, dx * sin + dy * cos - dy])
    const mirrored = back[0] * back[3] - back[1] * back[2] < 0
    return added(node, { ...(Math.hypot(x, y) > 1e-6 && { x, y }), rotation: mirrored ? -degrees : degrees }, time)
  })
}

// Mirrors nodes about the middle of all that have the same parent, so that their arrangement is mirrored too.
export function mirrored(design: Design, ids: readonly string[], axis: 'x' | 'y'): Command[] {
  const side = axis === 'x' ? 0 : 1
  const chosen = new Set(ids)
  return [...new Set(ids.map(id => parentOf(design, id)))].flatMap(parent => {
    const nodes = childrenOf(parent ?? design).filter(node => chosen.has(node.id))
    const [left, top, right, bottom] = joinedBox(nodes.map(node => edges(boxInParent(node))))
    const ends = axis === 'x' ? left + right : top + bottom
    return nodes.map((node): Command => {
      const { rotation = 0, flip = 'none' } = node
      const next = (['x', 'y'] as const).filter(other => flip.includes(other) !== (other === axis)).join('')
      return {
        op: 'set',
        ids: [node.id],
        props: {
          [axis]: round(ends - (node[axis] ?? 0) - 2 * centerOf(node)[side]),
          rotation: 0 - rotation,
          flip: (next || null) as 'x' | null,
        },
      }
    })
  })
}

const least = (length: number, before: number) => (before ? Math.max(1, length) : length)
const cornerFrame = (box: Box) => ({ corners: cornersOf(box) })

const letter_sizes = [
  'font.size',
  'text.letter_spacing',
  'text.line_height_px',
  'paragraph.space_after',
  'paragraph.indent',
] as const
// Texts keep their letters when they get another box. In a picture that is scaled evenly they belong to it, and follow.
function lettersToo(design: Design, ids: readonly string[], by: number): Command[] {
  const scaled = (style: Partial<Record<(typeof letter_sizes)[number], number>>) =>
    Object.fromEntries(
      letter_sizes.flatMap(name => {
        const { min, max } = text_style[name]!.form as { min: number; max: number }
        return style[name] === undefined ? [] : [[name, Math.min(max, Math.max(min, round(style[name] * by)))]]
      }),
    )
  const follow = (node: Node): Command[] => {
    if (node.locked) return []
    if (node.kind === 'group') return childrenOf(node).flatMap(follow)
    if (node.kind !== 'text') return []
    const { style = {}, ranges } = node
    const [{ w, h }, { x = 0, y = 0 }] = [boxOf(node), node]
    const props = {
      style: scaled({ 'font.size': 64, ...style }),
      ...(ranges && { ranges: ranges.map(range => ({ ...range, style: { ...range.style, ...scaled(range.style) } })) }),
      // Its box follows the letters, around the same centre.
      ...((style['text.box'] ?? 'auto') === 'auto' && {
        x: round(x + (w - w * by) / 2),
        y: round(y + (h - h * by) / 2),
        w: round(w * by),
        h: round(h * by),
      }),
    }
    return [{ op: 'set', ids: [node.id], props }]
  }
  return Math.abs(by - 1) < 1e-6 ? [] : ids.flatMap(id => follow(nodeOf(design, id)!))
}

// Drags a handle of a node's box to a point of the canvas. The opposite side stays in place, or the centre.
export function resized(
  design: Design,
  id: string,
  [hx, hy]: Point,
  to: Point,
  even: boolean,
  middle: boolean,
): Command[] {
  const way = wayTo(design, id)
  const node = way.at(-1)!
  const back = invert(placeOfWay(way))
  if (!back) return []
  const box = boxOf(node)
  const fixed: Point = middle ? [0, 0] : [-hx || 0, -hy || 0]
  const [from, point] = [handlePoint(cornerFrame(box), fixed), apply(back, to)]
  const by = middle ? 2 : 1
  let w = hx ? least((point[0] - from[0]) * hx * by, box.w) : box.w
  let h = hy ? least((point[1] - from[1]) * hy * by, box.h) : box.h
  if (even && box.w && box.h) {
    const scale = hx && hy ? Math.max(w / box.w, h / box.h) : hx ? w / box.w : h / box.h
    ;[w, h] = [box.w * scale, box.h * scale]
  }
  // Keeps whole pixels, even on both sides of a fixed centre.
  const fit = (length: number, before: number, side: number) =>
    middle || !side ? before + 2 * Math.round((length - before) / 2) : Math.round(length)
  const size: Command = {
    op: 'resize',
    id,
    ...((hx || even) && { w: round(fit(w, box.w, hx)) }),
    ...((hy || even) && { h: round(fit(h, box.h, hy)) }),
  }
  const letters =
    even && node.kind === 'group' && box.w
      ? lettersToo(edit(design, [size]).design, [id], (size.w ?? box.w) / box.w)
      : []
  // The command resizes from the top left, so the node is then moved back to its fixed point.
  const after = nodeOf(edit(design, [size, ...letters]).design, id)!
  const [before, now] = [
    apply(placeOf(node), from),
    apply(placeOf(after), handlePoint(cornerFrame(boxOf(after)), fixed)),
  ]
  const [x, y] = [(after.x ?? 0) + before[0] - now[0], (after.y ?? 0) + before[1] - now[1]]
  return [size, ...letters, { op: 'set', ids: [id], props: { x: round(x), y: round(y) } }]
}

// Scales several nodes together, from one box of the canvas to another.
export function scaled(design: Design, ids: readonly string[], from: Box, to: Box, even = false): Command[] {
  const [sx, sy] = [from.w ? to.w / from.w : 1, from.h ? to.h / from.h : 1]
  const sizes = ids.flatMap((id): Command[] => {
    const node = nodeOf(design, id)!
    const angle = ((node.rotation ?? 0) * Math.PI) / 180
    const [cos, sin] = [Math.cos(angle), Math.sin(angle)]
    const { w, h } = boxOf(node)
    const fixedText = node.kind === 'text' && (node.style?.['text.box'] ?? 'auto') === 'auto'
    return fixedText
      ? []
      : [
          {
            op: 'resize',
            id,
            w: round(w * Math.hypot(sx * cos, sy * sin)),
            h: round(h * Math.hypot(sx * sin, sy * cos)),
          },
        ]
  })
  if (even && Math.abs(sx - sy) < 0.01)
    sizes.push(...lettersToo(sizes.length ? edit(design, sizes).design : design, ids, sx))
  const grown = sizes.length ? edit(design, sizes).design : design
  const middle = ({ x, y, w, h }: Box): Point => [x + w / 2, y + h / 2]
  return [
    ...sizes,
    ...ids.flatMap(id => {
      const [before, now] = [middle(boxOnCanvas(design, id)), middle(boxOnCanvas(grown, id))]
      const wanted: Point = [to.x + (before[0] - from.x) * sx, to.y + (before[1] - from.y) * sy]
      return moved(grown, [id], [wanted[0] - now[0], wanted[1] - now[1]])
    }),
  ]
}

// Moves one end of a line to a point of the canvas, while the other stays.
export function stretched(design: Design, id: string, end: -1 | 1, to: Point, even: boolean): Command[] {
  const way = wayTo(design, id)
  const node = way.at(-1)!
  const back = invert(placeOfWay(way.slice(0, -1)))
  if (!back) return []
  const own = placeOf(node)
  const { w, h } = boxOf(node)
  const still = apply(own, [end > 0 ? 0 : w, h / 2])
  let [dx, dy] = [apply(back, to)[0] - still[0], apply(back, to)[1] - still[1]]
  const length = Math.max(1, Math.hypot(dx, dy))
  let angle = Math.atan2(dy, dx)
  if (even) angle = Math.round(angle / (Math.PI / 12)) * (Math.PI / 12)
  ;[dx, dy] = [length * Math.cos(angle), length * Math.sin(angle)]
  const rotation = ((angle * 180) / Math.PI + (end > 0 ? 0 : 180)) % 360
  const [cx, cy] = [still[0] + dx / 2, still[1] + dy / 2]
  return [
    {
      op: 'set',
      ids: [id],
      props: {
        x: round(cx - length / 2),
        y: round(cy - h / 2),
        w: round(length),
        rotation: round(rotation > 180 ? rotation - 360 : rotation),
        flip: null,
      },
    },
  ]
}
