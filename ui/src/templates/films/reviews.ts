// Postcards on a table. Each is shown by itself and then moves to the pile. In the end one card is turned over, and it
// is the viewer's.
import {
  beats,
  ofBrand,
  picture,
  rows,
  sound,
  template,
  upTo,
  words,
  type At,
  type Keyed,
  type TemplateScene,
  type Slots,
  type Stage,
  type State,
} from '../form'
import { ground, linesIn, moreTime, part, partOf, photo, shape, sizeFor } from '../pieces'
import { boxOf, type Box } from '../place'

const b = beats(78)
const most = 5

const slots = {
  reviews: upTo(
    most,
    rows(
      '후기',
      [
        '등대지기 할아버지가 손을 흔들어 주셨어요 | 민서',
        '아무것도 안 했는데 제일 좋았던 주말 | 도윤',
        '막배를 놓쳐도 괜찮은 섬 | 하은',
      ],
      '또 올게요 | 윤',
      '아이가 집에 오는 내내 등대 이야기만 해서 다음 달에 또 가기로 했습니다 | 서연 아버지',
    ),
  ),
  first: picture('첫 사진', 'light'),
  second: picture('둘째 사진', 'deck'),
  third: picture('셋째 사진', 'dusk'),
  fourth: picture('넷째 사진'),
  fifth: picture('다섯째 사진'),
  close: words('맺는 말', '다음은\n내 엽서', '고마워요', '여러분의 하루도\n들려주세요'),
  name: ofBrand.name,
  handle: ofBrand.handle,
  logo: ofBrand.logo,
} satisfies Slots
type Here = Stage<typeof slots>

const pictures = ['first', 'second', 'third', 'fourth', 'fifth'] as const
const count = ({ reviews }: { reviews: string[] }) => Math.min(most, reviews.length)
// A single card stays until the last chord.
const long = (at: number, all: number) => (at >= all ? 0 : b(all === 1 ? 5 : at < 2 ? 3 : 2))
const turns = [-4, 3, -2, 3.5, -3]

const photoAt = (at: At) =>
  at(
    { x: 9, y: 12, w: 80, h: 88 },
    { f: { x: 14, y: 4, w: 72, h: 70 }, s: { x: 18, y: -6, w: 64, h: 64 }, w: { x: 7, y: 7, w: 84, h: 84 } },
  )
const cardAt = (at: At) =>
  at({ x: 4, y: 92, w: 92, h: 50 }, { f: { y: 70, h: 46 }, s: { y: 50, h: 42 }, w: { x: 80, y: 36 } })

const said = (row = '') => row.split('|').map(part => part.trim())
// Without a picture, the words are by themselves and larger. Short texts are larger too, and long ones extend upwards.
function placeOf({ say, at, W, H }: Here, index: number, picture: boolean): Box & { size: number } {
  const usual = boxOf(picture ? cardAt(at) : { w: 92, h: 62 }, { W, H }),
    [text = '', who] = said(say.reviews[index]),
    room = usual.w - 13.2
  let size = Math.max(picture ? 8.9 : 12.4, sizeFor(text, room * 0.94, picture ? 13 : 18))
  // Letters have different widths, so a line that only just fits gets some extra space.
  const rows = (part: number) => linesIn(text, (room * part) / size)
  while (rows(0.95) > rows(1) && size > 8.4) size -= 0.05
  const high = () => 12 + Math.min(4, rows(0.95)) * size * 1.38 + (who ? size : 0)
  while (high() > H * 0.78) size -= 0.2
  const h = Math.max(usual.h, high())
  return { ...usual, size, h, y: usual.y - (h - usual.h) / (picture ? 1 : 2) }
}

