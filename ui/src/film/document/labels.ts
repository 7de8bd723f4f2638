// Short Korean names for properties, parts and choices. The labels in the program's tables serve as tooltips, since
// many are whole sentences.
import { pathOf } from './document'
import effects from '../../../effects/effects.json'
import labels from './labels.json'

const effectNames = Object.entries(effects).map(([kind, { name }]) => [kind, name])
const all: Record<string, string> = { ...labels, ...Object.fromEntries(effectNames) }

export function propLabel(name: string, part?: string): string {
  const { prop, sub } = pathOf({ id: '' }, name)
  const label = (part && (all[`${part}.${prop}`] ?? all[`*.${prop}`])) ?? all[prop] ?? all[`*.${prop}`] ?? prop
  // "글자 2 · 이동 Y", "글자 1~3 · 회전"
  return sub ? `글자 ${sub.start + 1}${sub.end > sub.start + 1 ? `~${sub.end}` : ''} · ${label}` : label
}
// Properties of parts without a short name are called by their labels.
export function namePartProps(parts: readonly { kind: string; props: readonly { name: string; label: string }[] }[]) {
  for (const { kind, props } of parts)
    for (const { name, label } of props) if (propLabel(name, kind) === name) all[`${kind}.${name}`] = label
}
export const choiceLabel = (prop: string, choice: string, part?: string): string =>
  (part && all[`${part}.${prop}=${choice}`]) ?? all[`${prop}=${choice}`] ?? all[`*=${choice}`] ?? choice
export const partLabel = (kind: string): string => all[kind] ?? kind
// Effects can also be found by their English names.
export const englishName = (kind: string): string => kind.replaceAll('_', ' ')
export const kindLabel = (type: string): string => all[`layer.kind=${type}`] ?? type

// Steps that the program has named after their only edit.
const steps: Record<string, string> = { add_media: '자료 가져오기', add_font: '글꼴 가져오기' }
export const stepLabel = (label: string): string => steps[label] ?? label
