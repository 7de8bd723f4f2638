// Splits texts into pieces that can be animated.
import { splitText } from '../template/build'
import { listOf, type Surroundings } from './timeline'

interface Options {
  type?: string
  mask?: string
  charsClass?: string
  wordsClass?: string
  linesClass?: string
}

const wrap = (element: HTMLElement, name: string, style: string) => {
  const made = document.createElement('span')
  made.className = name
  made.style.cssText = style
  element.replaceWith(made)
  made.append(element)
  return made
}

export function splitTextFor(around: Surroundings) {
  return class SplitText {
    chars: HTMLElement[] = []
    words: HTMLElement[] = []
    lines: HTMLElement[] = []
    masks: HTMLElement[] = []
    readonly elements: HTMLElement[]
    #before: string[]

    constructor(targets: unknown, { type = 'chars,words,lines', mask, ...classes }: Options = {}) {
      this.elements = listOf(targets, around)
      this.#before = this.elements.map(element => element.innerHTML)
      for (const element of this.elements) this.#split(element, type)
      for (const kind of ['chars', 'words', 'lines'] as const)
        for (const piece of this[kind]) piece.classList.add(...(classes[`${kind}Class`]?.split(' ') ?? []))
      for (const piece of this[mask as 'words'] ?? [])
        this.masks.push(
          wrap(piece, 'mvt-mask', `display: ${mask === 'lines' ? 'block' : 'inline-block'}; overflow: clip`),
        )
    }

    #split(element: HTMLElement, type: string) {
      const inline = (piece: HTMLElement) => {
        piece.style.cssText = 'display: inline-block; white-space: pre'
        return piece
      }
      if (type.includes('chars')) {
        this.chars.push(...splitText(element, false).map(inline))
        const words = [...element.querySelectorAll<HTMLElement>('.mvt-word')]
        for (const word of words) word.style.cssText = 'display: inline-block; white-space: nowrap'
        this.words.push(...words)
      } else this.words.push(...splitText(element, true).map(inline))
      if (type.includes('lines')) this.#lines(element)
      if (!type.includes('words')) this.words = []
    }

    // Words at the same height form a line.
    #lines(element: HTMLElement) {
      let line: HTMLElement | undefined,
        top = NaN
      const nodes = [...element.childNodes],
        tops = nodes.map(node => (node instanceof HTMLElement ? node.offsetTop : NaN))
      nodes.forEach((node, at) => {
        if (!line || (!Number.isNaN(tops[at]!) && !(Math.abs(tops[at]! - top) < 2) && !Number.isNaN(top))) {
          line = document.createElement('div')
          line.style.cssText = 'display: block'
          node.before(line)
          this.lines.push(line)
          top = NaN
        }
        if (Number.isNaN(top)) top = tops[at]!
        line.append(node)
      })
    }

    revert() {
      this.elements.forEach((element, at) => (element.innerHTML = this.#before[at]!))
      this.chars = this.words = this.lines = this.masks = []
      return this
    }
    static create = (targets: unknown, options?: Options) => new SplitText(targets, options)
  }
}
