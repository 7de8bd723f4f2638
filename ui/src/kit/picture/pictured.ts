// Icons for canvases, each drawn once per colour.
import { icons } from '../icons'

const known = new Map<string, { image: HTMLImageElement; ready: boolean }>()

// Returns nothing until the icon is loaded, and then calls `came`.
export function pictured(name: string, color: string, came: () => void): HTMLImageElement | undefined {
  const key = `${name} ${color}`
  const found = known.get(key)
  if (found) return found.ready ? found.image : undefined
  const image = new Image(48, 48)
  const entry = { image, ready: false }
  known.set(key, entry)
  const style = `fill="none" stroke="${color}" stroke-width="2" stroke-linecap="round" stroke-linejoin="round"`
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="48" height="48" viewBox="0 0 24 24" ${style}>${icons[name] ?? ''}</svg>`
  image.onload = () => {
    entry.ready = true
    came()
  }
  image.src = `data:image/svg+xml,${encodeURIComponent(svg)}`
  return undefined
}
