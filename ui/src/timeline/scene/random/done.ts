// What a random edit did, and how clips and lanes are named in its faults.
import type { Clip, Scene } from '../scene'

export interface Done {
  before: Scene
  after: Scene
  lengthOf: (clip: Clip) => number | undefined
  unlocks: boolean // whether the edit may change locked clips
  joins: boolean // whether it adds transitions
  links: boolean // whether it links clips, which may be anything
  named?: ReadonlySet<string> // the clips that it is about. Without this, it may move anything
  trades?: boolean // whether clips change places
}

export const lane = ({ kind, module_id, layer }: Clip) =>
  `${kind === 'audio' ? 'sound' : module_id === 'caption' ? 'caption' : 'picture'} ${layer}`
export const told = ({ label, start_frame, end_frame }: Clip) => `“${label}” ${start_frame}-${end_frame}`

export function lanesIn({ tracks }: Scene): Map<string, Clip[]> {
  const lanes = new Map<string, Clip[]>()
  for (const clip of tracks) lanes.set(lane(clip), [...(lanes.get(lane(clip)) ?? []), clip])
  return lanes
}
