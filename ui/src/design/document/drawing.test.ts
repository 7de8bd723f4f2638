import { expect, test } from 'vitest'
import { drawCommands, inkIn } from './drawing'
import { edit } from './edit'
import { emptyDesign } from './read'
import { childrenOf } from './schema'

test('a new shape differs from what it lies on', () => {
  const draw = (from: [number, number], to: [number, number]) => ({ tool: 'rectangle' as const, from, to })
  const empty = emptyDesign()
  const commands = drawCommands(empty, [
    { tool: 'frame', from: [0, 0], to: [400, 400] },
    draw([0, 0], [200, 200]),
    draw([50, 50], [150, 150]),
    draw([250, 250], [350, 350]),
  ])
  const { design } = edit(empty, commands)
  const colors = childrenOf(childrenOf(design)[0]!).map(
    node => node.kind === 'shape' && node.fills?.map(fill => fill.kind === 'solid' && fill.color),
  )
  expect(colors).toEqual([['#d9d9d9ff'], ['#6b8fd6ff'], ['#d9d9d9ff']])
})

test('what is written on a dark gradient is white', () => {
  const inkOn = (...colors: string[]) => {
    const stops = colors.map((color, at) => [at, color] as const)
    const frame = { kind: 'frame' as const, id: 'poster', fills: [{ kind: 'linear' as const, stops }] }
    return inkIn(edit(emptyDesign(), [{ op: 'add', node: frame }]).design, 'poster').color
  }
  expect(inkOn('#102542ff', '#3f6b8fff')).toBe('#ffffffff')
  expect(inkOn('#102542ff', '#ffffffff')).toBe('#000000ff')
})
