import { expect, test } from 'vitest'
import { cover, readPose } from '../player/camera'
import { parse } from '../player/template/expression'
import { modules } from './index'

test('the modules that others know by name', () => {
  const ids = modules.map(({ id }) => id)
  expect(new Set(ids).size).toBe(ids.length)
  const cameras =
    'push-in pull-out punch-in ken-burns orbit angle whip-pan pan-tilt target crash-zoom hero aerial fpv robo multicam roll-cut handheld'
  expect(ids).toEqual(
    expect.arrayContaining([
      'basic-text',
      'basic-shape',
      'basic-path',
      'basic-pattern',
      'wireframe-slot-box',
      ...cameras.split(' ').map(name => `cam-${name}`),
    ]),
  )
})

test('each is in the list', () => {
  const files = import.meta.glob<Record<string, unknown>>('./*/*.ts', { eager: true })
  const written = Object.values(files).flatMap(file => Object.values(file).flat() as { id?: string }[])
  expect(written.flatMap(({ id }) => id ?? []).sort()).toEqual(modules.map(({ id }) => id).sort())
})

test('each is found by an English word, too', () => {
  expect(modules.filter(({ tags }) => !tags.some(tag => /^[a-z]/.test(tag))).map(({ id }) => id)).toEqual([])
})

// The program's web view paints no text-shadow under letters that have a paint-order.
test('letters with an edge cast their shadow by a filter', () => {
  for (const { id, css = '' } of modules)
    for (const rule of css.split('}'))
      if (rule.includes('paint-order')) expect(rule, id).toMatch(/text-shadow: none;.*drop-shadow/s)
})

// A value that nothing reads is a control without effect. A value that isn't declared is always missing.
test('each value is declared, used and has a possible start', () => {
  const given = ['u', 'w', 'h', 'pad', 'pad-x', 'pad-top', 'pad-bottom', 'wide', 'tall', 'square', 'W', 'H', 'fps']
  for (const { id, html = '', css = '', js = '', code_js, params_schema: fields } of modules) {
    const keys = fields.map(({ key }) => key),
      used = new Set(['leave'])
    for (const { key, field_type, default_value: value, min, max, options } of fields) {
      expect(keys.filter(one => one === key).length, `${id} ${key}`).toBe(1)
      if (field_type === 'number') expect(Number(value) >= min! && Number(value) <= max!, `${id} ${key}`).toBe(true)
      if (field_type === 'select') expect(options, `${id} ${key}`).toContain(value)
      if (field_type === 'color') expect(value, `${id} ${key}`).toMatch(/^#[0-9A-F]{6}$/)
    }
    const items = [...html.matchAll(/each="(\S+) in /g)].map(([, name]) => name!)
    const texts = [...html.matchAll(/{{(.*?)}}|(?:if|class:[\w-]+)="(.*?)"|each="\S+ in (.*?)"/g)]
    for (const [, slot, when, list] of texts)
      for (const name of parse((slot ?? when ?? list)!).names)
        if (!items.includes(name) && !name.startsWith('$')) used.add(name)
    for (const [, name] of `${js}${code_js}`.matchAll(/\bparams\.([a-zA-Z]\w*)/g)) used.add(name!)
    const own = [...`${css}${js}`.matchAll(/--([\w-]+)[:']/g)].map(([, name]) => name)
    for (const [, name] of `${css}${js}${html}`.matchAll(/var\(--([\w-]+)/g)) if (!own.includes(name!)) used.add(name!)
    expect(
      [...used].filter(name => ![...keys, ...given, 'leave'].includes(name)),
      `${id}: not declared`,
    ).toEqual([])
    expect(
      keys.filter(key => !used.has(key)),
      `${id}: unused`,
    ).toEqual([])
  }
})

test('cameras never show what lies beside the picture, and depend on the time alone', () => {
  for (const [width, height] of [
    [1920, 1080],
    [1080, 1920],
    [1080, 1080],
  ] as const)
    for (const { id, kind, code_js, default_params } of modules) {
      if (kind !== 'camera') continue
      const host = { width, height, fps: 60, cover: (pose: unknown) => cover(width, height, pose) }
      const played = new Function('host', 'params', 'libs', code_js)(host, default_params, {})
      const poses = Array.from({ length: 180 }, (_, frame) => readPose(played.camera(frame, frame / 180, 180, 60)))
      for (const [frame, pose] of poses.entries()) {
        expect(cover(width, height, { ...pose, zoom: pose.zoom * pose.cover }), `${id} ${frame}`).toBeLessThan(1.002)
        if (frame % 40 === 7) expect(readPose(played.camera(frame, frame / 180, 180, 60))).toEqual(pose)
      }
      expect(
        poses.some(pose => JSON.stringify(pose) !== JSON.stringify(readPose({}))),
        id,
      ).toBe(true)
    }
})