// Returns the middle of a card on the pile, of which only a corner is in the picture, and its rotation.
function onPile({ W, H, ratio }: Here, index: number) {
  const [left, right] =
    ratio === '16:9'
      ? [
          { x: W - 10, y: -6 },
          { x: W - 34, y: H + 12 },
        ]
      : [
          { x: 16, y: H - 2 },
          { x: W - 18, y: H + 3 },
        ]
  return index % 2 ? { ...right!, turn: 11 } : { ...left!, turn: -14 }
}

// Arranges cards below one another, or in pairs in a wide picture.
function onTable(stage: Here, index: number, all: number, card: Box) {
  const { say, W, H, ratio } = stage
  const highest = Math.max(...pictures.slice(0, all).map((slot, at) => placeOf(stage, at, !!say[slot]).h))
  const scaleIn = (columns: number) =>
    Math.min(0.88, ((H - 4) / Math.ceil(all / columns) - 5) / highest, (W / columns - 6) / card.w)
  const columns = [1, 2, 3].reduce((best, one) => (scaleIn(one) > scaleIn(best) ? one : best)),
    lines = Math.ceil(all / columns),
    scale = scaleIn(columns),
    high = (H - 4) / lines,
    wide = W / columns
  const column = index % columns,
    line = Math.floor(index / columns),
    here = Math.min(columns, all - line * columns)
  const aside = columns === 1 ? [-1, 1, -0.8, 0.9, -1][index]! * Math.min(6, (W - scale * card.w) / 2 - 3) : 0
  const step = ratio === '9:16' ? Math.min(high, highest * scale + 7) : high
  return {
    x: W / 2 + (column - (here - 1) / 2) * wide + aside,
    y: H / 2 + (line - (lines - 1) / 2) * step,
    scale,
    turn: turns[index]!,
  }
}

// The card falls onto the photo, moves to the pile, and then next to the others. In the end one turns over and the rest
// leave.
function ways(stage: Here, index: number, card: Box, picture: boolean): Keyed[] {
  const { say, W, H, seconds, until } = stage,
    all = count(say),
    turn = turns[index]!,
    falls = picture ? b(index < 2 ? 1 : 0.5) : 0,
    together = until('모두'),
    end = until('맺음')
  const read = { x: 0, y: 2, scale: 1, turn }
  const keys: Keyed[] = [
    [falls, { x: 0, y: -8, scale: 1.25, turn: turn * -2.6, opacity: 0 }],
    [falls + 0.12, { opacity: 1 }, 'even'],
    [falls + 0.45, { ...read, y: 0 }, 'out'],
  ]
  if (!together) return [...keys, [seconds - 0.3, read, 'even'], [seconds, { y: H, turn: -turn }, 'in']]

  // Positions are given by the middle, while keys are relative to where the card is read.
  const away = (place: State): State => ({
    scale: 1,
    ...place,
    x: place.x! - card.x - card.w / 2,
    y: place.y! - card.y - card.h / 2,
  })
  const last = index === all - 1,
    start = together + index * 0.06 - (last ? 0.25 : 0.15),
    pile = away(onPile(stage, index)),
    lies = away(onTable(stage, index, all, card))
  keys.push(
    ...((last
      ? [[start, read, 'even']]
      : [
          [seconds - 0.35, read, 'even'],
          [seconds, pile, 'in'],
          [start, pile],
        ]) as Keyed[]),
    [start + 0.6, lies, 'out'],
    [end - 0.45, lies],
  )
  const middle = (all - 1) / 2
  if (index !== Math.floor(middle)) {
    const y = index > middle ? H * 1.1 : -H * 1.1 - 10
    return [...keys, [end, { ...lies, x: lies.x! + (index % 2 ? 30 : -30), y }, 'in']]
  }
  // It turns around its long side, so it gets narrower instead of lower.
  const wide = Math.min(1.15, (W - 10) / card.w),
    turned = { ...away({ x: W / 2, y: H / 2, turn: 0 }), scale: 0.02, stretch: wide / 0.02 }
  return [
    ...keys.map(([time, state, ease]): Keyed => [time, state.scale ? { ...state, stretch: 1 } : state, ease]),
    [end, turned, 'in'],
  ]
}

