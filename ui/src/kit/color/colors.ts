// The theme's colours for canvases, read once per theme.
import { theme } from '../theme.svelte'

let turn = -1
let known = new Map<string, string>()

export function colors(): (name: string) => string {
  if (turn !== theme.turn) {
    turn = theme.turn
    known = new Map()
  }
  const style = getComputedStyle(document.documentElement)
  return name => {
    let color = known.get(name)
    if (color === undefined) known.set(name, (color = style.getPropertyValue(`--${name}`).trim()))
    return color
  }
}
