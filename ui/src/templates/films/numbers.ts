// Each number starts a sentence, and its chart leads to the next one.
import { mix } from '../../kit/color/color'
import {
  beats,
  ofBrand,
  rows,
  sound,
  template,
  upTo,
  words,
  type Cue,
  type Piece,
  type Said,
  type TemplateScene,
  type Stage,
  type Timing,
} from '../form'
import { ems, emblem, ground, moreTime, moved, part, rise, shape, sizeFor, stacked, text } from '../pieces'
import { boxOf, type Spot } from '../place'

const b = beats(104)

const slots = {
  facts: upTo(
    3,
    rows(
      '수와 말',
      [
        '32 | 명이 사는 섬에 지난해 *4,180명*이 다녀갔습니다',
        '130 | 명을 *한 사람이* 맞았습니다',
        '90% | 가 *또 오겠다*고 했습니다',
      ],
      '5 | 곳',
      '1,284,000 | 원을 모아 새 도서관 지붕을 고쳤습니다',
    ),
  ),
  values: words('견주는 수', '11, 15, 20, 32', '3, 5', '8, 11, 15, 20, 26, 32'),
  names: rows('짧은 이름', ['사는 사람', '맞은 손님', '또 올 사람'], '합계', '다시 오겠다는 손님'),
  name: ofBrand.name,
  logo: ofBrand.logo,
}
type Here = Stage<typeof slots>
type Pieces = (Piece | undefined)[]

// ---- The content

interface Fact {
  number: string
  unit: string // shown smaller, next to the number
  said: string
  chart: 'bars' | 'dots' | 'ring' | 'none'
  value: number
}
const numbersIn = (text: string) =>
  [...text.matchAll(/\d[\d,]*(\.\d+)?/g)].map(([one]) => Number(one.replaceAll(',', '')))

// Numbers with seven or more digits use Korean words, because nobody can read so many digits in that time.
const short = (number: string, said: string) =>
  /[가-힣]/.test(said) && /^[\d,]+$/.test(number) && number.replaceAll(',', '').length > 6
    ? numbersIn(number).map(value =>
        value < 1e8
          ? `${Math.floor(value / 1e4).toLocaleString('en')}만`
          : `${Math.floor(value / 1e8).toLocaleString('en')}억`,
      )[0]!
    : number

function factsOf({ facts, values }: Said<typeof slots>): Fact[] {
  const compared = numbersIn(values)
  const all = facts.slice(0, 3).map(line => {
    const [first = '', ...rest] = line.split('|').map(one => one.trim())
    return { first, said: rest.join(' '), value: numbersIn(first)[0] ?? 0 }
  })
  // The last of the compared numbers tells which fact they belong to.
  const owner = all.findIndex(({ value }) => value === compared.at(-1))
  return all.map(({ first, said, value }, at) => {
    const unit = /[%°]$/.exec(first)?.[0] ?? ''
    const chart =
      at === owner && compared.length > 1
        ? 'bars'
        : unit === '%' && value <= 100
          ? 'ring'
          : Number.isInteger(value) && value > 1 && value <= 200
            ? 'dots'
            : 'none'
    return { number: short(unit ? first.slice(0, -1) : first, said), unit, said, chart, value }
  })
}

// A number by itself, as large as possible.
function figure(
  { number, unit }: Fact,
  { size, color, ...place }: Spot & Timing & { size: number; color: string },
): Piece {
  const params = { value: number, unit, words: '', size, time: 0.9, accentColor: color }
  return { ...part('counter', params, { h: size, own: true, label: number + unit, ...place }), room: true }
}

// ---- One number's scene

