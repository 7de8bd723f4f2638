// A price as long as the picture lies on its side. It rolls from scene to scene, and in the end all prices stand up and
// form a table.
import { contrast, readable } from '../../brand/contrast'
import {
  beats,
  ofBrand,
  rows,
  sound,
  template,
  upTo,
  words,
  type Keyed,
  type Piece,
  type TemplateScene,
  type Slots,
  type Stage,
  type State,
} from '../form'
import { emblem, ems, fade, ground, moreTime, part, rise, shape, sizeFor, text } from '../pieces'
import type { Spot } from '../place'

const b = beats(104),
  ending = 2.08 // the table can still be read then
const most = 8

const slots = {
  title: words('제목', '왕복 뱃삯', '표', '주말 공방 수강료'),
  prices: upTo(
    most,
    rows(
      '이름과 값',
      ['어른 | 28,000', '어린이 | 14,000', '섬 주민 | 무료'],
      '1인 | 0',
      '초등학생과 보호자 한 분 | 1,280,000',
    ),
  ),
  call: ofBrand.call,
  name: ofBrand.name,
  logo: ofBrand.logo,
} satisfies Slots
type Here = Stage<typeof slots>

interface Price {
  name: string
  price: string
  best: boolean
}
// The most popular price is marked with a star; otherwise it is the first.
function pricesOf({ prices }: Here['say']): Price[] {
  const all = prices.slice(0, most).map(row => {
    const said = row.replaceAll('*', '').trim(),
      [, name = '', price = ''] = said.match(/^(.*?)\s*\|\s*(.*)$/) ??
        said.match(/^(.+)\s(\S*\d\S*)$/) ?? ['', '', said]
    return { name, price, best: row.includes('*') }
  })
  if (!all.some(({ best }) => best) && all[0]) all[0].best = true
  return all
}
const isNumber = (price: string) => /\d/.test(price)

// ---- A single price

const grounds = ({ c }: Here) => [
  [c.accent, c.onAccent],
  [c.second, c.onSecond],
  [c.text, c.background],
]
// In a tall picture the digits lie on their side; otherwise they run along the bottom. They always fill the length,
// however many there are.
const lies = ({ ratio }: Here) => ratio === '9:16' || ratio === '4:5'
// One or two digits are too short for this, so they stand upright like a word.
const rolls = (stage: Here, price: string) => isNumber(price) && (!lies(stage) || ems(price) > 1.7)
function digitsAt(stage: Here, price: string) {
  const { W, H } = stage,
    long = (lies(stage) ? H : W) - 7
  const size = sizeFor(price, long * 1.07, 56),
    high = size * 1.1,
    above = /\p{Script=Hangul}/u.test(price) ? 0.47 : 0.37 // "원" is taller than digits
  const spot: Spot = { w: long + 0.12 * high, h: high }
  return lies(stage)
    ? { size, spot: { ...spot, dx: W / 2 - 3 - above * size }, turn: 90 }
    : { size, spot: { ...spot, dy: H / 2 - 3 - 0.52 * size } }
}
// The name stands beside lying digits, whose comma reaches furthest to the left.
const nameRoom = (stage: Here, price: string) => {
  const { size, spot } = digitsAt(stage, price)
  return Math.min(42, stage.W / 2 + (spot.dx ?? 0) - 0.55 * size - 10)
}
// Words are at the bottom.
function wordAt({ at, W }: Here, price: string) {
  const place = at({ x: 3, b: 4, size: 51 }, { f: { size: 50 }, s: { size: 50, b: 2 }, w: { x: 5, b: 3, size: 62 } })
  return { ...place, size: sizeFor(price, W - 6, isNumber(price) ? 90 : place.size) }
}
// The middle of the price.
function bigAt(stage: Here, price: string) {
  const { W, H } = stage
  if (rolls(stage, price)) {
    const { size, spot, turn = 0 } = digitsAt(stage, price)
    return { size, turn, x: W / 2 + (spot.dx ?? 0), y: H / 2 + (spot.dy ?? 0) }
  }
  const { x, b, size } = wordAt(stage, price)
  return { size, turn: 0, x: x + (ems(price) * size) / 2, y: H - b - 0.52 * size }
}

