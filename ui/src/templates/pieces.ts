// The building blocks of scenes: words, pictures, backgrounds, and any module of the library.
import type { Piece, State, Keyed, Timing, Ease } from './form'
import type { Palette } from './palette'
import type { Box, Spot } from './place'
import { sampleOf } from './values'

export const lines = (text: string) =>
  text
    .split('\n')
    .map(line => line.trim())
    .filter(Boolean)
// One word per line.
export const stacked = (text: string) => text.split(/\s+/).filter(Boolean).join('\n')
// Estimates the width of a text relative to its font size.
export const ems = (text: string) =>
  Math.max(
    0,
    ...text
      .split('\n')
      .map(line =>
        [...line].reduce(
          (sum, letter) =>
            sum +
            (/[가-힣一-鿿ぁ-ヿ]/.test(letter)
              ? 0.9
              : letter === ' '
                ? 0.25
                : /[MmW@%]/.test(letter)
                  ? 0.88
                  : /[A-Zw]/.test(letter)
                    ? 0.68
                    : 0.52),
          0,
        ),
      ),
  )
// Estimates the number of lines for a width, relative to the font size.
export const linesIn = (text: string, width: number) =>
  lines(text).reduce((sum, line) => {
    let count = 1,
      now = 0
    for (const word of line.split(/\s+/)) {
      const long = ems(word)
      if (now && now + 0.25 + long > width) count += 1
      now = now && now + 0.25 + long <= width ? now + 0.25 + long : long
    }
    return sum + count
  }, 0)
// Returns the largest size up to `most` at which every line fits.
export const sizeFor = (text: string, width: number, most: number) => Math.min(most, width / Math.max(0.1, ems(text)))
// Also allows line breaks, and limits the total height.
export function sizeWithin(text: string, { w, h }: Pick<Box, 'w' | 'h'>, leading: number, most: number) {
  let size = sizeFor(stacked(text), w, most)
  while (size > 1 && linesIn(text, w / size) * size * leading > 100 * h) size *= 0.95
  return size
}

// How much longer a scene must be so that people can read its words. An even number of beats, as the music needs it for
// its ending.
export const moreTime = (said: string, seconds: number, beat: number) =>
  2 * beat * Math.max(0, Math.ceil((ems(said.replace(/\s+/g, ' ')) / 11 - seconds) / (2 * beat)))

// ---- How pieces appear. `each` is the delay between lines, or between words or letters with `words` and `letters`.

export interface Coming {
  kind: string
  time: number
  by?: number
  each?: number
  part?: '줄마다' | '낱말마다' | '글자마다'
}
const coming =
  (kind: string) =>
  (
    time = 0.5,
    { by, lines, words, letters }: { by?: number; lines?: number; words?: number; letters?: number } = {},
  ): Coming => {
    const each = lines ?? words ?? letters
    return {
      kind,
      time,
      ...(by !== undefined && { by }),
      ...(each !== undefined && {
        each,
        part: lines !== undefined ? '줄마다' : words !== undefined ? '낱말마다' : '글자마다',
      }),
    }
  }
export const rise = coming('떠오르기')
export const drop = coming('내려오기')
export const fade = coming('흐려지기')
export const strike = coming('줄어들기')
export const pop = coming('튀어나오기')
export const wipe = coming('닦아내기')

// Keys for a piece that appears, leaves or moves: `moved({ scale: 1.15 }, {}, 0.3)`.
export const moved = (from: State, to: State, time: number, ease: Ease = 'out', at = 0): Keyed[] => [
  [at, from],
  [at + time, to, ease],
]

// ---- Words

export interface TextLook extends Spot, Timing {
  size: number
  color?: string
  accent?: string // for words between *asterisks*
  strong?: boolean // these words are also bold
  plain?: boolean // uses the font for body text
  weight?: number
  leading?: number // line height in %
  spacing?: number // %
  align?: 'left' | 'center' | 'right'
  rows?: number // how many lines fit, unless `h` determines it; longer texts get smaller
  comes?: Coming
  shadow?: number // %
}
const sides = { left: '왼쪽', center: '가운데', right: '오른쪽' }

export function text(said: string, words: TextLook): Piece | undefined {
  if (!said.trim()) return undefined
  const {
    size,
    color,
    accent,
    strong,
    plain,
    weight,
    align,
    rows,
    comes,
    shadow,
    x,
    r,
    w,
    dx,
    y,
    b,
    h,
    dy,
    ...timing
  } = words
  const { leading = plain ? 130 : 114, spacing = plain ? -1 : -4.5 } = words
  const centred = x === undefined && r === undefined
  const way = align ?? (centred ? 'center' : x === undefined ? 'right' : 'left')
  const count = rows ?? lines(said).length
  const high = h ?? (y !== undefined && b !== undefined ? undefined : (count * size * leading) / 100)
  const spot: Spot = { dx, dy, y, b, h: high, w, x, r }
  if (w === undefined) Object.assign(spot, { x: x ?? 6, r: r ?? 6 })
  return {
    ...timing,
    module: 'basic-text',
    label: timing.label ?? lines(said).join(' ').replaceAll('*', ''),
    spot,
    own: true,
    room: true,
    params: {
      text: said,
      size,
      leading,
      spacing,
      weight: weight ?? (plain ? 500 : 700),
      align: sides[way],
      place: y !== undefined ? '위' : b !== undefined ? '아래' : '가운데',
      ...(color && { textColor: color }),
      ...(accent && { accentColor: accent }),
      ...(strong && { strong }),
      ...(plain && { font: 'plain' }),
      ...(shadow && { shadow }),
      enterKind: comes?.kind ?? '없음',
      ...(comes && { enterTime: comes.time }),
      ...(comes?.by !== undefined && { distance: comes.by }),
      ...(comes?.part && { by: comes.part, each: comes.each }),
    },
  }
}

