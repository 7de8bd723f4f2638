import { expect, test } from 'vitest'
import { boardTime } from '../document/time'
import type { Artboard, Layer, Scene } from '../document/document'
import { openedScene } from './opened'

const scene: Scene = { id: 's', name: '', artboard: 'main', range: { start: 10, end: 15 }, source_in: 1 }
const shows = (id: string, artboard: string, start: number, end: number, props = {}) =>
  ({ id, kind: { type: 'artboard', artboard }, range: { start, end }, props }) as Layer
const layers = [
  ['main', shows('logo', 'logo', 2, 4)],
  ['logo', shows('star', 'star', 0.5, 9)],
  ['main', shows('fast', 'logo', 2, 4, { 'time.speed': 2 })],
  ['main', shows('late', 'logo', 0, 9, { 'time.source_in': 3 })],
] as const
const open = (...way: string[]) =>
  openedScene(scene, way, { overlay: 'above' }, 30, id => {
    const found = layers.find(([, layer]) => layer.id === id)
    return found && { board: { id: found[0] } as Artboard, layer: found[1] }
  })

test.each([
  [['logo'], 'logo', [11, 13], 0.5],
  [['logo', 'star'], 'star', [11.5, 13], 0],
  [['late'], 'logo', [10, 15], 5.5],
  [['above'], 'above', [0, 30], 11.5],
])('the board behind %j has its own time', (way, artboard, [start, end], time) => {
  const opened = open(...way)!
  expect(opened).toMatchObject({ id: 's', artboard, range: { start, end } })
  expect(boardTime(opened, 11.5)).toBe(time)
})
test.each([['star'], ['fast'], ['gone']])('%s can’t be opened from the scene', id => expect(open(id)).toBeNull())
