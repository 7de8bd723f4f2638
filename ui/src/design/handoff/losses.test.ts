import { expect, test } from 'vitest'
import { edit, type NewNode } from '../document/edit'
import { emptyDesign } from '../document/read'
import { lossesIn } from './losses'

const turns = { presets: [{ style: 'TextStagger' }] } as const
const line = { kind: 'solid', color: '#ff0000ff' } as const
const ramp = (...colors: [string, string]) =>
  ({ kind: 'linear', stops: [[0, colors[0]] as const, [1, colors[1]] as const] }) as const
const nodes: NewNode[] = [
  { id: 'plain', kind: 'text', text: 'a', motion: turns },
  { id: 'lined', kind: 'text', text: 'a', strokes: [line], motion: turns },
  { id: 'coloured', kind: 'text', text: 'a', fills: [ramp('#ff0000ff', '#0000ffff')], motion: turns },
  { id: 'fading', kind: 'shape', fills: [ramp('#ff0000ff', '#ff000000')] },
  { id: 'deep', kind: 'group', depth: true, nodes: [{ id: 'inner', kind: 'shape', motion: turns }] },
]

test('what a film can’t do is known before a design is sent', () => {
  const { design } = edit(emptyDesign(), [{ op: 'add', node: { id: 'f', kind: 'frame', nodes } }])
  const lost = (working_space: string, length = 4) =>
    lossesIn(design, ['f'], new Set(['deep']), { working_space, length }).map(({ node, loss }) => `${node} ${loss}`)
  expect(lost('gamma')).toEqual(['lined letters', 'coloured letters', 'deep inside'])
  expect(lost('gamma', 0.4)).toContain('plain end')
  expect(lost('linear')).toEqual(['lined letters', 'coloured letters', 'fading mixing', 'deep inside'])
})
