// Unsaved work outlives the program: a copy when it ends, an offer when it starts again.
import { savedFilms } from './files'
import { openFilm } from './actions'
import { stem, tool } from './film.svelte'
import { Pref } from './prefs.svelte'

export const recovered = new Pref<{ file: string; name: string } | null>('recovered', null)

export function copyName(name: string, taken: ReadonlySet<string>): string {
  const base = `${name.replace(/ 복구( \d+)?$/, '')} 복구`
  for (let number = 1; ; number++) {
    const copy = number === 1 ? base : `${base} ${number}`
    if (!taken.has(`${copy}.stage.json`)) return copy
  }
}

// Never over the film's own file: whoever didn't save may have meant it.
export async function keepUnsaved() {
  const now = await tool<{ dirty: boolean; path: string | null; revision: number }>('stage_summary', { limit: 1 })
  if (!now.dirty) return
  const name = now.path ? stem(now.path) : '새 영상'
  const copy = copyName(name, new Set((await savedFilms()).map(film => film.name)))
  await tool('stage_save', { base_revision: now.revision, path: `${copy}.stage.json` })
  recovered.value = { file: `${copy}.stage.json`, name }
}

export async function openRecovered() {
  const copy = recovered.value
  recovered.value = null
  if (copy) await openFilm(copy.file)
}