function big(stage: Here, index: number) {
  const { say } = stage,
    prices = pricesOf(say),
    { price = '' } = prices[index] ?? {},
    [, color = ''] = grounds(stage)[index]!
  // The last one moves into the table itself.
  const goes = index === Math.min(3, prices.length) - 1 ? { until: startOf(index), fadeOut: 0 } : {}
  if (!rolls(stage, price))
    return text(price, {
      ...wordAt(stage, price),
      r: 2,
      leading: 104,
      color,
      keys: [
        [0, { y: 60 }],
        [0.4, { y: 0 }, 'back'],
      ],
      ...goes,
    })
  const before = prices[index - 1]?.price ?? '',
    { size, spot, turn } = digitsAt(stage, price)
  return part(
    'counter',
    {
      value: price,
      from: isNumber(before) ? before : '0',
      words: '',
      way: '굴리기',
      time: index ? 0.5 : 0.6,
      size,
      accentColor: color,
    },
    { ...spot, turn, own: true, label: price, ...goes },
  )
}
// When a price leaves for its row.
const startOf = (index: number) => index * 0.05 - 0.15

const price = (name: string, index: number): TemplateScene<typeof slots> => ({
  name,
  seconds: say => (index >= say.prices.length ? 0 : b(say.prices.length === 1 ? 4 : index < 2 ? 3 : 2)),
  sounds: ({ say }) => {
    const { price = '' } = pricesOf(say)[index] ?? {}
    if (!isNumber(price)) return [sound('sub-bass', 0.1, 'hits')]
    return [...price.replace(/\D/g, '')].slice(0, 7).map((_, at) => sound('tick', 0.2 + at * 0.06, 'hits'))
  },
  pieces(stage) {
    const { say, at, H } = stage,
      [color = '', ink = ''] = grounds(stage)[index]!,
      { name = '', price = '' } = pricesOf(say)[index] ?? {}
    return [
      ground(color, {
        from: index ? -0.3 : 0,
        ...(index && {
          keys: [
            [-0.3, { y: H }],
            [0, { y: 0 }, 'both'],
          ],
        }),
      }),
      big(stage, index),
      text(say.title, {
        ...at({ x: 8, y: 8, w: 42, size: 6 }, { w: { w: 90 }, s: { w: 84 } }),
        rows: 1,
        plain: true,
        color: ink,
        opacity: 0.75,
        fadeOut: 0,
      }),
      text(name, {
        ...at(
          {
            x: 7.4,
            y: say.title ? 17.5 : 7,
            w: rolls(stage, price) ? nameRoom(stage, price) : 86,
            size: 14,
            h: rolls(stage, price) ? 60 : 32,
          },
          { f: { h: 46 }, s: { w: 86, h: 32 }, w: { w: 160, h: 20 } },
        ),
        leading: 110,
        color: ink,
        comes: fade(0.2),
      }),
    ]
  },
})

// ---- The table

// The positions of the rows, before and after the band has become the call to action.
function tableAt({ say, at, H, ratio }: Here) {
  const count = Math.max(2, Math.min(most, say.prices.length)),
    wide = ratio === '16:9'
  const open = at({ y: 46, h: 114 }, { f: { y: 28, h: 90 }, s: { y: 22, h: 75 }, w: { y: 0, h: 100 } })
  const closed = at({ y: 34, h: 84 }, { f: { y: 21, h: 69 }, s: { y: 18, h: 54 }, w: { y: 0, h: 100 } })
  const foot = wide
    ? { x: 0, y: H - 50, w: 72, h: 50 }
    : { x: 0, y: 0, w: 100, h: at({ h: 54 }, { f: { h: 33 }, s: { h: 26 } }).h }
  if (!wide) foot.y = H - foot.h
  // Without a title, the rows use its space.
  for (const rows of [open, closed]) if (!wide && !say.title) Object.assign(rows, { y: 8, h: rows.h + rows.y - 8 })
  return {
    x: wide ? 72 : 0,
    open: { y: open.y, h: open.h / count },
    closed: { y: closed.y, h: closed.h / count },
    foot,
  }
}

