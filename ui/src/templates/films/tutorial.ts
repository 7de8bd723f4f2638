// Whatever the finger touches becomes the next screen. The bars at the top join in the end and form a tick.
import {
  beats,
  ofBrand,
  picture,
  rows,
  sound,
  template,
  upTo,
  words,
  type Cue,
  type Keyed,
  type Piece,
  type TemplateScene,
  type Slots,
  type Stage,
} from '../form'
import { emblem, ems, fade, ground, linesIn, moreTime, part, photo, rise, shape, sizeFor, text } from '../pieces'
import { boxOf, type Box } from '../place'
import { sampleOf } from '../values'

const b = beats(112)
const most = 6
const grow = 0.5
const paper = '#FFFFFF',
  ink = '#1A2026'

const slots = {
  steps: upTo(
    most,
    rows(
      '걸음',
      ['날짜를 고릅니다', '자리를 고릅니다', '이름을 적습니다', '배에서 보여 줍니다'],
      '켜요',
      '뒤쪽 덮개를 밀어서 건전지를 뺍니다',
    ),
  ),
  shown: rows('그림', ['달력 | 10', '자리 | 10', '글칸 | 박민서 | 타는 사람', '표 | 12가 | 박민서 · 06:10']),
  ground: picture('배경', 'deck'),
  first: picture('첫 화면'),
  second: picture('둘째 화면'),
  third: picture('셋째 화면'),
  fourth: picture('넷째 화면'),
  fifth: picture('다섯째 화면'),
  sixth: picture('여섯째 화면'),
  close: words('맺는 말', '이제\n타면 됩니다', '끝', '이제 혼자서도\n고칠 수 있습니다'),
  name: ofBrand.name,
  logo: ofBrand.logo,
} satisfies Slots
type Here = Stage<typeof slots>
const screens = ['first', 'second', 'third', 'fourth', 'fifth', 'sixth'] as const

const count = (say: Here['say']) => Math.min(most, say.steps.length)
// Alternates between 5 and 6 beats, with an even total, as the music needs it for its ending.
const long = (at: number, all: number) => (at >= all ? 0 : at % 2 || (!at && [1, 2, 5, 6].includes(all)) ? 6 : 5)
const toRead = (said = '') => moreTime(said, b(5), b(1))
const secondsOf = (say: Here['say'], at: number) => b(long(at, count(say))) + toRead(say.steps[at])
// The finger touches on the fourth beat, or later if there is more to read.
const touchOf = (say: Here['say'], at: number) => b(3) + toRead(say.steps[at])

// ---- The content of a step

type Kind = '달력' | '자리' | '글칸' | '표' | '화면'
interface Shown {
  kind?: Kind
  words: string[]
  media: string
}
function shownOf({ say }: Here, index: number): Shown {
  const [kind = '', ...words] = (say.shown[index] ?? '').split('|').map(part => part.trim())
  const media = say[screens[index]!]
  if (media) return { kind: '화면', words: [kind], media }
  if (['달력', '자리', '글칸', '표'].includes(kind)) return { kind: kind as Kind, words, media }
  // Other words are shown as typed text, and a dash means nothing.
  return /[^-–—]/.test(kind) ? { kind: '글칸', words: [kind, ...words], media } : { words, media }
}

// Splits the text into two lines of similar length.
function halved(said: string) {
  if (said.includes('\n') || ems(said) < 4.5) return said
  const words = said.split(/\s+/)
  const cuts = words.slice(1).map((_, at) => [words.slice(0, at + 1).join(' '), words.slice(at + 1).join(' ')])
  const widest = (pair: string[]) => Math.max(...pair.map(({ length }) => length))
  return cuts.length ? cuts.reduce((best, pair) => (widest(pair) < widest(best) ? pair : best)).join('\n') : said
}
function titleOf({ say, at, W, ratio }: Here, index: number) {
  const place = at(
    { x: 8.1, y: 19.6, size: 14.5, w: W - 14 },
    { f: { y: 15, size: 12.5 }, s: { y: 13.5, size: 10.6 }, w: { y: 24, size: 15.5, w: 76 } },
  )
  const step = say.steps[index] ?? '',
    most = at({ rows: 3 }, { f: { rows: 2 }, s: { rows: 1 } }).rows
  // More lines are tried before smaller letters.
  const even = halved(step),
    fits = sizeFor(even, place.w * 0.97, place.size)
  if (most > 1 && fits > place.size * 0.78)
    return { said: even, place: { ...place, size: fits }, rows: even.split('\n').length }
  const allowed = ratio === '1:1' && sizeFor(step, place.w, place.size) < 8.6 ? 2 : most
  let size = allowed > most ? 9.4 : place.size
  while (linesIn(step, (place.w * 0.95) / size) > allowed && size > 5) size -= 0.25
  return { said: step, place: { ...place, size }, rows: linesIn(step, (place.w * 0.95) / size) }
}

