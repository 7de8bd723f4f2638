// Compares the records' parts with the schemas for agents.
import { expect, test } from 'vitest'
import source from '../../../../app/video_steps/records.cpp?raw'
import { choices, kinds, type Part } from './records'

interface Schema {
  properties?: Record<string, Schema>
  items?: Schema
  enum?: string[]
}
const files = import.meta.glob<string>('../../../../app/video_steps/data/*.json', {
  query: '?raw',
  import: 'default',
  eager: true,
})
const schemas = new Map([...source.matchAll(/\.key = "(\w+)".*?(\w+)_schema/gs)].map(([, key, file]) => [key, file]))
const schemaOf = (key: string): Schema =>
  JSON.parse(Object.entries(files).find(([path]) => path.endsWith(`/${schemas.get(key)}.json`))![1])

const at = (schema: Schema, path: string) =>
  path ? path.split('.').reduce<Schema | undefined>((each, key) => each?.properties?.[key], schema) : schema

// Returns members that aren't in the schema, or have other values there.
function* strangers(schema: Schema, parts: Part[], where: string): Generator<string> {
  for (const { key, of, group, title, text, from, to, parts: inner } of parts) {
    const part = at(schema, key)
    const object = part?.items ?? part
    if (!part) yield `${where}.${key}`
    for (const member of [...Object.keys(of ?? {}), ...(title ?? []), group, text, from, to]) {
      if (!member) continue
      const found = object?.properties?.[member]
      if (!found) yield `${where}.${key}.${member}`
      const values = Object.keys(choices[member] ?? {})
      if (found?.enum && values.length && found.enum.join() !== values.join()) yield `${member}: ${found.enum}`
    }
    if (inner && object) yield* strangers(object, inner, `${where}.${key}`)
  }
}

test('every record that the program learns has its parts', () => {
  expect(kinds.map(({ key }) => key)).toEqual([...schemas.keys()])
})

test('records show members that agents answer', () => {
  for (const { key, title, parts } of kinds) {
    const schema = schemaOf(key)
    expect([...strangers(schema, parts, key)]).toEqual([])
    if (title) expect(schema.properties).toHaveProperty(title)
  }
})

// Returns the paths of all members that have no members of their own.
function* leaves(schema: Schema, path: string[] = []): Generator<string> {
  const { properties } = schema.items ?? schema
  if (!properties) yield path.join('.')
  for (const [key, member] of Object.entries(properties ?? {})) yield* leaves(member, [...path, key])
}
function* shown(parts: Part[], path: string[] = []): Generator<string> {
  for (const { key, of, group, title = [], text, from, to, parts: inner = [] } of parts) {
    const here = key ? [...path, key] : path
    const members = [...Object.keys(of ?? {}), ...title, group, text, from, to].filter(member => member !== undefined)
    if (!members.length && !inner.length) yield here.join('.')
    for (const member of members) yield [...here, member].join('.')
    yield* shown(inner, here)
  }
}

test('people see all that agents answer, except for numbers and IDs that only programs need', () => {
  const unseen = kinds.flatMap(({ key, title, parts }) => {
    const seen = new Set([...shown(parts), title])
    return [...leaves(schemaOf(key))].flatMap(path => (seen.has(path) ? [] : `${key}.${path}`))
  })
  const shots = 'video_analysis.shots_timeline'
  expect(unseen).toEqual([
    'skill.slug',
    'motion.slug',
    'motion.scenes.id',
    'video_analysis.blueprint_version',
    'video_analysis.canvas_spec.total_frames_60fps',
    'video_analysis.motion_physics.preset_id',
    'video_analysis.transition_catalog.id',
    `${shots}.shot_id`,
    `${shots}.start_frame_60fps`,
    `${shots}.end_frame_60fps`,
    `${shots}.layers.z_index`,
    `${shots}.layers.physics_preset_id`,
  ])
})