interface Sizes {
  room: number // between the edges of the lines
  price: number
  name: number
}
function table(stage: Here) {
  const { W } = stage,
    all = pricesOf(stage.say),
    { x, closed } = tableAt(stage),
    room = W - x - 18
  const price = Math.min(
    all.length > 2 ? 16 : 22,
    closed.h * 0.62,
    ...all.map(({ price }) => sizeFor(price, room * 0.58, 22)),
  )
  const sizes = { room, price, name: Math.min(6.4, closed.h * 0.5) }
  return all.flatMap((_, index) => row(stage, all, index, sizes))
}

function row(stage: Here, all: Price[], index: number, sizes: Sizes): (Piece | undefined)[] {
  const { c, H, ratio, seconds, until } = stage,
    { name, price, best } = all[index]!,
    { x, open, closed } = tableAt(stage),
    { room } = sizes
  const now = open.y + index * open.h,
    then = closed.y + index * closed.h,
    end = until('맺음'),
    start = startOf(index)
  const closes = (from: number, to: number): Keyed[] => [
    [end - 0.15, { y: 0 }],
    [end + 0.35, { y: to - from }, 'both'],
  ]
  // In a high row the name is above the price. In the end, both are in its middle.
  const beside = ratio === '16:9' || open.h < 26,
    middle = then + closed.h / 2,
    up = now + (beside ? open.h / 2 : 6 + sizes.name * 0.65),
    down = now + (beside ? open.h / 2 : open.h - 4 - sizes.price * 0.6)
  const told = (color: string, from: number, until: number) => [
    text(name, {
      x: x + 9,
      w: Math.max(room * 0.38, room - ems(price) * sizes.price - 6),
      h: Math.min(30, closed.h * 0.94), // a long name gets smaller instead of extending into the next row
      dy: up - H / 2,
      size: sizes.name,
      plain: true,
      align: 'left',
      color,
      from: Math.max(0.2, from),
      until,
      fadeIn: from === start ? 0.25 : 0,
      fadeOut: 0,
      keys: closes(up, middle),
    }),
    text(price, {
      r: 9,
      w: room * 0.7,
      h: 30,
      dy: down - H / 2,
      size: sizes.price,
      align: 'right',
      color,
      from,
      until,
      fadeOut: 0,
      keys: [
        [start, beginOf(stage, all, index, sizes, down)],
        [start + 0.6, { x: 0, y: 0, scale: 1, turn: 0 }, 'both'],
        ...closes(down, middle),
      ],
    }),
  ]
  const line = shape({
    x: x + 9,
    r: 9,
    y: now,
    h: 0.4,
    color: c.background,
    opacity: 0.22,
    label: '줄',
    from: best || all[index - 1]?.best || !index ? end : 0.3, // there are no lines on the band
    fadeIn: 0.3,
    until: Infinity,
    keys: closes(now, then),
  })
  // If letters for the background can't be read on the band, they change colour as it leaves.
  const same = !best || contrast(c.background, c.accent) >= readable
  return [
    then > 1 ? line : undefined,
    ...(same
      ? told(c.background, start, Infinity)
      : [...told(c.onAccent, start, -0.25), ...told(c.background, seconds - 0.25, Infinity)]),
  ]
}

// Starts where the price was shown. Those that have rolled away return from the right.
function beginOf(stage: Here, all: Price[], index: number, { room, price: size }: Sizes, y: number): State {
  const { W } = stage,
    { price } = all[index]!
  if (index > 2) return { x: W, y: 0, scale: 1, turn: 0 }
  const big = bigAt(stage, price),
    scale = big.size / size,
    aside = (room * 0.35 - (ems(price) * size) / 2) * scale, // the distance of its words from the middle of their box
    away = index === Math.min(3, all.length) - 1 ? 0 : W * (big.turn ? 0.7 : 1.05)
  return {
    x: big.x + away - (W - 9 - room * 0.35) - (big.turn ? 0 : aside),
    y: big.y - y - (big.turn ? aside : 0),
    scale,
    turn: big.turn,
  }
}

