import { expect, test, vi } from 'vitest'
import { newClip } from '../scene/edits/media'
import { blank } from '../scene/opening'
import type { Values } from './values'

vi.mock('../../native/native', () => ({ on: () => () => {}, call: async () => [] }))
vi.mock('../../kit/router.svelte', () => ({ router: {} }))
const { keyedValues, setValues } = await import('./values')

const locked = { ...newClip('ui-component', 'basic-text', 'a', 0, 90), locked: true }
const scene = { ...blank(''), tracks: [locked] }

test.each<Values>([{ transform: { x: 5 } }, { look: { blur: 2 } }, { muted: true }, { linked: true, locked: true }])(
  'an agent hears that a clip is locked: %j',
  values => expect(() => setValues([locked.id], values)(scene)).toThrow('잠겨 있습니다'),
)
test('unlocking comes first', () => {
  const [clip] = setValues([locked.id], { transform: { x: 5 }, locked: false })(scene).tracks
  expect([clip!.locked, clip!.transform?.x]).toEqual([false, 5])
})
test('an agent hears which values follow keys', () => {
  const keys = (['y', 'scale'] as const).map(prop => ({ frame: 0, prop, value: 1 }))
  const tracks = [{ ...locked, keyframes: keys }]
  const values = { transform: { x: 1, y: 2, scaleX: 3 }, volume: 1 }
  expect(keyedValues({ ...scene, tracks }, [locked.id], values)).toEqual(['y', 'scaleX'])
})
