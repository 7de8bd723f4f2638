// What an export can be, as people choose it.
import type { Project, Range } from '../../film/document/document'

export const formats = [
  ['mp4', 'MP4 · H.264', '.mp4'],
  ['hevc', 'MP4 · H.265', '.mp4'],
  ['vp9', 'WebM · VP9', '.webm'],
  ['av1', 'WebM · AV1', '.webm'],
  ['prores422', 'MOV · ProRes 422', '.mov'],
  ['prores4444', 'MOV · ProRes 4444', '.mov'],
  ['png_mov', 'MOV · PNG', '.mov'],
  ['gif', 'GIF', '.gif'],
] as const
export type Format = (typeof formats)[number][0]
export const extension = (format: Format) => formats.find(([name]) => name === format)![2]
// Formats without a quality of their own are lossless, or nearly.
export const hasQuality = (format: Format) => ['mp4', 'hevc', 'vp9', 'av1'].includes(format)
export const presets = [
  ['preview', '확인용'],
  ['standard', '보통'],
  ['high', '높음'],
] as const

const even = (value: number) => Math.max(2, 2 * Math.round(value / 2))

// The film's own size, then the usual ones with its shape.
export function sizes({ width, height }: Pick<Project, 'width' | 'height'>): [number, number][] {
  const short = Math.min(width, height)
  const others = [480, 720, 1080, 1440, 2160]
    .map((side): [number, number] => [even((width * side) / short), even((height * side) / short)])
    .filter(([w, h]) => (w !== even(width) || h !== even(height)) && w <= 8192 && h <= 8192 && w * h <= 33554432)
  return [[even(width), even(height)], ...others]
}

// A stem that a file may have: what paths can't hold becomes a space.
export const fileStem = (name: string) =>
  name
    .replace(/[\\/:<>"|?*]+/g, ' ')
    .replace(/\s+/g, ' ')
    .trim()

export const rangeFault = ({ start, end }: Range, length: number) =>
  start >= end ? '끝이 시작보다 뒤여야 합니다' : end > length + 1e-6 ? '영상보다 깁니다' : null
