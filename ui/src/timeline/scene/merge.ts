// Merges two versions of a scene that were changed at the same time.
import { linkedWith, startOf } from './clips'
import { shifted } from './edits/shift'
import { hasSource, withEnds } from './edits/source'
import { setRate } from './edits/values'
import type { Clip, MediaParams, Scene } from './scene'

type Members = Record<string, unknown>

export const same = (a: unknown, b: unknown): boolean => {
  if (a === b) return true
  if (typeof a !== 'object' || typeof b !== 'object' || !a || !b || Array.isArray(a) !== Array.isArray(b)) return false
  const [left, right] = [a as Members, b as Members]
  const names = Object.keys(left).filter(name => left[name] !== undefined)
  return (
    names.length === Object.keys(right).filter(name => right[name] !== undefined).length &&
    names.every(name => same(left[name], right[name]))
  )
}

// Elements of lists, such as keys, curves and markers, are identified by their names and positions.
function membersOf(value: unknown): Members | null {
  if (typeof value !== 'object' || !value) return null
  if (!Array.isArray(value)) return value as Members
  const nameOf = ({ kind, id, prop, frame, time }: Members) => [kind, id, prop, frame, time].join(' ')
  const members = Object.fromEntries(value.map(item => [membersOf(item) ? nameOf(item) : '', item]))
  return Object.keys(members).length === value.length && !('' in members) && !('    ' in members) ? members : null
}
const placeOf = (item: any): number => item.frame ?? item.time ?? 0

// Takes each change from the side that made it, at any depth.
function joined(mine: unknown, base: unknown, theirs: unknown): unknown {
  if (same(base, theirs)) return mine
  if (same(base, mine)) return theirs
  const [own, before, after] = [membersOf(mine), membersOf(base), membersOf(theirs)]
  if (!own || !before || !after || Array.isArray(mine) !== Array.isArray(theirs)) return theirs
  const members: Members = {}
  for (const name of new Set([...Object.keys(after), ...Object.keys(own)])) {
    const member = joined(own[name], before[name], after[name])
    if (member !== undefined) members[name] = member
  }
  return Array.isArray(theirs) ? Object.values(members).sort((a, b) => placeOf(a) - placeOf(b)) : members
}

const moveOf = (was: Clip, is: Clip) =>
  is.end_frame - is.start_frame === was.end_frame - was.start_frame ? is.start_frame - was.start_frame : 0
// What a clip plays of its source, and when.
const playedIn = ({ start_frame, end_frame, source_offset, source_span, params }: Clip) => {
  const { speed, ramp, reverse, freeze } = params as MediaParams
  return { times: { start_frame, end_frame, source_offset, source_span }, how: { speed, ramp, reverse, freeze } }
}
const playsSame = (a: Clip, b: Clip, fps: number) => {
  const [one, other] = [playedIn(a), playedIn(b)]
  const near = (name: keyof typeof one.times) => Math.abs((one.times[name] ?? 0) - (other.times[name] ?? 0)) < 0.5 / fps
  return (Object.keys(one.times) as (keyof typeof one.times)[]).every(near) && same(one.how, other.how)
}
// If both have trimmed a clip, each end is where it was moved. If one of them did more, such as changing the speed, the
// newer times are kept as a whole, since the source would no longer fit them.
function joinedTimes(clip: Clip, mine: Clip, theirs: Clip, fps: number): Clip {
  const isTrimmed = playsSame(mine, withEnds(theirs, mine.start_frame, mine.end_frame, fps), fps)
  const { times, how } = playedIn(isTrimmed ? withEnds(theirs, clip.start_frame, clip.end_frame, fps) : theirs)
  return { ...clip, ...times, params: { ...clip.params, ...how } }
}
// If both have moved a clip, both moves are kept, since whole films move when something is inserted. The keys of a clip have
// positions in the scene's time, so all versions are moved to the same place before they are compared.
function joinedClip(mine: Clip, base: Clip, theirs: Clip, fps: number): Clip {
  const [here, there] = [moveOf(base, mine), moveOf(base, theirs)]
  const [own, before, after] = [shifted(mine, there), shifted(base, here + there), shifted(theirs, here)]
  const clip = joined(own, before, after) as Clip
  const { start_frame, end_frame } = after
  const whole = clip.start_frame < clip.end_frame ? clip : { ...clip, start_frame, end_frame }
  if (!hasSource(whole)) return whole
  const isTimed = (other: Clip) => hasSource(other) && !playsSame(before, other, fps)
  if (isTimed(own) && isTimed(after)) return joinedTimes(whole, own, after, fps)
  // All times come from one of them: moving a clip can change its seconds by tiny fractions, which aren't anybody's edit.
  return { ...whole, ...playedIn(isTimed(after) ? after : own).times }
}

// Clips that would begin before the film are moved into it together, since their beginnings would be cut off otherwise.
function within(scene: Scene): Scene {
  const early = scene.tracks.filter(({ start_frame }) => start_frame < 0)
  if (!early.length) return scene
  const first = startOf(early)
  const ids = new Set(
    linkedWith(
      scene,
      early.map(({ id }) => id),
    ),
  )
  return { ...scene, tracks: scene.tracks.map(clip => (ids.has(clip.id) ? shifted(clip, -first) : clip)) }
}

interface Versions {
  mine: Scene
  base: Scene
  theirs: Scene
}
// Frames can only be compared at the same frame rate.
function atOneRate({ mine, base, theirs }: Versions): Versions {
  const rated = setRate(base.fps === theirs.fps ? mine.fps : theirs.fps)
  return { mine: rated(mine), base: rated(base), theirs: rated(theirs) }
}

// Merges changes that were both made to `base`. If both changed the same value, `theirs` wins, since it is newer.
export function merged(versions: Versions): Scene {
  const { mine, base, theirs } = atOneRate(versions)
  const next: Members = { ...mine }
  for (const name of new Set([...Object.keys(base), ...Object.keys(theirs)]) as Set<keyof Scene>)
    if (name !== 'tracks') next[name] = joined(mine[name], base[name], theirs[name])

  const byId = (scene: Scene) => new Map(scene.tracks.map(clip => [clip.id, clip]))
  const [own, before, after] = [byId(mine), byId(base), byId(theirs)]
  const taken = (clip: Clip): Clip[] => {
    const [is, was] = [own.get(clip.id), before.get(clip.id)]
    if (!is) return was ? [] : [clip] // deleted here, whatever was changed there
    return [same(is, clip) ? is : was ? joinedClip(is, was, clip, mine.fps) : clip]
  }
  const added = mine.tracks.filter(clip => !after.has(clip.id) && !before.has(clip.id))
  // Takes over their order only if they changed it. Otherwise a change of the order here would be lost.
  const order = base.tracks.map(({ id }) => id).join('\n') === theirs.tracks.map(({ id }) => id).join('\n')
  const tracks = order
    ? mine.tracks.flatMap(clip => (after.has(clip.id) ? taken(after.get(clip.id)!) : before.has(clip.id) ? [] : [clip]))
    : [...theirs.tracks.flatMap(taken), ...added]
  next.tracks =
    tracks.length === mine.tracks.length && tracks.every((clip, at) => clip === mine.tracks[at]) ? mine.tracks : tracks
  return within(next as unknown as Scene)
}
