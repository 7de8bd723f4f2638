// Brands and terms of fashion that were heard in videos, in the program's form.

export interface Source {
  title: string
  url: string
  country: string
}
export interface Entry {
  id: number
  kind: 'brand' | 'term'
  name: string
  name_en: string
  name_native: string
  country: string
  category: string
  meaning: string
  aliases: string[]
  sources: Source[]
  status: string
  videos: number
  related: { id: number; name: string; label: string }[]
  said?: string[] // the forms that were heard in one video
}
export const kindNames = { brand: '브랜드', term: '용어' }
export const isConfirmed = (entry: { status?: string }) => entry.status === '확인됨'

// Splits a meaning into text and words that have an entry of their own. If two overlap, the longer one is used.
export function linkedMeaning({
  meaning,
  related,
}: Pick<Entry, 'meaning' | 'related'>): { text: string; id?: number }[] {
  const labels = new Map(related.map(({ id, name, label }) => [label || name, id]))
  const words = [...labels.keys()]
    .sort((a, b) => b.length - a.length)
    .map(word => word.replace(/[.*+?^${}()|[\]\\]/g, '\\$&'))
  if (!words.length) return [{ text: meaning }]
  return meaning
    .split(new RegExp(`(${words.join('|')})`))
    .filter(Boolean)
    .map(text => (labels.has(text) ? { text, id: labels.get(text)! } : { text }))
}
// Related entries that aren't mentioned in the meaning.
export const alsoRelated = ({ meaning, related }: Entry) =>
  related.filter(({ name, label }) => !meaning.includes(label || name))

export function findEntries(entries: Entry[], kind: Entry['kind'] | '', words: string): Entry[] {
  const wanted = words.normalize('NFC').toLowerCase().split(/\s+/).filter(Boolean)
  return entries.filter(entry => {
    if (kind && entry.kind !== kind) return false
    if (!wanted.length) return true
    const { name, name_en, name_native, category, meaning, aliases } = entry
    const text = [name, name_en, name_native, category, meaning, ...aliases].join('\n').toLowerCase()
    return wanted.every(word => text.includes(word))
  })
}
