// Finds the second of the source that a clip shows, given its speed, speed curve, direction or freeze frame.
import type { Clip, MediaParams } from '../../timeline/scene/scene'

type Ramp = NonNullable<MediaParams['ramp']>

const steps = 512
const lasts = new WeakMap<Ramp, number[]>()

// Returns the speed at a place from 0 to 1. It changes smoothly between the curve's points.
export function speedAt(ramp: Ramp, place: number): number {
  const next = ramp.findIndex(([at]) => at >= place)
  if (next <= 0) return ramp.at(next)![1]
  const [from, before] = ramp[next - 1]!,
    [to, after] = ramp[next]!,
    p = (place - from) / (to - from)
  return before + (after - before) * p * p * (3 - 2 * p)
}

// Returns the time needed to play the source up to each step, if the whole source lasts one second at normal speed.
function lastsUntil(ramp: Ramp): number[] {
  let known = lasts.get(ramp)
  if (!known) {
    known = [0]
    for (let step = 0; step < steps; step++)
      known.push(known[step]! + 1 / steps / Math.max(0.01, speedAt(ramp, (step + 0.5) / steps)))
    lasts.set(ramp, known)
  }
  return known
}

// Returns the seconds needed to play `span` seconds of the source.
export const playingTime = (span: number, { speed = 1, ramp }: Pick<MediaParams, 'speed' | 'ramp'>): number =>
  ramp?.length ? span * lastsUntil(ramp).at(-1)! : span / speed

// `seconds` have passed since the clip began. `picture` is the duration of one picture, since backwards each one starts at
// its end.
export function sourceTime(clip: Clip, seconds: number, picture: number): number {
  const { speed = 1, ramp, reverse, freeze } = clip.params as MediaParams,
    { source_offset: from = 0, source_span: span } = clip
  if (freeze !== undefined && freeze !== null) return freeze
  const gone = (seconds: number) => {
    if (!ramp?.length || !span) return seconds * speed
    const until = lastsUntil(ramp),
      wanted = seconds / span
    if (wanted <= 0) return seconds * speedAt(ramp, 0)
    const next = until.findIndex(last => last >= wanted)
    if (next < 0) return span + (wanted - until[steps]!) * span * speedAt(ramp, 1)
    const [before, after] = [until[next - 1]!, until[next]!]
    return ((next - 1 + (wanted - before) / (after - before)) / steps) * span
  }
  if (!reverse || span === undefined) return Math.max(0, from + gone(seconds))
  return Math.max(0, from + span - gone(seconds + picture))
}
