// Remembers which effects were added, and later tells the library which of them the user kept.
import { call } from '../../native/native'
import type { Clip, Scene } from '../scene/scene'
import { lessons } from './pairs'

let laid: { film: string; clips: readonly Clip[] } | null = null
export const remember = ({ job_id, tracks }: Scene) =>
  (laid = { film: job_id, clips: tracks.filter(({ sound }) => sound?.laid && sound.trigger && sound.key) })

// Called before effects are added again and when the film is closed.
export async function learn({ job_id, tracks }: Scene) {
  const items = laid?.film === job_id ? lessons(laid.clips, tracks) : []
  laid = null
  if (items.length) await call('sound_learn', { items })
}
