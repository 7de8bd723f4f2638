// Removes clips and closes gaps.
import { isCaption, isSound, isSpoken, lastOf, leadOf, mapClips, startOf, together } from '../clips'
import { isFilm, laneKey, lanesOf, type Lane } from '../lanes'
import { heldIn, looseWith } from '../locks'
import { joined, type Stretch } from '../stretches'
import type { Clip, Edit, Scene, Screen } from '../scene'
import { closing, marksMoved } from './closing'
import { withFile } from './media'
import { closeUp, timeOf, type Time } from './ripple'
import { clipsIn } from './sections'
import { filmLane, speakers, storyOf, type Part } from './story'

export const remove =
  (ids: readonly string[], { ripple: follows = false } = {}): Edit =>
  scene => {
    const clips = looseWith(scene, ids)
    if (!clips.length) return scene
    const gone = new Set(clips.map(({ id }) => id))
    if (!follows) return { ...scene, tracks: scene.tracks.filter(({ id }) => !gone.has(id)) }
    const story = storyOf(scene)
    const isGone = ({ clips }: Pick<Part, 'clips'>) => clips.length > 0 && clips.every(({ id }) => gone.has(id))
    const whole = scene.screens.filter(screen => {
      const clips = clipsIn(scene, screen)
      const isIn = (frame: number) => screen.start_frame <= frame && frame < screen.end_frame
      const isThere = clips.some(clip => isIn((clip.start_frame + clip.end_frame) / 2)) // or they were moved
      return isThere && isGone({ clips })
    })
    const isTied = (screen: Screen) =>
      clipsIn(scene, screen).some(clip => story.some(part => part.clips.includes(clip) && !isGone(part)))
    if (whole.some(isTied)) return withoutSections(scene, whole, gone)
    if (!story.some(isGone)) return closed(scene, clips, gone)
    const left = story.filter(part => !isGone(part))
    // In a film of cards, the time of a section goes with all that is in it, also where nothing is seen.
    const sections = filmLane(scene) ? [] : whole
    const lost = [
      ...story.filter(isGone),
      ...sections.map(({ start_frame: start, end_frame: end }) => ({ start, end })),
    ]
    const stretches = lost.map(({ start, end }): Stretch => {
      // The next part may begin before this one ends.
      const next = left.find(part => 2 * part.start > start + end)
      return [start, Math.min(end, next?.start ?? end)]
    })
    return closeUp(scene, 'film', joined(stretches), { gone })
  }
// Removes a file with all clips that are made of it, and from modules that show it. Clips that the user has linked to them
// stay, since they may use other files. Captions still name their speech, so that they go with it.
export const removeFile =
  (media_id: string): Edit =>
  scene => {
    const isHeld = heldIn(scene)
    const left = scene.tracks.filter(clip => isHeld(clip) || clip.params.media_id !== media_id)
    const next = left.length === scene.tracks.length ? scene : { ...scene, tracks: left }
    return mapClips(next, clip => (isHeld(clip) || isSpoken(clip) ? clip : withFile(clip, media_id, '')))
  }
