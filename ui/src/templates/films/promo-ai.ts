// A sunrise. At first the light is below the edge, and it climbs from scene to scene until the sun becomes the logo.
import { lightness } from '../../brand/contrast'
import { mix } from '../../kit/color/color'
import {
  beats,
  ofBrand,
  rows,
  sound,
  template,
  upTo,
  words,
  type Keyed,
  type Slot,
  type Slots,
  type Stage,
  type Timing,
} from '../form'
import { ems, fade, linesIn, moreTime, part, rise, shape, sizeFor, strike, text } from '../pieces'
import { boxOf, type Box } from '../place'

const b = beats(112)
const between = (a: string, b: string, part: number) => mix(`${a}ff`, `${b}ff`, part).slice(0, 7).toUpperCase()

// ---- The light: a single clip below all others, created by the first scene

const heights = { 입력창: 104, '코드 창': 98, 알림: 92, 요금: 86, 낱말: 78, 빛줄기: 66 } // % of the picture's height
const disc = 54
// the middle of the sun
const sunOf = ({ at }: Stage<Slots>) => at({ y: 36 }, { p: { y: 75 }, f: { y: 47 }, s: { y: 37 } }).y

function light(stage: Stage<Slots>, here: string) {
  const { c, H, before, until } = stage
  if (before) return undefined
  const pale = lightness(c.background) > 0.4
  const rises = until('로고'),
    breaks = until('빛줄기'),
    high = (100 * sunOf(stage)) / H
  const climbs = Object.entries(heights).flatMap(([scene, y]): Keyed[] =>
    until(scene) || scene === here ? [[until(scene), { top: y }, 'even']] : [],
  )
  const beams: Keyed[] = [
    [breaks, { beams: 0 }],
    [breaks + 0.4, { beams: 100 }, 'both'],
    [rises - 0.4, { beams: 100 }],
    [rises, { beams: 0 }, 'both'],
  ]
  const sun: Keyed[] = [
    [rises - 0.4, { top: 62, sun: 0 }, 'even'],
    [rises, { top: high, sun: disc + 3 }, 'both'],
    [rises + 0.3, { sun: disc }, 'both'],
  ]
  return part(
    'light',
    {
      climb: 0,
      top: high,
      sun: disc,
      // In a light design, the light has its own colour everywhere.
      ...(pale ? { bgColor: c.background, haloColor: between(c.accent, c.background, 0.6) } : { bgColor: c.deep }),
    },
    {
      label: '해돋이',
      until: Infinity,
      fadeOut: 0,
      keys: rises ? [...climbs, ...sun, ...(breaks || here === '빛줄기' ? beams : [])] : [],
    },
  )
}

const most = 4 // price plans

// ---- Objects that grow into the next one: their positions in each scene

const fieldOf = ({ at, W, H }: Stage<Slots>) =>
  boxOf(at({ y: 48, w: 109.8, h: 17 }, { p: { y: 82, w: 88 }, f: { y: 54, w: 88 }, s: { y: 44, w: 88 } }), { W, H })
const windowOf = ({ at, W, H }: Stage<Slots>) =>
  boxOf(at({ w: 117.8, y: 12, b: -8 }, { p: { w: 86, y: 34 }, f: { w: 86, y: 20 }, s: { w: 86 } }), { W, H })
function cardOf({ say, ratio, at, W, H }: Stage<{ answer: Slot<string> }>) {
  const w = ratio === '16:9' ? Math.min(164, Math.max(100, ems(say.answer) * 10 + 63)) : 88
  return boxOf(at({ y: 22, w, h: 52 }, { p: { y: 40, h: 86 }, f: { y: 18, h: 86 }, s: { y: 9, h: 80 } }), { W, H })
}
function turnSize({ say, ratio, at, W }: Stage<{ turning: Slot<string[]>; stays: Slot<string> }>) {
  const most = at({ size: 27 }, { p: { size: 30 }, f: { size: 24 }, s: { size: 19.5 } }).size,
    [turning, stays] = [ems(say.turning.join('\n')), ems(say.stays)]
  return Math.min(most, (W - 13) / (ratio === '16:9' ? turning + stays + 0.3 : Math.max(turning, stays)))
}
const middle = ({ y, h }: Box, { H }: { H: number }) => y + h / 2 - H / 2

