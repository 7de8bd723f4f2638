// Changes the length of scenes, and with them that of the film.
import type { Command } from '../document/command'
import type { Media, Scene } from '../document/document'
import { filmLasting, resizeScene } from '../edits/scenes'
import { mediaFacts } from '../files/media.svelte'
import { film } from '../film.svelte'

// Asks how long the films and sounds of some artboards are.
async function lengthsIn(boards: readonly (string | null | undefined)[]) {
  const layers = film.project.artboards.flatMap(({ id, layers }) => (boards.includes(id) ? layers : []))
  const used = new Set(layers.map(({ kind }) => kind.media))
  const media = film.project.media?.filter(({ id, kind }) => used.has(id) && kind !== 'image') ?? []
  await Promise.allSettled(media.map(mediaFacts.ask, mediaFacts))
  return (item: Media) => mediaFacts.of(item)?.facts?.duration ?? 0
}

export async function setSceneLength(scene: Scene, duration: number) {
  const lengthOf = await lengthsIn([scene.artboard, film.project.overlay])
  await film.change('장면 길이 바꾸기', resizeScene(film.project, scene, duration, lengthOf))
}
// For commands that add scenes, which take `by` seconds.
export async function addScenes(label: string, commands: readonly Command[], by: number) {
  const lengthOf = await lengthsIn([film.project.overlay])
  return film.change(label, [...commands, ...filmLasting(film.project, by, lengthOf)])
}