export const pricing = template({
  id: 'pricing',
  name: '가격표',
  about: '화면만 한 값이 누운 채 굴러 넘어가다가, 모두 일어서서 표가 됩니다',
  ratio: '9:16',
  music: 'bgm:corporate',
  cover: '표',
  slots,
  scenes: [
    price('첫 값', 0),
    price('둘째 값', 1),
    price('셋째 값', 2),
    {
      name: '표',
      seconds: ({ prices }) => b(4) + moreTime(prices.join(' '), b(4) + ending, b(1)),
      needs: ['prices'],
      sounds: [sound('whoosh-soft', 0.3, 'hits')],
      pieces(stage) {
        const { say, c, at, W, H, ratio, until } = stage
        const { x, open, foot } = tableAt(stage),
          end = until('맺음'),
          best = pricesOf(say).findIndex(({ best }) => best),
          row = { x, y: open.y + best * open.h, w: W - x, h: open.h }
        const third = say.prices.length > 2,
          closer = ratio === '4:5' ? { scale: 0.78, y: -1.5 } : { scale: ratio === '1:1' ? 0.9 : 1, y: 0 }
        const away = {
          x: foot.x + foot.w / 2 - row.x - row.w / 2,
          y: foot.y + foot.h / 2 - row.y - row.h / 2,
          width: foot.w,
          height: foot.h,
        }
        return [
          ground(c.text, {
            until: Infinity,
            from: third ? 0 : -0.3,
            ...(!third && {
              keys: [
                [-0.3, { y: H }],
                [0, { y: 0 }, 'both'],
              ],
            }),
          }),
          shape({
            ...row,
            color: c.accent,
            label: '띠',
            from: 0.2,
            until: Infinity,
            keys: [
              [0.2, { x: ratio === '16:9' ? W : -W, y: 0, width: row.w, height: row.h }],
              [0.6, { x: 0 }, 'out'],
              [end - 0.5, { x: 0, y: 0, width: row.w, height: row.h }],
              [end, away, 'both'],
            ],
          }),
          text(say.title, {
            ...at(
              { x: 9, r: 9, y: 13.2, size: 12 },
              { f: { y: 7 }, s: { y: 5, size: 10 }, w: { y: 10, w: 58, r: undefined } },
            ),
            h: ratio === '16:9' ? 36 : 15,
            color: c.background,
            until: Infinity,
            anchor: [0, 0],
            keys: [
              [end, { scale: 1, y: 0 }],
              [end + 0.5, closer, 'both'],
            ],
            comes: rise(0.4, { by: 4 }),
          }),
          ...table(stage),
        ]
      },
    },
    {
      name: '맺음',
      seconds: ending,
      sounds: [sound('success')],
      pieces(stage) {
        const { say, c, at, H, ratio, before } = stage,
          { foot } = tableAt(stage),
          wide = ratio === '16:9'
        const size = at({ size: 22 }, { f: { size: 16 }, s: { size: 16 }, w: { size: 16 } }).size
        return [
          ...(before ? [] : [ground(c.text), shape({ ...foot, color: c.accent })]),
          emblem(say, c, {
            size,
            on: 'accent',
            x: 9,
            ...(wide ? { y: foot.y + 7, w: 60, h: 38 } : { dy: foot.y + foot.h / 2 - H / 2, w: 82, h: foot.h - 9 }),
            beside: {
              said: say.call,
              ...(wide ? { size: 12, gap: 5.6, under: true } : { size: 14, gap: 4 }),
              color: c.onAccent,
            },
            from: 0.25,
            fadeIn: 0.2,
            skip: 0.2,
          }),
        ]
      },
    },
  ],
})
