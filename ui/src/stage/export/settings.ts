// Export settings as users see them.
import type { Range } from '../../film/document/document'

export const formats = [
  ['mp4', 'MP4 · H.264', '.mp4'],
  ['hevc', 'MP4 · H.265', '.mp4'],
  ['vp9', 'WebM · VP9', '.webm'],
  ['av1', 'WebM · AV1', '.webm'],
  ['prores422', 'MOV · ProRes 422', '.mov'],
  ['prores4444', 'MOV · ProRes 4444, 투명', '.mov'],
  ['png_mov', 'MOV · PNG, 투명', '.mov'],
  ['gif', 'GIF', '.gif'],
] as const
export type Format = (typeof formats)[number][0]
export const extension = (format: Format) => formats.find(([name]) => name === format)![2]
// Leaves the film's background colour out.
export const isClear = (format: Format) => format === 'prores4444' || format === 'png_mov'
// The other formats are lossless or nearly so, and have no quality setting.
export const hasQuality = (format: Format) => ['mp4', 'hevc', 'vp9', 'av1'].includes(format)
export const presets = [
  ['preview', '확인용'],
  ['standard', '보통'],
  ['high', '높음'],
] as const

export const rangeFault = ({ start, end }: Range, length: number) =>
  start >= end ? '끝이 시작보다 뒤여야 합니다' : end > length + 1e-6 ? '영상보다 깁니다' : null