// Removes sections of a template that are tied to others by a common ground or by their transitions. What comes next begins
// where they began, so that it also comes in over what was before them.
function withoutSections(scene: Scene, sections: readonly Screen[], gone: ReadonlySet<string>): Scene {
  const startOfSection = (screen: Screen) => {
    const seen = clipsIn(scene, screen).filter(clip => !isSound(clip))
    return seen.length ? startOf(seen) : screen.start_frame
  }
  const stretches = sections.map((screen): Stretch => {
    const start = startOfSection(screen)
    const next = scene.screens.find(({ start_frame }) => start_frame >= screen.end_frame)
    // At the beginning of the film, there is nothing to come in over.
    const end = !next
      ? lastOf(clipsIn(scene, screen))
      : Math.min(next.start_frame, screen.start_frame ? startOfSection(next) : Infinity)
    return [start, Math.max(start, end)]
  })
  const at = closing(joined(stretches))
  // What the next section comes in over keeps its end. Only what goes on below both becomes shorter.
  const isWhole = (clip: Clip) =>
    !isSound(clip) &&
    !isCaption(clip) &&
    !stretches.some(([from, to]) => clip.start_frame < to && clip.end_frame >= (clip.start_frame < from ? to : from))
  const own = new Map<string, number>()
  for (const clip of scene.tracks)
    if (isWhole(clip) && !gone.has(clip.id)) own.set(clip.id, at(clip.start_frame) - clip.start_frame)
  const named = closing(joined(sections.map(({ start_frame, end_frame }): Stretch => [start_frame, end_frame])))
  const { screens } = { ...scene, ...marksMoved(scene, named) }
  return { ...closeUp(scene, 'film', joined(stretches), { own, gone, through: true }), screens }
}
// Removes clips that aren't part of the story, with the captions of what they say. Only their own lanes close, where
// nothing else is left.
function closed(scene: Scene, clips: readonly Clip[], gone: ReadonlySet<string>): Scene {
  const speakerOf = speakers(scene)
  const isHeld = heldIn(scene)
  const isSaid = (clip: Clip) => isCaption(clip) && !isHeld(clip) && gone.has(speakerOf(clip)?.id ?? '')
  const left: Scene = { ...scene, tracks: scene.tracks.filter(clip => !gone.has(clip.id) && !isSaid(clip)) }
  const lanes = new Map<string, Stretch[]>()
  const groups = together(clips).map(group => ({ group, time: timeOf(scene, group) }))
  // Where pictures keep their times, the sounds that go with the next ones do so, too.
  if (groups.some(({ time }) => !time)) return left
  for (const { group, time } of groups) {
    const lead = leadOf(group)
    if (time) lanes.set(time, [...(lanes.get(time) ?? []), [lead.start_frame, lead.end_frame]])
  }
  return [...lanes].reduce((scene, [lane, stretches]) => {
    const own = scene.tracks.filter(clip => laneKey(clip) === lane)
    const isEmpty = ([from, to]: Stretch) => !own.some(clip => clip.start_frame < to && clip.end_frame > from)
    return closeUp(scene, lane, joined(stretches.filter(isEmpty)))
  }, left)
}

// Returns whose gaps a lane has: those of the film if it carries the story. Between captions of speech, nobody speaks.
function timeIn(scene: Scene, lane: string): Time {
  const story = new Set(storyOf(scene).flatMap(({ clips }) => clips))
  const own = scene.tracks.filter(clip => laneKey(clip) === lane)
  if (own.some(isSpoken)) return null
  return 2 * own.filter(clip => story.has(clip)).length > own.length ? 'film' : lane
}
// Returns the gaps, including the time before the first clip. In the film, nothing is seen there except titles.
export function gapsIn(scene: Scene, time: Time): Stretch[] {
  const isIn = (clip: Clip) => (time === 'film' ? isFilm(clip) : laneKey(clip) === time)
  const filled = [
    ...(time === 'film' ? storyOf(scene).map(({ start, end }): Stretch => [start, end]) : []),
    ...scene.tracks.flatMap((clip): Stretch[] => (isIn(clip) ? [[clip.start_frame, clip.end_frame]] : [])),
  ]
  return joined(filled).map(([from], at, all) => [all[at - 1]?.[1] ?? 0, from])
}
// Clips above a gap are moved, not removed. Gaps between the sounds of films are closed together with the pictures, if
// these have the same gaps.
function withoutGaps(scene: Scene, time: Time, gaps: readonly Stretch[]): Scene {
  if (!gaps.some(([from, to]) => from < to)) return scene
  const isTheirs = scene.tracks.some(clip => isSound(clip) && clip.link_id && laneKey(clip) === time)
  const open = isTheirs ? gapsIn(scene, 'film') : []
  const isFilms = gaps.every(([from, to]) => open.some(gap => gap[0] <= from && to <= gap[1]))
  return closeUp(scene, isFilms ? 'film' : time, gaps, { onto: [0, Infinity] })
}

// Returns the gap of a lane at a frame, or nothing after its last clip.
export const gapAt = (scene: Scene, lane: Lane, frame: number): Stretch | undefined =>
  gapsIn(scene, timeIn(scene, laneKey(lane.clips[0]!))).find(([from, to]) => from <= frame && frame < to)
export const removeGap =
  (lane: Lane, gap: Stretch): Edit =>
  scene =>
    withoutGaps(scene, timeIn(scene, laneKey(lane.clips[0]!)), [gap])

// Closes all gaps between the clips of a lane, or those of the film if no lane is given.
export const closeGaps =
  (id?: string): Edit =>
  scene => {
    const wanted = id && lanesOf(scene).find(lane => lane.id === id)
    const time = wanted ? timeIn(scene, laneKey(wanted.clips[0]!)) : 'film'
    return withoutGaps(scene, time, gapsIn(scene, time).slice(1))
  }