interface Colors {
  ground: string
  number: string
  text: string
  chart: string
  one: string // the colour of a bar or dot that differs
  next: string // the background of the next scene
}
function colorsOf({ say, c }: Here, index: number): Colors {
  const last = index === Math.min(3, say.facts.length) - 1
  return [
    {
      ground: c.background,
      number: c.mark,
      text: c.text,
      chart: c.second,
      one: c.accent,
      next: last ? c.text : c.accent,
    },
    {
      ground: c.accent,
      number: c.onAccent,
      text: c.onAccent,
      chart: c.onAccent,
      one: c.text,
      next: last ? c.text : c.background,
    },
    { ground: c.background, number: c.text, text: c.text, chart: c.second, one: c.accent, next: c.text },
  ][index]!
}

const growing = 0.45
// The part that differs grows until it becomes the next background. It starts in its own colour.
function swells(color: string, { next }: Colors, { seconds }: Here, grown: (color: string, at: number) => Piece) {
  const at = seconds - growing
  return [grown(color, at), color === next ? undefined : grown(next, at + 0.12)]
}

function bars(values: number[], place: Spot, colors: Colors, stage: Here): Pieces {
  const { W, H, seconds } = stage,
    box = boxOf(place, stage),
    most = Math.max(...values, 1e-9),
    gap = Math.min(3, box.w / values.length / 4),
    wide = (box.w + gap) / values.length - gap
  const all = values.map((value, at) => {
    const h = Math.max(0.4, (box.h * value) / most)
    return { x: box.x + at * (wide + gap), y: box.y + box.h - h, w: wide, h }
  })
  const last = all.at(-1)!
  const grown = (color: string, at: number) =>
    shape({
      ...last,
      color,
      from: at,
      keys: [
        [at, { x: 0, y: 0, width: color === colors.one ? last.w : 0, height: color === colors.one ? last.h : 0 }],
        [seconds, { x: W / 2 - last.x - last.w / 2, y: H / 2 - last.y - last.h / 2, width: W, height: H }, 'both'],
      ],
    })
  return [
    ...all.map((bar, at) =>
      shape({
        ...bar,
        color: bar === last ? colors.one : colors.chart,
        round: 0.8,
        from: barAt(at, values.length),
        opacity: colors.ground === stage.c.accent && bar !== last ? 0.5 : 1,
        around: [bar.x, bar.y + bar.h],
        keys: moved({ scale: 1, stretch: 0 }, { scale: 1, stretch: 1 }, 0.4, 'out', barAt(at, values.length)),
      }),
    ),
    ...swells(colors.one, colors, stage, grown),
  ]
}
const barAt = (at: number, count: number) => 0.5 + at * 0.08 + (at === count - 1 ? 0.12 : 0)

function dots(count: number, place: Spot, colors: Colors, stage: Here): Pieces {
  const { W, H, seconds } = stage,
    box = boxOf(place, stage),
    best = Math.min(count, Math.ceil(Math.sqrt((count * box.w) / box.h))),
    columns = [best, best + 1, best - 1, best + 2, best - 2].find(many => many > 0 && count % many === 0) ?? best,
    step = Math.min(box.w / columns, box.h / Math.ceil(count / columns), 20)
  const [x, y] = [box.x + step / 2, box.y + step / 2],
    far = 2 * Math.hypot(Math.max(x, W - x), Math.max(y, H - y))
  const grown = (color: string, at: number): Piece => ({
    ...shape({
      form: '동그라미',
      ...{ x: x - 50, y: y - 50, w: 100, h: 100 },
      color,
      from: at,
      keys: [
        [at, { scale: color === colors.one ? (step * 0.94) / 100 : 0 }],
        [seconds, { scale: far / 100 }, 'both'],
      ],
    }),
    own: true,
  })
  const size = { w: columns * step, h: Math.ceil(count / columns) * step }
  return [
    part(
      'dots',
      { count, special: 1, columns, width: size.w, dotColor: colors.chart, accentColor: colors.one },
      { x: box.x, y: box.y, ...size, from: 0.2, fadeOut: 0 },
    ),
    ...swells(colors.one, colors, stage, grown),
  ]
}

