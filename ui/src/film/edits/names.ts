// Names that tell copies apart. Has no state, so tests can run it.
import { wordOf, type Layer } from '../document/document'
import { nameOfText } from './edits'

// Long numbers, such as years, belong to the name.
const stemOf = (name: string) => name.replace(/ \d{1,3}$/, '')

// Tells whether it is this name or one that a copy got.
export const isNameOf = (name: string, first: string) => name === first || stemOf(name) === stemOf(first)

// Returns the name itself if it is free, otherwise "사각형 2" and so on.
export function freeName(name: string, taken: ReadonlySet<string>): string {
  if (!taken.has(name)) return name
  const stem = stemOf(name)
  let count = 2
  while (taken.has(`${stem} ${count}`)) count++
  return `${stem} ${count}`
}
// Texts are called by their words, which are usually the first thing that is changed in a copy.
const followsText = (layer: Layer) => layer.kind.type === 'text' && layer.name === nameOfText(wordOf(layer.props?.text))

// Returns a name for the copy of each of these layers.
export function copyNames(layers: Layer[], all: Layer[]): string[] {
  const taken = new Set(all.map(layer => layer.name))
  return layers.map(layer => {
    const name = followsText(layer) ? layer.name : freeName(layer.name, taken)
    taken.add(name)
    return name
  })
}
