import { expect, test } from 'vitest'
import { modules } from '../../frames/modules'
import type { TimelineModule } from '../scene/modules'
import { drawingOf } from './drawings'
import { first, shelvesOf } from './shelf'

const module = (id: string, kind: string, more: Partial<TimelineModule> = {}): TimelineModule => ({
  id,
  kind,
  title: id,
  description: '',
  code_js: '',
  params_schema: [],
  default_params: {},
  is_builtin: true,
  ...more,
})
const all = [
  module('글', 'ui-component', { tags: ['기본'], description: '글 한 덩이' }),
  module('이름표', 'ui-component', { tags: ['사람'] }),
  module('손에 들기', 'camera', { tags: ['카메라'] }),
  module('내 것', 'camera', { is_builtin: false }),
]
const wish = { words: '', topic: '', liked: ['손에 들기', 'gone'], recent: ['손에 들기', '이름표'] }
const seen = (more: Partial<typeof wish>) =>
  shelvesOf(all, { ...wish, ...more }).map(({ title, modules }) => `${title}: ${modules.map(({ id }) => id)}`)

test('liked, recent, own, then by topic; words look everywhere', () => {
  expect(seen({})).toEqual([
    '즐겨찾기: 손에 들기',
    '최근: 이름표',
    '내 모듈: 내 것',
    '기본: 글',
    '글: 이름표',
    '카메라: 손에 들기',
  ])
  expect(seen({ topic: '카메라' })).toEqual(['즐겨찾기: 손에 들기', '카메라: 손에 들기'])
  expect(seen({ words: ' 사람 ' })).toEqual(['찾은 모듈: 이름표'])
  expect(seen({ words: '한 덩이 글' })).toEqual(['찾은 모듈: 글'])
  expect(seen({ words: '없는 말' })).toEqual([])
  const caption = shelvesOf(modules as TimelineModule[], { ...wish, words: '자막' })
  expect(caption[0]!.modules[0]!.id).toBe('caption')
  const shaky = shelvesOf(modules as TimelineModule[], { ...wish, words: 'Camera shake' })
  expect(shaky[0]!.modules.map(({ id }) => id)).toEqual(['cam-handheld'])
  expect(first(all, wish).map(({ id }) => id)).toEqual(['손에 들기', '이름표', '글', '내 것'])
})

test('each built-in module has a drawing of its own', () => {
  const drawing = (id: string, kind: string) => drawingOf(module(id, kind))
  expect(modules.filter(({ id, kind }) => drawing(id, kind) === drawing('', kind)).map(({ id }) => id)).toEqual([])
})
