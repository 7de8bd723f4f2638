// Remembers the scenes and small pictures of the open film, so that the first page can show them later.
import { untrack } from 'svelte'
import { call } from '../../native/native'
import { Pref } from '../../kit/prefs.svelte'
import { momentsOf, noteReel, stripOf, type Reel, type ReelScene } from '../../kit/reels'
import { frameAt } from '../document/time'
import { film } from '../film.svelte'

export const reels = new Pref<Record<string, Reel>>('reels', {})
// Unsaved changes have their own entry, so that the saved film keeps its pictures.
export const unsavedName = (file: string | null) => `${file ?? ''} *`
const openName = () => (film.dirty || !film.file ? unsavedName(film.file) : film.file)
// All films without a file share one entry, which a new film must not take over from the last one.
export function forgetUnsaved() {
  const { [unsavedName(null)]: _, ...others } = reels.value
  reels.value = others
}
// The scenes of the open film, as they were last remembered.
export const openReel = (): ReelScene[] =>
  reels.value[openName()]?.scenes ??
  film.project.scenes.map(({ range }) => ({ length: range.end - range.start, picture: null }))

// Draws the scenes of the open film. Returns null if it changes meanwhile.
async function strips(): Promise<ReelScene[] | null> {
  const { revision } = film
  const { scenes, fps, width, height } = film.project
  const lengths = scenes.map(({ range }) => range.end - range.start)
  const shape = width / height
  const made: ReelScene[] = []
  for (const [index, moments] of momentsOf(lengths, shape).entries()) {
    const urls: string[] = []
    try {
      for (const moment of moments) {
        const frame = frameAt(scenes[index]!.range.start + moment * lengths[index]!, fps)
        const side = Math.ceil(96 * Math.max(1, shape))
        const bytes = await call('stage_scene_thumbnail', { revision, frame, side })
        urls.push(URL.createObjectURL(new Blob([bytes as ArrayBuffer], { type: 'image/png' })))
      }
      made.push(await stripOf(urls, lengths[index]!, shape))
    } finally {
      urls.forEach(URL.revokeObjectURL)
    }
  }
  return film.revision === revision ? made : null
}

let noted = { name: '', revision: -1 } // what was last remembered

// Errors are ignored, because these pictures aren't important.
export async function noteFilm() {
  const { revision, project } = film
  const name = openName()
  const isBlank = !film.file && project.artboards.every(({ layers }) => !layers.length)
  if (revision < 0 || !project.scenes.length || (noted.name === name && noted.revision === revision) || isBlank) return
  const made = await strips().catch(() => null)
  if (!made) return
  noteReel(reels, name, made)
  noted = { name, revision }
}
// A film may be left as soon as it is saved. So it keeps the pictures of its unsaved changes until new ones are drawn.
function takeOver() {
  const [name, scenes] = [openName(), reels.value[noted.name]?.scenes]
  if (noted.revision !== film.revision || noted.name === name || !scenes) return
  noteReel(reels, name, scenes)
  noted = { name, revision: noted.revision }
}
// Remembers the film after `rest` milliseconds without changes, sooner if it was saved or isn't known yet.
export function followFilm(rest: number) {
  void [film.revision, film.file, film.dirty]
  untrack(takeOver)
  const known = untrack(() => openName() in reels.value)
  const timer = setTimeout(noteFilm, film.dirty && known ? rest : Math.min(rest, 1000))
  return () => clearTimeout(timer)
}
