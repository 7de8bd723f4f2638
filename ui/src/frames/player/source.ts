// Which second of its source a film or picture clip shows: speeds, curves of speed, backwards, stills.
import type { Clip, MediaParams } from '../../timeline/scene/scene'

type Ramp = NonNullable<MediaParams['ramp']>

const steps = 512
const lasts = new WeakMap<Ramp, number[]>()

// Points are joined smoothly.
export function speedAt(ramp: Ramp, place: number): number {
  const next = ramp.findIndex(([at]) => at >= place)
  if (next <= 0) return ramp.at(next)![1]
  const [from, before] = ramp[next - 1]!,
    [to, after] = ramp[next]!,
    p = (place - from) / (to - from)
  return before + (after - before) * p * p * (3 - 2 * p)
}

// How long the source's parts last, at each step up to there, when all of it is one second.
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

// Seconds that `span` seconds of a source take.
export const playingTime = (span: number, { speed = 1, ramp }: Pick<MediaParams, 'speed' | 'ramp'>): number =>
  ramp?.length ? span * lastsUntil(ramp).at(-1)! : span / speed

// `seconds` since the clip began. `picture`: how long one lasts; backwards it is told by its end.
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
