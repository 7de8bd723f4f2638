// Chooses the font for each letter. Fonts are loaded when a text first needs them. Until then their letters have no
// font, and listeners are told when one has been loaded.
import { koreanNames, shippedFonts } from '../../kit/fonts/shipped'
import { type Face, Font, type Metrics, openFace } from './face'
import { startShaper } from './shaper'
import { forgetShapes, type Look } from './shape'

// A font in the form that the film's commands use.
export type Source = { fontId: string } | { bundled: string }
export interface Known {
  source: Source
  families: readonly string[]
  style: string
  weight: readonly [number, number]
  italic: boolean
  stretch: number
  colors: boolean
  bytes: () => Promise<ArrayBuffer | Uint8Array>
}
export interface Wish {
  family: string
  face: string
  weight: number
  italic: boolean
  spaced: boolean
  smallCaps: boolean
}

const bold = 600 // from this weight on, a lighter face is drawn bolder
const max_open = 60 // font files kept open, or more if a design needs them all
// Fonts for letters that the chosen font lacks, as in films.
const fallbacks = ['Inter', 'Noto Sans KR', 'Pretendard', 'Noto Color Emoji']

// Imported late, because code that only measures text also runs without a page.
const native = async () => (await import('../../native/native')).call
const bundled = (families: string[], file: string, weight: readonly [number, number], more: Partial<Known>): Known => ({
  source: { bundled: file },
  families,
  style: styles[weight[0] === weight[1] ? weight[0] : 400] ?? 'Regular',
  weight,
  italic: false,
  stretch: 1,
  colors: false,
  bytes: async () => (await native())('design_page_font', { font: file }),
  ...more,
})
const styles: Record<number, string> = { 600: 'SemiBold', 700: 'Bold', 800: 'ExtraBold' }
const otherNames: Record<string, string> = { ...koreanNames, Pretendard: 'Pretendard Variable' }
export const bundled_fonts: readonly Known[] = [
  ...shippedFonts.map(({ family, file, weight, italic }) =>
    bundled(
      otherNames[family] ? [family, otherNames[family]] : [family],
      file,
      weight,
      italic ? { style: 'Italic', italic } : {},
    ),
  ),
  bundled(['Noto Color Emoji'], 'design-fonts/Noto-COLRv1.ttf', [400, 400], { colors: true }),
]

async function installed(): Promise<Known[]> {
  const call = await native()
  const all = await call('design_fonts_list', { refresh: true })
  return all.map(({ id, family, localizedFamily, style, weight, italic, stretch, axes, color }) => {
    const axis = axes.find(({ tag }) => tag === 'wght')
    return {
      source: { fontId: id },
      families: localizedFamily ? [family, localizedFamily] : [family],
      style,
      weight: axis ? [axis.min, axis.max] : [weight, weight],
      italic,
      stretch,
      colors: color,
      bytes: () => call('design_font_bytes', { font: id, faceOnly: true }),
    }
  })
}

// Chooses like browsers: a light text prefers a lighter face to a bolder one, a bold text the opposite, and a regular
// text first tries weights up to medium.
function weightDistance([min, max]: readonly [number, number], wanted: number): number {
  const nearest = Math.min(max, Math.max(min, wanted)),
    away = nearest - wanted
  if (wanted >= 400 && wanted <= 500 && away > 0) return nearest <= 500 ? away : away + 1000
  return Math.abs(away) + (away && wanted > 500 === away < 0 ? 1000 : 0)
}

const ignorable = /^\p{Default_Ignorable_Code_Point}$/u
const isColored = (letter: string) =>
  !letter.includes('\ufe0e') && (letter.includes('\ufe0f') || /^\p{Emoji_Presentation}/u.test(letter))
const hasLetter = (font: Font, letter: string) => {
  const has = (text: string) => [...text].every(one => font.hb.nominalGlyph(one.codePointAt(0)!) || ignorable.test(one))
  return has(letter) || has(letter.normalize('NFC')) || has(letter.normalize('NFD'))
}

export class Fonts {
  private listeners = new Set<() => void>()
  private open = new Map<Known, Face | 'waits' | 'fails'>() // most recently used last
  private used = new Set<Known>() // used since all texts were last laid out again
  private made = new Map<string, Font>()
  private looks = new Map<string, Look>()
  private listing?: Promise<void>

  constructor(
    private known: readonly Known[],
    private list?: () => Promise<readonly Known[]>,
  ) {}

  changed(listener: () => void): () => void {
    this.listeners.add(listener)
    return () => this.listeners.delete(listener)
  }
  private change() {
    this.looks.clear()
    this.used.clear()
    forgetShapes()
    for (const listener of this.listeners) listener()
  }

  // Resolves when all fonts that texts need have been loaded.
  async loaded() {
    while ([...this.open.values()].includes('waits'))
      await new Promise<void>(done => {
        const off = this.changed(() => (off(), done()))
      })
  }

