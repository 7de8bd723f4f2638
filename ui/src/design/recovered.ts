// Work that the last run couldn't save. It becomes a file of its own before designs are listed or opened.
import { floating } from '../kit/floating/floating.svelte'
import { freeName } from '../kit/names'
import { store } from '../kit/prefs.svelte'
import { refusal } from '../native/errors'
import { readDesign } from './document/read'
import { files, nameOf } from './files'
import { places } from './unsaved'

// Saves a copy, and never over the design's own file, because the user may have left it unsaved on purpose.
export async function writeCopy(of: string, text: string): Promise<string> {
  const taken = (await files.list()).map(file => file.name)
  const copy = freeName(`${nameOf(of.replace(/ 복구( \d+)?$/, ''))} 복구`, taken)
  await files.write(copy, text, null)
  return copy
}

let left = localStorage.getItem(places.unsaved) // read at once, since this run stores its own in the same place

async function recover(open: (name: string) => void) {
  const unsaved = left
  const copy = unsaved ? await copyOf(unsaved) : localStorage.getItem(places.copy)
  left = null
  if (unsaved === localStorage.getItem(places.unsaved)) store(places.unsaved, null)
  store(places.copy, null)
  if (!copy) return
  floating.say(`저장하지 않은 변경이 “${copy}”에 있습니다`, { name: '열기', run: () => open(copy) }, true)
  void draw(copy).catch(() => {})
}
function copyOf(unsaved: string): Promise<string> {
  const { name, text } = JSON.parse(unsaved) as { name: string; text: string }
  return writeCopy(name, text)
}
async function draw(copy: string) {
  const { keepThumbnail } = await import('./thumbnail')
  await keepThumbnail(copy, readDesign((await files.read(copy)).text))
}

let under: Promise<void> | null = null
// Offers the file once. If it can't be written, the next page tries again.
export const recoverDesign = (open: (name: string) => void): Promise<void> =>
  (under ??= recover(open)
    .catch(failure => floating.complain(`저장하지 않은 디자인을 되살리지 못했습니다. ${refusal(failure).message}`))
    .finally(() => (under = null)))
