// Changes elements of a clip by values such as `el_d3__color`.
import * as THREE from 'three'
import type { Layer } from './layer'
import { findPart, isShape, isSpace, ownText, type Part } from './parts'
import type { Field } from './protocol'

const css = (part: Part) => getComputedStyle(part as Element)
const styleOf = (part: Part) => (part as HTMLElement).style
const materialOf = (part: Part) => {
  const { material } = part as THREE.Mesh
  return (Array.isArray(material) ? material[0] : material) as THREE.MeshBasicMaterial | undefined
}
const hexOf = (color: string) => {
  const [r = 0, g = 0, b = 0] = color.match(/[\d.]+/g)?.map(Number) ?? []
  return `#${((r << 16) | (g << 8) | b).toString(16).padStart(6, '0')}`.toUpperCase()
}

// Modules may write the same properties for each picture. Changes are always applied to what the module wrote last.
const laid = new WeakMap<object, Map<string, { wrote: unknown; own: unknown; picture: number }>>()
let picture = 0
function over<T>(holder: any, name: string, change: (now: T) => unknown) {
  const members = laid.get(holder) ?? new Map<string, { wrote: unknown; own: unknown; picture: number }>()
  laid.set(holder, members)
  let member = members.get(name)
  if (member?.picture !== picture) {
    const own: unknown = member && member.wrote === holder[name] ? member.own : holder[name]
    member = { own, wrote: own, picture }
    members.set(name, member)
    holder[name] = own
  }
  holder[name] = change(holder[name] as T)
  member.wrote = holder[name]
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
  lay: (part, value: string) => styleOf(part).setProperty(property, value, 'important'),
})
const inPage = (part: Part) => !isSpace(part)
const moved = (axis: 0 | 1, name: string, label: string): Property => ({
  name,
  field: number(label),
  of: inPage,
  now: () => 0,
  lay: (part, value: number) =>
    over<string>(styleOf(part), 'translate', own => {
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
    lay: (part, value: number) => styleOf(part).setProperty('font-size', `${value}px`, 'important'),
  },
  {
    name: 'font',
    field: { label: '글꼴', field_type: 'font' },
    of: part => !!ownText(part),
    now: () => '시스템',
    lay: (part, value: string) =>
      value !== '시스템' && styleOf(part).setProperty('font-family', `"${value}", Pretendard, sans-serif`, 'important'),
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
        : over<string>(styleOf(part), 'rotate', own => (/ /.test(own) ? own : `${(parseFloat(own) || 0) + value}deg`)),
  },
  {
    name: 'scale',
    field: number('크기', { min: 0, step: 0.01 }),
    of: part => !isShape(part),
    now: () => 1,
    lay: (part, value: number) => {
      if (!isSpace(part)) return over<string>(styleOf(part), 'scale', own => `${(own ? parseFloat(own) : 1) * value}`)
      for (const axis of ['x', 'y', 'z']) over<number>(part.scale, axis, own => own * value)
    },
  },
  {
    name: 'opacity',
    field: number('불투명도', { min: 0, max: 1, step: 0.01 }),
    of: part => inPage(part) || !!materialOf(part),
    now: () => 1,
    lay: (part, value: number) => {
      if (!isSpace(part)) return over<string>(styleOf(part), 'opacity', own => `${(own ? Number(own) : 1) * value}`)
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
      else styleOf(part).setProperty('visibility', value ? 'inherit' : 'hidden', 'important')
    },
  },
]

export const isLaid = (key: string) => key.startsWith('el_')
const keyOf = (id: string, name: string) => `el_${id}__${name}`
export function readKey(key: string): [id: string, name: string] | undefined {
  const found = key.match(/^el_([dg][\d_]*?)__(.+)$/)
  return found ? [found[1]!, found[2]!] : undefined
}

export function layOver(layer: Layer, values: Record<string, unknown>) {
  picture++
  for (const key of Object.keys(values)) {
    const [id, name] = (isLaid(key) && readKey(key)) || []
    const part = id && findPart(layer, id)
    if (part) properties.find(one => one.name === name && one.of(part))?.lay(part, values[key] as never)
  }
}

export function fieldsOf(id: string, part: Part): Field[] {
  return properties
    .filter(({ of }) => of(part))
    .map(({ name, field, now }) => ({ key: keyOf(id, name), ...field, default_value: now(part) ?? '' }))
}
