// Shows agents the film as it will be exported, as one picture or several in rows. The editor doesn't change.
import { reel } from '../scene/reel.svelte'
import { playhead } from '../scene/playhead.svelte'
import { draftIn } from '../code/drafts.svelte'
import { toDraw } from '../export/drawing'
import { call } from '../../native/native'
import { missingFiles } from './change'
import { stripFrames, gridOf, type StripLook } from './strip'

async function inRows(urls: string[], columns: number): Promise<HTMLCanvasElement> {
  const images = await Promise.all(
    urls.map(async url => {
      const image = new Image()
      image.src = url
      await image.decode()
      return image
    }),
  )
  const canvas = document.createElement('canvas')
  const { naturalWidth: width, naturalHeight: height } = images[0]!
  canvas.width = columns * width
  canvas.height = Math.ceil(images.length / columns) * height
  const pen = canvas.getContext('2d')!
  images.forEach((image, at) => pen.drawImage(image, (at % columns) * width, Math.floor(at / columns) * height))
  return canvas
}

const bytesOf = (url: string) => url.slice(url.indexOf(',') + 1)

export async function look(asked: StripLook) {
  const { scene, modules } = draftIn({ scene: reel.scene, modules: reel.modules })
  const { width, height } = scene
  const frames = stripFrames(asked, scene.total_frames, playhead.frame)
  const { columns, side } = gridOf(scene, frames.length, asked.max_size)
  const stills = await call('editor_stills', {
    scene: { ...toDraw(scene, reel.media, modules), shading: asked.shading },
    frames,
    width,
    height,
    maxSize: side,
  })
  const missing_files = missingFiles(
    scene.tracks.filter(clip => frames.some(frame => clip.start_frame <= frame && frame < clip.end_frame)),
  )
  const told = {
    ...{ mime_type: 'image/jpeg', captured_frames: frames, stage_resolution: `${width}x${height}` },
    ...(missing_files.length && { missing_files }),
  }
  const [first] = stills
  if (stills.length === 1)
    return { ...told, image_base64: bytesOf(first!.url), width: first!.width, height: first!.height }
  const strip = await inRows(
    stills.map(({ url }) => url),
    columns,
  )
  return {
    ...told,
    image_base64: bytesOf(strip.toDataURL('image/jpeg', 0.85)),
    width: strip.width,
    height: strip.height,
  }
}
