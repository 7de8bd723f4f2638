// Chooses a sound for each trigger: the user's choice, or else the one that was kept most often.
import type { SoundRecipe } from '../../native/commands'
import type { Clip, MediaParams } from '../scene/scene'
import type { Cue } from './cues'
import type { Effect } from './put'

const volumes: Record<Cue['weight'], number> = { 1: 0.8, 2: 0.6, 3: 0.4 }
export const scoreOf = ({ kept = 0, removed = 0 }: SoundRecipe) => kept - removed
const given_up = -2 // a sound that was removed this often isn't used again

export function effectsOf(cues: readonly Cue[], recipes: readonly SoundRecipe[]): Effect[] {
  const byTrigger = new Map<string, SoundRecipe[]>()
  for (const recipe of recipes) byTrigger.set(recipe.trigger_id, [...(byTrigger.get(recipe.trigger_id) ?? []), recipe])
  return cues.flatMap(({ frame, trigger, clip: cue, sound, weight }) => {
    const own = [...(byTrigger.get(trigger) ?? [])].sort((a, b) => scoreOf(b) - scoreOf(a))
    const usual = own.find(({ sound_key }) => sound_key === sound)
    const best = own.find(({ pinned }) => pinned) ?? own.find(recipe => scoreOf(recipe) > 0) ?? usual
    if (best === usual && usual && !usual.pinned && scoreOf(usual) <= given_up) return []
    const { sound_key: key = sound, gain: volume = volumes[weight], offset_ms = 0 } = best ?? {}
    return [{ key, frame, volume, offset_ms, trigger, cue }]
  })
}

// ---- What the user did with the added sounds

export function lessons(clips: readonly Clip[], now: readonly Clip[]): SoundRecipe[] {
  const left = new Map(now.map(clip => [clip.id, clip]))
  // If none is left, the whole step was undone, which says nothing about single sounds.
  if (!clips.some(({ id }) => left.has(id))) return []
  const pairs = new Map<string, Required<SoundRecipe>>()
  for (const { id, sound, params } of clips) {
    const is = left.get(id)
    const name = `${sound!.trigger} ${sound!.key}`
    const { volume: gain = 1 } = (is?.params ?? params) as MediaParams
    const before = pairs.get(name) ?? { kept: 0, removed: 0 }
    const kept = before.kept + Number(!!is)
    const removed = before.removed + Number(!is)
    const pair = { trigger_id: sound!.trigger!, sound_key: sound!.key!, gain, offset_ms: 0, pinned: false }
    pairs.set(name, { ...pair, kept, removed })
  }
  return [...pairs.values()]
}
