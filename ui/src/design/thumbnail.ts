// Draws a design's picture for the gallery.
import { boxInParent, union } from './document/boxes'
import { childrenOf, type Design } from './document/schema'
import { bytesOf } from '../kit/exports/picture'
import { Camera } from './export/encode'
import { files } from './files'

const [longest, border] = [960, 0.03]

export async function keepThumbnail(name: string, design: Design) {
  const box = union(
    childrenOf(design)
      .filter(node => !node.hidden)
      .map(boxInParent),
  )
  if (!box?.w || !box.h) return
  const by = border * Math.max(box.w, box.h)
  const [w, h] = [box.w + 2 * by, box.h + 2 * by]
  const camera = new Camera(false)
  try {
    const canvas = await camera.take(design, [box.x - by, box.y - by, box.x - by + w, box.y - by + h], {
      scale: Math.min(1, longest / Math.max(w, h)),
    })
    await files.keepThumbnail(name, await bytesOf(canvas, 'png'))
  } finally {
    camera.close()
  }
}
