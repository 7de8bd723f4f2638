// Untidy scenes for the test of random edits: films of pictures or only of text, several lanes, linked sounds that begin before or after their pictures,
// changed speeds, reversed and one-frame clips, transitions, titles, captions, voices, music and locks.
import type { EditorMediaEntry } from '../../../native/commands'
import { newClip } from '../edits/media'
import { blank } from '../opening'
import type { Clip, MediaParams, Scene, Screen, Transition } from '../scene'

export interface Dice {
  (): number // from 0 to 1
  whole: (least: number, most: number) => number
  of: <T>(all: readonly T[]) => T
  chance: (part: number) => boolean
}
export function dice(seed: number): Dice {
  let state = (seed * 2654435761) >>> 0
  const roll = () => {
    state = (state + 0x6d2b79f5) >>> 0
    let bits = Math.imul(state ^ (state >>> 15), state | 1)
    bits ^= bits + Math.imul(bits ^ (bits >>> 7), bits | 61)
    return ((bits ^ (bits >>> 14)) >>> 0) / 4294967296
  }
  const whole = (least: number, most: number) => least + Math.floor(roll() * (most - least + 1))
  return Object.assign(roll, {
    whole,
    of: <T>(all: readonly T[]) => all[whole(0, all.length - 1)]!,
    chance: (part: number) => roll() < part,
  })
}

export interface Trial {
  scene: Scene
  media: EditorMediaEntry[]
}
export const fileOf = (kind: 'video' | 'image' | 'audio', id: string, duration: number): EditorMediaEntry =>
  ({ id, kind, name: id, path: `/${id}`, duration, has_audio: kind !== 'image' }) as EditorMediaEntry

