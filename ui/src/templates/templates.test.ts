import { describe, expect, test } from 'vitest'
import { tools } from '../../../app/editor_mcp/timeline_tools.json'
import { modules } from '../frames/modules'
import type { Scene } from '../timeline/scene/scene'
import { asksOf, buildTemplate } from './build'
import { templates } from './films'
import { launch } from './films/launch'
import { beats, forms, sound, template, words, type Ratio, type Template } from './form'
import { part, photo, shape, text } from './pieces'
import { around } from './place'
import { trialKits, sets, wordsOf } from './trial'
import { usualKit } from './usual'
import { readValues, unknownValues } from './values'

const ratios = Object.keys(forms) as Ratio[]
const b = beats(120)

const small = template({
  id: 'small',
  name: '작은 것',
  about: '',
  ratio: '1:1',
  music: 'bgm:calm:5',
  cover: '하나',
  slots: { one: words('첫 말', '하나'), two: words('둘째 말', '둘\n셋'), end: words('끝말', '끝') },
  scenes: [
    {
      name: '하나',
      seconds: b(2),
      needs: ['one'],
      pieces: ({ say, c, until }) => [
        shape({
          x: 10,
          y: 20,
          w: 30,
          h: 40,
          color: c.accent,
          until: until('끝') - b(2),
          above: 1,
          keys: [
            [0, { x: 0 }],
            [1, { x: 50, width: 60 }, 'both'],
          ],
        }),
        text(say.one, { x: 6, y: 10, size: 20 }),
      ],
    },
    {
      name: '둘',
      seconds: b(4),
      needs: ['two'],
      sounds: [sound('pop', b(1))],
      pieces: ({ say }) => [
        photo(''),
        text(say.two, { x: 6, b: 10, size: 20 }),
        part('button', { label: '가기', size: 10 }),
      ],
    },
    { name: '끝', seconds: 2, pieces: ({ say }) => [text(say.end, { size: 30 })] },
  ],
})
const make = (values: Record<string, unknown> = {}, from = small) =>
  buildTemplate(from, { said: readValues(from, values), ratio: '1:1', kit: usualKit })
const screens = ({ screens }: Scene) =>
  screens.map(({ name, start_frame, end_frame }) => [name, start_frame, end_frame])

test('each is in the list, and agents know it', () => {
  const files = import.meta.glob<Record<string, Template>>(['./films/*.ts', '!./films/{index,*.test}.ts'], {
    eager: true,
  })
  const ids = templates.map(({ id }) => id).sort()
  expect(
    Object.values(files)
      .flatMap(file => Object.values(file).map(({ id }) => id))
      .sort(),
  ).toEqual(ids)
  const tool = tools.find(({ name }) => name === 'use_template')!
  expect([...tool.properties.template!.enum].sort()).toEqual(ids)
})

test('a place that is not mentioned shows its sample, an empty one nothing', () => {
  const said = readValues(small, { two: ['가', ' 나 '], 끝말: '  ' })
  expect(said).toEqual({ one: '하나', two: '가\n나', end: '' })
  expect(unknownValues(small, { one: '', 첫말: '', '둘째 말': '' })).toEqual(['첫말'])
  const kit = { ...usualKit, name: '파도책방', logo: '/l.png' }
  expect(readValues(launch, {}, kit)).toMatchObject({ name: '파도책방', logo: '/l.png' })
  expect(readValues(launch, { name: '' }, { ...kit, logo_missing: true })).toMatchObject({ name: '', logo: '' })
})

test('a scene without its words gives its time to another, and the last one begins when it did', () => {
  expect(screens(make().scene)).toEqual([
    ['하나', 0, 30],
    ['둘', 30, 90],
    ['끝', 90, 150],
  ])
  expect(screens(make({ one: '' }).scene)).toEqual([
    ['둘', 0, 90],
    ['끝', 90, 150],
  ])
  expect(screens(make({ two: '' }).scene)).toEqual([
    ['하나', 0, 90],
    ['끝', 90, 150],
  ])
  expect(screens(make({ one: '', two: '' }).scene)).toEqual([['끝', 0, 150]])
  expect(make({ one: '' }).sounds).toMatchObject([{ key: 'sfx:pop', frame: 15 }])
  expect(make({ end: '' }).scene.tracks.some(({ start_frame }) => start_frame >= 90)).toBe(false)
})

test('one thing over several scenes lies above them and keeps its keys', () => {
  const { tracks } = make().scene
  const [mark] = tracks.filter(({ module_id }) => module_id === 'basic-shape')
  expect(mark).toMatchObject({ start_frame: 0, end_frame: 90, transform: { x: -270, y: -108 } })
  expect(
    Math.max(...tracks.filter(clip => clip !== mark && clip.start_frame < 90).map(({ layer }) => layer)),
  ).toBeLessThan(mark!.layer)
  expect(mark!.keyframes.map(({ frame, prop, value }) => [frame, prop, value])).toEqual([
    [0, 'x', -270],
    [30, 'x', 270],
  ])
  expect(mark!.params.__mivexStudio!.curves).toMatchObject([{ id: 'width', points: [{ time: 1, value: 60 }] }])
})

test('a module has just the room that it was given', () => {
  for (const [w, h] of [
    [80, 20],
    [40, 42],
    [40, 60],
    [10, 90],
    [50, 50],
  ] as const) {
    const box = around({ x: 5, y: 7, w, h })
    const unit = Math.min(box.w, box.h) / 100
    const [top, bottom] = box.h > box.w * 1.1 ? [12, 18] : [6, 6]
    const inside = [box.x + 6 * unit, box.y + top * unit, box.w - 12 * unit, box.h - (top + bottom) * unit]
    inside.forEach((value, at) => expect(value).toBeCloseTo([5, 7, w, h][at]!, 6))
  }
})

describe.each(templates)('$id', film => {
  test('is a sound film in every form, brand and length of words', () => {
    const known = new Map(modules.map(module => [module.id, module]))
    for (const ratio of ratios)
      for (const kit of Object.values(trialKits))
        for (const values of [
          {},
          ...sets.map(set => wordsOf(film, set)),
          Object.fromEntries(Object.keys(film.slots).map(slot => [slot, ''])),
        ]) {
          const { scene, sounds } = buildTemplate(film, { said: readValues(film, values, kit), ratio, kit })
          const told = JSON.stringify({ scene, sounds })
          expect(told).not.toMatch(/:null(?!,"(transform|keyframes|params))/)
          expect(scene.screens.at(-1)!.end_frame).toBe(scene.total_frames)
          for (const { start_frame, end_frame, module_id, params } of scene.tracks) {
            expect(start_frame >= 0 && start_frame < end_frame && end_frame <= scene.total_frames).toBe(true)
            const keys = known.get(module_id)?.params_schema.map(({ key }) => key)
            expect(module_id === 'media' || !!keys, module_id).toBe(true)
            if (keys)
              expect(
                Object.keys(params).filter(key => !key.startsWith('__') && !keys.includes(key)),
                module_id,
              ).toEqual([])
          }
          for (const { frame } of sounds) expect(frame >= 0 && frame <= scene.total_frames).toBe(true)
        }
  })
  test('asks for each place once, and names its scenes', () => {
    const asks = asksOf(film, { said: readValues(film), ratio: film.ratio, kit: usualKit })
    expect(asks.flatMap(({ slots }) => slots).sort()).toEqual(Object.keys(film.slots).sort())
    expect(film.scenes.map(({ name }) => name)).toContain(film.cover)
  })
})
