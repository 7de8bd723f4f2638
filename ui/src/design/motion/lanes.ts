// The rows of the timeline: a node with its presets, and below it its animated properties with their keys.
import { numberText } from '../../kit/fields/expression'
import { cut, drawBar, drawKeys, type Color } from '../../kit/timeline/draw'
import type { Bar } from '../../kit/timeline/lanes'
import { toX, type Counting, type Span } from '../../kit/timeline/scale'
import type { Field, Key, Node, Preset } from '../document/schema'
import { keysOf, presetsOf, spanOf } from './tracks'

export const rowHeight = 24
export interface MotionRow {
  id: string
  node: Node
  preset?: number // its place among the node's presets
  field?: Field
  bars: readonly Bar[]
  keys: readonly Key[]
}
// Presets often run at the same time, so each has a row of its own; the first one shares that of the node.
// Properties of nodes that also have presets are only shown while the node is selected.
export const rowsOf = (nodes: readonly Node[], chosen: ReadonlySet<string>): MotionRow[] =>
  nodes.flatMap(node => {
    const presets = presetsOf(node).map((preset, at): MotionRow => {
      const [start, end] = spanOf(preset)
      const id = at ? `${node.id} ${at}` : node.id
      return { id, node, preset: at, bars: [{ id, start, end, locked: !!node.locked }], keys: [] }
    })
    const fields = presets.length && !chosen.has(node.id) ? [] : (Object.keys(node.motion?.tracks ?? {}) as Field[])
    return [
      ...(presets.length ? presets : [{ id: node.id, node, bars: [], keys: [] }]),
      ...fields.map(field => ({ id: `${node.id} ${field}`, node, field, bars: [], keys: keysOf(node, field) })),
    ]
  })
export const keyId = (row: MotionRow, time: number) => `${row.id} ${time}`

// Motion has no frames: drags go in steps of 50 ms, and the ruler shows tenths of a second.
export const counting: Counting = {
  frame: 50,
  rate: 20,
  grid: 50,
  snap: Math.round,
  text: ms => `${numberText(ms / 1000)}초`,
}
export const tenths: Counting = { ...counting, frame: 100, rate: 10 }

interface Shown {
  rows: readonly MotionRow[]
  top: number
  span: Span
  width: number
  height: number
  chosen: ReadonlySet<string> // nodes
  picked: ReadonlySet<string> // keys
  look: (node: Node) => string
  called: (preset: Preset) => string
}
export function drawMotion(pen: CanvasRenderingContext2D, shown: Shown, color: Color) {
  const { rows, top, span, width, height, chosen, picked } = shown
  pen.clearRect(0, 0, width, height)
  const first = Math.floor(top / rowHeight)
  for (const [at, row] of rows.slice(first, Math.ceil((top + height) / rowHeight)).entries()) {
    const y = (first + at) * rowHeight - top
    const on = chosen.has(row.node.id)
    if (on) {
      pen.fillStyle = color('selected-weak')
      pen.fillRect(0, y, width, rowHeight)
    }
    const keys = { middle: y + rowHeight / 2, shift: 0, picked: (time: number) => picked.has(keyId(row, time)) }
    drawKeys(pen, row.keys, { ...keys, slide: null }, span, width, color)
    for (const bar of row.bars) {
      const look = { y: y + 3, height: rowHeight - 6, look: shown.look(row.node), on, filling: () => undefined }
      drawBar(pen, bar, look, span, width, color)
      const [a, b] = [toX(bar.start, span, width), toX(bar.end, span, width)]
      pen.font = `${color('regular')} 11px "Pretendard Variable", sans-serif`
      pen.textBaseline = 'middle'
      pen.fillStyle = color('text')
      pen.fillText(cut(pen, shown.called(presetsOf(row.node)[row.preset!]!), b - a - 9), Math.round(a) + 7, y + 12.5)
    }
  }
}
