// The products of a fashion video: what was seen and said about each, and information from the web.
import type { Source } from '../dictionary/entries'

// Both come from agents, so any member may be missing.
export interface Item {
  category?: string
  name?: string
  brand?: string
  color?: string
  material?: string
  fit?: string
  details?: string
  evidence?: string
  frame_second?: number | null
  box?: unknown
}
export interface Checked {
  brand?: string
  name?: string
  model?: string
  era?: string
  origin?: string
  material?: string
  facts?: string[]
  description?: string
  look?: string
  status?: string
  diff?: string
  sources?: Source[]
  refs?: { path: string }[]
}
export interface Product {
  key: string // "m0i1" is the second product of the first moment
  moment: number
  item: Item
  checked: Checked
  title: string
  about: string
  second: number // the second whose still shows it
  box: [number, number, number, number] | null // left, top, right and bottom, as fractions of the picture
}

const boxOf = (box: unknown): Product['box'] => {
  if (!Array.isArray(box) || box.length !== 4 || !box.every(each => typeof each === 'number')) return null
  const [left, top, right, bottom] = box.map(each => Math.min(1, Math.max(0, each))) as [number, number, number, number]
  return left < right && top < bottom ? [left, top, right, bottom] : null
}

// Doesn't repeat the brand.
const titleOf = ({ brand = '', name = '' }: { brand?: string; name?: string }) =>
  name.includes(brand) ? name : `${brand} ${name}`.trim()

export function productsOf(moments: { start: number; items?: Item[] }[], checked: Record<string, Checked>): Product[] {
  return moments.flatMap((moment, at) =>
    (moment.items ?? []).map((item, index) => {
      const key = `m${at}i${index}`
      return {
        key,
        moment: at,
        item,
        checked: checked[key] ?? {},
        title: titleOf(item) || item.category || '이름 없는 상품',
        about: [item.color, item.material, item.details || item.fit].filter(Boolean).join(', '),
        second: Math.round(Math.max(0, item.frame_second ?? moment.start)),
        box: boxOf(item.box),
      }
    }),
  )
}

// "-" is stored if the photo didn't show enough for a description.
export const lookOf = ({ look }: Checked) => (look && look !== '-' ? look : '')
