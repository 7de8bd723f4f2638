// Reads the input for a template from the user or an agent. Fields that weren't mentioned show their sample, and empty
// ones show nothing.
import type { Kit } from '../brand/kit'
import type { Slot, Template, Words } from './form'

export const samplePicture = (name: string) => name && `sample-${name}`

export const sampleOf = (value: string) => (value.startsWith('sample-') ? value.slice(7) : '')

type Speaks = Pick<Kit, 'name' | 'cta' | 'handle' | 'logo' | 'logo_missing'>
// What a field says before anybody writes into it.
export function usual({ kind, sample, brand }: Slot, kit?: Speaks): string | string[] {
  const own = kit && { name: kit.name, call: kit.cta, handle: kit.handle, logo: kit.logo_missing ? '' : kit.logo }
  if (own && brand) return own[brand]
  return kind === 'picture' ? samplePicture(sample as string) : sample
}

const textOf = (value: unknown) => (value === null || value === undefined ? '' : `${value}`).replaceAll('\r', '').trim()
function read({ kind }: Slot, value: unknown): string | string[] {
  const lines = Array.isArray(value) ? value.map(textOf) : textOf(value).split('\n')
  return kind === 'rows' ? lines.map(line => line.trim()).filter(Boolean) : lines.join('\n').trim()
}

// Accepts the fields' keys or their names on the page. Pictures are given in the form in which their project stores
// them.
export function readValues(template: Template, values: Record<string, unknown> = {}, kit?: Speaks): Words {
  const given = new Map(Object.entries(values))
  return Object.fromEntries(
    Object.entries(template.slots).map(([key, slot]) => {
      const name = given.has(key) ? key : slot.label
      return [key, given.has(name) ? read(slot, given.get(name)) : usual(slot, kit)]
    }),
  ) as Words
}
// Returns the lines for which the film has no space.
export const leftOut = ({ slots }: Template, said: Words): string[] =>
  Object.entries(slots).flatMap(([key, { label, most = Infinity }]) => {
    const lines = said[key] ?? []
    return Array.isArray(lines) && lines.length > most ? [`‘${label}’에서는 ${most}줄까지 보입니다`] : []
  })
export const unknownValues = ({ slots }: Template, values: Record<string, unknown>): string[] => {
  const names = new Set(Object.entries(slots).flatMap(([key, { label }]) => [key, label]))
  return Object.keys(values).filter(name => !names.has(name))
}