  // Returns all fonts to choose from. Fonts of the system are listed on the first call, and again after `listAgain`.
  async families(): Promise<string[]> {
    await this.fetchList()
    return [...new Set(this.known.map(face => face.families[0]!))].sort((a, b) => a.localeCompare(b, 'ko'))
  }
  // Returns the family's names in other languages.
  otherNames(family: string): string {
    const faces = this.known.filter(face => face.families[0] === family)
    return [...new Set(faces.flatMap(face => face.families.slice(1)))].join(' ')
  }
  // Can only tell once the system's fonts are listed.
  isMissing(family: string): boolean {
    if (this.known.some(face => face.families.includes(family))) return false
    void this.fetchList()
    return this.listed
  }
  private listed = false
  listAgain = () => {
    this.listing = undefined
  }

  private fetchList(): Promise<void> {
    return (this.listing ??= (this.list?.() ?? Promise.resolve([])).then(
      all => {
        const old = new Set(this.known.map(face => JSON.stringify(face.source)))
        const more = all.filter(face => !old.has(JSON.stringify(face.source)))
        this.known = [...this.known, ...more]
        this.listed = true
        if (more.length) this.change()
      },
      () => {
        this.listing = undefined // the next call tries again
      },
    ))
  }

  private choose(family: string, { face, weight, italic }: Pick<Wish, 'face' | 'weight' | 'italic'>): Known | null {
    let best: Known | null = null,
      least = [Infinity]
    for (const known of this.known) {
      if (!known.families.includes(family)) continue
      const distance = [
        face && known.style !== face ? 1 : 0,
        Math.abs(known.stretch - 1),
        known.italic === italic ? 0 : 1,
        weightDistance(known.weight, weight),
      ]
      const first = distance.findIndex((value, i) => value !== least[i])
      if (first >= 0 && distance[first]! < least[first]!) [best, least] = [known, distance]
    }
    return best
  }

  private fetchFace(known: Known): Face | null {
    this.used.add(known)
    const open = this.open.get(known)
    if (open) {
      this.open.delete(known)
      this.open.set(known, open)
      return typeof open === 'object' ? open : null
    }
    if (this.open.size >= max_open) this.closeOldest()
    this.open.set(known, 'waits')
    Promise.all([known.bytes(), startShaper()])
      .then(([bytes]) => this.open.set(known, openFace(bytes)))
      .catch(() => this.open.set(known, 'fails'))
      .then(() => this.change())
    return null
  }

  private closeOldest() {
    const oldest = [...this.open.keys()].find(known => !this.used.has(known))
    if (!oldest) return
    const face = this.open.get(oldest)
    this.open.delete(oldest)
    for (const [key, font] of this.made) if (font.face === face) this.made.delete(key)
  }

  private fontOf(known: Known, wish: Wish): Font | null {
    const face = this.fetchFace(known)
    if (!face) return null
    const axes: Record<string, number> = {}
    const set = (tag: string, value: number) => {
      if (!face.axes[tag]) return false
      axes[tag] = value
      return true
    }
    const light = !set('wght', wish.weight) && wish.weight >= bold && known.weight[1] < bold
    const slanted = wish.italic && !known.italic && !set('ital', 1) && !set('slnt', -12)
    const key = `${known.families[0]}/${known.style}/${known.italic} ${JSON.stringify(axes)} ${light} ${slanted}`
    let font = this.made.get(key)
    if (font?.face !== face)
      this.made.set(key, (font = new Font(face, axes, light && !known.colors, slanted && !known.colors)))
    return font
  }

  // Returns null if the family doesn't exist.
  sourceOf = (wish: Pick<Wish, 'family' | 'face' | 'weight' | 'italic'>): Source | null =>
    this.choose(wish.family, wish)?.source ?? null
  styleOf = (source: Source): string => this.known.find(known => known.source === source)?.style ?? ''
  // Works for faces that have been used to lay out text.
  sourceOfFace = (face: Face): Source | null => [...this.open].find(([, open]) => open === face)?.[0].source ?? null

  // Returns the measures used to place lines.
  metrics(wish: Wish): Metrics | null {
    const known = this.choose(wish.family, wish)
    return (known && this.fetchFace(known)?.metrics) ?? null
  }

  look(wish: Wish): Look {
    const key = JSON.stringify(wish)
    let look = this.looks.get(key)
    if (look) return look
    const found = new Map<string, Font | null>()
    let order: readonly Known[] | undefined
    look = {
      key,
      spaced: wish.spaced,
      smallCaps: wish.smallCaps,
      find: letter => {
        let font = found.get(letter)
        if (font === undefined) found.set(letter, (font = this.find(letter, wish, (order ??= this.orderOf(wish)))))
        return font
      },
    }
    this.looks.set(key, look)
    return look
  }

  private orderOf(wish: Wish): Known[] {
    if (!this.choose(wish.family, wish)) void this.fetchList()
    return [...new Set([wish.family, ...fallbacks])].flatMap(family => this.choose(family, wish) ?? [])
  }

  private find(letter: string, wish: Wish, order: readonly Known[]): Font | null {
    if (isColored(letter)) order = [...order].sort((a, b) => Number(b.colors) - Number(a.colors))
    let first: Font | null = null
    for (const known of order) {
      if (this.open.get(known) === 'fails') continue
      const font = this.fontOf(known, wish)
      if (!font) return null // it is loading, and listeners will be told
      if (hasLetter(font, letter)) return font
      first ??= font
    }
    return first
  }
}

export const fonts = new Fonts(bundled_fonts, installed)
// While the user was elsewhere, they may have installed one.
globalThis.addEventListener?.('focus', fonts.listAgain)
