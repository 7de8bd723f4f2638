// Draws the rulers along the canvas. Both use the same code.
import { numberText } from '../../kit/fields/expression'

const steps = [1, 2, 5, 10, 20, 50, 100, 200, 500, 1000, 2000, 5000, 10_000, 20_000, 50_000, 100_000]
export const stepFor = (zoom: number, least = 64) => steps.find(step => step * zoom >= least) ?? steps.at(-1)!

export interface Ruler {
  from: number
  length: number
  zoom: number
  across: boolean
  marked: readonly [number, number] | null
} // `from`: the canvas position at its start
export function drawRuler(
  pen: CanvasRenderingContext2D,
  { from, length, zoom, across, marked }: Ruler,
  edge: number,
  color: (name: string) => string,
) {
  const [width, height] = across ? [length, edge] : [edge, length]
  pen.fillStyle = color('panel')
  pen.fillRect(0, 0, width, height)
  if (marked) {
    pen.fillStyle = color('selected')
    const [low, high] = marked.map(value => Math.round((value - from) * zoom)) as [number, number]
    pen.fillRect(
      ...((across ? [low, 0, high - low, edge] : [0, low, edge, high - low]) as [number, number, number, number]),
    )
  }
  const step = stepFor(zoom)
  const part = step / (step.toString().startsWith('2') ? 4 : 5)
  pen.font = `10px ${color('mono')}`
  pen.textBaseline = 'middle'
  for (let at = Math.floor(from / part); at * part < from + length / zoom; at++) {
    const place = Math.round((at * part - from) * zoom)
    const whole = Math.abs((at * part) / step - Math.round((at * part) / step)) < 1e-6
    pen.fillStyle = color(whole ? 'text-3' : 'line-strong')
    const size = whole ? edge : 4
    pen.fillRect(
      ...((across ? [place, edge - size, 1, size] : [edge - size, place, size, 1]) as [number, number, number, number]),
    )
    if (!whole) continue
    pen.save()
    pen.translate(...((across ? [place + 4, edge / 2] : [edge / 2, place - 4]) as [number, number]))
    if (!across) pen.rotate(-Math.PI / 2)
    pen.fillText(numberText(Math.round((at * part) / step) * step, 0), 0, 0)
    pen.restore()
  }
}
