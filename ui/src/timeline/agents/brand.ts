// Manages brand kits like the brand page.
import { lackingFonts } from '../../brand/fonts'
import { isColor, newKit, type Kit, type KitColors } from '../../brand/kit'
import { kitNamed, kits } from '../../brand/kits.svelte'
import type { Corner } from '../../brand/logo'
import { applyToOpen } from '../../brand/project'
import { call } from '../../native/native'
import { reel } from '../scene/reel.svelte'
import { actionOf } from './actions'
import { difference } from './change'

interface Args extends Partial<
  Pick<Kit, 'name' | 'font' | 'body_font' | 'voice' | 'words' | 'avoid' | 'handle' | 'cta'>
> {
  action: string
  brand?: string
  main?: boolean
  colors?: Partial<KitColors>
  logo_path?: string
  logo?: Corner | 'none'
  logo_size?: number
  with_colors?: boolean
  with_fonts?: boolean
  confirm_name?: string
}

async function named(wanted: string | undefined): Promise<Kit> {
  const list = await kits.load()
  const kit = kitNamed(list, wanted)
  if (kit) return kit
  if (!list.length) throw new Error('브랜드가 아직 없어요. save 로 먼저 만들어 주세요')
  throw new Error(`없는 브랜드예요: ${wanted}. 있는 브랜드: ${list.map(({ name }) => name).join(', ')}`)
}

async function list() {
  const brands = await kits.load()
  return { open_project_brand: reel.scene.brand_id ?? null, brands }
}

function colorsOf(given: Partial<KitColors>, old: KitColors): KitColors {
  const colors = { ...old }
  for (const [name, color] of Object.entries(given)) {
    if (!Object.hasOwn(old, name))
      throw new Error(`모르는 색이에요: ${name}. background · text · accent · second 가 있어요`)
    if (!isColor(color)) throw new Error(`색은 #RRGGBB 로 적어 주세요: ${name}`)
    colors[name as keyof KitColors] = color.trim().toUpperCase()
  }
  return colors
}
async function save(args: Args) {
  const old = args.brand?.trim() ? await named(args.brand) : newKit()
  const texts = ['name', 'font', 'body_font', 'voice', 'words', 'avoid', 'handle', 'cta'] as const
  const kit: Kit = { ...old, colors: colorsOf(args.colors ?? {}, old.colors) }
  for (const member of texts) if (args[member] !== undefined) Object.assign(kit, { [member]: args[member] })
  const logo = args.logo_path?.trim()
  if (logo && !logo.startsWith('/')) throw new Error('logo_path 는 절대 경로여야 해요')
  if (logo !== undefined) kit.logo = logo && (await kits.keepLogo(logo))
  let saved = await kits.save(kit)
  if (args.main && !saved.main) saved = (await kits.use(saved.id!)).find(({ id }) => id === saved.id)!
  const lacking = lackingFonts(saved, await call('editor_fonts').catch(() => undefined))
  return { brand: saved, ...(lacking.length && { fonts_not_installed: lacking }) }
}

async function apply({ brand, logo, logo_size, with_colors, with_fonts }: Args) {
  const kit = await named(brand)
  const before = reel.scene
  const notes = await applyToOpen(
    kit,
    {
      ...(logo && { corner: logo }),
      ...(logo_size !== undefined && { size: Math.max(2, Math.min(60, Number(logo_size) || 14)) }),
      colors: with_colors !== false,
      letters: with_fonts !== false,
    },
    true,
  )
  if (logo && logo !== 'none' && !kit.logo)
    notes.push('이 브랜드에는 로고가 없습니다. save 의 logo_path 로 넣을 수 있어요')
  const { changed, tracks, new_track_ids, removed_track_ids } = difference(before, reel.scene)
  const { background_color, accent_color } = reel.scene
  return {
    ...{ brand: kit.name, changed, changed_tracks: tracks.length, new_track_ids, removed_track_ids },
    ...{ background_color, accent_color, notes, voice: kit.voice, avoid: kit.avoid },
  }
}

async function remove({ brand, confirm_name }: Args) {
  if (!brand?.trim()) throw new Error('brand 를 적어 주세요')
  const kit = await named(brand)
  if (confirm_name !== kit.name)
    throw new Error(`사용자가 지우라고 했을 때만, confirm_name 에 이름을 그대로 적어 주세요: ${kit.name}`)
  const left = await kits.remove(kit.id!)
  return { removed: kit.id, brands: left.map(({ id, name, main }) => ({ id, name, main })) }
}

const does: Record<string, (args: Args) => unknown> = { list, save, apply, remove }
export function manageBrand(args: Args) {
  const run = actionOf(does, args.action)
  return run(args)
}
