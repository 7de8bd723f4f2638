// Web views leave out pixels when they shrink a picture by more than half, which makes small words unreadable. So the media
// server halves large ones first.
import type { Clip, Scene } from '../../timeline/scene/scene'
import type { Media } from './protocol'
import { transformAt } from './transform'

// Returns how much a clip is enlarged at most. It is the same for the whole clip, because the media server would start
// another stream for another size.
export const zoomOf = (clip: Clip): number =>
  Math.max(
    ...[clip.start_frame, ...(clip.keyframes ?? []).map(({ frame }) => frame)].flatMap(frame => {
      const { scaleX, scaleY } = transformAt(clip, frame)
      return [1, Math.abs(scaleX), Math.abs(scaleY)]
    }),
  )

// Returns how often a picture is to be halved. `shown` is its height on the display. Cameras may come as close as they like.
export function halvingsFor({ url, name, height = 0 }: Media, shown: number, { tracks }: Scene): number {
  const isWhole = !url.includes('/efile/') || /\.svg$/i.test(name) || tracks.some(({ kind }) => kind === 'camera')
  return isWhole || !shown || height < 2 * shown ? 0 : Math.floor(Math.log2(height / shown))
}

interface Module {
  clip: Clip
  root: ParentNode
}
// Halves the pictures in a module, whose layout doesn't notice it. `size` is the number of display pixels per pixel of the scene.
export function halvePictures({ clip, root }: Module, media: Record<string, Media>, scene: Scene, size: number) {
  const zoom = zoomOf(clip)
  for (const one of root.querySelectorAll('img')) {
    const shown = Object.values(media).find(({ url }) => url === one.getAttribute('src'))
    if (!shown?.ratio || !one.offsetWidth) continue
    // If the module enlarges it a lot, it needs more pixels. Turns and small movements mustn't load another picture.
    const { width, height } = one.getBoundingClientRect(),
      across = Math.max(one.offsetWidth * zoom, width / 1.5),
      down = Math.max(one.offsetHeight * zoom, height / 1.5),
      halvings = halvingsFor(shown, Math.max(down, across / shown.ratio) * size, scene),
      address = `${shown.url}?half=${halvings} 1w`
    if (one.srcset === address || (!halvings && !one.srcset)) continue
    one.sizes = `${2 ** halvings}px` // as if one pixel were this many
    one.srcset = address
  }
}
