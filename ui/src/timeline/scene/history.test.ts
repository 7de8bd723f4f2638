import { expect, test } from 'vitest'
import { newClip } from './edits/media'
import { begun, isStill, modulesAt, moved, shownIn, stepped, withoutAi, type History } from './history'
import type { TimelineModule } from './modules'
import { blank } from './opening'
import type { Clip, Scene } from './scene'

type Edit = (scene: Scene) => Scene
const clip = (id: string, more: Partial<Clip> = {}): Clip => ({
  ...newClip('ui-component', 'title', id, 0, 60),
  id,
  ...more,
})
const first: Scene = { ...blank('film'), tracks: [clip('a'), clip('b')] }
const add =
  (id: string, more?: Partial<Clip>): Edit =>
  scene => ({ ...scene, tracks: [...scene.tracks, clip(id, more)] })
const set =
  (id: string, more: Clip['params']): Edit =>
  scene => ({
    ...scene,
    tracks: scene.tracks.map(clip => (clip.id === id ? { ...clip, params: { ...clip.params, ...more } } : clip)),
  })
const remove =
  (id: string): Edit =>
  scene => ({ ...scene, tracks: scene.tracks.filter(clip => clip.id !== id) })

const cut =
  (id: string): Edit =>
  scene => ({
    ...scene,
    tracks: scene.tracks.flatMap(clip =>
      clip.id === id
        ? [
            { ...clip, end_frame: 30 },
            { ...clip, id: `${id}2`, start_frame: 30 },
          ]
        : [clip],
    ),
  })

const minute = 60_000
const step = (history: History, edit: Edit, ai: boolean, time = 0): History =>
  stepped(history, { label: '', time, ai, scene: edit(shownIn(history)) })
const lengthOf = ({ params }: Clip) => ({ short: 1, long: 5 })[params.media_id as string]
const undoAi = (history: History): History => {
  const without = withoutAi(history, lengthOf)
  return without ? stepped(history, { label: '', time: 0, ai: false, ...without }) : history
}
const told = ({ tracks }: Scene) =>
  tracks.map(({ id, params }) => [id, params.text, params.color].filter(Boolean).join(':')).join(' ')

// "ai" and "me" make edits, "undo" takes back the work of the AI.
type Did = ['ai' | 'me', Edit, number?] | 'undo'
test.each<[string, Did[], string]>([
  ['nothing to take back', [['me', add('c')]], 'a b c'],
  [
    'steps without a pause',
    [
      ['ai', add('x')],
      ['ai', remove('a')],
    ],
    'a b',
  ],
  [
    'steps of the user in between',
    [
      ['ai', add('x')],
      ['me', add('c')],
      ['ai', add('y')],
      ['me', remove('b')],
    ],
    'a c',
  ],
  [
    'two hands on one clip',
    [
      ['ai', set('a', { color: 'red' })],
      ['me', set('a', { text: 'my' })],
      ['ai', set('a', { color: 'blue' })],
    ],
    'a:my b',
  ],
  [
    "the user's changes to what is gone",
    [
      ['ai', add('x')],
      ['me', set('x', { text: 'my' })],
      ['me', add('c')],
    ],
    'a b c',
  ],
  [
    'a piece of what is gone',
    [
      ['ai', add('x')],
      ['me', cut('x')],
      ['ai', add('y')],
    ],
    'a b',
  ],
  [
    'an earlier work',
    [
      ['ai', add('x'), 0],
      ['me', set('x', { text: 'my' }), minute / 4],
      ['ai', set('x', { color: 'blue' }), minute / 2],
    ],
    'a b x:my',
  ],
  [
    'one work after the other',
    [['ai', add('x'), 0], ['me', add('c'), minute], ['ai', add('y'), 30 * minute], 'undo'],
    'a b c',
  ],
  ['new work since', [['ai', add('x')], ['me', add('c')], 'undo', ['ai', add('y')], ['me', add('d')]], 'a b c d'],
])('without the work of an AI: %s', (_, did, left) => {
  const history = did.reduce(
    (history, one) => (one === 'undo' ? undoAi(history) : step(history, one[1], one[0] === 'ai', one[2])),
    begun(first, 0),
  )
  const after = undoAi(history)
  expect(told(shownIn(after))).toBe(left)
  if (after !== history) expect(shownIn(moved(after, -1))).toBe(shownIn(history))
})

