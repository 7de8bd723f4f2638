// What the first page shows of films that aren't open: their scenes and small pictures, noted when they were.
import { film } from '../film.svelte'
import { Pref } from '../../kit/prefs.svelte'
import { noteReel, type Reel } from '../../kit/reels'
import { thumbs } from './thumbs.svelte'

export const reels = new Pref<Record<string, Reel>>('reels', {})

async function small(url: string): Promise<string | null> {
  const image = new Image()
  image.src = url
  await image.decode()
  const canvas = document.createElement('canvas')
  ;[canvas.width, canvas.height] = [image.width, image.height]
  canvas.getContext('2d')!.drawImage(image, 0, 0)
  return canvas.toDataURL('image/jpeg', 0.72)
}

// Pictures are a nicety: no fault of theirs may hold anybody up.
export const noteFilm = () => note().catch(() => {})

async function note() {
  const name = film.file ?? ''
  const { scenes } = film.project
  if (film.revision < 0 || !scenes.length) return
  const noted = await Promise.all(
    scenes.slice(0, 12).map(async scene => {
      const url = thumbs.url(scene.id)
      return { length: scene.range.end - scene.range.start, picture: url ? await small(url).catch(() => null) : null }
    }),
  )
  noteReel(reels, name, noted)
}
