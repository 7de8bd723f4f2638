// Draws the overview of the whole film: pictures where there are films, and the colours of other clips elsewhere.
import { isLogo } from '../../brand/logo'
import { sourceTime } from '../../frames/player/source'
import { cover } from '../../kit/picture/canvas'
import type { Color } from '../../kit/timeline/draw'
import type { EditorMediaEntry } from '../../native/commands'
import { fillings } from '../scene/fillings.svelte'
import type { Clip, Scene } from '../scene/scene'
import { lookOf } from './draw'

const widest = 5 // the greatest width of a picture, relative to its height

export function drawWhole(
  pen: CanvasRenderingContext2D,
  width: number,
  height: number,
  { tracks, fps }: Scene,
  xOf: (frame: number) => number,
  mediaOf: (clip: Clip) => EditorMediaEntry | undefined,
  color: Color,
) {
  pen.clearRect(0, 0, width, height)
  const isFilm = (clip: Clip) => clip.kind === 'media' && !isLogo(clip)
  const shown = tracks.filter(clip => clip.kind !== 'audio' && clip.kind !== 'camera')
  for (const clip of shown.sort((a, b) => +isFilm(a) - +isFilm(b) || a.layer - b.layer)) {
    const [a, end] = [Math.round(xOf(clip.start_frame)), Math.round(xOf(clip.end_frame))]
    const b = end - a > 4 ? end - 1 : end
    pen.fillStyle = color(`${lookOf(clip)}-bar`)
    pen.fillRect(a, 0, Math.max(1, b - a), height)
    const media = mediaOf(clip)
    if (!media || b <= a) continue
    // A short clip shows one picture. On a long one it would be stretched too much, so there are several.
    const seconds = (clip.end_frame - clip.start_frame) / fps
    const count = Math.ceil((b - a) / (widest * height))
    for (let index = 0; index < count; index++) {
      const [from, to] = [index, index + 1].map(at => Math.round(a + ((b - a) * at) / count)) as [number, number]
      const picture = fillings.tile(media, sourceTime(clip, ((index + 0.5) / count) * seconds, 0))
      if (picture) cover(pen, picture, from, 0, to - from, height)
    }
  }
}
