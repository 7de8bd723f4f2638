// Agents see the film as it will be: one picture, or several side by side. The editor stays as it is.
import { reel } from '../scene/reel.svelte'
import { playhead } from '../scene/playhead.svelte'
import { draftIn } from '../code/drafts.svelte'
import { toDraw } from '../export/drawing'
import { call } from '../../native/native'
import { framesOf, stripSide, type Look } from './strip'

async function sideBySide(urls: string[]): Promise<HTMLCanvasElement> {
  const images = await Promise.all(
    urls.map(async url => {
      const image = new Image()
      image.src = url
      await image.decode()
      return image
    }),
  )
  const canvas = document.createElement('canvas')
  canvas.width = images.reduce((sum, { naturalWidth }) => sum + naturalWidth, 0)
  canvas.height = images[0]!.naturalHeight
  const pen = canvas.getContext('2d')!
  let left = 0
  for (const image of images) {
    pen.drawImage(image, left, 0)
    left += image.naturalWidth
  }
  return canvas
}

const bytesOf = (url: string) => url.slice(url.indexOf(',') + 1)

export async function look(asked: Look) {
  const { scene, modules } = draftIn({ scene: reel.scene, modules: reel.modules })
  const { width, height } = scene
  const frames = framesOf(asked, scene.total_frames, playhead.frame)
  const stills = await call('editor_stills', {
    scene: { ...toDraw(scene, reel.media, modules), shading: asked.shading },
    frames,
    width,
    height,
    maxSize: stripSide(scene, frames.length, asked.max_size),
  })
  const told = { mime_type: 'image/jpeg', captured_frames: frames, stage_resolution: `${width}x${height}` }
  const [first] = stills
  if (stills.length === 1)
    return { ...told, image_base64: bytesOf(first!.url), width: first!.width, height: first!.height }
  const strip = await sideBySide(stills.map(({ url }) => url))
  return {
    ...told,
    image_base64: bytesOf(strip.toDataURL('image/jpeg', 0.85)),
    width: strip.width,
    height: strip.height,
  }
}
