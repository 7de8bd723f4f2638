import { beforeAll, expect, test, vi } from 'vitest'
import { drawnEase, easeOf } from './eases'

// Here only objects are moved: elements need a browser.
beforeAll(() => {
  const none = class {}
  for (const name of ['Element', 'SVGElement', 'NodeList', 'HTMLCollection']) vi.stubGlobal(name, none)
  vi.stubGlobal('CSS', { supports: () => false })
  vi.stubGlobal('document', { createElement: () => ({ getContext: () => ({}) }) })
})
const timeline = async (told = {}) => {
  const { Timeline } = await import('./timeline')
  return new Timeline({ find: () => [], eases: new Map() }, told)
}

test('positions', async () => {
  const [a, b] = [{ x: 0 }, { x: 0 }]
  const line = await timeline({ defaults: { duration: 1, ease: 'none' } })
  line
    .to(a, { x: 1 }) // 0 to 1
    .to(a, { x: 2 }, '-=0.5') // 0.5 to 1.5
    .addLabel('step2', 3)
    .to(b, { x: 1 }, 'step2+=0.5') // 3.5 to 4.5
    .to(b, { x: 2 }, '<0.25') // 3.75 to 4.75
    .to(b, { x: 3 }, '>-0.25') // 4.5 to 5.5
    .to(b, { x: 4 }, '+=1') // 6.5 to 7.5
  expect(line.duration()).toBe(7.5)
  const at = (time: number) => (line.seek(time), [a.x, b.x])
  expect(at(0.25)).toEqual([0.25, 0])
  expect(at(1)).toEqual([1.5, 0]) // the later one leads
  expect(at(7)).toEqual([2, 3.5])
  expect(at(0.25)).toEqual([0.25, 0]) // and back
})

test('values, repeats and staggers', async () => {
  const dots = [0, 1, 2].map(() => ({ y: 10, r: 5 })),
    calls = vi.fn()
  const line = await timeline({ onUpdate: calls })
  line
    .from(dots, { y: (index: number) => index, duration: 1, ease: 'none', stagger: { each: 1, from: 'end' } })
    .to(dots[0], { r: '+=10', duration: 1, ease: 'none', repeat: 1, yoyo: true, snap: { r: 5 } }, 0)
  const at = (time: number) => (line.time(time), [...dots.map(dot => dot.y), dots[0]!.r])
  expect(at(0)).toEqual([0, 1, 2, 5])
  expect(at(0.5)).toEqual([0, 1, 6, 10])
  expect(at(1.5)).toEqual([0, 5.5, 10, 10])
  expect(at(3)).toEqual([10, 10, 10, 5])
  expect(calls).toHaveBeenCalledTimes(4)
  expect(() => line.to({}, { onComplete() {} })).toThrow('onComplete')
})

test('eases', () => {
  for (const [name, p, value] of [
    ['none', 0.3, 0.3],
    ['power1.out', 0.5, 0.75],
    ['power2.inOut', 0.25, 0.0625],
    ['back.out(1.7)', 0.5, 1.0875],
    ['bounce.out', 1, 1],
    ['steps(4)', 0.6, 0.5],
  ] as const)
    expect(easeOf(name)(p), name).toBeCloseTo(value)
  for (const name of ['sine', 'expo', 'circ', 'back', 'elastic', 'bounce', 'power4'])
    for (const way of ['in', 'out', 'inOut'])
      expect(
        [0, 1].map(p => Math.abs(easeOf(`${name}.${way}`)(p)).toFixed(6)),
        `${name}.${way}`,
      ).toEqual(['0.000000', '1.000000'])
  expect(() => easeOf('wobble.out')).toThrow('wobble')
  expect(drawnEase('M0,0 C0.42,0 0.58,1 1,1')(0.25)).toBeCloseTo(0.129, 2)
})
