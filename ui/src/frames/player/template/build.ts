// Builds the elements of a template from its markup and values.
import { goOn } from '../../inside'
import { mark } from '../parts'
import { cleanStyle } from './clean'
import { isTrue, parse, textOf, type Expression, type Scope } from './expression'
import { itemFor } from './given'
import { readMotion, type TemplateMotion, type Mover } from './motion'

export interface Built {
  movers: Mover[]
  fitting: HTMLElement[]
}
export interface Making {
  fps: number
  unit: number
  picture(value: string): string // returns its address
  fail(text: string, fault: unknown): never // `text` is the part of the markup that failed
}

const known = new Map<string, Expression>()
const maxKnown = 1000 // while a template is being written, each letter makes a new expression
function expressionOf(text: string): Expression {
  const expression = known.get(text) ?? parse(text)
  if (known.size >= maxKnown) known.clear()
  known.set(text, expression)
  return expression
}

export const slots = /{{([\s\S]*?)}}/g
export const loop = /^\s*([\p{L}_$][\p{L}\p{N}_$]*)\s+in\s+([\s\S]+)$/u

// Returns the names of all values that affect the markup.
export function namesIn(content: DocumentFragment, making: Making): Set<string> {
  const names = new Set<string>()
  const note = (text: string) => {
    try {
      for (const name of expressionOf(text).names) names.add(name)
    } catch (fault) {
      making.fail(text, fault)
    }
  }
  const texts = document.createTreeWalker(content, NodeFilter.SHOW_TEXT)
  while (texts.nextNode()) for (const [, text] of texts.currentNode.nodeValue!.matchAll(slots)) note(text!)
  for (const element of content.querySelectorAll('*'))
    for (const { name, value } of element.attributes) {
      if (name === 'each') {
        const [, , list] = value.match(loop) ?? making.fail(value, new Error('each="이름 in 목록" 으로 적어 주세요'))
        note(list!)
      } else if (name === 'if' || name.startsWith('class:')) note(value)
      else for (const [, text] of value.matchAll(slots)) note(text!)
    }
  return names
}

export function build(content: DocumentFragment, into: HTMLElement, scope: Scope, making: Making): Built {
  const built: Built = { movers: [], fitting: [] },
    numbers = new Map([...content.querySelectorAll('*')].map((element, at) => [element, at])),
    pictures = new Map([...into.querySelectorAll('img')].map(one => [one.getAttribute('src'), one])),
    splits: [HTMLElement, string, Mover | undefined][] = []
  const fill = (text: string, scope: Scope) => text.replace(slots, (_, inner) => textOf(expressionOf(inner).run(scope)))

  function motion(text: string, scope: Scope): TemplateMotion {
    try {
      return readMotion(fill(text, scope), making.fps, making.unit)
    } catch (fault) {
      return making.fail(text, fault)
    }
  }

  function children(from: ParentNode, into: Node, scope: Scope, way: string) {
    for (const node of from.childNodes) {
      if (node instanceof Element) element(node, into, scope, way)
      else if (node.nodeType === Node.TEXT_NODE) into.appendChild(document.createTextNode(fill(node.nodeValue!, scope)))
    }
  }

  function element(from: Element, into: Node, scope: Scope, way: string) {
    const each = from.getAttribute('each')?.match(loop)
    if (!each) return one(from, into, scope, way)
    const list = expressionOf(each[2]!).run(scope),
      items = Array.isArray(list) ? list : []
    items.forEach((item, at) => {
      goOn() // resets the time limit, since a text may have very many lines
      one(from, into, { ...scope, ...itemFor(at, items.length), [each[1]!]: item }, `${way}_${at}`)
    })
  }

  function one(from: Element, into: Node, scope: Scope, way: string) {
    const when = from.getAttribute('if')
    if (when !== null && !isTrue(expressionOf(when).run(scope))) return
    let made = document.createElementNS(from.namespaceURI, from.localName) as HTMLElement
    const given: Record<string, string> = {}
    for (const { name, value } of from.attributes) {
      if (/^(each|if|enter|exit|split|fit)$/.test(name) || name.startsWith('class:')) given[name] = value
      else made.setAttribute(name, fill(value, scope))
    }
    for (const [name, value] of Object.entries(given))
      if (name.startsWith('class:') && isTrue(expressionOf(value).run(scope))) made.classList.add(name.slice(6))
    if (made instanceof HTMLImageElement) made = picture(made, pictures, making)
    if (made.hasAttribute('style')) cleanStyle(made)
    made.setAttribute(mark, `d${numbers.get(from)}${way}`)
    into.appendChild(made)
    children(from, made, scope, way)

    if ('fit' in given) built.fitting.push(made)
    let mover: Mover | undefined
    if (given.enter || given.exit) {
      mover = {
        element: made,
        ...(given.enter && { enter: motion(given.enter, scope) }),
        ...(given.exit && { exit: motion(given.exit, scope) }),
        pieces: [],
        index: Number(scope.$index ?? 0),
        count: Number(scope.$count ?? 1),
        own: 1,
        texts: [],
        said: [],
      }
      built.movers.push(mover)
    }
    if (given.split) splits.push([made, given.split, mover])
  }

  const fresh = document.createDocumentFragment()
  children(content, fresh, scope, '')
  into.replaceChildren(fresh)
  for (const [element, kind, mover] of splits) {
    const pieces = splitText(element, kind === 'words')
    if (mover) mover.pieces = pieces
  }
  for (const mover of built.movers) {
    const walk = document.createTreeWalker(mover.element, NodeFilter.SHOW_TEXT)
    while (walk.nextNode()) mover.texts.push(walk.currentNode as Text)
    if (mover.pieces.length) mover.texts = mover.pieces.map(piece => piece.firstChild as Text)
    mover.said = mover.texts.map(text => text.data)
    mover.own = Number(getComputedStyle(mover.element).opacity)
  }
  return built
}

// Reuses the previous element if it shows the same picture, because a new one would appear a moment later.
function picture(made: HTMLImageElement, before: Map<string | null, HTMLImageElement>, making: Making) {
  const address = making.picture(made.getAttribute('src') ?? ''),
    old = before.get(address)
  if (!address) made.removeAttribute('src')
  else made.setAttribute('src', address)
  if (!old || !address) return made
  before.delete(address)
  for (const { name } of [...old.attributes]) if (!/^(src|srcset|sizes)$/.test(name)) old.removeAttribute(name)
  for (const { name, value } of made.attributes) if (name !== 'src') old.setAttribute(name, value)
  return old
}

// Splits a text into words or letters. Letters of the same word stay on one line.
const letters = new Intl.Segmenter('ko', { granularity: 'grapheme' })
export function splitText(element: Element, words: boolean): HTMLElement[] {
  const pieces: HTMLElement[] = [],
    texts: Text[] = [],
    walk = document.createTreeWalker(element, NodeFilter.SHOW_TEXT)
  while (walk.nextNode()) texts.push(walk.currentNode as Text)
  const span = (name: string, text = '') => {
    const made = document.createElement('span')
    made.className = name
    if (text) made.textContent = text
    return made
  }
  for (const text of texts) {
    const parts = text.data.split(/(\s+)/).map(part => {
      if (!part || /^\s+$/.test(part)) return document.createTextNode(part)
      if (words) {
        const piece = span('mvt-piece', part)
        pieces.push(piece)
        return piece
      }
      const word = span('mvt-word')
      for (const { segment } of letters.segment(part)) {
        const piece = span('mvt-piece', segment)
        pieces.push(piece)
        word.append(piece)
      }
      return word
    })
    text.replaceWith(...parts)
  }
  return pieces
}
