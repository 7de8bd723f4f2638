import { expect, test } from 'vitest'
import { modules } from '../frames/modules'
import { newClip } from '../timeline/scene/edits/media'
import { blank } from '../timeline/scene/opening'
import type { Clip, ClipKind, CurvePoint, Params, Scene } from '../timeline/scene/scene'
import { applyBrand } from './apply'
import { contrast } from './contrast'
import { newKit, readKit, type Kit } from './kit'
import { logoCorner, usualCorner } from './logo'

const clip = (id: string, layer: number, params: Params = {}, kind: ClipKind = 'ui-component'): Clip => ({
  ...newClip(kind, id, id, 0, 90),
  id: `${id}-${layer}`,
  layer,
  params,
})
const scene = (...tracks: Clip[]): Scene => ({ ...blank('시험'), total_frames: 90, tracks })
const all = () =>
  scene(
    ...modules.map(({ id, kind }, at) => ({
      ...clip(id, at, {}, kind as ClipKind),
      start_frame: at * 90,
      end_frame: at * 90 + 90,
    })),
  )

const kits: Record<string, Partial<Kit['colors']>> = {
  night: {},
  paper: { background: '#F3EEE4', text: '#23201C', accent: '#C4432B', second: '#2F5D8A' },
  faint: { background: '#FFFFFF', text: '#EEEEEE', accent: '#FFF4D0', second: '#F0F0FF' }, // unreadable
}
const kitOf = (name: string): Kit => ({ ...newKit(), id: name, colors: { ...newKit().colors, ...kits[name] } })

// The colours of letters and of what is behind them, for modules of each kind.
const pairs: [module: string, letters: string, ground: string | null][] = [
  ['basic-text', 'textColor', null],
  ['basic-text', 'accentColor', null],
  ['counter', 'textColor', null],
  ['quote', 'accentColor', null],
  ['notice-card', 'textColor', 'bgColor'],
  ['ticket', 'textColor', 'paperColor'],
  ['button', 'textColor', 'accentColor'],
  ['calendar', 'textColor', 'cellColor'],
  ['big-letters', 'bgColor', 'accentColor'],
  ['drawers', 'textColor', 'bgColor'],
  ['island-map', 'textColor', 'bgColor'],
]
test.each(Object.keys(kits))('every word can be read in the colours of %s, and a second time changes nothing', name => {
  const { scene: next, said } = applyBrand(all(), kitOf(name), { modules })
  for (const [module, letters, ground] of pairs) {
    const { params } = next.tracks.find(({ module_id }) => module_id === module)!
    const behind = ground ? params[ground] : next.background_color
    expect(contrast(`${params[letters]}`, `${behind}`), `${module} ${letters}`).toBeGreaterThanOrEqual(3)
  }
  expect(said.length > 0).toBe(name !== 'night')
  expect(applyBrand(next, kitOf(name), { modules }).scene).toEqual(next)
})

test('words over a film stay light, those over a ground go by it; keyed and locked things stay', () => {
  const film = { ...clip('media', 1, { media_id: 'm' }, 'media'), end_frame: 45 }
  const over = { ...clip('time-place', 2), end_frame: 45 }
  const beside = { ...clip('time-place', 3), start_frame: 45 }
  const locked = { ...clip('bubble', 4), locked: true }
  const curve = (id: string, points: CurvePoint[]) => ({ id, group: '', kind: 'param', dataType: 'color', points })
  const curves = [curve('textColor', [{ time: 0, ease: 'hold', value: 0 }]), curve('accentColor', [])]
  const keyed = clip('wheel', 5, { __mivexStudio: { version: 1, curves } })
  const { scene: next, said } = applyBrand(scene(film, over, beside, locked, keyed), kitOf('paper'), { modules })
  const color = (at: number) => next.tracks[at]!.params.textColor
  expect([color(1), color(2), color(4)]).toEqual(['#F3EEE4', '#23201C', undefined])
  expect(next.tracks[3]).toBe(locked)
  expect(next.tracks[4]!.params.accentColor).toBeDefined() // agents' modules name all that could move, without keys
  expect(said).toContain('움직이는 색 1개는 그대로 두었습니다')
})

test('the spoken word of a caption over a film keeps its accent when the brand is applied again', () => {
  const kit = { ...kitOf('night'), colors: { ...kitOf('night').colors, text: '#FFFFFF', accent: '#E4572E' } }
  const film = scene(clip('media', 1, { media_id: 'm' }, 'media'), clip('caption', 2, {}, 'anim-plugin'))
  const once = applyBrand(film, kit, { modules })
  expect(once.scene.tracks[1]!.params).toMatchObject({ color: '#FFFFFF', activeColor: '#E4572E' })
  expect(applyBrand(once.scene, kit, { modules })).toEqual(once)
})

