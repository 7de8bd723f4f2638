// Converts frames to text for people, and back.
import type { Counting } from '../../kit/timeline/scale'

const two = (value: number) => `${value}`.padStart(2, '0')
const whole = (fps: number) => Math.max(1, Math.round(fps))

// Minutes, seconds and frames, such as "0:03:18".
export function frameClock(frame: number, fps: number): string {
  const seconds = Math.floor(frame / whole(fps))
  return `${Math.floor(seconds / 60)}:${two(seconds % 60)}:${two(Math.floor(frame % whole(fps)))}`
}
// For the ruler: "3:18", or with minutes from one minute on.
export const shortClock = (frame: number, fps: number) =>
  frame < 60 * whole(fps) ? frameClock(frame, fps).replace(/^0:0?/, '') : frameClock(frame, fps)
// Minutes and seconds, such as "1:32".
export function length(frames: number, fps: number): string {
  const seconds = Math.round(frames / fps)
  return `${Math.floor(seconds / 60)}:${two(seconds % 60)}`
}
// Reads such texts: "2:12" and "0:02:12" end with frames, "2.4" and "2.4초" are seconds.
export function readClock(text: string, fps: number): number | null {
  const parts = text.trim().replace(/초$/, '').split(':')
  if (parts.length > 3 || parts.some(part => !/^\d+(\.\d+)?$/.test(part.trim()))) return null
  const numbers = parts.map(Number)
  if (numbers.length === 1) return Math.round(numbers[0]! * fps)
  const frames = numbers.pop()!
  const seconds = numbers.pop()!
  return Math.round(((numbers.pop() ?? 0) * 60 + seconds) * whole(fps) + frames)
}
export const counting = (fps: number): Counting => ({
  frame: 1,
  rate: whole(fps),
  snap: Math.round,
  text: frame => shortClock(Math.round(frame), fps),
})
