// Conversions between frames, seconds and text in the form minutes:seconds:frames.
import type { Counting } from '../../kit/timeline/scale'
import type { Fps, Scene } from './document'

const slack = 1e-6

export const rate = (fps: Fps) => (fps.num && fps.den ? fps.num / fps.den : 30)
export const secondsOf = (frame: number, fps: Fps) => frame / rate(fps)
export const frameAt = (seconds: number, fps: Fps) => Math.floor(seconds * rate(fps) + slack)
const nearestFrame = (seconds: number, fps: Fps) => Math.round(seconds * rate(fps))
// Returns the first frame at or after this time. A scene contains the frames from its start up to its end, excluding
// the end.
export const frameOfBound = (seconds: number, fps: Fps) => Math.ceil(seconds * rate(fps) - slack)
export const snap = (seconds: number, fps: Fps) => secondsOf(nearestFrame(seconds, fps), fps)

const two = (value: number) => `${value}`.padStart(2, '0')
const wholeRate = (fps: Fps) => Math.max(1, Math.round(rate(fps)))

// The project's time, such as "0:06:12".
export function clock(frame: number, fps: Fps): string {
  const seconds = Math.floor(frame / wholeRate(fps))
  return `${Math.floor(seconds / 60)}:${two(seconds % 60)}:${two(frame % wholeRate(fps))}`
}
// A scene's time, such as "2:12": seconds and frames, with minutes if there are any.
export function shortClock(seconds: number, fps: Fps): string {
  const frame = Math.max(0, nearestFrame(seconds, fps))
  const whole = Math.floor(frame / wholeRate(fps))
  return whole < 60 ? `${whole}:${two(frame % wholeRate(fps))}` : clock(frame, fps)
}
// For rulers and lanes of the timeline.
export const counting = (fps: Fps): Counting => ({
  frame: 1 / rate(fps),
  rate: wholeRate(fps),
  snap: time => snap(time, fps),
  text: time => shortClock(time, fps),
})
// Reads a time: "2:12" and "0:02:12" end with frames, "2.4" and "2.4초" are seconds.
export function readClock(text: string, fps: Fps): number | null {
  const parts = text.trim().replace(/초$/, '').split(':')
  if (parts.length > 3 || parts.some(part => !/^\d+(\.\d+)?$/.test(part.trim()))) return null
  const numbers = parts.map(Number)
  if (numbers.length === 1) return numbers[0]!
  const frames = numbers.pop()!
  const seconds = numbers.pop()!
  return (numbers.pop() ?? 0) * 60 + seconds + secondsOf(frames, fps)
}
// "4초", "4.5초", "1분 12초"
export function lengthText(seconds: number): string {
  const tenths = Math.round(seconds * 10) / 10
  return tenths < 60
    ? `${tenths}초`
    : `${Math.floor(tenths / 60)}분${tenths % 60 ? ` ${Math.round(tenths % 60)}초` : ''}`
}

export const sceneAt = (scenes: Scene[], frame: number, fps: Fps): Scene | undefined =>
  scenes.find(scene => frameOfBound(scene.range.start, fps) <= frame && frame < frameOfBound(scene.range.end, fps))

// Converts the film's time to the time of the scene's artboard, which layers and keys use.
export const boardTime = (scene: Scene, seconds: number) => seconds - scene.range.start + (scene.source_in ?? 0)
export const filmTime = (scene: Scene, seconds: number) => seconds + scene.range.start - (scene.source_in ?? 0)
