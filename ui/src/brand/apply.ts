// Applies a brand's colours, fonts and logo to a scene. Each colour is chosen by its purpose, and replaced if it
// couldn't be read.
import { valuesOf } from '../frames/player/curves'
import { mix } from '../kit/color/color'
import { isCaption, isMedia } from '../timeline/scene/clips'
import type { TimelineModule } from '../timeline/scene/modules'
import type { Clip, Params, Scene } from '../timeline/scene/scene'
import { clearer, contrast, lightness, readable, readableOn } from './contrast'
import { hasFont, lackingFonts } from './fonts'
import type { Kit, KitColors } from './kit'
import { isLogo, withLogo, type Corner, type Logo } from './logo'
import { grounds, smallWords, usesOf, type Role, type Use } from './uses'

type Module = Pick<TimelineModule, 'id' | 'params_schema' | 'default_params'>

export type Fitting = ReadonlyMap<string, ReadonlySet<string>> // the names of values, by the clip's id
export interface Wishes {
  modules: readonly Module[] // the modules that the clips use
  fonts?: readonly string[] // installed fonts; if missing, all count as installed
  logo?: Logo | null // the brand's logo, as a file of the project
  corner?: Corner | 'none' // if missing, the logo stays where it is
  size?: number // size of the logo, in % of the shorter side
  colors?: boolean
  letters?: boolean // whether to apply its fonts
  made?: Fitting // values that already fit the brand
  before?: Kit // the brand that the scene wears
}
export interface Applied {
  scene: Scene
  said: string[] // tells users what differs from the kit
}

export function applyBrand(scene: Scene, kit: Kit, wishes: Wishes): Applied {
  const { modules, fonts, logo, corner, size, colors = true, letters = true, made, before } = wishes
  const known = new Map(modules.map(module => [module.id, module]))
  const said: string[] = []
  let next: Scene = { ...scene, ...(kit.id && { brand_id: kit.id }) }
  if (colors) next = coloured(next, kit.colors, known, said, made)
  if (letters) next = lettered(next, kit, known, fonts, said, made, before)
  if (kit.logo && kit.logo_missing && corner !== 'none') said.push('로고 파일을 찾을 수 없습니다')
  // The logo of another brand is always removed.
  const strange = !logo && corner !== 'none' && scene.brand_id !== kit.id && scene.tracks.some(isLogo)
  if (strange) said.push('전 브랜드의 로고는 뺐습니다')
  return { scene: withLogo(next, logo ?? null, strange ? 'none' : corner, size), said }
}

// ---- Colours

const dark = '#303030' // a film behind light text counts as dark, one behind dark text as bright
const bright = '#E6E6E6'

const hex = (value: unknown): string | null =>
  typeof value === 'string' && /^#[0-9a-f]{6}([0-9a-f]{2})?$/i.test(value) ? value : null
const same = (a: string, b: string) => a.slice(0, 7).toUpperCase() === b.slice(0, 7).toUpperCase()
function vivid(color: string): boolean {
  const parts = [1, 3, 5].map(at => parseInt(color.slice(at, at + 2), 16))
  return Math.max(...parts) - Math.min(...parts) > 64
}

function coloured(scene: Scene, kit: KitColors, modules: Map<string, Module>, said: string[], made?: Fitting): Scene {
  const drawn = new Map<Clip, Clip>()
  const below: { clip: Clip; ground: string | null }[] = [] // clips that fill the picture; null: a film
  let changed = 0
  let moving = 0

  const upwards = scene.tracks
    .map((clip, at) => ({ clip, at }))
    .sort((a, b) => a.clip.layer - b.clip.layer || a.at - b.at)
  for (const { clip } of upwards) {
    if (isMedia(clip)) {
      if (clip.kind === 'media' && !isLogo(clip)) below.push({ clip, ground: null })
      continue
    }
    const module = modules.get(clip.module_id)
    if (!module || clip.locked) continue
    const lies = below.findLast(({ clip: other }) => meets(other, clip))
    const ground = lies ? lies.ground : isCaption(clip) ? null : kit.background
    const { params, unreadable, keyed } = recoloured(clip, module, scene, kit, ground, made?.get(clip.id))
    changed += unreadable
    moving += keyed
    drawn.set(clip, { ...clip, params })
    const filled = fills(clip, module, params, scene)
    if (filled) below.push({ clip, ground: filled })
  }
  if (changed) said.push(`읽히지 않는 색 ${changed}곳은 읽히는 색으로 바꾸었습니다`)
  if (moving) said.push(`움직이는 색 ${moving}개는 그대로 두었습니다`)
  return {
    ...scene,
    background_color: kit.background,
    accent_color: kit.accent,
    second_color: kit.second,
    tracks: scene.tracks.map(clip => drawn.get(clip) ?? clip),
  }
}

