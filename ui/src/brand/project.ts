// Applies a brand to a project. The logo becomes one of the project's files.
import { floating } from '../kit/floating/floating.svelte'
import { quoted } from '../kit/korean'
import { refusal } from '../native/errors'
import { call } from '../native/native'
import { reel } from '../timeline/scene/reel.svelte'
import { applyBrand, type Wishes } from './apply'
import type { Kit } from './kit'
import { kits } from './kits.svelte'
import { isLogo, showsLogo, type Logo } from './logo'

// Returns null if the kit has no logo or its file is missing.
async function logoIn(projectId: string, { logo, logo_missing }: Kit): Promise<Logo | null> {
  if (!logo || logo_missing) return null
  const there = (await call('editor_media_list', { projectId })).find(({ path, missing }) => path === logo && !missing)
  const entry = there ?? (await call('editor_media_import', { projectId, paths: [logo] }))[0]
  return entry ? { media_id: entry.id, width: entry.width, height: entry.height } : null
}

export type Chosen = Pick<Wishes, 'corner' | 'size' | 'colors' | 'letters'>

// Applies the kit to the open project as one undo step. Returns messages about what differs from the kit.
export async function applyToOpen(kit: Kit, chosen: Chosen, ai = false): Promise<string[]> {
  if (reel.failure || !reel.id) throw new Error(reel.failure ?? '열린 프로젝트가 없어요')
  const { id } = reel
  const shows = (chosen.corner && chosen.corner !== 'none') || reel.scene.tracks.some(isLogo) || showsLogo(reel.scene)
  const [list, logo, fonts, { rebranded }] = await Promise.all([
    kits.load(),
    shows ? logoIn(id, kit) : null,
    call('editor_fonts').catch(() => undefined),
    import('./remade'),
  ])
  if (logo) await reel.readMedia()
  // A version to return to when nothing can be undone any more. Before an agent's work there already is one.
  if (!ai) await reel.saving.now(true).catch(() => {})
  if (reel.id !== id) throw new Error('다른 프로젝트가 열렸어요')
  const before = list.find(({ id }) => id === reel.scene.brand_id)
  const wishes = { ...chosen, modules: reel.modules, logo, ...(fonts && { fonts }), ...(before && { before }) }
  let said: string[] = []
  reel.change(
    `${kit.name} 입히기`,
    scene => {
      const remade = rebranded(scene, kit, wishes)
      const applied = applyBrand(remade?.scene ?? scene, kit, { ...wishes, made: remade?.made })
      said = applied.said
      return applied.scene
    },
    ai,
  )
  return said
}

// Applies the kit on the user's request and shows the result.
export async function applyByHand(kit: Kit, chosen: Chosen) {
  try {
    const said = await applyToOpen(kit, chosen)
    floating.say([`${quoted(kit.name)} 입혔습니다`, ...said].join('. '), { name: '되돌리기', run: reel.undoThis() })
  } catch (failure) {
    floating.complain(refusal(failure).message)
  }
}
