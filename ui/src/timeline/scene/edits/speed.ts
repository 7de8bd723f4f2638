// The speed of clips: constant, along a curve, backwards or frozen.
import { playedIn, playingTime } from '../../../frames/player/source'
import { leadOf, mapClips, newId, startOf, together } from '../clips'
import { laneKey } from '../lanes'
import { heldIn, lockFault, looseWith } from '../locks'
import type { Stretch } from '../stretches'
import type { Clip, Edit, MediaParams, Scene } from '../scene'
import { split } from './cut'
import { stretched } from './keys'
import { CantFollow, closeUp, lostBehind, nextStart, openUp, timeOf, type Closing, type Time } from './ripple'
import { shifted } from './shift'
import { gone, hasSource, rampFor, spanOf } from './source'

type Ramp = [place: number, speed: number][]
export const ramps: Record<string, { name: string; points: Ramp }> = {
  montage: {
    name: '몽타주',
    points: [
      [0, 1],
      [0.25, 3],
      [0.5, 0.6],
      [0.75, 3],
      [1, 1],
    ],
  },
  hero: {
    name: '히어로',
    points: [
      [0, 2.5],
      [0.35, 2.5],
      [0.5, 0.4],
      [0.65, 0.4],
      [0.8, 2.5],
      [1, 2.5],
    ],
  },
  bullet: {
    name: '불릿',
    points: [
      [0, 1],
      [0.4, 0.25],
      [0.6, 0.25],
      [1, 3],
    ],
  },
  jump_cut: {
    name: '점프 컷',
    points: [
      [0, 1],
      [0.4, 1],
      [0.45, 6],
      [0.55, 6],
      [0.6, 1],
      [1, 1],
    ],
  },
  speed_up: {
    name: '서서히 빠르게',
    points: [
      [0, 0.5],
      [1, 3],
    ],
  },
  slow_down: {
    name: '서서히 느리게',
    points: [
      [0, 3],
      [1, 0.5],
    ],
  },
}

// Changes only the members that are given. The played part of the source stays the same, so the clip becomes longer or
// shorter.
export interface Speed {
  speed?: number // replaces a curve
  ramp?: Ramp | null
  reverse?: boolean
}
export const heldSpeed = (speed: number) => Math.max(0.25, Math.min(4, speed))
function withSpeed(old: MediaParams, { speed, ramp, reverse }: Speed): MediaParams {
  const params = { ...old }
  if (speed !== undefined || ramp !== undefined) delete params.ramp
  if (speed !== undefined) params.speed = heldSpeed(speed)
  if (ramp) params.ramp = ramp
  if (reverse !== undefined) params.reverse = reverse
  return params
}

const isAlike = ({ params: a }: Clip, { params: b }: Clip) =>
  (a.speed ?? 1) === (b.speed ?? 1) && !!a.reverse === !!b.reverse && !a.ramp === !b.ramp

// Linked clips may begin and end apart from each other, so one of them leads: it stays where it begins, and the others
// go to where they are in time with it. Positions are seconds of its source, in the order in which it is played.
function sped(clips: readonly Clip[], fps: number, change: Speed): Clip[] {
  const films = clips.filter(hasSource)
  const lead = leadOf(films)
  const { start_frame: start, end_frame: end } = lead
  const span = spanOf(lead, fps)
  const params = withSpeed(lead.params as MediaParams, change)
  const turns = !!params.reverse !== !!lead.params.reverse
  const placeOf = (frame: number) => (frame === end ? span : gone(lead, (frame - start) / fps))
  const frameOf = (place: number) => start + Math.round(playingTime(span, params, place) * fps)
  const last = Math.max(start + 1, frameOf(span))

  return clips.map(clip => {
    const [from, to] = [clip.start_frame, clip.end_frame].map(placeOf) as [number, number]
    if (!hasSource(clip) || !isAlike(clip, lead) || Math.abs(spanOf(clip, fps) - (to - from)) * fps > 8) {
      // Titles, photos and clips with a speed of their own only go to the same moment.
      const begin = clip.start_frame < end ? frameOf(from) : last + clip.start_frame - end
      const moved = shifted(clip, begin - clip.start_frame)
      return hasSource(clip) ? sped([moved], fps, change)[0]! : moved
    }
    const [first, behind] = turns ? [span - to, span - from] : [from, to]
    const start_frame = frameOf(first)
    const end_frame = Math.max(start_frame + 1, frameOf(behind))
    const by = (end_frame - start_frame) / (clip.end_frame - clip.start_frame)
    const next: Clip = {
      ...clip,
      start_frame,
      end_frame,
      params: withSpeed(clip.params as MediaParams, change),
      source_span: spanOf(clip, fps),
      keyframes: stretched(shifted(clip, start_frame - clip.start_frame).keyframes, start_frame, by),
    }
    if (first === 0 && behind === span && Math.abs(next.source_span! - span) < 1e-9) return next
    // It rarely begins and ends exactly between two frames, so it plays what the leading clip would play there.
    const [a, b] = [start_frame, end_frame].map(frame =>
      frame === last ? span : playedIn(span, params, (frame - start) / fps),
    ) as [number, number]
    const offset = (clip.source_offset ?? 0) + (params.reverse ? next.source_span! - b + first : a - first)
    next.source_offset = Math.max(0, offset)
    next.source_span = b - a
    if (params.ramp?.length) next.params.ramp = rampFor(params.ramp, a / span, b / span)
    return next
  })
}

