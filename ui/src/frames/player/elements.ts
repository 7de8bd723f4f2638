// Lists the elements of a clip, and the values that can be changed for each.
import type { Layer } from './layer'
import { fieldsOf, readKey } from './overlay'
import { allParts, findPart, isShape, isSpace, ownText, type Found, type Part } from './parts'
import { maxRows, type ElementDetail, type ElementPage, type ElementRow, type Elements, type Field } from './protocol'

const maxFound = 5000

const kindOf = (part: Part) =>
  isSpace(part)
    ? part.type.toLowerCase()
    : part instanceof HTMLImageElement
      ? 'image'
      : part instanceof HTMLCanvasElement
        ? 'canvas'
        : ownText(part)
          ? 'text'
          : isShape(part) && !/^(svg|g)$/.test(part.tagName)
            ? 'shape'
            : 'group'
const labelOf = (part: Part) =>
  (isSpace(part)
    ? part.name || part.type
    : ownText(part) || part.getAttribute('class')?.split(' ')[0] || part.tagName.toLowerCase()
  ).slice(0, 40)

const rowOf = ({ id, part, depth }: Found): ElementRow => ({
  id,
  label: labelOf(part),
  tag: isSpace(part) ? part.type : part.tagName.toLowerCase(),
  kind: kindOf(part),
  depth,
})

export function tellElements(layer: Layer, at: number, asked: Elements): ElementPage | ElementDetail | Field[] {
  const { id, query, offset, keys } = asked
  if (keys)
    return keys.flatMap(key => {
      const [id] = readKey(key) ?? [],
        part = id && findPart(layer, id)
      return part ? (fieldsOf(id, part).find(field => field.key === key) ?? []) : []
    })
  if (id) {
    const part = findPart(layer, id)
    if (!part) throw new Error(`요소를 찾지 못했어요: ${id}`)
    return { id, label: labelOf(part), kind: kindOf(part), at, fields: fieldsOf(id, part) }
  }
  const rows: ElementRow[] = [],
    wanted = query?.trim().toLowerCase() ?? ''
  for (const found of allParts(layer)) {
    const row = rowOf(found)
    if (!wanted || `${row.id} ${row.label} ${row.tag} ${row.kind}`.toLowerCase().includes(wanted)) rows.push(row)
    if (rows.length === maxFound) break
  }
  const from = Math.max(0, offset ?? 0),
    next = from + maxRows
  return { at, rows: rows.slice(from, next), total: rows.length, next_offset: next < rows.length ? next : null }
}