export function untidy(seed: number): Trial {
  const roll = dice(seed)
  const fps = roll.of([24, 25, 30, 60])
  const media: EditorMediaEntry[] = []
  const tracks: Clip[] = []
  const put = (clip: Clip, more: Partial<Clip>) => {
    const next = { ...clip, ...more }
    tracks.push({ ...next, id: next.label })
    return tracks.at(-1)!
  }
  const length = () => (roll.chance(0.1) ? 1 : roll.whole(2, 4 * fps))

  // Plays the given frames of a film whose picture lasts from `start` to `end`, so that both stay in time.
  const films = (lane: number, layer: number, count: number, from: number, before = 0) => {
    let at = from
    let free = from // in the lane of the sounds
    for (let index = 0; index < count; index++) {
      const [name, size] = [`${lane}${'abcdefghijkl'[before + index]}`, length()]
      if (roll.chance(0.2)) at += roll.whole(1, fps)
      const [start, end] = [at, at + size]
      at = end
      if (roll.chance(0.25)) {
        media.push(fileOf('image', name, 0))
        put(newClip('media', 'media', name, start, end), { layer, params: { media_id: name } })
        continue
      }
      const speed = roll.chance(0.3) ? roll.of([0.25, 0.5, 1.3, 2, 4]) : 1
      const reverse = roll.chance(0.15)
      const heard = roll.chance(0.8)
      const ahead = heard && !reverse && roll.chance(0.3) ? Math.min(start - free, roll.whole(0, fps)) : 0
      const offset = (ahead / fps) * speed + roll() * 3
      const span = (size / fps) * speed
      const params: MediaParams = { media_id: name, ...(speed !== 1 && { speed }), ...(reverse && { reverse }) }
      const own = { params, source_offset: offset, source_span: span, ...(heard && { link_id: `link ${name}` }) }
      media.push(fileOf('video', name, offset + span + roll() * 4))
      put(newClip('media', 'media', name, start, end), { ...own, layer })
      if (!heard) continue
      put(newClip('audio', 'audio', `${name} heard`, start - ahead, end), {
        ...own,
        layer: lane,
        source_offset: offset - (ahead / fps) * speed,
        source_span: span + (ahead / fps) * speed,
      })
      free = end
    }
    return at
  }
  // Cards of text carry some films alone. Others have them between their pictures, in another lane.
  const cards = (layer: number, count: number, from: number) => {
    let at = from
    for (let index = 0; index < count; index++) {
      const size = length()
      put(newClip('ui-component', 'title', `card ${layer}${index}`, at, at + size), { layer })
      at += size + (roll.chance(0.2) ? roll.whole(1, fps) : 0)
    }
    return at
  }
  const isText = roll.chance(0.25)
  let end = isText ? cards(2, roll.whole(3, 6), 0) : films(1, 1, roll.whole(3, 8), 0)
  if (!isText && roll.chance(0.3)) end = films(1, 1, 2, cards(3, roll.whole(1, 2), end), 8)
  else if (!isText && roll.chance(0.5)) films(2, 2, roll.whole(1, 3), roll.whole(0, end))
  if (isText && roll.chance(0.3)) put(newClip('ui-component', 'shape', 'ground', 0, end), { layer: 1 })

  for (let at = roll.whole(0, fps), index = 0; at < end; index++) {
    const size = length()
    const caption = roll.chance(0.2)
    put(newClip('ui-component', caption ? 'caption' : 'name-strap', `title ${index}`, at, at + size), { layer: 4 })
    at += size + (roll.chance(0.4) ? 0 : roll.whole(1, 3 * fps))
  }
  // Voices that were recorded without a picture, some with captions that somebody has written.
  for (let at = roll.whole(0, fps), index = 0; at < end && roll.chance(0.7); index++) {
    const size = roll.whole(fps, 6 * fps)
    const name = `voice ${index}`
    media.push(fileOf('audio', name, size / fps))
    const own = { params: { media_id: name }, source_offset: 0, source_span: size / fps }
    put(newClip('audio', 'audio', name, at, at + size), {
      ...own,
      layer: 6,
      ...(roll.chance(0.5) && { sound: { role: 'voice' as const } }),
    })
    if (roll.chance(0.5)) put(newClip('anim-plugin', 'caption', `said ${index}`, at, at + size), { layer: 9 })
    at += size + roll.whole(0, 2 * fps)
  }
  // Captions follow the speech that they show.
  for (const clip of tracks.filter(clip => clip.kind === 'audio' && clip.end_frame - clip.start_frame > fps))
    if (roll.chance(0.3)) {
      const [at, speech] = [clip.start_frame + roll.whole(0, fps / 2), clip.params.media_id]
      const caption = newClip('anim-plugin', 'caption', `“${clip.label}”`, at, Math.min(at + fps, clip.end_frame))
      const isFree = tracks.every(one => one.layer !== 8 || one.end_frame <= at || at + fps <= one.start_frame)
      if (isFree) put(caption, { layer: 8, params: { text: '하나 둘', times: '0-0.3 0.4-0.8', speech } })
    }
  if (roll.chance(0.6)) {
    const seconds = Math.max(16, end / fps)
    media.push(fileOf('audio', 'song', seconds + 5))
    const clip = newClip('audio', 'audio', 'song', 0, Math.max(1, Math.min(end, Math.floor(seconds * fps))))
    put(clip, { layer: 5, params: { media_id: 'song' }, source_offset: 0, source_span: clip.end_frame / fps })
  }
  for (const clip of tracks) {
    const before = tracks.some(
      one => one.end_frame === clip.start_frame && one.layer === clip.layer && one.kind === 'media',
    )
    if (clip.kind === 'media' && before && clip.end_frame - clip.start_frame > 4 && roll.chance(0.3))
      clip.transition_in = { kind: roll.of<Transition['kind']>(['dissolve', 'push', 'blur']), frames: 2 }
    if (roll.chance(0.07)) clip.locked = true
    if (roll.chance(0.15)) clip.keyframes = [{ frame: clip.start_frame, prop: 'opacity', value: 0.5 }]
  }
  if (roll.chance(0.15)) for (const clip of tracks) if (clip.kind === 'audio' && clip.layer === 1) clip.locked = true
  const total_frames = Math.max(1, ...tracks.map(one => one.end_frame))
  const cuts = roll.chance(0.2)
    ? [...new Set([0, roll.whole(1, total_frames), roll.whole(1, total_frames), total_frames])]
    : []
  const screens = cuts
    .sort((a, b) => a - b)
    .slice(1)
    .map((end_frame, at) => ({ id: `screen-${at}`, start_frame: cuts[at]!, end_frame }) as Screen)
  return { scene: { ...blank(`${seed}`), fps, total_frames, screens, tracks }, media }
}
