// Draws, types and edits at random with the tools of the canvas. Whatever was taken back must come back the same.
import { expect, test, vi } from 'vitest'
import type { Node } from '../document/schema'

const page = new EventTarget()
vi.mock('../../native/native', () => ({ call: async () => [], on: () => () => {}, upload: async () => {} }))
vi.stubGlobal('localStorage', { getItem: () => null, setItem: () => {}, removeItem: () => {} })
vi.stubGlobal('navigator', {})
vi.stubGlobal('location', new URL('http://localhost/design'))
vi.stubGlobal('devicePixelRatio', 1)
vi.stubGlobal('HTMLButtonElement', class {})
vi.stubGlobal('addEventListener', page.addEventListener.bind(page))
vi.stubGlobal('requestAnimationFrame', () => 0)
vi.stubGlobal('cancelAnimationFrame', () => {})
const { action } = await import('../actions')
const { desk } = await import('../desk.svelte')
const { nodesIn } = await import('../document/tree')
const { ui } = await import('../ui.svelte')
const { hand } = await import('./hand.svelte')
const { pen } = await import('./pen.svelte')
const { view } = await import('./view.svelte')
const { writing } = await import('./writing.svelte')

let seed = 0
function some(most: number) {
  seed = (seed + 0x6d2b79f5) | 0
  const mixed = Math.imul(seed ^ (seed >>> 15), 1 | seed)
  return ((mixed ^ (mixed >>> 14)) >>> 0) % most
}
const pick = <T>(...list: readonly T[]) => list[some(list.length)]!

// Presses at one place and releases at another, perhaps the same.
function pull(begin: (event: PointerEvent, surface: SVGElement) => void, moves = some(3) > 0) {
  const surface = Object.assign(new EventTarget(), { setPointerCapture() {}, isConnected: true })
  const [clientX, clientY] = [some(800), some(600)]
  const pointer = (type: string, by = 0) =>
    Object.assign(new Event(type), { clientX: clientX + by, clientY: clientY + by, buttons: 1 }) as PointerEvent
  begin(pointer('pointerdown'), surface as unknown as SVGElement)
  if (moves) surface.dispatchEvent(pointer('pointermove', 20 + some(200)))
  surface.dispatchEvent(pointer('pointerup'))
}
function press(id: 'undo' | 'redo') {
  const { run, enabled } = action(id)
  if (!enabled!()) return false
  run()
  writing.follow()
  return true
}
const type = (text: string, isStep = false) => {
  if (writing.id !== null) writing.type(text, text.length, text.length, isStep)
}
const hands = {
  draw: () => pull((event, surface) => hand.draw(event, surface, pick('frame', 'rectangle', 'ellipse', 'line'))),
  write() {
    ui.tool = 'text'
    pull((event, surface) => writing.begin(event, surface, undefined))
    type(pick('여름밤', 'a\nb'))
  },
  type: () => type(writing.text + pick('가', ' ', 'b')),
  'empty the text': () => type(''),
  'undo in the text': () => type(pick('', writing.text.slice(1)), true),
  rewrite: () => action('write').enabled!() && action('write').run(),
  'leave the text': () => writing.end(),
  pen() {
    ui.tool = 'pen'
    pull((event, surface) => pen.down(event, surface))
  },
  'end the path': () => pen.finish(),
  move: () => pull((event, surface) => hand.move(event, surface)),
  style: () => desk.change('', [{ op: 'set', ids: desk.selection, props: { opacity: some(100) / 100 } }]),
  choose: () => desk.select([...nodesIn(desk.design)].filter(() => !some(4)).map(node => node.id)),
  remove: () => action('remove').run(),
  undo: () => press('undo'),
  redo: () => press('redo'),
}
const isSeen = (node: Node) => node.kind !== 'text' || !!node.text?.trim()
const seen = () =>
  JSON.stringify([[...nodesIn(desk.design)].filter(isSeen).map(({ nodes, ...own }: any) => own), pen.path])

test('what is undone comes back, whichever tool made it', () => {
  view.room = { getBoundingClientRect: () => ({ left: 0, top: 0 }) } as HTMLElement
  for (let round = 1; round <= 300; round++) {
    seed = round
    writing.end()
    pen.finish()
    desk.create()
    const done: string[] = []
    for (let step = 0; step < 12; step++) {
      const name = pick(...(Object.keys(hands) as (keyof typeof hands)[]))
      done.push(name)
      hands[name]()
      if (ui.tool !== 'pen') pen.finish()
      writing.follow()
    }
    const before = seen()
    let steps = 0
    for (let left = 1 + some(8); left && press('undo'); left--) steps++
    for (let left = steps; left; left--) press('redo')
    expect(seen(), `${round}: ${done.join(', ')}, ${steps} steps`).toBe(before)
  }
})

test.each([
  ['Escape', () => writing.end()],
  ['another tool', () => (ui.tool = 'rectangle')],
  ['choosing something else', () => desk.select([])],
  ['another undo', () => press('undo')],
])('a text that undo emptied comes back after it was left by %s', (_, leave) => {
  desk.create()
  hands.draw()
  hands.write()
  const { text } = writing
  type('', true)
  leave()
  writing.follow()
  while (press('redo'));
  expect([...nodesIn(desk.design)].at(-1)).toMatchObject({ text })
})

test('a text gets the size that is chosen before it is typed', () => {
  desk.create()
  hands.write()
  type('')
  desk.change('', [{ op: 'set', ids: desk.selection, props: { style: { 'font.size': 80 } } }])
  writing.follow()
  type('여름밤')
  writing.end()
  expect(desk.nodes).toMatchObject([{ text: '여름밤', style: { 'font.size': 80 } }])
})
