// Finds the second of the source that a clip shows, given its speed, speed curve, direction or freeze frame.
import type { Clip, MediaParams } from '../../timeline/scene/scene'

// The places of a curve's points count from the clip's start (0) to its end (1). A clip that was cut out of a longer one
// keeps all of its points, so that it plays the same pictures. Then some of them are below 0 or above 1.
export type Ramp = NonNullable<MediaParams['ramp']>

// Returns the speed at a place. It changes smoothly between the curve's points and is constant beyond them.
export function speedAt(ramp: Ramp, place: number): number {
  const next = ramp.findIndex(([at]) => at >= place)
  if (next <= 0) return ramp.at(next)![1]
  const [from, before] = ramp[next - 1]!,
    [to, after] = ramp[next]!,
    p = (place - from) / (to - from)
  return before + (after - before) * p * p * (3 - 2 * p)
}

// The time needed to reach some places from the curve's first point, if the clip's source lasts one second at normal
// speed. Each part between two points has the same number of steps, however short a clip was cut.
interface Way {
  places: number[]
  times: number[]
}
const steps = 128
const slowest = 0.01
const ways = new WeakMap<Ramp, Way>()
function wayOf(ramp: Ramp): Way {
  let way = ways.get(ramp)
  if (way) return way
  way = { places: [ramp[0]![0]], times: [0] }
  for (let at = 1, time = 0; at < ramp.length; at++) {
    const from = ramp[at - 1]![0],
      step = (ramp[at]![0] - from) / steps
    for (let index = 1; step > 0 && index <= steps; index++) {
      time += step / Math.max(slowest, speedAt(ramp, from + step * (index - 0.5)))
      way.places.push(from + step * index)
      way.times.push(time)
    }
  }
  ways.set(ramp, way)
  return way
}
// Finds the value of `ys` for a value of `xs`. Beyond their ends it changes by `before` and `behind`.
function between(xs: number[], ys: number[], x: number, before: number, behind: number): number {
  const last = xs.length - 1
  if (x <= xs[0]!) return ys[0]! + (x - xs[0]!) * before
  if (x >= xs[last]!) return ys[last]! + (x - xs[last]!) * behind
  let low = 0,
    high = last
  while (high - low > 1) {
    const middle = (low + high) >> 1
    if (xs[middle]! <= x) low = middle
    else high = middle
  }
  return ys[low]! + ((x - xs[low]!) / (xs[high]! - xs[low]!)) * (ys[high]! - ys[low]!)
}
const ends = (ramp: Ramp) => [ramp[0]!, ramp.at(-1)!].map(([, speed]) => Math.max(slowest, speed)) as [number, number]
function timeUntil(ramp: Ramp, place: number): number {
  const { places, times } = wayOf(ramp),
    [first, last] = ends(ramp)
  return between(places, times, place, 1 / first, 1 / last)
}

type Speed = Pick<MediaParams, 'speed' | 'ramp'>

// Returns the seconds needed to play `played` seconds of a source of which the clip plays `span` seconds.
export const playingTime = (span: number, { speed = 1, ramp }: Speed, played = span): number =>
  ramp?.length && span ? span * (timeUntil(ramp, played / span) - timeUntil(ramp, 0)) : played / speed

// Returns how many seconds of the source are played in some time since the clip's start. Both may be negative.
export function playedIn(span: number | undefined, { speed = 1, ramp }: Speed, seconds: number): number {
  if (!ramp?.length || !span) return seconds * speed
  const { places, times } = wayOf(ramp)
  return span * between(times, places, timeUntil(ramp, 0) + seconds / span, ...ends(ramp))
}

// `seconds` have passed since the clip began. `picture` is the duration of one picture, since backwards each one starts at
// its end.
export function sourceTime(clip: Clip, seconds: number, picture: number): number {
  const { reverse, freeze } = clip.params as MediaParams,
    { source_offset: from = 0, source_span: span } = clip
  if (freeze !== undefined && freeze !== null) return freeze
  const gone = (seconds: number) => playedIn(span, clip.params as MediaParams, seconds)
  if (!reverse || span === undefined) return Math.max(0, from + gone(seconds))
  return Math.max(0, from + span - gone(seconds + picture))
}
