import { expect, test } from 'vitest'
import { buildTemplate } from '../build'
import type { Template } from '../form'
import { usualKit } from '../usual'
import { leftOut, readValues } from '../values'
import { secondsIn } from '../times'
import { appStory } from './app-story'
import { compare } from './compare'
import { focusPass } from './focus-pass'
import { launch } from './launch'
import { notice } from './notice'
import { numbers } from './numbers'
import { pricing } from './pricing'
import { promoAi } from './promo-ai'
import { tips } from './tips'
import { tutorial } from './tutorial'

function made(template: Template, values: Record<string, unknown> = {}) {
  const { scene, songs } = buildTemplate(template, { said: readValues(template, values), ratio: '9:16', kit: usualKit })
  return [
    scene.screens.map(({ name }) => name).join(' '),
    scene.total_frames / 30,
    songs.map(({ key }) => key).join(' '),
  ]
}

test('films are as long as their words ask, and their music with them', () => {
  const many = (count: number) => Array.from({ length: count }, (_, at) => `${at + 1} | 말`)
  expect(made(notice)).toEqual(['첫 말 둘째 말 셋째 말 까닭', 6, 'bgm:calm:6'])
  expect(made(notice, { words: ['쉼'] }).slice(1)).toEqual([130 / 30, 'bgm:calm:4.4'])
  expect(made(tips)).toEqual(['제목 하나 둘 셋 모두', 12, 'bgm:bright:12'])
  expect(made(tips, { tips: many(5), title: '' })).toEqual(['하나 둘 셋 넷 다섯 모두', 14, 'bgm:bright:14'])
  // People need time to read.
  const long = '허리가 꺼지면 바로 멈추고 10초 쉬었다가 처음부터 다시 천천히 시작합니다'
  expect(made(tips, { tips: ['짧은 말', `책상 짚고 플랭크 | ${long}`] }).slice(1)).toEqual([14, 'bgm:bright:14'])
  expect(made(notice, { reason: `${long}. ${long}` })[1]).toBeCloseTo(6 + 10 / 3, 1)
  for (const count of [1, 2, 3]) expect(made(numbers, { facts: many(count) })[1]).toBe(10)
  expect(made(numbers, { facts: ['3 | 곳', '5 | 곳', `12 | ${long}`] })[1]).toBeGreaterThan(10)
})

test.each<[Template, string, usual: number]>([
  [focusPass, 'asks', 11],
  [tutorial, 'steps', 14],
  [appStory, 'answer', 13],
  [promoAi, 'answer', 15.5],
  [launch, 'title', 8],
  [compare, 'fresh', 9],
])('$id gives long words more time, also in its music', (film, slot, usual) => {
  const long = '허리가 꺼지면 바로 멈추고 10초 쉬었다가 처음부터 다시 천천히 시작합니다. '.repeat(2)
  const { sample } = film.slots[slot]!
  const [, seconds, songs] = made(film)
  const [, longer, longSongs] = made(film, { [slot]: Array.isArray(sample) ? [...sample.slice(1), long] : long })
  expect(seconds).toBe(usual)
  expect(longer).toBeGreaterThan(usual + 2)
  const heard = (songs: unknown) => Number(`${songs}`.split(':').at(-1))
  expect(heard(longSongs) - heard(songs)).toBeCloseTo(Number(longer) - usual, 0)
})

test('a price list has eight rows, and tells that a ninth has no place', () => {
  const said = (count: number) =>
    readValues(pricing, { prices: Array.from({ length: count }, (_, at) => `${at + 1} | ${at}`) })
  expect([leftOut(pricing, said(8)), leftOut(pricing, said(9)).length]).toEqual([[], 1])
  const { scene } = buildTemplate(pricing, { said: said(8), ratio: '9:16', kit: usualKit })
  expect(scene.tracks.some(({ params }) => params.text === '8')).toBe(true)
})

test('the old way has its own music, and without times nothing is measured', () => {
  expect(made(compare)).toEqual(['예전 긋기 뒤집기 길이 맺음', 9, 'bgm:tension:30 bgm:bright:5.3'])
  expect(made(compare, { took: '한참' }).slice(0, 2)).toEqual(['예전 긋기 뒤집기 맺음', 9])
  expect(made(compare, { old: '' })[2]).toBe('bgm:bright:9')
})

test.each([
  ['2시간 30분', 9000],
  ['12분', 720],
  ['45 min', 2700],
  ['3 months', 7776000],
  ['1,000초', 1000],
  ['0초', 0],
  ['한 시간', 3600],
  ['이틀', 2 * 86400],
  ['하루 종일', NaN],
  ['3번', NaN],
])('%s takes %d seconds', (said, seconds) => expect(secondsIn(said)).toBe(seconds))
