// The formats, sizes and rates that the user can choose from.
import { sizes } from '../../kit/exports/exporting'
import type { Optics, Scene } from '../scene/scene'

export const formats = [
  ['h264', 'MP4 · H.264', '.mp4', '어디서나'],
  ['hevc', 'MP4 · H.265', '.mp4', '더 작게'],
  ['gif', 'GIF', '.gif', '소리 없음'],
  ['m4a', '소리 · M4A', '.m4a', '작게'],
  ['wav', '소리 · WAV', '.wav', '그대로'],
  ['html', 'HTML', '.html', '브라우저에서 재생'],
  ['png', 'PNG', '.png', '고른 장면 한 장'],
] as const
export type Format = (typeof formats)[number][0]
export type FilmFormat = Exclude<Format, 'html' | 'png'> // formats that are exported in the queue
export const extension = (format: Format) => formats.find(([name]) => name === format)![2]
export const isVideo = (format: Format) => format === 'h264' || format === 'hevc'
export const isSoundFormat = (format: Format) => format === 'm4a' || format === 'wav'

export const qualities = [
  [50, '확인용'],
  [72, '보통'],
  [90, '높음'],
] as const

// The first of these is the default. For GIFs, which grow quickly, it is small and has a low frame rate.
export const sizesFor = (film: Pick<Scene, 'width' | 'height'>, format: Format): [number, number][] =>
  format === 'gif'
    ? sizes(film)
        .filter(([width]) => width <= film.width + 1) // odd widths were rounded up
        .sort(([one], [other]) => one - other)
    : sizes(film)
export const rates = ({ fps }: Pick<Scene, 'fps'>, format: Format): number[] =>
  format === 'gif'
    ? [...new Set([Math.min(15, fps), 25, 20, 12, 10])].filter(rate => rate <= fps)
    : [fps, ...[60, 50, 30, 25, 24, 15, 12].filter(rate => rate < fps)]

// ---- Finishing

export const plain: Optics = {
  shutter_samples: 0,
  shutter_angle: 180,
  bloom: 0,
  bloom_threshold: 0.72,
  bloom_radius: 1,
  lens_distortion: 0,
  chromatic_aberration: 0,
  grain: 0,
  dither: false,
}
export const cinematic: Optics = {
  ...plain,
  shutter_samples: 6,
  bloom: 0.35,
  chromatic_aberration: 0.12,
  grain: 0.04,
  dither: true,
}
export const finishes = (optics: Partial<Optics> | undefined): optics is Partial<Optics> =>
  !!optics && Object.entries({ ...plain, ...optics }).some(([name, value]) => value !== plain[name as keyof Optics])