test('the user keeps captions, moves and trimmed ends where an AI has cut, inserted and trimmed', () => {
  const speech = { kind: 'media' as const, module_id: 'media', source_offset: 0, source_span: 2 }
  const film = { ...blank('film'), fps: 30, total_frames: 200 }
  const talk = clip('talk', { ...speech, params: { media_id: 'm' } })
  const caption = clip('said', { module_id: 'caption', layer: 8, start_frame: 35, end_frame: 55 })
  caption.params = { speech: 'm', text: 'said' }
  const other = clip('other', { layer: 2, start_frame: 100, end_frame: 160 })
  const begin = begun({ ...film, tracks: [talk, caption, other] }, 0)
  const put =
    (id: string, change: (clip: Clip) => Partial<Clip>): Edit =>
    scene => ({ ...scene, tracks: scene.tracks.map(clip => (clip.id === id ? { ...clip, ...change(clip) } : clip)) })
  const moved = (by: number) =>
    put('other', clip => ({ start_frame: clip.start_frame + by, end_frame: clip.end_frame + by }))

  expect(shownIn(undoAi(step(begin, cut('talk'), true))).tracks).toEqual([talk, caption, other])
  const after = shownIn(undoAi(step(step(begin, moved(300), true), moved(-20), false)))
  expect(after.tracks[2]).toMatchObject({ start_frame: 80, end_frame: 140 })
  const early = put('talk', () => ({ start_frame: 15, source_offset: 0.5, source_span: 1.5 }))
  const late = put('talk', () => ({ end_frame: 45, source_span: 1 }))
  const trimmed = shownIn(undoAi(step(step(begin, early, true), late, false)))
  expect(trimmed.tracks[0]).toMatchObject({ start_frame: 0, end_frame: 45, source_offset: 0, source_span: 1.5 })
})

test('all of the AI goes and all of the user stays, in any order', () => {
  let seed = 7
  const random = (below: number) => (seed = (seed * 48271) % 2147483647) % below
  for (let round = 0; round < 200; round++) {
    let [history, mine] = [begun(first, 0), first]
    for (let at = 0; at < 20; at++) {
      const { tracks } = shownIn(history)
      const ai = random(2) === 1
      const { id } = tracks[random(tracks.length)]!
      const edits = ai
        ? [add(`x${at}`, { start_frame: 900 + at }), set(id, { color: `${at}` })]
        : [
            add(`m${at}`, { start_frame: 500 + at }),
            set(id, { text: `${at}` }),
            tracks.length > 1 ? remove(id) : add(`n${at}`),
          ]
      const edit = edits[random(edits.length)]!
      history = step(history, edit, ai)
      if (!ai) mine = edit(mine)
    }
    const after = undoAi(history)
    const sorted = (scene: Scene) => told(scene).split(' ').sort()
    expect(sorted(shownIn(after))).toEqual(sorted(mine))
  }
})

test("the user's steps are kept, however many an agent adds", () => {
  const mine = step(begun(first, 0), add('c'), false)
  let all = mine
  for (let at = 0; at < 500; at++) all = step(all, set('a', { color: `${at}` }), true)
  expect([all.steps.length, told(shownIn(undoAi(all))), all.steps[1]]).toEqual([300, 'a b c', mine.steps[1]])
})

test('a module has the code of the shown step', () => {
  const module = (code_js: string) => ({ id: 'm', code_js }) as TimelineModule
  const [one, two, three] = ['1', '2', '3'].map(module) as [TimelineModule, TimelineModule, TimelineModule]
  const replace = (history: History, before: TimelineModule, after: TimelineModule) =>
    stepped(history, { label: '', time: 0, ai: true, scene: shownIn(history), modules: [{ before, after }] })
  const history = replace(step(replace(begun(first, 0), one, two), add('c'), false), two, three)
  const codes = [3, 2, 1, 0].map(to => modulesAt(history, to).map(({ after }) => after.code_js))
  expect(codes).toEqual([[], ['2'], ['2'], ['1']])
  expect(modulesAt(moved(history, -3), 3)).toEqual([{ before: one, after: three }])
  const [back] = modulesAt(history, 0)
  expect([[three], [module('mine')], []].map(now => isStill(back!, now))).toEqual([true, false, false])
  expect(withoutAi(history, lengthOf)!.modules).toEqual([{ before: three, after: one }])
  // The user has changed the code between two changes by the agent.
  const mine = replace(replace(begun(first, 0), one, two), module('mine'), three)
  expect(withoutAi(mine, lengthOf)!.modules).toEqual([{ before: three, after: module('mine') }])
})

test('what was trimmed while an agent showed a longer file ends with its own file again', () => {
  const film = {
    ...newClip('media', 'media', 'a', 0, 25),
    params: { media_id: 'short' },
    source_offset: 0,
    source_span: 1,
  }
  const playing = (media_id: string, end_frame: number) => (scene: Scene) => ({
    ...scene,
    tracks: [{ ...scene.tracks[0]!, params: { media_id }, end_frame, source_span: end_frame / 25 }],
  })
  const first = begun({ ...blank(''), fps: 25, tracks: [film] }, 0)
  const history = undoAi(step(step(first, playing('long', 25), true), playing('long', 100), false))
  expect(shownIn(history).tracks).toEqual([film])
})
