// Pictures of the design's store, fetched when something first shows them.
import type { Point } from '../../kit/picture/geometry'
import { call } from '../../native/native'

export interface Picture {
  image: HTMLImageElement
  size: Point
}

// Drawings needn't tell a size.
export async function openPicture(url: string): Promise<Picture> {
  const image = new Image()
  image.src = url
  await image.decode()
  return { image, size: [image.naturalWidth || 300, image.naturalHeight || 300] }
}

const urls = new Map<string, Promise<string>>()
// For a page's own <img>, too.
export const imageUrl = (asset: string): Promise<string> => {
  let url = urls.get(asset)
  if (!url) {
    url = call('design_asset_get', { hash: asset }).then(bytes => {
      const drawing = new Uint8Array(bytes, 0, Math.min(1, bytes.byteLength))[0] === 60 // "<"
      return URL.createObjectURL(new Blob([bytes], drawing ? { type: 'image/svg+xml' } : {}))
    })
    url.catch(() => urls.delete(asset))
    urls.set(asset, url)
  }
  return url
}

const pictures = new Map<string, Picture | 'waits' | 'fails'>()
// Those of a design that is no longer open: photographs are large. What is on its way comes all the same.
export function forgetPictures() {
  for (const [asset, url] of urls) {
    if (isWaiting(asset)) continue
    urls.delete(asset)
    pictures.delete(asset)
    url.then(URL.revokeObjectURL, () => {})
  }
}
const listeners = new Set<() => void>()
// Whenever one has come.
export function pictureComes(listener: () => void): () => void {
  listeners.add(listener)
  return () => listeners.delete(listener)
}
export const isWaiting = (asset: string) => pictures.get(asset) === 'waits'
// Null while it is on its way, and when it can't be had.
export function pictureOf(asset: string): Picture | null {
  const known = pictures.get(asset)
  if (known) return typeof known === 'object' ? known : null
  pictures.set(asset, 'waits')
  imageUrl(asset)
    .then(openPicture)
    .catch(() => 'fails' as const)
    .then(picture => {
      pictures.set(asset, picture)
      for (const listener of listeners) listener()
    })
  return null
}
