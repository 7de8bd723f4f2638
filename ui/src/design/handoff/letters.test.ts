// Texts whose letters are sent as shapes, with the pages' fonts.
// @ts-expect-error: tests run in Node, whose types pages don't have
import { readFile } from 'node:fs/promises'
import { expect, it, vi } from 'vitest'
import { edit, type NewNode } from '../document/edit'
import { emptyDesign } from '../document/read'
import { fonts } from '../text/fonts'
import { settled } from '../text/testing'
import { layOut } from '../text/layout'
import { convert } from './convert'

vi.mock('../../native/native', () => ({
  call: async (name: string, { font }: { font?: string } = {}) =>
    name === 'design_page_font' ? readFile(new URL(`../../../static/${font}`, import.meta.url)) : [],
}))

type Words = Omit<Extract<NewNode, { kind: 'text' }>, 'kind' | 'id'>
// The kinds of parts in each shape.
async function shapesOf(words: Words) {
  const { design } = edit(emptyDesign(), [{ op: 'add', node: { id: 'a', kind: 'text', w: 300, h: 100, ...words } }])
  await settled(fonts, () => layOut(design.nodes![0] as never))
  const [{ parts } = { parts: [] }] = convert(
    {
      design,
      fps: { num: 30, den: 1 },
      board: { width: 300, height: 200 },
      known: new Map(),
      pictures: new Map(),
      pictureOf: () => null,
      familyOf: () => 'Pretendard',
    },
    ['a'],
  )
  expect(new Set(parts.map(({ name }) => name)).size).toBe(parts.length)
  const inside = (name: string) =>
    parts.filter(({ parent, kind }) => parent === name && kind !== 'shape_bezier').map(({ kind }) => kind)
  return parts.filter(({ kind }) => kind === 'shape').map(({ name }) => inside(name).join(' '))
}

it('paints all lines of a text, what decorates them, and letters with a colour of their own', async () => {
  const stroked = 'shape_merge shape_merge shape_fill shape_stroke'
  const stroke: Words = { fills: [{ kind: 'solid' }], strokes: [{ kind: 'solid' }] }
  expect(await shapesOf({ text: '가\n나\n다', fills: [{ kind: 'linear' }] })).toEqual(['shape_fill'])
  expect(await shapesOf({ text: '가\n나', ...stroke })).toEqual([stroked])
  expect(await shapesOf({ text: '가나', ...stroke, style: { 'text.decoration': 'underline' } })).toEqual([
    'shape_fill',
    stroked,
  ])
  const red = { start: 1, end: 2, style: { 'fill.color': '#ff0000ff' } }
  expect(await shapesOf({ text: '가나', ...stroke, ranges: [red] })).toEqual([stroked, stroked])
})
