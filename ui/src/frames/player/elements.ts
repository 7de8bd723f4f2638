// What lies within a clip: its elements have ids that its values never change, and values that are laid over them.
//
// Those of a template are numbered where it was written (d3, and d3_1 where it is repeated); those that code builds are told
// by their way from the top (d0_2_1), objects in space too (g0_1).
import * as THREE from 'three'
import { threeOf, type Layer } from './layer'
import { maxRows, type ElementDetail, type ElementPage, type ElementRow, type Elements, type Field } from './protocol'

type Part = Element | THREE.Object3D
interface Found {
  id: string
  part: Part
  depth: number
}

export const mark = 'data-el' // of a template's elements
const unseen = /^(style|script|defs|title|br)$/i
const maxFound = 5000

function* inSpace(children: readonly THREE.Object3D[], way: string, depth: number): Generator<Found> {
  for (const [at, part] of children.entries()) {
    const id = way ? `${way}_${at}` : `g${at}`
    yield { id, part, depth }
    yield* inSpace(part.children, id, depth + 1)
  }
}
function* inTree(children: Iterable<Element>, way: string, depth: number): Generator<Found> {
  let at = -1
  for (const part of children) {
    at++
    if (unseen.test(part.tagName) || part.classList.contains('mvt-piece')) continue
    const way_ = way ? `${way}_${at}` : `d${at}`
    yield { id: part.getAttribute(mark) ?? way_, part, depth }
    yield* inTree(part.children, way_, depth + 1)
  }
}
function* all({ root, ...layer }: Layer): Generator<Found> {
  yield* inTree(root.children, '', 0)
  yield* inSpace(threeOf({ root, ...layer })?.children ?? [], '', 0)
}

export function findPart(layer: Layer, id: string): Part | undefined {
  const { root } = layer
  const marked = root.querySelector(`[${mark}="${CSS.escape(id)}"]`)
  if (marked) return marked
  const way = id.slice(1).split('_').map(Number)
  let part: { children: ArrayLike<unknown> } | undefined = id.startsWith('g') ? layer.host?.threeScene : root
  for (const at of way) part = part?.children[at] as typeof part
  return part as Part | undefined
}

export function idOf(layer: Layer, part: Part): string | undefined {
  for (const found of all(layer)) if (found.part === part) return found.id
}

// ---- Values that lie over an element

const isSpace = (part: Part): part is THREE.Object3D => part instanceof THREE.Object3D
const isShape = (part: Part) => part instanceof SVGElement
const css = (part: Part) => getComputedStyle(part as Element)
const ownText = (part: Part) =>
  !isSpace(part) && !part.firstElementChild?.matches(':not(.mvt-piece, .mvt-word)') && part.textContent?.trim()
const materialOf = (part: Part) => {
  const { material } = part as THREE.Mesh
  return (Array.isArray(material) ? material[0] : material) as THREE.MeshBasicMaterial | undefined
}
const hexOf = (color: string) => {
  const parts = color.match(/[\d.]+/g)?.map(Number) ?? []
  return `#${[0, 1, 2]
    .map(at =>
      Math.round(parts[at] ?? 0)
        .toString(16)
        .padStart(2, '0'),
    )
    .join('')}`.toUpperCase()
}

// What a module sets itself stays below what is laid over it: each picture begins with what it set.
const laid = new WeakMap<object, Map<string, { wrote: unknown; own: unknown }>>()
function over<T>(holder: any, name: string, change: (own: T) => unknown) {
  const known = laid.get(holder) ?? new Map<string, { wrote: unknown; own: unknown }>()
  laid.set(holder, known)
  const now: unknown = holder[name],
    last = known.get(name),
    own = last && last.wrote === now ? last.own : now
  holder[name] = change(own as T)
  known.set(name, { wrote: holder[name], own })
}

interface Property {
  name: string
  field: Omit<Field, 'key' | 'default_value'>
  of: (part: Part) => boolean
  now: (part: Part) => Field['default_value'] | null
  lay: (part: Part, value: never) => void
}
const number = (label: string, more: Partial<Field> = {}) =>
  ({ label, field_type: 'number', step: 1, ...more }) as const
const styled = (name: string, label: string, property: string, of: Property['of']): Property => ({
  name,
  field: { label, field_type: 'color' },
  of,
  now: part => hexOf(css(part).getPropertyValue(property)),
  lay: (part, value: string) => (part as HTMLElement).style.setProperty(property, value, 'important'),
})
const inPage = (part: Part) => !isSpace(part)
const moved = (axis: 0 | 1, name: string, label: string): Property => ({
  name,
  field: number(label),
  of: inPage,
  now: () => 0,
  lay: (part, value: number) =>
    over<string>((part as HTMLElement).style, 'translate', own => {
      const places = own && own !== 'none' ? own.match(/calc\([^)]*\)|\S+/g)! : []
      const [x = '0px', y = '0px'] = places
      return [x, y].map((place, at) => (at === axis ? `calc(${place} + ${value}px)` : place)).join(' ')
    }),
})
const placed = (axis: 'x' | 'y' | 'z', label: string): Property => ({
  name: axis,
  field: number(label, { step: 0.1 }),
  of: isSpace,
  now: () => 0,
  lay: (part, value: number) => over<number>((part as THREE.Object3D).position, axis, own => own + value),
})

