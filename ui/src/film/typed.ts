// Text that is being typed into the film, as the edit that will enter it. If the page ends before that, the next page
// makes the edit as soon as it shows the same film.
import { keepWritten, readWritten } from '../kit/prefs.svelte'
import { call } from '../native/native'
import { beforeQuitting } from '../native/requests'
import type { Command } from './document/command'
import { film } from './film.svelte'

interface Typed {
  label: string
  commands: Command[]
  film: string
  place: string // the id of what is changed, which other films may have too
}
const name = 'film'
// Recovered copies are the same film, and have the first characters of its name.
const filmName = () => film.name.replace(/ 복구( \d+)?$/, '').slice(0, 50)

export const keepTyped = (label: string, place: string, commands: Command[]) =>
  keepWritten(name, { label, commands, film: filmName(), place })
export const forgetTyped = () => keepWritten(name, null)

// New films have no fonts.
export const fontForText = async (): Promise<Command[]> =>
  film.project.fonts?.length ? [] : [{ op: 'add_font', family: 'Pretendard', path: await call('stage_default_font') }]

// Fields enter their text when the program is about to end.
beforeQuitting(() => film.arrived)

const isThere = (id: string) =>
  film.layers.has(id) || film.boards.has(id) || !!film.project.annotations?.markers?.some(marker => marker.id === id)

let left = readWritten<Typed>(name) // by the page before this one
export async function enterLeft() {
  if (left?.film !== filmName() || !isThere(left.place)) return
  const { label, commands } = left
  left = null
  forgetTyped()
  const isNew = commands.some(({ op }) => op === 'add_layer')
  await film.change(label, [...(isNew ? await fontForText() : []), ...commands])
}
