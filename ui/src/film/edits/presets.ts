// Effects and shapes that the user has saved for other layers and films.
import { addParts } from './copy'
import type { Layer, Part, PartList } from '../document/document'
import { newId } from './ids'
import { Pref } from '../../kit/prefs.svelte'

interface Preset {
  list: PartList
  name: string
  part: Part
}
const kept = new Pref<Preset[]>('part-presets', [])
const most = 60

export const presetsOf = (list: PartList, fits: (part: Part) => boolean) =>
  kept.value.filter(preset => preset.list === list && fits(preset.part))
export function keepPreset(list: PartList, name: string, part: Part) {
  kept.value = [
    { list, name, part },
    ...kept.value.filter(preset => preset.list !== list || preset.name !== name),
  ].slice(0, most)
}
export const dropPreset = (preset: Preset) => void (kept.value = kept.value.filter(other => other !== preset))
// Connections to other effects are removed, since those don't exist here.
export function presetCommands({ list, part }: Preset, layer: Layer) {
  const { node_key, input_a, input_b, output_route, ...props } = part.props ?? {}
  return addParts(layer.id, list, [{ ...part, props }], newId)
}