// ---- Pictures and grounds

export interface Photo extends Spot, Timing {
  bright?: number // 1: unchanged
  contrast?: number
  blur?: number
  zoom?: number
  toward?: [x: number, y: number] // the centre for `zoom` and keys, from 0 to 1
  round?: number
  crop?: [left: number, right: number] // % of its width
  paper?: string // the colour behind transparent parts
}
// The photo covers its spot, which is the whole picture by default.
export function photo(
  media: string,
  { bright, contrast, blur, round, crop, paper, zoom, toward, x, r, w, dx, y, b, h, dy, ...timing }: Photo = {},
): Piece | undefined {
  if (!media) return undefined
  const look = { brightness: bright, contrast, blur, radius: round, cropL: crop?.[0], cropR: crop?.[1] }
  return {
    ...timing,
    module: 'media',
    label: timing.label ?? '사진',
    spot: { x, r, w, dx, y, b, h, dy },
    own: true,
    params: { media_id: media, fit: 'cover', ...(paper && { paper }) },
    look: Object.fromEntries(Object.entries(look).filter(([, value]) => value !== undefined)) as Record<string, number>,
    ...(zoom && { scale: zoom }),
    ...(toward && { anchor: toward }),
  }
}

// Crops one of our pictures so that the important part remains, given from 0 to 1 from the left. Other pictures show
// their middle.
export function partOf(media: string, { x, y, w, h }: Box, matters: number): Photo {
  const wide = (h * 16) / 9,
    left = (wide - w) * matters
  if (!sampleOf(media) || left <= 0) return { x, y, w, h }
  const crop: [number, number] = [(100 * left) / wide, (100 * (wide - w - left)) / wide]
  return { x: x - left, y, w: wide, h, crop, toward: [(left + w / 2) / wide, 0.5] }
}

export interface Shape extends Spot, Timing {
  color: string
  round?: number
  form?: string
}
export const shape = ({ color, round = 0, form, x, r, w, dx, y, b, h, dy, ...timing }: Shape): Piece => ({
  fadeOut: 0,
  label: '바탕',
  ...timing,
  module: 'basic-shape',
  spot: { x, r, w, dx, y, b, h, dy },
  params: { bgColor: color, radius: round, ...(form && { shape: form }) },
})
export const ground = (color: string, timing: Timing = {}): Piece => shape({ ...timing, color })

// ---- Other modules

// Draws a module over the whole picture, centred on the spot, or within the spot if `own` is set. Colours that aren't
// given come from the palette, based on their names.
export function part(
  module: string,
  params: Record<string, unknown>,
  { x, r, w, dx, y, b, h, dy, own, ...timing }: Spot & Timing & { own?: boolean } = {},
): Piece {
  return { ...timing, module, params, spot: { x, r, w, dx, y, b, h, dy }, ...(own && { own }) }
}

interface Beside extends Pick<TextLook, 'size' | 'plain' | 'weight' | 'color'> {
  said: string
  gap: number
  under?: boolean // below the logo
}
// The brand's logo, or the first letter of its name. Logos are designed for the brand's background, so a piece of it is
// added elsewhere. `w` is the width that a wide one may use, together with the words beside it.
export function emblem(
  say: { logo: string; name: string },
  c: Palette,
  {
    size,
    on = 'background',
    beside,
    ...place
  }: Spot & Timing & { size: number; on?: 'background' | 'accent' | 'other'; beside?: Beside },
): Piece | undefined {
  const { said = '', gap, under, ...look }: Partial<Beside> = beside ?? {},
    spot = { w: size, h: size, ...place }
  if (!say.logo && !say.name.trim()) return text(said, { size, align: 'left', ...look, ...spot })
  const bare = !!say.logo && on === 'background'
  const tile = say.logo || on === 'other' ? c.background : on === 'accent' ? c.onAccent : c.accent
  const params = {
    logo: say.logo,
    letter: say.name,
    name: look.plain ? '' : said,
    call: look.plain ? said : '',
    words: !!said.trim(),
    form: under ? '가운데' : '한 줄',
    ...(gap && { gap }),
    ...(look.size && { nameSize: look.plain ? look.size / 0.46 : look.size }),
    ...(look.weight && { weight: look.weight }),
    ...(look.color && { textColor: look.color }),
    size,
    long: true,
    side: place.x !== undefined ? '왼쪽' : place.r !== undefined ? '오른쪽' : '가운데',
    back: bare ? '없음' : '둥근 네모',
    accentColor: tile,
  }
  return { ...part('logo', params, { label: '로고', ...spot, own: true }), room: true }
}

export const camera = (name: string, params: Record<string, unknown> = {}, timing: Timing = {}): Piece =>
  part(`cam-${name}`, params, { fadeOut: 0, ...timing })

// Pieces that move as a whole, with the same keys and rotation around the same point.
export const together = (timing: Timing, ...pieces: (Piece | undefined)[]): (Piece | undefined)[] =>
  pieces.map(piece => piece && { ...piece, ...timing, keys: [...(piece.keys ?? []), ...(timing.keys ?? [])] })
