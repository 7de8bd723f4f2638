// Loads pictures from the design's store when they are first shown.
import type { Point } from '../../kit/picture/geometry'
import { call } from '../../native/native'

export interface StoredPicture {
  image: HTMLImageElement
  size: Point
  drawing: boolean // SVG, which is sharp at any size
}

const drawings = new Set<string>() // their URLs
// SVG drawings may have no size of their own.
export async function openPicture(url: string): Promise<StoredPicture> {
  const image = new Image()
  image.src = url
  await image.decode()
  return {
    image,
    size: [image.naturalWidth || 300, image.naturalHeight || 300],
    drawing: drawings.has(url),
  }
}

const urls = new Map<string, Promise<string>>()
// Also used for <img> elements of pages.
export const imageUrl = (asset: string): Promise<string> => {
  let url = urls.get(asset)
  if (!url) {
    url = call('design_asset_get', { hash: asset }).then(bytes => {
      const drawing = new Uint8Array(bytes, 0, Math.min(1, bytes.byteLength))[0] === 60 // "<"
      const url = URL.createObjectURL(new Blob([bytes], drawing ? { type: 'image/svg+xml' } : {}))
      if (drawing) drawings.add(url)
      return url
    })
    url.catch(() => urls.delete(asset))
    urls.set(asset, url)
  }
  return url
}

const pictures = new Map<string, StoredPicture | 'waits' | 'fails'>()
// Frees the pictures of a closed design, since photographs are large. Those still loading are kept.
export function forgetPictures() {
  for (const [asset, url] of urls) {
    if (isWaiting(asset)) continue
    urls.delete(asset)
    pictures.delete(asset)
    url.then(URL.revokeObjectURL, () => {})
  }
}
const listeners = new Set<() => void>()
// Calls the listener whenever a picture has been loaded.
export function pictureComes(listener: () => void): () => void {
  listeners.add(listener)
  return () => listeners.delete(listener)
}
export const isWaiting = (asset: string) => pictures.get(asset) === 'waits'
// Returns null while the picture is loading or if it can't be loaded.
export function storedPicture(asset: string): StoredPicture | null {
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
