// Which sound goes with which effect: as the user decided, or else as has proved itself.
import type { SoundRecipe } from '../../native/commands'
import type { Clip, MediaParams } from '../scene/scene'
import type { Cue } from './cues'
import type { Effect } from './put'

const volumes: Record<Cue['weight'], number> = { 1: 0.8, 2: 0.6, 3: 0.4 }
export const scoreOf = ({ kept = 0, removed = 0 }: SoundRecipe) => kept - removed
const given_up = -2 // a sound that was taken out so often isn't laid again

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

// ---- What the user made of the sounds that were laid

export function lessons(clips: readonly Clip[], now: readonly Clip[]): SoundRecipe[] {
  const left = new Map(now.map(clip => [clip.id, clip]))
  // Nothing is left: the whole step was taken back, which says nothing about a sound.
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
