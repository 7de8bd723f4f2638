import { expect, test } from 'vitest'
import { componentId, link, placeEvent, relink, unlink } from './links'
import type { Artboard, Layer } from '../document/document'

const base = { name: '', locked: false, visible: true, blend: 'normal' as const, kind: { type: 'media', media: 'm' } }
const source: Layer = {
  ...base,
  id: 'page',
  range: { start: 2, end: 6 },
  props: {
    'anchor.x': 50,
    'anchor.y': 50,
    'position.x': 500,
    'position.y': 300,
    'scale.x': 2,
    'scale.y': 2,
    rotation: 90,
    'media.source_in': 1,
  },
}
const event = { id: 'e', anchor: 'a', name: '누르기', time: 1.5, point: [60, 50] as [number, number] }

test('only the films of components belong to one', () => {
  const id = '0123456789abcdef0123456789ABCDEF'
  const cases: [string, string | null][] = [
    [`assets/html-${id}.mov`, id],
    [`assets/html-draft-${id}.mov`, id],
    [`assets/html-${id}.mp4`, null],
    [`html-${id}.mov`, null],
    ['assets/film.mov', null],
  ]
  for (const [path, found] of cases) expect(componentId({ id: 'm', kind: 'video', path })).toBe(found)
})

test('a layer goes where the element is, and follows it', () => {
  expect(placeEvent(source, event)).toEqual({ time: 2.5, point: [500, 320] })
  const arrow: Layer = { ...base, id: 'arrow', range: { start: 0, end: 9 }, props: { 'position.x': 7 } }
  const told = (commands: any[]) =>
    commands.map(({ op, path, keys, value }) => [
      op,
      path?.prop,
      keys?.map((key: any) => [key.time, key.value, key.interp.type]) ?? value,
    ])
  const made = link(arrow, source, event) as any[]
  expect(told(made)).toEqual([
    ['reset_prop', 'position.x', undefined], // otherwise it would be stored beside the keys without any effect
    ['set_channel', 'position.x', [[2.5, 500, 'linear']]],
    ['set_channel', 'position.y', [[2.5, 320, 'linear']]],
    ['set_layer', undefined, undefined],
  ])
  const { motion_links } = made.at(-1)
  expect(motion_links).toEqual([{ source: 'page', event: 'e', label: '누르기', time: 2.5, point: [500, 320] }])

  const keys = (value: number) => ({ keys: [{ time: 2.5, value, interp: { type: 'hold' } }] })
  const linked: Layer = {
    ...arrow,
    motion_links,
    props: {},
    channels: { 'position.x': keys(500), 'position.y': keys(320) },
  }
  const board: Artboard = { id: 'b', name: '', width: 1, height: 1, layers: [source, linked] }
  expect(told(relink(board, source, [{ ...event, time: 2, point: [50, 50] }]))).toEqual([
    ['set_channel', 'position.x', [[3, 500, 'hold']]],
    ['set_channel', 'position.y', [[3, 300, 'hold']]],
    ['set_layer', undefined, undefined],
  ])
  expect(relink(board, source, []).at(-1)).toMatchObject({ motion_links: [] })
  expect(told(unlink(linked, motion_links[0]))).toEqual([
    ['clear_channel', 'position.x', undefined],
    ['set_prop', 'position.x', 500],
    ['clear_channel', 'position.y', undefined],
    ['set_prop', 'position.y', 320],
    ['set_layer', undefined, undefined],
  ])
})
