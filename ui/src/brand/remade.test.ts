import { expect, test } from 'vitest'
import { modules } from '../frames/modules'
import { buildTemplate } from '../templates/build'
import { templates } from '../templates/films'
import { readValues } from '../templates/values'
import { originOf } from '../timeline/format/remade'
import type { Scene } from '../timeline/scene/scene'
import { applyBrand } from './apply'
import { newKit, type Kit } from './kit'
import { rebranded } from './remade'

const kitOf = (id: string, font: string, ...[background, text, accent, second]: string[]) =>
  ({
    ...{ ...newKit(), id, logo: `/${id}.svg`, font, colors: { background, text, accent, second } },
    ...{ name: `${id} 여행`, cta: `${id}, 떠나요`, handle: `@${id}` },
  }) as Kit
const light = kitOf('light', 'Nanum Myeongjo', '#FFF6E6', '#4A2A14', '#D9731A', '#8FA65A')
const dark = kitOf('dark', 'Black Han Sans', '#16120F', '#F7EBD8', '#F0C060', '#B5523A')
const files: Record<string, string> = { '/light.svg': 'm1_1', '/dark.svg': 'm2_1' }

function film(template: (typeof templates)[number], kit: Kit): Scene {
  const choice = { said: readValues(template, {}, kit), ratio: '16:9' as const, kit }
  const { scene } = buildTemplate(template, choice)
  const tracks = scene.tracks.map(clip => ({
    ...clip,
    params: Object.fromEntries(Object.entries(clip.params).map(([key, value]) => [key, files[`${value}`] ?? value])),
  }))
  return { ...scene, tracks, brand_id: kit.id, made_from: originOf(template.id, choice, scene) }
}
function worn(scene: Scene, kit: Kit): Scene {
  const logo = kit.logo ? { media_id: files[kit.logo]!, width: 100, height: 100 } : null
  const wishes = { modules, logo, corner: 'none' as const, before: kit === light ? dark : light }
  const remade = rebranded(scene, kit, wishes)!
  return applyBrand(remade.scene, kit, { ...wishes, made: remade.made }).scene
}
const look = ({ tracks, background_color, font_family }: Scene) => [
  background_color,
  font_family,
  ...tracks.map(({ module_id, params }) => [module_id, params]),
]

test.each(templates)('with another brand, $name looks as if it had been made with it, and so do copies', template => {
  const [scene, wanted] = [film(template, light), film(template, dark)]
  const next = worn(scene, dark)
  expect(look(next)).toEqual(look(wanted))
  const copies = scene.tracks.map(clip => ({ ...clip, id: `copy of ${clip.id}` }))
  const tracks = worn({ ...scene, tracks: [...scene.tracks, ...copies] }, dark).tracks.slice(copies.length)
  expect(look({ ...next, tracks })).toEqual(look(wanted))
  const pasted = worn({ ...scene, tracks: copies }, dark) // after all was cut out
  expect(look(pasted)).toEqual(look(wanted))
  for (const once of [next, pasted]) expect(look(worn(once, light))).toEqual(look(film(template, light)))
})

test('nothing of the last brand stays where the next one has no logo and no account', () => {
  const plain = { ...dark, logo: '', handle: '' }
  const template = templates.find(({ id }) => id === 'reviews')!
  expect(look(worn(film(template, light), plain))).toEqual(look(film(template, plain)))
})

test('colours that were chosen since, and clips that were added, get suitable ones, small words the small font', () => {
  const scene = film(
    templates.find(({ id }) => id === 'pricing')!,
    light,
  )
  const at = scene.tracks.findIndex(({ module_id }) => module_id === 'basic-text')
  const words = scene.tracks[at]!
  const own = { ...words, params: { ...words.params, textColor: '#16120E' } }
  const next = worn({ ...scene, tracks: [...scene.tracks.with(at, own), { ...own, id: 'new', label: 'new' }] }, dark)
  // Both lie on the accent colour.
  expect([next.tracks[at], next.tracks.at(-1)]).toMatchObject([
    { params: { textColor: dark.colors.background } },
    { params: { textColor: dark.colors.background, font: dark.body_font } },
  ])
})
