// The products of a fashion video: what was seen and said of each, and what the web says.
import type { Source } from '../dictionary/entries'

// Agents answered both, so any member may be missing.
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
  key: string // "m0i1": the second one of the first moment
  moment: number
  item: Item
  checked: Checked
  title: string
  about: string
  second: number // whose still shows it
  box: [number, number, number, number] | null // left, top, right, bottom, as parts of the picture
}

const boxOf = (box: unknown): Product['box'] => {
  if (!Array.isArray(box) || box.length !== 4 || !box.every(each => typeof each === 'number')) return null
  const [left, top, right, bottom] = box.map(each => Math.min(1, Math.max(0, each))) as [number, number, number, number]
  return left < right && top < bottom ? [left, top, right, bottom] : null
}

// Its brand isn't told twice.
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

// A look that a photo didn't tell is stored as "-".
export const lookOf = ({ look }: Checked) => (look && look !== '-' ? look : '')
