// Gives films that were made from a template what the template would make with another brand. What was changed since is
// left to `applyBrand`.
import { asMade, filesIn, stampOf, withIds } from '../timeline/format/remade'
import type { Choice } from '../templates/build'
import type { Slot, Words } from '../templates/form'
import { usual } from '../templates/values'
import type { Clip, Params, Scene } from '../timeline/scene/scene'
import { hasFont } from './fonts'
import type { Kit } from './kit'
import type { Fitting, Wishes } from './apply'

export interface Remade {
  scene: Scene
  made: Fitting // the values that come from the template
}

const isSame = (a: unknown, b: unknown) => a === b || JSON.stringify(a) === JSON.stringify(b)

export function rebranded(scene: Scene, kit: Kit, wishes: Omit<Wishes, 'modules'>): Remade | undefined {
  const before = asMade(scene)
  if (!before) return undefined
  const { fonts, logo, colors = true, letters = true, before: last } = wishes
  const { origin, template, old, build } = before
  const worn = origin.kit as Choice['kit']
  const fontOf = (name: 'font' | 'body_font') =>
    letters && hasFont(kit[name] || kit.font, fonts) ? kit[name] || kit.font : worn[name]
  const look: Choice['kit'] = {
    colors: colors ? kit.colors : worn.colors,
    font: fontOf('font'),
    body_font: fontOf('body_font'),
  }
  // The logo, and the last brand's name, account and closing words, unless others were written in their place. What the
  // brand doesn't have leaves its place empty, but no clip may be lost.
  const isLast = (key: string, slot: Slot) => origin.said[key] === usual(slot, last)
  let said = origin.said as Words
  let next = build({ kit: look, said })
  for (const [key, slot] of Object.entries(template.slots)) {
    if (!slot.brand || !(slot.brand === 'logo' && kit.logo ? logo : isLast(key, slot))) continue
    const wanted = { ...said, [key]: usual(slot, kit) } as Words
    const film = build({ kit: look, said: wanted })
    if (film.tracks.length === old.tracks.length) [said, next] = [wanted, film]
  }
  if (next.tracks.length !== old.tracks.length) return undefined
  next = withIds(next, origin.ids)

  const files = filesIn(scene, old, origin)
  const named = (value: unknown) => (logo && value === kit.logo ? logo.media_id : (files.get(value) ?? value))
  const unchanged = (clip: Clip, was: Params) =>
    Object.keys(was).filter(key => isSame(clip.params[key], files.get(was[key]) ?? was[key]))
  // Copies look like their originals.
  const originalOf = (clip: Clip) => {
    const at = old.tracks.findIndex(({ id }) => id === clip.id)
    if (at >= 0) return at
    const like = ({ module_id, label, params, layer }: Clip) =>
      module_id === clip.module_id && label === clip.label
        ? unchanged(clip, params).length + +(layer === clip.layer)
        : 0
    const alike = old.tracks.map(like)
    const most = Math.max(...alike)
    return most ? alike.indexOf(most) : -1
  }
  const made = new Map<string, ReadonlySet<string>>()
  const tracks = scene.tracks.map(clip => {
    const at = originalOf(clip)
    const [was, will] = [old.tracks[at], next.tracks[at]]
    if (!was || !will || clip.locked) return clip
    const keys = unchanged(clip, was.params)
    made.set(clip.id, new Set(keys))
    return {
      ...clip,
      label: clip.label === was.label ? will.label : clip.label,
      params: { ...clip.params, ...Object.fromEntries(keys.map(key => [key, named(will.params[key])])) } as Params,
    }
  })
  const made_from = { ...origin, said, kit: look, stamp: stampOf(next) }
  return { scene: { ...scene, tracks, made_from }, made }
}
