// The sound of a part of the film. Times are measured from the start of that part.
import type { EditorMediaEntry } from '../../native/commands'
import type { Clip, Scene } from '../scene/scene'
import { soundPlan, type AudioClip, type Voice } from '../scene/soundplan'

type Point = [time: number, factor: number]

const round = (value: number) => Math.round(value * 1e6) / 1e6

function levelAt(points: readonly Point[], time: number): number {
  const next = points.findIndex(([at]) => at > time)
  if (next < 0) return points.at(-1)?.[1] ?? 1
  if (next === 0) return points[0]![1]
  const [[t0, v0], [t1, v1]] = [points[next - 1]!, points[next]!]
  return v0 + ((v1 - v0) * (time - t0)) / (t1 - t0)
}

// Fades belong to the whole clip. If only a part of it is exported, they are turned into levels, with a point every
// twentieth of a second.
function levels({ at, end, fade_in, fade_out, gain }: Voice): Point[] {
  const length = end - at
  const fade = (time: number) =>
    Math.min(fade_in ? time / fade_in : 1, 1) * Math.min(fade_out ? (length - time) / fade_out : 1, 1)
  const times = new Set([0, length, ...gain.map(([time]) => time)])
  for (let time = 0; time < fade_in; time += 0.05) times.add(time)
  for (let time = length; time > length - fade_out; time -= 0.05) times.add(time)
  for (const time of [fade_in, length - fade_out]) times.add(time)
  return [...times]
    .filter(time => time >= 0 && time <= length)
    .sort((a, b) => a - b)
    .map(time => [time, levelAt(gain, time) * fade(time)])
}
const within = (points: readonly Point[], from: number, to: number): Point[] =>
  [
    [from, levelAt(points, from)] as Point,
    ...points.filter(([time]) => from < time && time < to),
    [to, levelAt(points, to)] as Point,
  ].map(([time, level]) => [round(time - from), round(level)])

export function soundOf(
  scene: Scene,
  mediaOf: (clip: Clip) => EditorMediaEntry | undefined,
  [from, to]: readonly [number, number],
): AudioClip[] {
  const { voices, warps } = soundPlan(scene, mediaOf)
  const [begin, end] = [from / scene.fps, to / scene.fps]
  return voices.flatMap(voice => {
    const { media_id, volume, reverse } = voice,
      length = voice.end - voice.at
    const whole: AudioClip = {
      ...{ media_id, volume, reverse, at: 0, speed: 1, fade_in: 0, fade_out: 0, gain: [], seam: false },
      source_in: voice.source_in - (reverse ? length : 0),
      source_len: length,
    }
    const shaped = voice.fade_in || voice.fade_out || voice.gain.length ? levels(voice) : []
    return (voice.warp ? warps[voice.warp]! : [whole]).flatMap(piece => {
      const start = voice.at + piece.at,
        stop = Math.min(start + piece.source_len / piece.speed, voice.end)
      const [a, b] = [Math.max(start, begin), Math.min(stop, end)]
      if (b - a <= 1e-6) return []
      // How much of the source is skipped. Clips that play backwards begin with the end of it.
      const skipped = piece.reverse ? start + piece.source_len / piece.speed - b : a - start
      return {
        ...piece,
        volume,
        at: round(a - begin),
        source_in: round(piece.source_in + skipped * piece.speed),
        source_len: round((b - a) * piece.speed),
        gain: shaped.length ? within(shaped, a - voice.at, b - voice.at) : [],
      }
    })
  })
}