test('shapes in the colours of one brand get the same colours of the next', () => {
  const shapes = (film: Scene) => film.tracks.map(({ params }) => params.bgColor)
  const colored = (bgColor: string, layer: number) => clip('basic-shape', layer, { bgColor, width: 10 })
  const { accent, second, text } = kitOf('paper').colors
  const film = scene(colored(accent, 1), colored(second, 2), colored(text, 3), colored('#11CC33', 4))
  const first = applyBrand({ ...film, accent_color: accent, second_color: second }, kitOf('night'), { modules }).scene
  const night = kitOf('night').colors
  expect(shapes(first)).toEqual([night.accent, night.second, night.text, night.accent])
  expect(shapes(applyBrand(first, kitOf('paper'), { modules }).scene)).toEqual([accent, second, text, accent])
})

test('fonts that are missing are told, the logo goes to its corner, is moved and taken away', () => {
  const kit = { ...kitOf('night'), font: '없는 글꼴', body_font: 'Pretendard', logo: '/l.svg' }
  const logo = { media_id: 'logo1', width: 200, height: 100 }
  const wishes = { modules, fonts: ['Nanum'], colors: false }
  const first = applyBrand(scene(clip('basic-text', 1, { font: 'Nanum' }), clip('logo', 2)), kit, {
    ...wishes,
    logo,
    corner: 'right-top',
  })
  expect(first.said).toEqual(['없는 글꼴 글꼴이 이 컴퓨터에 없어 전 글꼴을 그대로 두었습니다'])
  expect(first.scene.tracks.map(({ params }) => params.font ?? params.logo ?? params.media_id)).toEqual([
    'Nanum',
    'logo1',
    'logo1',
  ])
  expect(first.scene.background_color).toBe('#F6F5F2')
  const serif = { ...scene(clip('basic-text', 1)), font_family: 'Noto Serif KR' }
  expect(applyBrand(serif, kit, wishes).scene).toMatchObject({
    font_family: 'Pretendard',
    tracks: [{ params: { font: 'Noto Serif KR' } }],
  })
  const { x, y } = first.scene.tracks[2]!.transform!
  expect(x! > 0 && y! < 0).toBe(true)
  const other = applyBrand(first.scene, kit, { ...wishes, logo: { ...logo, media_id: 'logo2' } }).scene
  expect([logoCorner(other), other.tracks.length, other.tracks[2]!.params.media_id]).toEqual(['right-top', 3, 'logo2'])
  const moved = { ...other, tracks: other.tracks.with(2, { ...other.tracks[2]!, transform: { x: 5, widthPct: 44 } }) }
  const again = applyBrand(moved, kit, { ...wishes, logo, corner: 'right-top', size: 14 }).scene
  expect(again.tracks[2]!.transform).toEqual({ x: 5, widthPct: 44 })
  expect(applyBrand(other, kit, { ...wishes, corner: 'none' }).scene.tracks).toHaveLength(2)
  expect(applyBrand(other, kit, wishes).scene.tracks).toHaveLength(3)
  expect(applyBrand(other, kitOf('paper'), wishes)).toMatchObject({
    scene: { tracks: [{}, {}] },
    said: ['전 브랜드의 로고는 뺐습니다'],
  })
})

test('a stored kit may lack anything', () => {
  const kit = readKit({
    id: 'a',
    name: '가',
    colors: { accent: '#abcdef', text: 'red' },
    words: ['말', 3, ''],
    extra: 1,
  })
  expect(kit).toMatchObject({
    id: 'a',
    colors: { accent: '#ABCDEF', text: '#F9ECD9' },
    words: ['말'],
    avoid: [],
    extra: 1,
  })
})

test('a logo on the accent colour stands out in the brand’s own colours', () => {
  const { background, text, accent } = kitOf('night').colors
  const { scene: next, said } = applyBrand(scene(clip('big-letters', 1), clip('logo', 2)), kitOf('night'), { modules })
  expect(next.tracks[0]!.params.accentColor).toBe(accent)
  expect(next.tracks[1]!.params).toMatchObject({ accentColor: background, letterColor: text })
  expect(said).toEqual([])
})

test('a film that shows a logo itself gets the new one there, and none in a corner', () => {
  const film = scene(clip('logo', 2, { logo: 'old' }))
  expect([usualCorner(film), usualCorner(scene())]).toEqual(['none', 'right-top'])
  const logo = { media_id: 'new', width: 200, height: 100 }
  const next = applyBrand(film, { ...kitOf('night'), logo: '/l.svg' }, { modules, logo, corner: 'none' }).scene
  expect(next.tracks.map(({ params }) => params.logo)).toEqual(['new'])
})
