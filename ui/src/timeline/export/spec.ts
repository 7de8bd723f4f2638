// Turns the chosen settings into the request that the program gets.
import type { EditorMediaEntry } from '../../native/commands'
import { reel } from '../scene/reel.svelte'
import type { Clip, Optics, Scene } from '../scene/scene'
import { toDraw } from './drawing'
import type { Spec } from './jobs.svelte'
import { isSoundFormat, isVideo, type FilmFormat } from './settings'
import { soundOf } from './sound'

export interface Wanted {
  path: string
  format: FilmFormat
  range?: readonly [from: number, to: number] // the whole film by default
  size?: readonly [width: number, height: number] // the film's own size by default
  rate?: number // the film's own rate by default
  quality: number
  sound?: boolean
  cover?: { frame: number; apart: boolean; overwrite?: boolean }
  optics?: Partial<Optics> | null
}

export function specOf(scene: Scene, wanted: Wanted, media?: readonly EditorMediaEntry[]): Spec {
  const { path, format, quality, cover, optics, size, rate = scene.fps, range = [0, scene.total_frames] } = wanted
  const { title, width, height, fps } = scene
  const own = media && new Map(media.map(item => [item.id, item]))
  const mediaOf = own ? (clip: Clip) => own.get(clip.params.media_id as string) : reel.mediaOf
  return {
    ...{ title, output_path: path, width, height, fps, from: range[0], to: range[1], codec: format, quality },
    audio: isSoundFormat(format) || (wanted.sound ?? true) ? soundOf(scene, mediaOf, range) : [],
    scene: toDraw(scene, media),
    format: isSoundFormat(format) ? 'audio' : isVideo(format) ? 'mp4' : format,
    ...(size && { out_width: size[0], out_height: size[1] }),
    ...(rate < fps && { out_fps: rate }),
    ...(cover &&
      isVideo(format) && { cover_frame: cover.frame, cover_file: cover.apart, cover_overwrite: !!cover.overwrite }),
    ...(optics && { optics }),
  }
}
