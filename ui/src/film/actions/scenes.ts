// Changes the length of scenes.
import type { Scene } from '../document/document'
import { resizeScene } from '../edits/scenes'
import { mediaFacts } from '../files/media.svelte'
import { film } from '../film.svelte'

export async function setSceneLength(scene: Scene, duration: number) {
  const used = new Set(film.board(scene)?.layers.map(({ kind }) => kind.media))
  const media = film.project.media?.filter(({ id, kind }) => used.has(id) && kind !== 'image') ?? []
  await Promise.allSettled(media.map(mediaFacts.ask, mediaFacts))
  const lengthOf = (item: (typeof media)[0]) => mediaFacts.of(item)?.facts?.duration ?? 0
  await film.change('장면 길이 바꾸기', resizeScene(film.project, scene, duration, lengthOf))
}