// `matters` is the important part of our picture, measured from its left.
const card = (name: string, index: number, matters = 0.5): TemplateScene<typeof slots> => ({
  name,
  seconds: say => {
    const usual = long(index, count(say))
    return usual && usual + moreTime(say.reviews[index]!, usual, b(1))
  },
  sounds: ({ say }) => [
    sound('whoosh-soft', 0.1, 'hits'),
    ...(say[pictures[index]!] && index < 2 ? [sound('pop-soft', b(1))] : []),
  ],
  pieces(stage) {
    const { say, c, at, W, H, seconds, until } = stage,
      media = say[pictures[index]!],
      [text = '', who = ''] = said(say.reviews[index]),
      { size, ...place } = placeOf(stage, index, !!media)
    const keys = ways(stage, index, place, !!media),
      photoKeys = photoWays(-turns[index]!, seconds, H, index ? 0 : 1),
      together = until('모두')
    return [
      index ? undefined : ground(c.second, { until: Infinity }),
      media ? shape({ ...photoAt(at), color: '#FFFFFF', label: '사진 테두리', keys: photoKeys }) : undefined,
      photo(media, { ...partOf(media, inner(boxOf(photoAt(at), { W, H })), matters), keys: photoKeys }),
      part(
        'word-card',
        { text, who, width: place.w, height: place.h, size },
        { ...place, label: text, above: 1, until: until('맺음') - seconds, fadeOut: 0, keys },
      ),
      // On the pile only a corner is visible, so nobody has to read half a word.
      together && index < count(say) - 1
        ? shape({
            ...place,
            round: 4,
            color: c.card,
            label: '엽서 귀퉁이',
            above: 1,
            from: seconds - 0.1,
            until: together - seconds + 0.05,
            fadeIn: 0.1,
            fadeOut: 0.1,
            keys: keys.filter(([time]) => time >= seconds - 0.35),
          })
        : undefined,
    ]
  },
})
const inner = ({ x, y, w, h }: Box) => ({ x: x + 3, y: y + 3, w: w - 6, h: h - 6 })
// The first photo is already there when the film starts.
const photoWays = (turn: number, seconds: number, H: number, opacity: number): Keyed[] => [
  [0, { y: -6, scale: 1.25, turn: turn * -2.4, opacity }],
  [0.12, { opacity: 1 }, 'even'],
  [0.45, { y: 0, scale: 1, turn }, 'out'],
  [seconds - 0.35, { y: 2, turn: turn + 0.4 }, 'even'],
  [seconds, { y: H + 10, turn: turn * -3 }, 'in'],
]

export const reviews = template({
  id: 'reviews',
  name: '후기 모음',
  about: '사진과 엽서가 책상에 한 장씩 떨어지고, 마지막 한 장이 뒤집혀 내 차례가 됩니다',
  ratio: '9:16',
  music: 'bgm:lofi',
  cover: '모두',
  slots,
  scenes: [
    card('첫 엽서', 0, 0.92),
    card('둘째', 1, 0.96),
    card('셋째', 2, 0.32),
    card('넷째', 3),
    card('다섯째', 4),
    {
      name: '모두',
      seconds: say => (count(say) > 1 ? b(3) : 0),
      sounds: [sound('zoom-out', 0, 'hits'), sound('pop', b(2))],
      pieces: () => [],
    },
    {
      name: '맺음',
      seconds: 2.54,
      sounds: [sound('impact', 0.75, 'hits', 0.5)],
      pieces: ({ say, c, before }) => [
        before ? undefined : ground(c.second),
        part('postcard-back', {
          title: say.close,
          rows: [say.name, say.handle].filter(Boolean).join('\n'),
          logo: say.logo,
          letter: [...say.name][0] ?? '',
        }),
      ],
    },
  ],
})
