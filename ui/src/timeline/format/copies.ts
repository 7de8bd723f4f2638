// Copies of the open project. The original doesn't change.
import { freeName } from '../../kit/names'
import { call } from '../../native/native'
import { sizeFor, type Filling } from '../scene/edits/ratio'
import { hookOf, withOpening, type Opening } from '../scene/edits/hook'
import { reel } from '../scene/reel.svelte'
import type { Scene } from '../scene/scene'
import { inForm } from './measure'

export interface Copy {
  project_id: string
  title: string
  width: number
  height: number
  missing?: string[] // files that couldn't be copied
}

// Files belong to one project, so the copy gets its own entries for them and its clips use those.
export async function copyOf(scene: Scene, name: string): Promise<Copy> {
  const titles = (await call('editor_project_list')).map(({ title }) => title)
  const title = freeName(name, titles)
  const text = JSON.stringify(scene.tracks)
  const used = [...reel.known.values()].filter(({ id }) => text.includes(id))
  const id = await call('editor_project_create', { spec: { ...scene, title, tracks: [] } })
  try {
    const paths = [...new Set(used.filter(({ missing }) => !missing).map(({ path }) => path))]
    const came = paths.length ? await call('editor_media_import', { projectId: id, paths }) : []
    const byPath = new Map(came.map(item => [item.path, item.id]))
    const ids = new Map(used.flatMap(item => (byPath.has(item.path) ? [[item.id, byPath.get(item.path)!]] : [])))
    const spec: Scene = { ...scene, title, job_id: id, tracks: renamed(scene.tracks, ids) as Scene['tracks'] }
    await call('editor_project_save', { id, spec, manual: true }) // a version to return to
    const missing = used.filter(item => !ids.has(item.id)).map(({ name }) => name)
    return { project_id: id, title, width: scene.width, height: scene.height, ...(missing.length && { missing }) }
  } catch (failure) {
    await call('editor_project_delete', { id }).catch(() => {}) // half a copy is of no use
    throw failure
  }
}
function renamed(value: unknown, ids: ReadonlyMap<string, string>): unknown {
  if (typeof value === 'string') return ids.get(value) ?? value
  if (Array.isArray(value)) return value.map(one => renamed(one, ids))
  if (value === null || typeof value !== 'object') return value
  return Object.fromEntries(Object.entries(value).map(([key, one]) => [key, renamed(one, ids)]))
}

export function sizeOfRatio(ratio: string) {
  const size = sizeFor(ratio, reel.scene)
  if (!size) throw new Error(`비율은 9:16 · 1:1 · 16:9 · 4:5 또는 1080x1440 처럼 적어 주세요: ${ratio}`)
  return size
}

// `made` is called for every copy as soon as it is complete.
export async function makeRatios(ratios: readonly string[], filling?: Filling, made?: (copy: Copy) => void) {
  const { scene } = reel
  const sizes = ratios.map(sizeOfRatio) // checks all sizes before anything is copied
  const copies: Copy[] = []
  for (const [at, size] of sizes.entries()) {
    const copy = await copyOf(await inForm(scene, size, filling), `${scene.title} ${ratios[at]!.trim()}`)
    copies.push(copy)
    made?.(copy)
  }
  return copies
}

export async function makeOpenings(openings: readonly Opening[], made?: (copy: Copy) => void) {
  const { scene } = reel
  const hook = hookOf(scene, reel.moduleOf)
  const scenes = openings.map(opening => withOpening(hook, opening)(scene))
  const copies: Copy[] = []
  for (const [at, next] of scenes.entries()) {
    const copy = await copyOf(
      next,
      `${scene.title} 시험 ${String.fromCharCode(65 + (at % 26))}${at < 26 ? '' : Math.floor(at / 26) + 1}`,
    )
    copies.push(copy)
    made?.(copy)
  }
  return copies
}
