import { expect, test } from 'vitest'
import type { Part } from '../../film/document/document'
import { boxAround, drawnLines, touches } from './outline'

const part = (kind: string, props: Part['props'] = {}, children?: Part[]): Part => ({
  id: kind,
  kind,
  enabled: true,
  props,
  children,
})
const path = { closed: false, points: [{ pos: [0, 0] as [number, number] }, { pos: [100, 100] as [number, number] }] }

test('a click beside a line or a ring means what lies beneath', () => {
  const stroke = part('shape_stroke', { width: 10 })
  const line = drawnLines([part('shape', {}, [part('shape_bezier', { path }), stroke])], 0)!
  expect(boxAround(line)).toEqual({ left: -5, top: -5, right: 105, bottom: 105 })
  expect(
    [
      [50, 50],
      [56, 50],
      [70, 40],
    ].map(([x, y]) => touches(line, [x!, y!], 1)),
  ).toEqual([true, true, false])

  const circle = part('shape_ellipse', { 'center.x': 50, 'center.y': 50, 'radius.x': 40, 'radius.y': 40 })
  const middle = (paint: Part) => touches(drawnLines([part('shape', {}, [circle, paint])], 0)!, [50, 50], 1)
  expect([middle(stroke), middle(part('shape_fill'))]).toEqual([false, true])
})