// Returns the step's area, which is lower if a title has three lines.
function areaOf(stage: Here, index: number): Box {
  const { at, W, H, ratio } = stage,
    lower =
      ratio === '9:16' && titleOf(stage, index).rows > 2
        ? 12
        : ratio === '1:1' && titleOf(stage, index).rows > 1
          ? 9
          : 0
  const { kind } = shownOf(stage, index)
  const place = at(
    { x: 8, r: 8, y: 78 + lower, h: 74 },
    { f: { y: 51, h: 66 }, s: { y: 31 + lower, h: 62 - lower }, w: { x: undefined, r: 10, w: 78, y: 20, h: 68 } },
  )
  // Phone screens are tall.
  const high = kind === '글칸' ? 46 : kind === '화면' && ratio === '9:16' ? H - place.y! - 10 : place.h
  return boxOf({ ...place, h: high }, { W, H })
}
const calendarWidth = ({ w, h }: Box) => Math.min(w, h / 0.68)
// The five rows fill the height.
const rowGap = (area: Box) => Math.min(0.065, Math.max(0.024, (area.h / calendarWidth(area) - 5 * 0.1134) / 4))
const seatsWidth = ({ w, h }: Box) => Math.min(72, w, h / 0.95)

// Returns the part that the finger touches.
function touchedOf(stage: Here, index: number): Box & { round: number; color: string } {
  const { c } = stage,
    area = areaOf(stage, index),
    { kind, words } = shownOf(stage, index)
  const middle = { x: area.x + area.w / 2, y: area.y + area.h / 2 },
    chosen = (parseInt(words[0] ?? '') || 10) - 1
  if (kind === '달력') {
    const wide = calendarWidth(area),
      w = (wide * (1 - 6 * 0.024)) / 7,
      h = wide * 0.1134,
      step = wide * 0.024,
      down = wide * rowGap(area)
    const x = middle.x - wide / 2 + (chosen % 7) * (w + step),
      y = middle.y - (5 * h + 4 * down) / 2 + Math.floor(chosen / 7) * (h + down)
    return { x, y, w, h, round: 2, color: c.accent }
  }
  if (kind === '자리') {
    const wide = seatsWidth(area),
      w = wide * 0.2125,
      h = wide * 0.148,
      step = wide * 0.05
    const x = middle.x - wide / 2 + (chosen % 4) * (w + step),
      y = middle.y - (5 * h + 4 * step) / 2 + Math.floor(chosen / 4) * (h + step)
    return { x, y, w, h, round: 2.4, color: c.accent }
  }
  if (kind === '화면') {
    const { x, y } = fingerOn(words, area)
    return { x: x - 5, y: y - 5, w: 10, h: 10, round: 5, color: c.accent }
  }
  return { ...area, round: 5, color: paper }
}
// Reads a position such as "50 60", in % of the screen.
function fingerOn([told = '']: string[], { x, y, w, h }: Box) {
  const [across = 50, down = 68] = (told.match(/\d+(\.\d+)?/g) ?? []).map(Number)
  return { x: x + (Math.min(100, across) * w) / 100, y: y + (Math.min(100, down) * h) / 100 }
}

