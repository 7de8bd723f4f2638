// The whole film in one strip: the pictures of its films, and the colours of what else it has where there is none.
import { isLogo } from '../../brand/logo'
import { sourceTime } from '../../frames/player/source'
import type { Color } from '../../kit/timeline/draw'
import type { EditorMediaEntry } from '../../native/commands'
import { fillings } from '../scene/fillings.svelte'
import type { Clip, Scene } from '../scene/scene'
import { lookOf } from './draw'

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
    const [a, b] = [Math.round(xOf(clip.start_frame)), Math.round(xOf(clip.end_frame)) - 1]
    pen.fillStyle = color(`${lookOf(clip)}-bar`)
    pen.fillRect(a, 0, Math.max(1, b - a), height)
    const media = mediaOf(clip)
    const seconds = (clip.end_frame - clip.start_frame) / fps
    const picture = media && fillings.tile(media, sourceTime(clip, seconds / 2, 0))
    if (!picture || b <= a) continue
    // One picture fills its clip.
    const scale = Math.max((b - a) / picture.width, height / picture.height)
    const [w, h] = [(b - a) / scale, height / scale]
    pen.drawImage(picture, (picture.width - w) / 2, (picture.height - h) / 2, w, h, a, 0, b - a, height)
  }
}
