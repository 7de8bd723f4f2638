// Drawings that are inserted into markup as elements, because frames can't load files.
export type Drawing = [element: string, attributes: Record<string, string>][]

let read: Promise<Record<string, Drawing>> | undefined
export const drawings = () =>
  (read ??= fetch('/stage/lucide.json')
    .then(answer => answer.json() as Promise<Record<string, Drawing>>)
    .catch(failure => {
      read = undefined
      throw failure
    }))

// The drawing has the size and colour of the text around it.
export function markupOf(drawing: Drawing): string {
  const inner = drawing.map(([element, attributes]) => {
    const values = Object.entries(attributes).map(([name, value]) => ` ${name}="${value}"`)
    return `<${element}${values.join('')}/>`
  })
  const look = 'fill="none" stroke="currentColor" stroke-width="2" stroke-linecap="round" stroke-linejoin="round"'
  return `<svg viewBox="0 0 24 24" width="1em" height="1em" ${look}>${inner.join('')}</svg>`
}

// Names that begin with the search word come first.
export function drawingsNamed(all: Record<string, Drawing>, wanted: string): string[] {
  const words = wanted
    .trim()
    .toLowerCase()
    .split(/[\s-]+/)
  const found = Object.keys(all).filter(name => words.every(word => name.includes(word)))
  return words[0] ? found.sort((a, b) => +b.startsWith(words[0]!) - +a.startsWith(words[0]!)) : found
}
