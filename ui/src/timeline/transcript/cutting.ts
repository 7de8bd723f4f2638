// Cuts stretches of speech out of the film, together with the pictures that belong to it. Everything else continues
// across the cuts and ends earlier, so that music doesn't jump and captions stay on their words.
import { withoutCuts } from '../captions/clips'
import { isCaption, lastOf, linkedWith, newId, overlap, startOf, together } from '../scene/clips'
import { closing, marksMoved, shortened } from '../scene/edits/closing'
import { joined, type Stretch } from '../scene/stretches'
import { halves } from '../scene/edits/cut'
import { hasSource } from '../scene/edits/source'
import { isFilm, isLong, laneKey } from '../scene/lanes'
import { heldIn, lockFault } from '../scene/locks'
import type { Clip, Edit, Scene } from '../scene/scene'

// The remaining parts take over the transition and fades of the parts that were cut off.
function inherited(tracks: readonly Clip[], gone: ReadonlySet<Clip>): Clip[] {
  const place = (clip: Clip, frame: number) => `${laneKey(clip)} ${clip.params.media_id} ${frame}`
  const behind = new Map([...gone].map(clip => [place(clip, clip.end_frame), clip]))
  const before = new Map([...gone].map(clip => [place(clip, clip.start_frame), clip]))
  return tracks.flatMap(clip => {
    if (gone.has(clip)) return []
    const { transition_in, fade_in } = behind.get(place(clip, clip.start_frame)) ?? {}
    const { fade_out } = before.get(place(clip, clip.end_frame)) ?? {}
    if (!transition_in && !fade_in && !fade_out) return clip
    return {
      ...clip,
      ...(transition_in && { transition_in }),
      ...(fade_in && { fade_in }),
      ...(fade_out && { fade_out }),
    }
  })
}

// Films over the speech were recorded at the same time, for example with a second camera, and are cut with it to stay in
// time. Short ones only illustrate what is said and play on, since they are there to cover cuts.
function recordings(scene: Scene, ids: readonly string[]): Clip[] {
  const known = new Set(linkedWith(scene, ids))
  const speech = scene.tracks.filter(clip => known.has(clip.id))
  const [first, last] = [startOf(speech), lastOf(speech)]
  const films = scene.tracks.filter(clip => isFilm(clip) && hasSource(clip) && clip.source_span !== undefined)
  const spans = new Map<unknown, number>()
  for (const { params, source_span = 0 } of films)
    spans.set(params.media_id, (spans.get(params.media_id) ?? 0) + source_span)
  const isLongFilm = ({ params }: Clip) => {
    const source_span = spans.get(params.media_id)!
    return isLong({ source_span }) || 2 * source_span * scene.fps >= last - first
  }
  const along = films.filter(
    film => !known.has(film.id) && isLongFilm(film) && speech.some(clip => overlap(clip, film) > 0),
  )
  const others = new Set(
    linkedWith(
      scene,
      along.map(({ id }) => id),
    ),
  )
  return scene.tracks.filter(({ id }) => known.has(id) || others.has(id))
}

// Linked clips are cut at the same frames. Their parts between two cuts stay linked.
function cutSpeech(scene: Scene, speech: readonly Clip[], stretches: readonly Stretch[]): Scene {
  const targets = new Set(speech)
  const frames = stretches.flat()
  const links = new Map<string, string>()
  const linkOf = (link: string | undefined, cuts: number) => {
    if (!link) return undefined
    const key = `${link} ${cuts}`
    if (!links.has(key)) links.set(key, links.has(link) ? newId('link') : link)
    links.set(link, '')
    return links.get(key)
  }
  const gone = new Set<Clip>()
  const tracks = scene.tracks.flatMap(clip => {
    if (!targets.has(clip)) return clip
    const first = frames.findIndex(frame => frame > clip.start_frame)
    let cuts = first < 0 ? frames.length : first
    const link_id = linkOf(clip.link_id, cuts)
    let last = link_id === clip.link_id ? clip : { ...clip, link_id }
    const parts: Clip[] = []
    const put = (part: Clip) => {
      parts.push(part)
      if (cuts % 2) gone.add(part) // within a stretch
    }
    for (; cuts < frames.length && frames[cuts]! < clip.end_frame; cuts++) {
      const [part, rest] = halves(last, frames[cuts]!, scene.fps, linkOf(clip.link_id, cuts + 1))
      put(part)
      last = rest
    }
    put(last)
    return parts
  })
  return { ...scene, tracks: inherited(tracks, gone) }
}

export const cutOut =
  (ids: readonly string[], wanted: readonly Stretch[]): Edit =>
  scene => {
    const voices = scene.tracks.filter(clip => ids.includes(clip.id))
    const stretches = joined(wanted).filter(([from, to]) =>
      voices.some(clip => clip.start_frame < to && clip.end_frame > from),
    )
    if (!stretches.length) return scene
    const speech = recordings(scene, ids)
    // What follows in the same lanes closes up, so nothing there may be locked.
    const lanes = new Set(speech.map(laneKey))
    const isHeld = heldIn(scene)
    const held = scene.tracks.find(
      clip => isHeld(clip) && lanes.has(laneKey(clip)) && clip.end_frame > stretches[0]![0],
    )
    if (held) throw lockFault(scene, held)
    const at = closing(stretches)
    const cut = cutSpeech(scene, speech, stretches)
    const { range, total_frames } = scene
    const next = new Map<Clip, Clip | null>()
    for (const clips of together(cut.tracks.filter(clip => !isHeld(clip))))
      shortened(clips, stretches, scene.fps, at).forEach((clip, index) => next.set(clips[index]!, clip))
    return {
      ...cut,
      total_frames: Math.max(1, at(total_frames)),
      tracks: cut.tracks.flatMap(clip => {
        const rest = next.has(clip) ? next.get(clip) : clip
        if (!rest || rest === clip) return rest ?? []
        return (isCaption(clip) ? withoutCuts(clip, rest, stretches, at, scene.fps) : rest) ?? []
      }),
      ...marksMoved(scene, at),
      ...(range && { range: at(range[1]) > at(range[0]) ? ([at(range[0]), at(range[1])] as const) : null }),
    } as Scene
  }
