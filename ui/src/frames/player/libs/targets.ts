// Reads and writes what a tween can change: styles and attributes of elements, strokes and shapes of drawings, and members
// of objects.
import { morph } from './morph'
import { mixer, type Mix } from './mixing'

export type Target = any

const moves = {
  x: 0,
  y: 0,
  z: 0,
  xPercent: 0,
  yPercent: 0,
  rotation: 0,
  rotationX: 0,
  rotationY: 0,
  scaleX: 1,
  scaleY: 1,
  skewX: 0,
  skewY: 0,
  transformPerspective: 0,
}
type Moves = typeof moves
type Move = keyof Moves
const isMove = (name: string): name is Move => Object.hasOwn(moves, name)
const names: Record<string, string> = {
  rotate: 'rotation',
  rotationZ: 'rotation',
  rotateX: 'rotationX',
  rotateY: 'rotationY',
  translateX: 'x',
  translateY: 'y',
}

const isElement = (target: Target): target is HTMLElement => target instanceof Element
const known = new WeakMap<Element, { now: Moves; wrote: string }>()

// If a script has changed the transform itself, starts from that.
function movesOf(element: HTMLElement): { now: Moves; wrote: string } {
  const before = known.get(element)
  if (before && before.wrote === element.style.transform) return before
  const now = { ...moves },
    told = getComputedStyle(element).transform
  if (told && told !== 'none') {
    const { a, b, c, d, e, f } = new DOMMatrix(told)
    now.x = e
    now.y = f
    now.rotation = (Math.atan2(b, a) * 180) / Math.PI
    now.scaleX = Math.hypot(a, b)
    now.scaleY = now.scaleX ? (a * d - b * c) / now.scaleX : 1
  }
  const made = { now, wrote: element.style.transform }
  known.set(element, made)
  return made
}

function writeMoves(element: HTMLElement) {
  const made = known.get(element)!,
    { x, y, z, xPercent, yPercent, rotation, rotationX, rotationY, scaleX, scaleY, skewX, skewY } = made.now,
    eye = made.now.transformPerspective
  const parts = [
    eye && `perspective(${eye}px)`,
    (xPercent || yPercent) && `translate(${xPercent}%, ${yPercent}%)`,
    (x || y || z) && (z ? `translate3d(${x}px, ${y}px, ${z}px)` : `translate(${x}px, ${y}px)`),
    rotation && `rotate(${rotation}deg)`,
    rotationY && `rotateY(${rotationY}deg)`,
    rotationX && `rotateX(${rotationX}deg)`,
    (skewX || skewY) && `skew(${skewX}deg, ${skewY}deg)`,
    (scaleX !== 1 || scaleY !== 1) && `scale(${scaleX}, ${scaleY})`,
  ]
  if (element instanceof SVGElement && element.tagName !== 'svg') element.style.transformBox = 'fill-box'
  if (element instanceof SVGElement) element.style.transformOrigin ||= '50% 50%'
  element.style.transform = parts.filter(Boolean).join(' ') || 'none'
  made.wrote = element.style.transform
}

// ---- Members

const dashed = (name: string) => name.replace(/[A-Z]/g, letter => `-${letter.toLowerCase()}`)
const bare =
  /^(opacity|zIndex|fontWeight|lineHeight|flex|flexGrow|flexShrink|order|scale|strokeDashoffset|strokeDasharray|fillOpacity|strokeOpacity|strokeWidth|--.*)$/
const strokeLength = (target: SVGGeometryElement) => target.getTotalLength()

export function read(target: Target, name: string): unknown {
  if (!isElement(target)) return target[name]
  if (isMove(name)) return movesOf(target).now[name]
  if (name.startsWith('attr:')) return target.getAttribute(name.slice(5)) ?? 0
  if (name === 'morphSVG') return target.getAttribute('d')
  if (name === 'drawSVG') return '0 100'
  const value = getComputedStyle(target).getPropertyValue(dashed(name))
  return value !== '' && Number.isFinite(Number(value)) ? Number(value) : value
}

