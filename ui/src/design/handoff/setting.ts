// Returns the commands that set a field of a layer or of one of its parts.
import { asCommand, type Command } from '../../film/document/command'
import type { Member } from './convert'
import { isKeyed, type LetterKeys } from './keys'

// Returns the part to which a field belongs, or '' for the layer itself.
export const wholeOf = (field: string) => field.slice(0, Math.max(0, field.indexOf('/')))

const pathOfLetters = (target: string, { prop, start, end }: LetterKeys) => ({
  target,
  prop,
  sub: { type: 'chars', start, end },
})
export const clearLetters = (id: string, letters: readonly LetterKeys[]): Command[] =>
  letters.map(old => ({ op: 'clear_channel', path: pathOfLetters(id, old) }))

// A missing value resets the field to its default. `before` is the film's current value.
export function setting(
  id: string,
  field: string,
  value: unknown,
  before: unknown,
  layerOf: (key: string) => string | undefined,
): Command[] {
  const layer = (op: Command['op'], more: object) => [{ op, layer: id, ...more } as Command]
  const members: Record<Member, () => Command[]> = {
    name: () => layer('set_layer', { name: value }),
    visible: () => layer('set_layer', { visible: value ?? true }),
    blend: () => layer('set_layer', { blend: value ?? 'normal' }),
    isolate: () => layer('set_layer', { isolate: value ?? false }),
    space: () => layer('set_layer', { transform_3d: value ?? null }),
    styles: () => layer('set_text_styles', { styles: value ?? [] }),
    parent: () => layer('set_parent', { parent: (value && layerOf(value as string)) || null }),
    mask: () => {
      const { layer: source, mode } = (value ?? {}) as { layer?: string; mode?: string }
      const known = source && layerOf(source)
      return layer('set_mask', { mask: known ? { layer: known, mode } : null })
    },
    letters: () => [
      ...clearLetters(id, (before ?? []) as LetterKeys[]),
      ...((value ?? []) as LetterKeys[]).map(letters =>
        asCommand({
          op: 'set_channel',
          path: pathOfLetters(id, letters),
          keys: letters.keys,
        }),
      ),
    ],
  }
  if (Object.hasOwn(members, field)) return members[field as Member]()
  const part = wholeOf(field)
  const path = part ? { target: `${id}-${part}`, prop: field.slice(part.length + 1) } : { target: id, prop: field }
  // A fixed value that keys replace would stay as one that nothing uses, about which the film warns.
  if (isKeyed(value))
    return [
      { op: 'set_channel', path, keys: value.keys },
      ...(before === undefined || isKeyed(before) ? [] : [asCommand({ op: 'reset_prop', path })]),
    ]
  return [
    ...(isKeyed(before) ? [asCommand({ op: 'clear_channel', path })] : []),
    value === undefined ? { op: 'reset_prop', path } : { op: 'set_prop', path, value },
  ]
}
