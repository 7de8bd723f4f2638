import { expect, test } from 'vitest'
import { boxOf, identity } from '../document/boxes'
import type { Node } from '../document/schema'
import { effectOf } from '../picture/effects'
import { edges } from '../picture/ink'
import { addEffects, Parts } from './parts'

const ramp = { from: [0, 0.25], to: [1, 0.75], radius: 3 } as const
const node = (effects: Node['effects']): Node => ({
  id: 'leaf',
  kind: 'shape',
  w: 200,
  h: 100,
  fills: [{ kind: 'solid', color: '#33669980' }],
  effects,
})

// The film gets from here what the canvas gets from the program (app/design/preview/effect_nodes.cpp), whose test reads
// the same file. After a change here, write it anew by `npx vitest run --root ui -u design/handoff/effects`.
test('a film has the same effects as the canvas', async () => {
  const cases = [
    node([
      { kind: 'backdrop', radius: 12 },
      { kind: 'drop_shadow', x: 3, y: 4, blur: 6, spread: 2, color: '#ff990080' },
      { kind: 'drop_shadow', x: -5, blend: 'multiply', behind: true },
      { kind: 'inner_shadow', y: 7, color: '#112233ff', blend: 'screen' },
      { kind: 'inner_shadow', x: 1 },
      { kind: 'blur', radius: 9 },
      { kind: 'noise', type: 'duo', size: [2, 3], density: 0.25, blend: 'overlay' },
      { kind: 'noise', type: 'multi', opacity: 0.75 },
      { kind: 'texture', radius: 5, clip: false },
    ]),
    node([
      { kind: 'backdrop', radius: 8, ramp },
      { kind: 'blur', radius: 20, ramp },
    ]),
  ].map(node => {
    const parts = new Parts()
    addEffects(parts, node)
    return {
      canvas: effectOf(node, identity, edges(boxOf(node)), 1),
      film: parts.all.map(({ name, kind }) => {
        const own = Object.entries(parts.fields).filter(
          ([field]) => field.startsWith(`${name}/`) && field !== `${name}/`,
        )
        return { kind, props: Object.fromEntries(own.map(([field, value]) => [field.slice(name.length + 1), value])) }
      }),
    }
  })
  await expect(JSON.stringify(cases, null, 1) + '\n').toMatchFileSnapshot('effects.json')
})