const properties: Property[] = [
  {
    name: 'text',
    field: { label: '글', field_type: 'textarea' },
    of: part => !!ownText(part),
    now: part => (part as Element).textContent!,
    lay: (part, value: string) => {
      if ((part as Element).textContent !== value) (part as Element).textContent = value
    },
  },
  {
    name: 'image',
    field: { label: '그림', field_type: 'image' },
    of: part => part instanceof HTMLImageElement,
    now: () => '',
    lay: (part, value: string) => {
      if ((part as HTMLImageElement).getAttribute('src') !== value) (part as HTMLImageElement).src = value
    },
  },
  styled('color', '글 색', 'color', part => !!ownText(part) && !isShape(part)),
  styled('background', '배경색', 'background-color', part => inPage(part) && !isShape(part)),
  styled('fill', '채움 색', 'fill', isShape),
  styled('stroke', '선 색', 'stroke', isShape),
  {
    name: 'fontSize',
    field: number('글 크기', { min: 1 }),
    of: part => !!ownText(part),
    now: part => Math.round(parseFloat(css(part).fontSize)),
    lay: (part, value: number) => (part as HTMLElement).style.setProperty('font-size', `${value}px`, 'important'),
  },
  {
    name: 'font',
    field: { label: '글꼴', field_type: 'font' },
    of: part => !!ownText(part),
    now: () => '시스템',
    lay: (part, value: string) =>
      value !== '시스템' &&
      (part as HTMLElement).style.setProperty('font-family', `"${value}", Pretendard, sans-serif`, 'important'),
  },
  moved(0, 'x', '가로 위치'),
  moved(1, 'y', '세로 위치'),
  placed('x', '가로 위치'),
  placed('y', '세로 위치'),
  placed('z', '앞뒤 위치'),
  {
    name: 'rotation',
    field: number('회전'),
    of: part => !isShape(part),
    now: () => 0,
    lay: (part, value: number) =>
      isSpace(part)
        ? over<number>(part.rotation, 'y', own => own + (value * Math.PI) / 180)
        : over<string>((part as HTMLElement).style, 'rotate', own =>
            / /.test(own) ? own : `${(parseFloat(own) || 0) + value}deg`,
          ),
  },
  {
    name: 'scale',
    field: number('크기', { min: 0, step: 0.01 }),
    of: part => !isShape(part),
    now: () => 1,
    lay: (part, value: number) => {
      if (!isSpace(part))
        return over<string>((part as HTMLElement).style, 'scale', own => `${(own ? parseFloat(own) : 1) * value}`)
      for (const axis of ['x', 'y', 'z']) over<number>(part.scale, axis, own => own * value)
    },
  },
  {
    name: 'opacity',
    field: number('불투명도', { min: 0, max: 1, step: 0.01 }),
    of: part => inPage(part) || !!materialOf(part),
    now: () => 1,
    lay: (part, value: number) => {
      if (!isSpace(part))
        return over<string>((part as HTMLElement).style, 'opacity', own => `${(own ? Number(own) : 1) * value}`)
      const material = materialOf(part)
      if (!material) return
      material.transparent ||= value < 1
      over<number>(material, 'opacity', own => own * value)
    },
  },
  {
    name: 'tint',
    field: { label: '색', field_type: 'color' },
    of: part => isSpace(part) && !!(materialOf(part)?.color ?? (part as THREE.Light).color),
    now: part => `#${(materialOf(part)?.color ?? (part as THREE.Light).color).getHexString()}`.toUpperCase(),
    lay: (part, value: string) => (materialOf(part)?.color ?? (part as THREE.Light).color)?.set(value),
  },
  {
    name: 'visible',
    field: { label: '보이기', field_type: 'boolean' },
    of: () => true,
    now: () => true,
    lay: (part, value: boolean) => {
      if (isSpace(part)) part.visible = value
      else part.style.setProperty('visibility', value ? 'inherit' : 'hidden', 'important')
    },
  },
]
declare global {
  interface Element {
    readonly style: CSSStyleDeclaration // all that a page shows have one
  }
}

export const isLaid = (key: string) => key.startsWith('el_')
const keyOf = (id: string, name: string) => `el_${id}__${name}`
function readKey(key: string): [id: string, name: string] | undefined {
  const found = key.match(/^el_([dg][\d_]*?)__(.+)$/)
  return found ? [found[1]!, found[2]!] : undefined
}

export function layOver(layer: Layer, values: Record<string, unknown>) {
  for (const key of Object.keys(values)) {
    const [id, name] = (isLaid(key) && readKey(key)) || []
    const part = id && findPart(layer, id)
    if (part) properties.find(one => one.name === name && one.of(part))?.lay(part, values[key] as never)
  }
}

function fieldsOf(id: string, part: Part): Field[] {
  return properties
    .filter(({ of }) => of(part))
    .map(({ name, field, now }) => ({ key: keyOf(id, name), ...field, default_value: now(part) ?? '' }))
}

// ---- Telling them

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
  for (const found of all(layer)) {
    const row = rowOf(found)
    if (!wanted || `${row.id} ${row.label} ${row.tag} ${row.kind}`.toLowerCase().includes(wanted)) rows.push(row)
    if (rows.length === maxFound) break
  }
  const from = Math.max(0, offset ?? 0),
    next = from + maxRows
  return { at, rows: rows.slice(from, next), total: rows.length, next_offset: next < rows.length ? next : null }
}