export const setSpeed =
  (ids: readonly string[], speed: Speed): Edit =>
  scene => {
    const groups = together(looseWith(scene, ids)).filter(clips => clips.some(hasSource))
    // Begins with the last clip, so that each longer clip pushes the following ones back only once.
    return groups
      .sort((a, b) => startOf(b) - startOf(a))
      .reduce((scene, group) => {
        const known = new Map(group.map(({ id }) => [id, 0]))
        const own = scene.tracks.filter(({ id }) => known.has(id))
        const next = new Map(sped(own, scene.fps, speed).map(clip => [clip.id, clip]))
        const time = timeOf(scene, own)
        const lead = leadOf(own)
        const end = next.get(lead.id)!.end_frame
        const behind = nextStart(scene, time, lead)
        // Clips that become longer push the following ones back only as far as necessary.
        const others = { ...scene, tracks: scene.tracks.filter(({ id }) => !known.has(id)) }
        const by = Math.max(
          end - Math.max(behind, lead.end_frame),
          ...own.map(clip => next.get(clip.id)!.end_frame - nextStart(others, laneKey(clip), clip)),
        )
        const cut = Math.min(behind, lead.end_frame)
        const isTouched = behind === Infinity || behind <= lead.end_frame
        const after =
          by > 0
            ? openUp(scene, time, cut, by, known)
            : isTouched && end < lead.end_frame
              ? pulled(scene, time, lostBehind(lead, end, behind), {
                  own: known,
                  onto: [lead.start_frame, end],
                  faster: true,
                })
              : scene
        return mapClips(after, clip => next.get(clip.id) ?? clip)
      }, scene)
  }
// Pulls the following clips to one that has become shorter, or slower and faster again would leave a gap. If one of them
// can't follow, all stay where they are.
function pulled(scene: Scene, time: Time, stretch: Stretch, closing: Closing): Scene {
  try {
    return closeUp(scene, time, [stretch], closing)
  } catch (failure) {
    if (failure instanceof CantFollow) return scene
    throw failure
  }
}

// Freezes the picture at a frame for a while and pushes the following clips back.
export const freeze =
  (id: string, frame: number, length?: number): Edit =>
  scene => {
    const wanted = scene.tracks.find(clip => clip.id === id)
    const clip = wanted && leadOf(wanted.params.ground ? scene.tracks.filter(isWith(wanted)) : [wanted])
    if (!clip || clip.kind !== 'media' || frame < clip.start_frame || frame >= clip.end_frame) return scene
    if (heldIn(scene)(clip)) throw lockFault(scene, clip)
    const cut = split([clip.id], frame)(scene)
    const behind = cut.tracks.find(one => one.start_frame === frame && laneKey(one) === laneKey(clip))!
    const end = frame + Math.max(1, Math.round(length ?? 2 * scene.fps))
    // With its blurred background
    const all = [
      behind,
      ...cut.tracks.filter(one => one.params.ground && one.start_frame === frame && isWith(behind)(one)),
    ]
    const link_id = all.length > 1 ? newId('link') : undefined
    const stills = all.map(one => ({ ...stillOf(one, end), ...(link_id && { link_id }) }))
    const room = openUp(cut, timeOf(scene, [clip]) ?? 'film', frame, end - frame)
    return { ...room, tracks: [...room.tracks, ...stills] }
  }
const isWith = (clip: Clip) => (other: Clip) => !!clip.link_id && other.link_id === clip.link_id
function stillOf(clip: Clip, end_frame: number): Clip {
  const { speed: _, ramp: __, reverse, ...params } = clip.params as MediaParams
  const { link_id: ___, fade_out: ____, transition_in: _____, source_span, ...rest } = clip
  const freeze = (clip.source_offset ?? 0) + (reverse ? (source_span ?? 0) : 0)
  return { ...rest, id: newId('media'), keyframes: [], end_frame, params: { ...params, freeze } }
}
