// The open film as the hidden pages that render it need it, with only the modules and media that its clips use.
import type { EditorMediaEntry } from '../../native/commands'
import { reel } from '../scene/reel.svelte'
import type { Optics, Scene } from '../scene/scene'
import { call } from '../../native/native'
import { drawnMedia } from '../viewer/picture.svelte'
import { stopped } from '../viewer/stopped.svelte'

// The modules of a film that are switched off. Its clips of them aren't drawn.
const offIn = ({ job_id, tracks }: Scene) => {
  const used = new Set(tracks.filter(({ muted }) => !muted).map(({ module_id }) => module_id))
  return reel.modules.filter(module => used.has(module.id) && stopped.has(job_id, module))
}
export const leftOut = (scene: Scene): string[] => offIn(scene).map(({ title }) => title)

export function toDraw(scene: Scene, media: readonly EditorMediaEntry[] = reel.media, modules = reel.modules) {
  const tracks = scene.tracks.filter(clip => clip.kind !== 'audio')
  const used = new Set(tracks.flatMap(({ module_id, params }) => [module_id, params.media_id as string]))
  // Searches the whole text, since the values of modules can name media too.
  const text = JSON.stringify(tracks)
  const off = offIn(scene)
  return {
    composition: { ...scene, tracks },
    modules: modules.filter(module => used.has(module.id) && !off.includes(module)), // drafts of them are drawn
    media: drawnMedia(media.filter(({ id }) => used.has(id) || text.includes(id))),
    shading: 'render',
  }
}

export async function stillsOf(
  scene: Scene,
  frames: number[],
  maxSize: number,
  optics: Partial<Optics> | null = null,
  modules = reel.modules,
  media = reel.media,
): Promise<string[]> {
  const { width, height } = scene
  const stills = await call('editor_stills', {
    scene: toDraw(scene, media, modules),
    frames,
    width,
    height,
    maxSize,
    optics,
  })
  return stills.map(({ url }) => url)
}