export function write(target: Target, name: string, value: any) {
  if (!isElement(target)) return void (target[name] = value)
  if (isMove(name)) {
    movesOf(target).now[name] = Number(value)
    return writeMoves(target)
  }
  if (name.startsWith('attr:')) return target.setAttribute(name.slice(5), value)
  if (name === 'morphSVG') return target.setAttribute('d', value)
  if (name === 'drawSVG') {
    const [from, to] = String(value).split(' ').map(Number) as [number, number],
      length = strokeLength(target as unknown as SVGGeometryElement)
    target.style.strokeDasharray = `${((to - from) / 100) * length} ${length + 10}`
    target.style.strokeDashoffset = `${(-from / 100) * length}`
    return
  }
  target.style.setProperty(dashed(name), `${value}${typeof value === 'number' && !bare.test(name) ? 'px' : ''}`)
  if (name === 'opacity' && hiding.has(target)) target.style.visibility = Number(value) > 0 ? 'inherit' : 'hidden'
}
const hiding = new WeakSet<Element>() // those with "autoAlpha"

// Reads the visible part of a stroke: "0% 50%", "100%", true or 0.
function stroke(value: unknown, target: SVGGeometryElement): string {
  if (typeof value === 'boolean') return value ? '0 100' : '0 0'
  const part = (text: string) =>
    text.endsWith('%') ? parseFloat(text) : (parseFloat(text) / strokeLength(target)) * 100
  const [first, second] = String(value).trim().split(/\s+/) as [string, string?]
  return second === undefined ? `0 ${part(first)}` : `${part(first)} ${part(second)}`
}

// Converts a value to the form in which `read` would return it.
export function settled(target: Target, name: string, value: unknown, from: unknown): unknown {
  const relative = typeof value === 'string' && value.match(/^([-+*])=(.+)$/)
  if (relative) {
    const [, sign, text] = relative as unknown as [string, string, string],
      [own, by] = [parseFloat(String(from)), parseFloat(text)]
    return settled(target, name, sign === '*' ? own * by : sign === '+' ? own + by : own - by, from)
  }
  if (!isElement(target)) return typeof from === 'number' ? Number(value) : value
  if (isMove(name)) {
    if (typeof value !== 'string' || !value.trim().endsWith('%')) return parseFloat(String(value))
    return (parseFloat(value) / 100) * (name === 'x' ? target.offsetWidth : target.offsetHeight)
  }
  if (name === 'drawSVG') return stroke(value, target as unknown as SVGGeometryElement)
  if (name.startsWith('attr:') || name === 'morphSVG') return value
  const own = target.style.getPropertyValue(dashed(name))
  write(target, name, value)
  const told = read(target, name)
  target.style.setProperty(dashed(name), own)
  return told === '' ? value : told
}

export const mixOf = (target: Target, name: string, from: unknown, to: unknown): Mix =>
  name === 'morphSVG' ? morph(String(from), to, target) : mixer(from, to)

// Splits members that stand for several, such as `scale`.
export function membersOf(target: Target, given: Record<string, unknown>): [name: string, value: unknown][] {
  const members: [string, unknown][] = []
  for (const [told, value] of Object.entries(given)) {
    const name = isElement(target) ? (names[told] ?? told) : told
    if (isElement(target) && name === 'attr')
      members.push(...Object.entries(value as object).map(([key, value]): [string, unknown] => [`attr:${key}`, value]))
    else if (isElement(target) && name === 'scale') members.push(['scaleX', value], ['scaleY', value])
    else if (isElement(target) && name === 'autoAlpha') {
      hiding.add(target)
      members.push(['opacity', value])
    } else if (isElement(target) && (name === 'transformOrigin' || name === 'svgOrigin'))
      target.style.transformOrigin = String(value)
    else members.push([name, value])
  }
  return members
}