export const promoAi = template({
  id: 'promo-ai',
  name: 'AI 앱 소개',
  about: '한마디를 적으면 빛이 장면마다 떠오르고, 마지막에 해가 로고가 됩니다',
  ratio: '16:9',
  music: 'bgm:tech',
  cover: '입력창',
  takes: '낱말',
  slots: {
    title: words('제목', '말하면, 떠납니다', '물어보세요', '사진을 올리면, 요리법이 나옵니다'),
    wish: words('부탁', '조용한 섬에서 하루 쉬고 싶어', '안녕', '냉장고에 두부랑 김치만 있는데 뭐 해 먹지?'),
    heard: upTo(
      6,
      rows(
        '알아들은 것',
        ['마음 = "조용히"', '배 = 첫배(06:10)', '방 = 창문(바다 쪽)', '할 일 = 없음'],
        '마음 = 조용히',
        '재료 = 두부 반 모(어제 산 것)',
      ),
    ),
    answer: words('답', '첫 배와 바다 쪽 방을\n잡아 두었어요', '됐어요', '두부김치 하나와\n김치전 셋을 찾았어요'),
    plans: upTo(
      most,
      rows(
        '요금',
        ['하루 | 0원', '한 달 | 4,900 | 섬 열두 곳, 첫 배 먼저', '한 해 | 39,000'],
        '무료 | 0',
        '팀 열 사람 | 1,290,000',
      ),
    ),
    turning: rows('도는 낱말', ['걷고', '쉬고', '먹고'], '쉬고', '돌아다니고'),
    stays: words('그대로 있는 말', '싶은 날', '날', '싶은 주말에는'),
    one: words('한마디', '한마디면', '지금', '말만 하세요'),
    name: ofBrand.name,
    call: ofBrand.call,
    logo: ofBrand.logo,
  },
  scenes: [
    {
      name: '입력창',
      seconds: ({ title, wish }) => b(6) + moreTime(`${title} ${wish}`, b(6), b(1)),
      needs: ['wish'],
      sounds: ({ seconds }) => [sound('typing', b(1), 'begins'), sound('click', seconds - b(1), 'hits')],
      pieces(stage) {
        const { say, at, H, seconds, until } = stage,
          field = fieldOf(stage)
        const gap = at({ y: 17 }, { p: { y: 23 }, f: { y: 13 }, s: { y: 11 } }).y
        const letters = [...say.wish].length,
          sent = seconds - b(1),
          speed = Math.max(1 / b(0.25), letters / (sent - 1.03))
        const long = ems(say.title),
          opens = until('코드 창') ? 0.2 - grows : 0
        return [
          light(stage, '입력창'),
          text(say.title, {
            ...(long > 10.5 ? { w: Math.min(stage.W - 12, long * 6.6) } : {}),
            b: H - field.y + gap,
            h: field.y - gap - 5,
            size: 10.5,
            leading: 122,
            comes: rise(0.6, { by: 5 }),
            until: opens,
          }),
          part(
            'field',
            {
              text: say.wish,
              width: field.w,
              ...at({ size: 5.6 }, { p: { size: 5.2 }, f: { size: 5.2 }, s: { size: 5.2 } }),
              delay: 0.35,
              speed,
              wait: sent - 0.6 - letters / speed,
              font: 'plain',
            },
            { dy: middle(field, stage), from: 0.2, until: opens },
          ),
        ]
      },
    },
    {
      name: '코드 창',
      seconds: b(4),
      needs: ['heard'],
      sounds: ({ say, seconds }) => say.heard.slice(0, 6).map((_, at) => sound('tick', at * pace(say.heard, seconds))),
      pieces(stage) {
        const { say, c, H, before, until, seconds } = stage,
          pane = windowOf(stage),
          { w: width, h: height } = pane
        const heard = say.heard.slice(0, 6)
        const from = (box: Box, up = 0) => ({
          y: middle(box, stage) - up - middle(pane, stage),
          width: box.w,
          height: box.h,
        })
        const open = (said: string, timing: Timing) =>
          part(
            'code-window',
            {
              text: said,
              every: pace(heard, seconds),
              delay: grows,
              size: lineSize(heard.join('\n'), width, H - Math.max(12, pane.y + 3)),
              width,
              height,
              bgColor: lightness(c.background) > 0.4 ? c.text : between(c.deep, '#000000', 0.42),
              font: 'plain',
            },
            { dy: middle(pane, stage), fadeOut: 0.15, ...timing },
          )
        return [
          light(stage, '코드 창'),
          until('알림')
            ? open('', {
                from: seconds - closes - 0.15,
                until: 0.05,
                skip: 1,
                keys: [
                  [seconds - closes, { y: 0, width, height }],
                  [seconds, from(cardOf(stage as never), 16), 'both'],
                ],
              })
            : undefined,
          open(heard.join('\n'), {
            from: -grows,
            until: until('알림') ? -closes : 0,
            fadeIn: 0.15,
            keys: [
              [-grows, before ? from(fieldOf(stage)) : { y: H, width, height }],
              [0, { y: 0, width, height }, 'both'],
            ],
          }),
        ]
      },
    },
    {
      name: '알림',
      seconds: ({ answer }) => b(4) + moreTime(answer, b(4), b(1)),
      needs: ['answer'],
      sounds: [sound('ding')],
      pieces(stage) {
        const { say, c, H, ratio, seconds, until } = stage,
          card = cardOf(stage),
          splits = until('요금'),
          pieces = say.plans.slice(0, most)
        return [
          light(stage, '알림'),
          ...(splits ? pieces : []).map((_, index) => {
            const across = ratio === '16:9',
              way = index - (pieces.length - 1) / 2,
              [w, h] = across ? [card.w / pieces.length, card.h] : [card.w, card.h / pieces.length],
              place = { x: card.x + (across ? index * w : 0), y: card.y + (across ? 0 : index * h), w, h }
            return shape({
              ...place,
              color: c.card,
              round: 4,
              label: '갈라진 카드',
              from: seconds - 0.45,
              keys: [
                [seconds - 0.4, { x: 0, y: 0 }],
                [seconds - 0.2, across ? { x: way * 7, y: 0 } : { x: 0, y: way * 5 }, 'out'],
                [seconds, { y: H - place.y + 4 }, 'in'],
              ],
            })
          }),
          part(
            'notice-card',
            {
              app: say.name,
              text: say.answer,
              logo: say.logo,
              ...(say.logo && { accentColor: c.background }),
              size: ratio === '16:9' ? 10 : Math.max(6.4, sizeFor(say.answer, 68, 12)),
              width: card.w,
              height: card.h,
            },
            { dy: middle(card, stage), from: -0.1, until: splits ? -0.4 : 0, fadeOut: splits ? 0.1 : 0.15 },
          ),
        ]
      },
    },
    {
      name: '요금',
      seconds: b(4),
      needs: ['plans'],
      sounds: [sound('whoosh-soft'), sound('pop', 0.35, 'hits')],
      pieces: stage => [
        light(stage, '요금'),
        part(
          'plans',
          {
            rows: stage.say.plans.slice(0, most).join('\n'),
            best: Math.ceil((Math.min(most, stage.say.plans.length) + 1) / 2),
            ...stage.at({ size: 13 }, { p: { size: 19 }, f: { size: 15 } }),
            leave: true,
          },
          { fadeOut: 0 },
        ),
      ],
    },
    {
      name: '낱말',
      seconds: b(4),
      needs: ['turning'],
      sounds: ({ seconds }) => Array.from({ length: Math.round(seconds / b(1)) }, (_, at) => sound('tick', b(at))),
      pieces(stage) {
        const { say } = stage
        return [
          light(stage, '낱말'),
          part(
            'wheel',
            {
              words: say.turning.join('\n'),
              rest: say.stays,
              every: b(1),
              size: turnSize(stage),
              leave: true,
            },
            { fadeOut: 0 },
          ),
        ]
      },
    },
    {
      name: '빛줄기',
      seconds: b(2),
      needs: ['one'],
      sounds: [sound('riser-short', b(2), 'ends')],
      pieces(stage) {
        const { say, at } = stage
        return [
          light(stage, '빛줄기'),
          text(say.one, {
            ...at(
              { dy: -1, size: 34, h: 80 },
              { p: { dy: 6, size: 25 }, f: { dy: 6, size: 25 }, s: { dy: 4, size: 25 } },
            ),
            leading: 110,
            comes: strike(0.4),
            until: -0.1,
          }),
        ]
      },
    },
    {
      name: '로고',
      seconds: 2.64,
      sounds: [sound('impact'), sound('shimmer', 0.2)],
      pieces(stage) {
        const { say, c, at, H } = stage,
          sun = sunOf(stage) - H / 2
        return [
          light(stage, '로고'),
          say.logo
            ? part(
                'logo',
                { logo: say.logo, words: false, size: 44, back: '동그라미', accentColor: c.background },
                { dy: sun, label: '로고' },
              )
            : text(say.name, { dy: sun, w: 44, h: 40, size: 13, color: c.onAccent, comes: fade(0.3) }),
          text(say.logo && say.name, {
            ...at({ b: 15, size: 13, h: 18 }, { p: { b: 44, size: 16 }, f: { b: 22 } }),
            comes: rise(0.5, { by: 4 }),
            from: 0.2,
          }),
          text(say.call, {
            ...(say.logo
              ? at({ b: 7, size: 5 }, { p: { b: 32, size: 6.4 }, f: { b: 12 }, s: { b: 6 } })
              : { dy: sun + disc / 2 + 13, size: 7 }),
            plain: true,
            comes: fade(0.4),
            from: 0.35,
          }),
        ]
      },
    },
  ],
})

// The window.
const grows = 0.45,
  closes = 0.4

// Shows a line every half beat, which leaves time to read it.
const pace = (heard: string[], seconds: number) =>
  Math.min(b(0.5), (seconds - 0.9) / Math.max(1, Math.min(6, heard.length)))

// Lines aren't broken as long as they are readable.
function lineSize(said: string, width: number, height: number): number {
  const count = (size: number) => linesIn(said, width / size - 2.3)
  let size = 10.4
  while (
    size > 4 &&
    ((count(size) * 1.62 + 2.8) * size > height || (size > 6.6 && count(size) > said.split('\n').length))
  )
    size -= 0.2
  return Math.round(size * 10) / 10
}
