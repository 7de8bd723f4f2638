// Draws the lanes of layers and their animated properties, without any state.
import { lookColor, lookOf, type Layer, type Media, type Range } from '../../film/document/document'
import { keyTimes } from '../../film/edits/edits'
import { diamond, drawBar, drawKeys, type Color, type Filling } from '../../kit/timeline/draw'
import { movedBar, type Move, type Slide } from '../../kit/timeline/lanes'
import { toX, type Span } from '../../kit/timeline/scale'
import { rowHeight, type LayerRow, type PropRow, type TimelineRow } from './rows'

export interface Lanes {
  rows: TimelineRow[]
  top: number
  width: number
  height: number
  span: Span
  selected: ReadonlySet<string>
  media: Media[]
  whole: Range
  half: number // half the length of a frame
  move: Move | null
  slide: Slide | null
  picked: (row: PropRow, time: number) => boolean
  filling: (layer: Layer) => Filling | undefined
}

// Layers that last the whole scene are drawn paler, unless they show media.
function drawLayer(pen: CanvasRenderingContext2D, lanes: Lanes, { layer, bars }: LayerRow, y: number, color: Color) {
  const { span, width, selected, media, half } = lanes
  const range = movedBar(bars[0], lanes.move)
  const on = selected.has(layer.id)
  const whole = range.start <= lanes.whole.start + half && range.end >= lanes.whole.end - half
  pen.globalAlpha = on ? 1 : layer.locked || !layer.visible ? 0.34 : whole && layer.kind.type !== 'media' ? 0.58 : 1
  const look = lookColor(lookOf(layer, media))
  const filling = () => lanes.filling(layer)
  drawBar(pen, range, { y: y + 3, height: rowHeight - 6, look, on, filling }, span, width, color)
  pen.globalAlpha = 1
}

// Marks the times at which a folded layer has keys.
function drawKeyTimes(pen: CanvasRenderingContext2D, times: number[], middle: number, lanes: Lanes, color: Color) {
  pen.fillStyle = color('text')
  pen.globalAlpha = 0.8
  let last = -Infinity
  for (const time of times) {
    const x = Math.round(toX(time, lanes.span, lanes.width)) + 0.5
    if (x === last || x < -4 || x > lanes.width + 4) continue
    diamond(pen, (last = x), middle, 3.5)
    pen.fill()
  }
  pen.globalAlpha = 1
}

export function drawLanes(pen: CanvasRenderingContext2D, lanes: Lanes, color: Color) {
  const { rows, top, width, height, span, selected, move, slide } = lanes
  pen.clearRect(0, 0, width, height)
  for (let at = Math.max(0, Math.floor(top / rowHeight)); at < rows.length && at * rowHeight < top + height; at++) {
    const row = rows[at]!
    const y = at * rowHeight - top
    if (selected.has(row.layer.id)) {
      pen.fillStyle = color('selected-weak')
      pen.fillRect(0, y, width, rowHeight)
    }
    const middle = y + rowHeight / 2
    // Keys move with their layer.
    const shift = move?.grip === 'move' && move.ids.has(row.layer.id) ? move.by : 0
    if (row.kind === 'prop') {
      const picked = (time: number) => lanes.picked(row, time)
      drawKeys(pen, row.keys, { middle, shift, picked, slide }, span, width, color)
      continue
    }
    drawLayer(pen, lanes, row, y, color)
    if (!row.open) {
      const times = keyTimes(row.layer)
      drawKeyTimes(pen, shift ? times.map(time => time + shift) : times, middle, lanes, color)
    }
  }
}
