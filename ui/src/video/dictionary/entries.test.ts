import { expect, test } from 'vitest'
import { alsoRelated, findEntries, linkedMeaning, type Entry } from './entries'

const entry = (part: Partial<Entry>) =>
  ({ kind: 'term', name: '', name_en: '', name_native: '', category: '', meaning: '', aliases: [], ...part }) as Entry

test('a meaning leads to the entries that it names', () => {
  const related = [
    { id: 1, name: '니트', label: '니트' },
    { id: 2, name: '아란 니트', label: '아란 니트' },
    { id: 3, name: 'C++ (섬유)', label: '' },
    { id: 4, name: '게이지', label: '코의 수' },
  ]
  const gauge = entry({ meaning: '굵은 아란 니트나 C++ (섬유) 니트에 흔하다', related })
  expect(linkedMeaning(gauge)).toEqual([
    { text: '굵은 ' },
    { text: '아란 니트', id: 2 },
    { text: '나 ' },
    { text: 'C++ (섬유)', id: 3 },
    { text: ' ' },
    { text: '니트', id: 1 },
    { text: '에 흔하다' },
  ])
  expect(alsoRelated(gauge).map(({ id }) => id)).toEqual([4])
  expect(linkedMeaning({ meaning: '뜻', related: [] })).toEqual([{ text: '뜻' }])
})

test('entries are found by any of their names, and by what they mean', () => {
  const entries = [
    entry({ id: 1, kind: 'brand', name: '들판', name_en: 'Field', aliases: ['FLD'] }),
    entry({ id: 2, name: '게이지', name_native: 'ゲージ', meaning: '코의 수' }),
  ]
  const ids = (words: string, kind: Entry['kind'] | '' = '') => findEntries(entries, kind, words).map(({ id }) => id)
  expect([ids(''), ids('', 'brand'), ids('fld'), ids('코의 ゲージ'), ids('field', 'term')]).toEqual([
    [1, 2],
    [1],
    [1],
    [2],
    [],
  ])
})