function pictureOf(stage: Here, index: number): (Piece | undefined)[] {
  const { say, c, W, H, seconds } = stage,
    area = areaOf(stage, index),
    { kind, words, media } = shownOf(stage, index),
    touch = touchOf(say, index)
  const middle = { dx: area.x + area.w / 2 - W / 2, dy: area.y + area.h / 2 - H / 2 },
    [first = '', second = ''] = words
  const card = shape({ ...area, round: 5, color: paper, label: '카드' })
  const on = say.ground ? '#FFFFFF' : c.text
  switch (kind) {
    case '달력':
      return [
        part(
          'calendar',
          {
            title: '',
            chosen: parseInt(first) || 10,
            press: touch,
            width: calendarWidth(area),
            rowGap: Math.round(rowGap(area) * 1000) / 10,
            textColor: on,
            ...(say.ground ? { cellColor: '#FFFFFF', cell: 15 } : { cellColor: c.text, cell: 10 }),
            accentColor: c.accent,
            chosenColor: c.onAccent,
            font: 'plain',
          },
          middle,
        ),
      ]
    case '자리':
      return [
        part('seats', { chosen: parseInt(first) || 10, press: touch, width: seatsWidth(area), seatColor: on }, middle),
      ]
    case '글칸': {
      const size = sizeFor(first, area.w - 16, 21),
        count = [...first].length
      return [
        card,
        text(second, {
          x: area.x + 6,
          y: area.y + 6,
          w: area.w - 12,
          size: 6,
          rows: 1,
          plain: true,
          color: ink,
          opacity: 0.6,
        }),
        part(
          'field',
          {
            text: first,
            form: '글만',
            label: '',
            button: false,
            delay: b(1),
            speed: Math.max(4 / b(1), count / (seconds - b(2))),
            width: area.w - 12,
            size,
            textColor: ink,
            accentColor: c.accent,
          },
          { ...middle, dy: middle.dy + (second ? 5 : 0), label: first },
        ),
      ]
    }
    case '표': {
      const high = Math.min(27, area.h - 43),
        inner = { x: area.x + 7, w: area.w - 14 }
      return [
        card,
        text(first, {
          ...inner,
          y: area.y + 6,
          size: 15,
          rows: 1,
          align: 'center',
          color: ink,
          comes: fade(0.3),
          from: 0.05,
        }),
        text(second, {
          ...inner,
          y: area.y + 24,
          size: 6,
          rows: 1,
          plain: true,
          align: 'center',
          color: ink,
          opacity: 0.7,
          comes: fade(0.3),
          from: 0.15,
        }),
        part(
          'barcode',
          { width: inner.w, height: high, color: ink, lightColor: c.accent, light: touch },
          { dx: middle.dx, dy: area.y + area.h - 8 - high / 2 - H / 2, from: 0.1 },
        ),
      ]
    }
    case '화면': {
      const at = fingerOn(words, area),
        spot = { dx: at.x - W / 2, dy: at.y - H / 2 }
      return [
        photo(media, { ...area, round: 5 }),
        part(
          'basic-shape',
          {
            shape: '동그라미',
            width: 12,
            height: 12,
            bgColor: '#FFFFFF',
            fill: 42,
            strokeWidth: 0.7,
            strokeColor: '#FFFFFF',
            shadow: 50,
          },
          {
            ...spot,
            label: '손가락',
            from: touch - 0.55,
            fadeIn: 0.2,
            keys: [
              [touch - 0.55, { x: 18, y: 26, scale: 1 }],
              [touch - 0.05, { x: 0, y: 0, scale: 1 }, 'out'],
              [touch + 0.06, { scale: 0.84 }, 'out'],
              [touch + 0.2, { scale: 1 }, 'out'],
            ],
          },
        ),
      ]
    }
    default:
      return []
  }
}

// The touched part grows until it fills the place of the next one.
function grown(stage: Here, before: Here, index: number): Piece | undefined {
  const { kind } = shownOf(stage, index)
  if (!index || !kind || !shownOf(before, index - 1).kind) return undefined
  const { color, round, ...from } = touchedOf(before, index - 1),
    to = areaOf(stage, index)
  return shape({
    ...to,
    color,
    label: '자라는 자리',
    from: -grow,
    fadeIn: 0.12,
    until: 0.3 - stage.seconds,
    fadeOut: 0.3,
    keys: [
      [
        -grow,
        {
          x: from.x + from.w / 2 - to.x - to.w / 2,
          y: from.y + from.h / 2 - to.y - to.h / 2,
          width: from.w,
          height: from.h,
          radius: round,
        },
      ],
      [0, { x: 0, y: 0, width: to.w, height: to.h, radius: 5 }, 'both'],
    ],
  })
}

// ---- Scenes

function soundsOf(stage: Here, index: number): Cue[] {
  const { kind } = shownOf(stage, index),
    touch = touchOf(stage.say, index)
  if (kind === '글칸') return [sound('typing', b(1))]
  if (kind === '표') return [sound('whoosh-soft', 0, 'hits'), sound('ding', touch)]
  return [...(index ? [sound('pop-soft')] : []), ...(kind ? [sound('click', touch, 'hits')] : [])]
}

