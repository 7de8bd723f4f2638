// Finds the beats of the film's music, for cuts that follow them.
import { music } from '../scene/beats.svelte'
import type { Beats } from '../scene/edits/beats'
import { reel } from '../scene/reel.svelte'
import type { Clip } from '../scene/scene'

// Uses clips that were added as music, or else the longest sound that doesn't belong to a film.
function musicIn(tracks: readonly Clip[], ids?: readonly string[]): Clip | undefined {
  const sounds = tracks.filter(clip => clip.kind === 'audio' && !clip.muted && (!ids?.length || ids.includes(clip.id)))
  const rank = ({ sound, link_id }: Clip) => (sound ? Number(sound.role === 'bgm') * 2 : link_id ? 0 : 1)
  const length = (clip: Clip) => clip.end_frame - clip.start_frame
  return [...sounds].sort((a, b) => rank(b) - rank(a) || length(b) - length(a)).find(clip => ids?.length || rank(clip))
}

export interface Rhythm extends Beats {
  clip: Clip
  beats: { frame: number; bar: boolean }[]
}
export async function rhythm(ids?: readonly string[]): Promise<Rhythm> {
  const clip = musicIn(reel.scene.tracks, ids)
  if (!clip) throw new Error('음악이 없어요. 먼저 bgm 으로 깔거나 add 로 놓아 주세요')
  if (!music.of(clip)) await music.find(clip)
  const found = music.of(clip)
  if (!found) throw new Error('이 음악에서는 박자를 찾지 못했어요')
  // Music that was split still plays as one.
  const isSame = (one: Clip) => one.params.media_id === clip.params.media_id && !one.muted && !one.link_id
  const parts = reel.scene.tracks.filter(one => one === clip || (!ids?.length && one.kind === 'audio' && isSame(one)))
  const beats = new Map(parts.flatMap(music.beats).map(beat => [beat.frame, beat]))
  return { ...found, clip, beats: [...beats.values()].sort((a, b) => a.frame - b.frame) }
}
