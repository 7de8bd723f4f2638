// Remembers which effects were laid, and tells the library later what the user made of them.
import { call } from '../../native/native'
import type { Clip, Scene } from '../scene/scene'
import { lessons } from './pairs'

let laid: { film: string; clips: readonly Clip[] } | null = null
export const remember = ({ job_id, tracks }: Scene) =>
  (laid = { film: job_id, clips: tracks.filter(({ sound }) => sound?.laid && sound.trigger && sound.key) })

// Before they are laid anew, and when the film is left.
export async function learn({ job_id, tracks }: Scene) {
  const items = laid?.film === job_id ? lessons(laid.clips, tracks) : []
  laid = null
  if (items.length) await call('sound_learn', { items })
}