// Tells whether two clips overlap for most of the shorter one's time.
function meets(a: Clip, b: Clip): boolean {
  const both = Math.min(a.end_frame, b.end_frame) - Math.max(a.start_frame, b.start_frame)
  return both * 2 > Math.min(a.end_frame - a.start_frame, b.end_frame - b.start_frame)
}
function fills(clip: Clip, module: Module, params: Params, { width, height }: Scene): string | null {
  const color = hex(params[grounds[clip.module_id] ?? 'bgColor'])
  if (grounds[clip.module_id]) return color
  const unit = Math.min(width, height) / 100
  const side = (key: string) => Number(params[key] ?? module.default_params[key] ?? 0) * unit
  const whole = clip.module_id === 'basic-shape' && side('width') >= width * 0.9 && side('height') >= height * 0.9
  return whole ? color : null
}

function recoloured(
  clip: Clip,
  module: Module,
  scene: Scene,
  kit: KitColors,
  ground: string | null,
  done?: ReadonlySet<string>,
): { params: Params; unreadable: number; keyed: number } {
  const valueOf = (key: string) => clip.params[key] ?? module.default_params[key]
  const keys = module.params_schema.filter(field => field.field_type === 'color').map(({ key }) => key)
  const moved = new Set(valuesOf(undefined, { ...module.default_params, ...clip.params }).moving.map(({ id }) => id))
  const uses = usesOf(clip.module_id, keys, valueOf('bgOpacity') !== 0)
  // The letters tell whether a film behind the clip is dark or bright. An accent of medium lightness doesn't.
  const letters = uses.find(([, { role, on }]) => role === 'text' && !on)?.[0]
  const params: Params = { ...clip.params }
  let unreadable = 0
  let keyed = 0
  for (const [key, use] of uses) {
    const old = hex(valueOf(key))
    if (!old || done?.has(key)) continue
    if (moved.has(key)) {
      keyed++
      continue
    }
    const film = lightness((letters && hex(valueOf(letters))) ?? old) > 0.25 ? dark : bright
    const behind = ((use.on && hex(params[use.on] ?? valueOf(use.on))) || ground || film).slice(0, 7)
    const wanted = wantedFor(use.role, old, behind, scene, kit)
    const color = readableOn(behind, wanted, leastFor(use))
    if (color !== wanted[0]) unreadable++
    params[key] = color + old.slice(7)
  }
  return { params, unreadable, keyed }
}

// Letters must be readable. Buttons and bars only have to be visible.
const leastFor = ({ role, words }: Use) => (role === 'text' || words ? readable : role === 'accent' ? 1.02 : 1)

// Returns a colour for cards that stands out from the film's background, always a lighter one.
function cardOf({ background, text }: KitColors): string {
  if (lightness(background) < 0.3) return text
  const white = '#FFFFFF'
  return contrast(white, background) > 1.06
    ? white
    : mix(`${background}ff`, `${text}ff`, 0.08).slice(0, 7).toUpperCase()
}

// Returns suitable colours, the best first.
function wantedFor(role: Role, old: string, behind: string, scene: Scene, kit: KitColors): string[] {
  const { background, text, accent, second } = kit
  const letters = [text, background].sort((a, b) => contrast(b, behind) - contrast(a, behind))
  // On its own colour, an accent is in that of letters, as in templates.
  if (role === 'text' || (role === 'accent' && same(accent, behind))) return letters
  if (role === 'accent') return clearer(accent, behind)
  if (role === 'second') return clearer(second, behind)
  if (role === 'background') return [background]
  if (same(old, scene.background_color)) return [background]
  if (role === 'card') return [cardOf(kit)]
  if (same(old, scene.accent_color)) return [accent]
  if (scene.second_color && same(old, scene.second_color)) return [second]
  return [vivid(old) ? accent : text]
}

// ---- Fonts

function lettered(
  scene: Scene,
  kit: Kit,
  modules: Map<string, Module>,
  installed: readonly string[] | undefined,
  said: string[],
  made?: Fitting,
  before?: Kit,
): Scene {
  for (const font of lackingFonts(kit, installed))
    said.push(`${font} 글꼴이 이 컴퓨터에 없어 전 글꼴을 그대로 두었습니다`)
  const [title, body] = [kit.font, kit.body_font || kit.font].map(font =>
    font && hasFont(font, installed) ? font : null,
  )
  const usual = scene.font_family ?? 'Pretendard'
  const tracks = scene.tracks.map(clip => {
    const fields = modules.get(clip.module_id)?.params_schema.filter(field => field.field_type === 'font') ?? []
    const fonts = fields.flatMap(({ key }) => {
      if (made?.get(clip.id)?.has(key)) return []
      const small = clip.params[key] === before?.body_font && before?.body_font !== before?.font
      const wanted = small || key === 'smallFont' || smallWords.has(clip.module_id) ? body : title
      // A text without a font of its own uses the film's, which is about to change.
      const stays = body && body !== usual && (clip.params[key] ?? '시스템') === '시스템'
      const font = wanted ?? (stays ? usual : null)
      return font && clip.params[key] !== font ? [[key, font]] : []
    })
    return fonts.length && !clip.locked ? { ...clip, params: { ...clip.params, ...Object.fromEntries(fonts) } } : clip
  })
  // In films from templates, titles use the film's own font.
  const family = made ? title : body
  return { ...scene, ...(family && { font_family: family }), tracks }
}