function ring(value: number, place: Spot, colors: Colors, { seconds }: Here): Pieces {
  const size = place.w!
  return [
    part(
      'ring',
      {
        value,
        label: '',
        size,
        thickness: 18,
        time: 0.9,
        accentColor: colors.chart,
        trackColor: mix(`${colors.ground}ff`, `${colors.chart}ff`, 0.28).slice(0, 7),
      },
      {
        ...place,
        h: size,
        fadeOut: 0.1,
        keys: moved({ y: 0, scale: 1 }, { y: -size * 0.6, scale: 0.5 }, 0.4, 'both', seconds - 0.4),
      },
    ),
    ...rises(colors, seconds),
  ]
}
const rises = ({ next }: Colors, seconds: number): Pieces => [
  ground(next, { from: seconds - 0.4, keys: moved({ y: 178 }, { y: 0 }, 0.4, 'both', seconds - 0.4) }),
]

const fact = (name: string, index: number): TemplateScene<typeof slots> => ({
  name,
  seconds({ facts }) {
    const count = Math.min(3, facts.length)
    if (index >= count) return 0
    return b(12) / count + moreTime(facts[index]!, b(12) / count, b(1))
  },
  sounds: ({ say }) => soundsOf(factsOf(say)[index]!, numbersIn(say.values).length, index),
  pieces(stage) {
    const { say, at, seconds, ratio, H } = stage,
      fact = factsOf(say)[index]
    if (!fact) return []
    const colors = colorsOf(stage, index),
      { chart } = fact
    const large = !index && chart === 'bars'
    // Only two figures are narrow enough to fill the whole width at this size.
    const within = ems(fact.number + fact.unit) < 1.2 ? {} : { x: 5, w: 90 }
    const number = large
      ? at(
          { x: -5.8, w: 112, y: 2, size: 96, ...within },
          {
            f: { x: -3, w: 106, y: 0, size: 82, ...within },
            s: { x: 2, w: 94, y: 0, size: 62 },
            w: { x: 2, w: 102, y: 5, size: 90 },
          },
        )
      : at(
          { x: 5, w: 86, y: 4, size: 62 },
          { f: { y: 1, size: 52 }, s: { y: 0, size: 44 }, w: { x: 6, w: chart === 'none' ? 160 : 88, y: 7 } },
        )
    // Uses two lines if they aren't too long.
    const room = (size: number, least: number, most: number) =>
      Math.min(most, Math.max(least, ems(fact.said) * size * 0.56))
    const line = large
      ? at(
          { x: 8.8, r: 6, y: 101, size: 8, h: 32 },
          {
            f: { y: 84, w: 46, size: 7, h: 36 },
            s: { y: 67, w: 45, size: 6, h: 29 },
            w: { x: 108, y: 12, r: 5, h: 36 },
          },
        )
      : at(
          { x: 8.8, y: 68, size: 8, h: 28, w: room(8, 62, 85) },
          {
            f: { y: 54, size: 7, h: 20, w: room(7, 55, 85) },
            s: { y: 45, size: 6.4, h: chart === 'ring' ? 45 : 18, w: chart === 'ring' ? 39 : room(6.4, 46, 85) },
            w: { y: undefined, b: 9, w: 86, h: 22 },
          },
        )
    const place = large
      ? at({ x: 9, r: 9, b: 13, h: 30 }, { f: { x: 58, b: 9 }, s: { x: 56, b: 8, h: 26 }, w: { x: 108, b: 10, h: 36 } })
      : at(
          { x: 9, w: 82, y: 100, h: 68 },
          { f: { y: 78, h: 38 }, s: { y: 66, h: 28 }, w: { x: 101, w: 68, y: 12, h: 76 } },
        )
    const round = at(
      { x: 0, w: 100, y: 89 },
      { f: { x: 18, w: 89, y: 72 }, s: { x: 49, w: 76, y: 46 }, w: { x: 109, y: 0 } },
    )
    // Without a chart the words are lower.
    const low = chart === 'none' && ratio !== '16:9' ? 0.24 * H : 0
    const drawing = {
      bars: () => bars(numbersIn(say.values), place, colors, stage),
      dots: () => dots(fact.value, place, colors, stage),
      ring: () => ring(fact.value, round, colors, stage),
      none: () => rises(colors, seconds),
    }[chart]
    return [
      ground(colors.ground),
      figure(fact, { ...number, dy: low, color: colors.number, keys: moved({ y: 20 }, { y: 0 }, 0.6) }),
      text(fact.said, {
        ...line,
        ...(chart === 'none' && { dy: low, size: line.size * 1.2, h: 1.4 * line.h }),
        plain: true,
        leading: 125,
        strong: true,
        color: colors.text,
        accent: colors.text,
        comes: rise(0.5, { by: 4, lines: 0.09 }),
        from: 0.4,
      }),
      ...drawing(),
    ]
  },
})
function soundsOf({ chart }: Fact, bars: number, index: number): Cue[] {
  const first = index ? [] : [sound('sub-bass')]
  if (chart === 'bars') return [...first, ...Array.from({ length: bars }, (_, at) => sound('tick', barAt(at, bars)))]
  if (chart === 'dots') return [...first, sound('typing', 0.2, 'begins', 0.5), sound('pop', 1.05)]
  return chart === 'ring' ? [...first, sound('riser-short', 1, 'ends')] : first
}

