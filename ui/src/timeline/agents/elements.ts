// The elements within a clip, and their values that agents can override.
import type { Elements } from '../../frames/player/protocol'
import { playhead } from '../scene/playhead.svelte'
import { reel } from '../scene/reel.svelte'
import { beside } from './beside'

export async function elementLayers(asked: Omit<Elements, 'clip'> & { track_id: string }) {
  const { track_id, id, query, offset, keys } = asked
  const { scene } = reel
  const clip = scene.tracks.find(clip => clip.id === track_id)
  if (!clip) throw new Error(`클립을 찾지 못했어요: ${track_id}`)
  const at = Math.max(clip.start_frame, Math.min(clip.end_frame - 1, Math.floor(playhead.frame)))
  return beside({ ...scene, tracks: [clip] }, async frame => {
    await frame.draw(at)
    return frame.elements({ clip: track_id, id, query, offset, ...(keys && { keys }) })
  })
}