const step = (name: string, index: number): TemplateScene<typeof slots> => ({
  name,
  seconds: say => secondsOf(say, index),
  sounds: stage => soundsOf(stage, index),
  pieces(stage) {
    const { say, c, W, H, seconds, until } = stage,
      all = count(say),
      end = until('맺음'),
      { said, place, rows } = titleOf(stage, index),
      last = index === all - 1
    const on = say.ground ? '#FFFFFF' : c.text,
      alone = !shownOf(stage, index).kind
    const falls: Keyed[] = [
      [seconds - 0.35, { y: 0 }],
      [seconds, { y: H }, 'in'],
    ]
    const pieces = pictureOf(stage, index)
    return [
      ...(index ? [] : behind(stage, end)),
      grown(stage, stage, index),
      ...(last
        ? pieces.map(piece => piece && { ...piece, fadeOut: 0, keys: [...(piece.keys ?? []), ...falls] })
        : pieces),
      text(said, {
        ...place,
        h: rows * place.size * 1.24,
        // Without anything to show, the words fill the picture.
        ...(alone && { w: W - 14, size: place.size * 1.5, h: H * 0.6 }),
        leading: 122,
        color: on,
        comes: rise(0.45, { by: 6, lines: 0.09 }),
      }),
      index ? undefined : progress(stage, all, end, on),
    ]
  },
})

// The picture in the background moves slowly during all steps.
function behind({ say, c, W, H }: Here, end: number): (Piece | undefined)[] {
  const wide = Math.max(W * 1.15, sampleOf(say.ground) ? (H * 16) / 9 : 0)
  return [
    photo(say.ground, {
      x: 0,
      w: wide,
      y: (H - Math.max(H, (wide * 9) / 16)) / 2,
      h: Math.max(H, (wide * 9) / 16),
      paper: c.paper,
      bright: 0.5,
      until: Infinity,
      keys: [
        [0, { x: 0 }],
        [end, { x: W - wide }, 'even'],
      ],
    }) ?? ground(c.background, { until: Infinity }),
  ]
}

function progress({ say, seconds }: Here, all: number, end: number, color: string): Piece {
  let now = 0
  const keys: Keyed[] = []
  for (let at = 0; at < all; at++) {
    keys.push([now, { now: at, gap: 1.6 }], [now + 0.5, { now: at + 1 }, 'out'])
    now += secondsOf(say, at)
  }
  keys.push([end - 0.3, { gap: 1.6 }], [end, { gap: 0 }, 'both'])
  return part(
    'steps',
    { count: all, now: 0, thickness: 1.6, color },
    { dy: barAt + 0.8 - 8, until: end - seconds, above: 1, fadeOut: 0, label: `${all}걸음`, keys },
  )
}
const barAt = 9

export const tutorial = template({
  id: 'tutorial',
  name: '따라 하기',
  about: '누른 곳이 자라 다음 화면이 되고, 걸음 막대가 모여 체크 표시로 구부러집니다',
  ratio: '9:16',
  music: 'bgm:tech',
  cover: '둘째 걸음',
  slots,
  scenes: [
    ...['첫 걸음', '둘째 걸음', '셋째 걸음', '넷째 걸음', '다섯째 걸음', '여섯째 걸음'].map(step),
    {
      name: '맺음',
      seconds: 2.21,
      sounds: [sound('success')],
      pieces(stage) {
        const { say, c, at, W, H } = stage
        const place = at(
          { size: 78, x: 51, y: 47 },
          { f: { size: 58, x: 39, y: 34 }, s: { size: 38, x: 27, y: 24 }, w: { size: 62, x: 130, y: 46 } },
        )
        return [
          ground(c.background),
          part(
            'tick',
            {
              width: place.size,
              thickness: place.size / 6,
              bar: W - 16,
              barThickness: 1.6,
              barX: W / 2 - place.x!,
              barY: barAt + 0.8 - place.y!,
              barColor: say.ground ? '#FFFFFF' : c.text,
              accentColor: c.mark,
            },
            { dx: place.x! - W / 2, dy: place.y! - H / 2 },
          ),
          text(say.close, {
            ...at(
              { x: 7, r: 7, y: 98, size: 17.4, h: 44 },
              {
                f: { y: 64, size: 14.5, h: 36 },
                s: { y: 46, size: 12.5, h: 30 },
                w: { y: 18, size: 15.5, w: 80, r: undefined, h: 44 },
              },
            ),
            leading: 118,
            comes: rise(0.45, { by: 6, lines: 0.09 }),
            from: 0.2,
          }),
          emblem(say, c, {
            size: 15,
            x: 8,
            ...at({ b: 10, w: 86 }, { f: { b: 6 }, s: { b: 5 }, w: { b: 9 } }),
            beside: { said: say.name, size: 7, gap: 4, plain: true },
            from: 0.5,
            fadeIn: 0.2,
            skip: 0.3,
          }),
        ]
      },
    },
  ],
})