export const numbers = template({
  id: 'numbers',
  name: '숫자로 보는 결과',
  about: '수 하나가 문장을 열고, 그 그래프가 자라서 다음 장면이 됩니다',
  ratio: '9:16',
  music: 'bgm:corporate',
  cover: '둘째 수',
  slots,
  scenes: [
    fact('첫 수', 0),
    fact('둘째 수', 1),
    fact('셋째 수', 2),
    {
      name: '모두',
      seconds: 3.08,
      sounds: [sound('impact'), sound('shimmer', b(2))],
      pieces(stage) {
        const { say, c, at, W, H, ratio } = stage,
          facts = factsOf(say),
          count = Math.max(1, facts.length),
          wide = ratio === '16:9'
        const size =
            at({ size: 48 }, { f: { size: 34 }, s: { size: 25 }, w: { size: 31 } }).size *
            (wide ? [1.25, 1.15, 1] : [1.6, 1.3, 1])[count - 1]!,
          foot = at({ b: 9 }, { f: { b: 5 }, s: { b: 5 }, w: { b: 9 } }).b
        const room = (wide ? W - 14 : H - 5 - foot - 17) / count
        const named = sizeFor(stacked(say.names.join(' ')), 15, 5.6) // next to the numbers, with one word per line
        return [
          ground(c.text),
          ...facts.flatMap((fact, index) => {
            const from = (b(1) / 2) * index,
              comes: Timing = { from, fadeIn: 0.2, keys: moved({ y: 10 }, { y: 0 }, 0.4, 'out', from) },
              small = { plain: true, color: c.background, leading: 125 }
            const top = 5 + index * room + (room - size) / 2
            return wide
              ? [
                  figure(fact, {
                    x: 7 + index * room,
                    w: room - 6,
                    y: 16,
                    size,
                    color: c.background,
                    skip: 2,
                    ...comes,
                  }),
                  text(say.names[index] ?? '', {
                    x: 8 + index * room,
                    w: room - 8,
                    y: 20 + size,
                    size: 6,
                    h: 18,
                    ...small,
                    ...comes,
                  }),
                ]
              : [
                  figure(fact, { x: 7, w: 70, y: top, size, color: c.background, skip: 2, ...comes }),
                  text(say.names[index] ?? '', {
                    x: 81,
                    w: 17,
                    b: H - top - size * 0.9,
                    h: size * 0.8,
                    size: named,
                    ...small,
                    ...comes,
                  }),
                ]
          }),
          emblem(say, c, {
            x: 9,
            b: foot,
            w: W - 17,
            size: 13,
            on: 'other',
            beside: { said: say.name, size: 6, gap: 3, plain: true, color: c.background },
            from: b(2),
            fadeIn: 0.3,
            skip: 1.1,
          }),
        ]
      },
    },
  ],
})
