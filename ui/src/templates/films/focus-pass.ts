// A piece of paper travels: a button becomes a ticket, the ticket becomes a list, and the remaining stub shows the
// logo.
import { beats, ofBrand, picture, rows, sound, template, upTo, words, type Keyed, type Slot, type Stage } from '../form'
import { contrast, readableOn } from '../../brand/contrast'
import {
  ems,
  fade,
  ground,
  linesIn,
  moreTime,
  part,
  partOf,
  photo,
  shape,
  sizeFor,
  text,
  together,
  wipe,
} from '../pieces'

const b = beats(120)
const paper = '#FBF4E6' // has the same colour in every brand

export const focusPass = template({
  id: 'focus-pass',
  name: '탑승권',
  about: '버튼이 탑승권이 되고, 탑승권은 준비물이 되고, 남은 쪽이 로고를 걸고 내려옵니다',
  ratio: '1:1',
  music: 'bgm:bright',
  cover: '탑승권',
  takes: '탑승권',
  slots: {
    when: words('질문 위의 말', '금요일 밤 11:40'),
    asks: words('질문', '토요일에\n뭐 해?', '어디?', '이번 휴가에는\n어디로 갈까?'),
    button: words('버튼', '섬에 가기', '가기', '지금 바로 떠나기'),
    from: words('떠나는 곳', '뭍', '집', '인천국제공항'),
    to: words('닿는 곳', '솔섬', '밭', '울란바토르'),
    date: words('날짜', '1월 10일 토요일', '내일', '2월 28일 금요일'),
    time: words('때', '06:10', '', '23:55'),
    seat: words('자리', '12가', '', '2층 14나'),
    sea: picture('배경', 'ferry'),
    leaves: words('출항', '첫 배가\n떠납니다', '간다', '마지막 기차가\n곧 들어옵니다'),
    place: words('내릴 곳', '솔섬\n북쪽 나루', '역', '국립해양박물관\n뒤편 선착장'),
    bag: words('준비물 위의 말', '가방에'),
    things: upTo(5, rows('준비물', ['신분증', '멀미약', '현금 조금'], '물', '갈아입을 옷 두 벌')),
    name: ofBrand.name,
    call: ofBrand.call,
    logo: ofBrand.logo,
  },
  scenes: [
    {
      name: '질문',
      seconds: ({ asks }) => read(asks),
      needs: ['asks'],
      sounds: [sound('typing', 0, 'begins')],
      pieces(stage) {
        const { say, at, seconds, until } = stage,
          turns = until('버튼')
        return [
          text(say.when, { ...at({ x: 7, y: 7 }, { p: { y: 14 } }), size: 4.6, plain: true, opacity: 0.65 }),
          button(stage, say.asks, turns, turns ? turns + b(2) : seconds),
        ]
      },
    },
    {
      name: '버튼',
      seconds: b(2),
      needs: ['button'],
      sounds: [sound('click', b(1), 'hits')],
      pieces: stage => (stage.before ? [] : [button(stage, '', 0.35, stage.seconds)]),
    },
    {
      name: '탑승권',
      seconds: b(4),
      needs: ['to'],
      sounds: ({ seconds }) => [sound('whoosh-soft'), sound('shutter', seconds - torn, 'hits')],
      pieces(stage) {
        const { say, H, seconds, until } = stage,
          sails = until('출항')
        return [
          sea(stage, seconds, after(until) - seconds),
          say.sea
            ? ground('#000000', { from: -0.2, until: sails ? 0.3 : 0, opacity: 0.28, fadeIn: 0.2, fadeOut: 0.5 })
            : undefined,
          part(
            'ticket',
            {
              from: say.from,
              to: say.to,
              date: say.date,
              time: say.time,
              seat: say.seat,
              size: 76,
              come: stage.before ? '펼쳐지기' : '내려앉기',
            },
            {
              until: sails ? 0.3 : 0,
              fadeOut: 0,
              above: 1,
              keys: [
                [seconds - torn, { tear: 0 }],
                [seconds, { tear: 100 }, 'even'],
                [seconds - 0.15, { y: 0 }],
                [seconds + 0.3, { y: -H }, 'in'],
              ],
            },
          ),
        ]
      },
    },
    {
      name: '출항',
      seconds: ({ leaves }) => read(leaves),
      needs: ['leaves'],
      sounds: [sound('whoosh-heavy')],
      pieces(stage) {
        const { say, c, at, before, seconds } = stage
        return [
          before === '탑승권' ? undefined : sea(stage, 0, seconds),
          // The sun sparkles behind the words.
          say.sea
            ? {
                ...shape({ x: -20, r: -20, b: -20, h: at({ h: 85 }, { p: { h: 105 } }).h, color: '#141018' }),
                ...{ look: { blur: 14 }, opacity: 0.55, fadeIn: 0.4, label: '그늘' },
              }
            : undefined,
          text(say.leaves, {
            ...at({ x: 6, r: 4, b: 5, size: 21, h: 50 }, { p: { b: 14 }, w: { size: 21 } }),
            leading: 110,
            color: say.sea ? '#FFFFFF' : c.text,
            shadow: say.sea ? 60 : 0,
            comes: wipe(0.6, { lines: 0.08 }),
            keys: [
              [0, { x: -6 }],
              [seconds, { x: 2 }, 'even'],
            ],
          }),
        ]
      },
    },
    {
      name: '지도',
      seconds: ({ place }) => read(place),
      needs: ['place'],
      sounds: [sound('pop', b(1), 'hits')],
      pieces: ({ say, at, before, seconds, until }) => [
        part(
          'island-map',
          {
            name: say.place,
            size: sizeFor(say.place, at({ w: 74 }, { w: { w: 80 } }).w, 18),
            time: before ? 0.9 : 0.5,
          },
          {
            from: before ? -0.4 : 0,
            fadeIn: before ? 0.4 : 0,
            fadeOut: 0,
            keys: until('준비물')
              ? [
                  [seconds - 0.4, { cover: 0 }],
                  [seconds, { cover: 100 }, 'both'],
                ]
              : [],
          },
        ),
      ],
    },
    {
      name: '준비물',
      seconds: ({ things }) => read(things.slice(0, 5).join(' ')),
      needs: ['things'],
      sounds: ({ say, seconds }) =>
        say.things.slice(0, 5).map((_, at) => sound('tick', at * pace(say.things, seconds))),
      pieces({ say, c, at, W, H, seconds }) {
        const line = at({ y: 23 }, { p: { y: 50 }, f: { y: 29 } }).y,
          ink = readableOn(paper, [c.background, c.text]),
          small = { y: line - 14.5, size: 6, plain: true, color: ink, opacity: 0.7, comes: fade(0.3) }
        const hole = { dx: undefined, y: line - 5, w: 10, h: 10, color: c.accent, form: '동그라미' }
        return together(
          {
            above: 1,
            fadeOut: 0,
            keys: [
              [seconds - 0.4, { y: 0 }],
              [seconds, { y: -H }, 'both'],
            ],
          },
          ground(paper),
          shape({ ...hole, x: -5, fadeIn: 0.2 }),
          shape({ ...hole, r: -5, fadeIn: 0.2 }),
          part(
            'basic-path',
            { path: `M${8 - W / 2} 0H${W / 2 - 8}`, strokeColor: ink, strokeWidth: 0.7, dash: 2, gap: 1.6, draw: 0.4 },
            { dy: line - H / 2, opacity: 0.4, label: '점선' },
          ),
          text(say.bag, { ...small, x: 9, r: 12 + 6 * ems(say.seat) }),
          text(say.seat, { ...small, r: 9 }),
          {
            ...part(
              'checklist',
              {
                rows: say.things.slice(0, 5).join('\n'),
                done: Math.max(1, Math.min(say.things.length, 5) - 1),
                every: pace(say.things, seconds),
                // The module only shrinks the text to half its size.
                size: Math.min(17, (1.5 * (W - 11)) / (1.1 + ems(say.things.slice(0, 5).join('\n')))),
                textColor: ink,
              },
              { x: 7, r: 4, y: line + 4, b: at({ b: 4 }, { p: { b: 30 } }).b, from: -0.1 },
            ),
            own: true,
            room: true,
          },
        )
      },
    },
    {
      name: '맺음',
      seconds: 2,
      sounds: [sound('success')],
      pieces: ({ say, c, at, before }) => [
        ground(c.accent, { from: before ? -0.4 : 0, fadeIn: before && before !== '준비물' ? 0.4 : 0 }),
        say.name || say.logo
          ? part('ticket-stub', {
              logo: say.logo,
              name: say.name,
              size: 66,
              // If a brand's background is as light as the paper, its logo doesn't need one.
              accentColor: contrast(c.background, paper) < 1.3 ? paper : c.background,
              ...at({ hang: 76 }, { p: { hang: 112 }, f: { hang: 94 } }),
            })
          : undefined,
        text(say.call, {
          ...at({ b: 8, size: 6.4 }, { p: { b: 30 } }),
          plain: true,
          weight: 600,
          color: c.onAccent,
          comes: fade(0.4),
          from: b(1),
        }),
      ],
    },
  ],
})

const torn = 0.4
const read = (said: string) => b(3) + moreTime(said, b(3), b(1))

// The cursor that types the text turns into the button. It is shown until the button has folded away.
function button({ say, ratio, seconds }: Stage<{ button: Slot<string> }>, asks: string, turns: number, folds: number) {
  const wide = ratio === '16:9',
    most = { '9:16': 5, '4:5': 4, '1:1': 3, '16:9': 2 }[ratio]
  let size = 25
  while (size > 12 && linesIn(asks, ((wide ? 164 : 86) - 0.2 * size) / size) > most) size -= 0.5
  const letters = asks.replace(/\s/g, '').length
  return part(
    'typed-button',
    {
      text: asks,
      label: say.button,
      every: Math.min(b(0.25), ((turns || seconds) - 0.55) / Math.max(1, letters)),
      turns,
      press: folds - b(1),
      folds: turns ? folds : 0,
      size,
      width: wide ? 130 : 90,
    },
    { until: folds - seconds, fadeOut: 0, above: 1 },
  )
}

// Returns when the scenes with the sea are over.
const after = (until: (scene: string) => number) => ['지도', '준비물', '맺음'].map(until).find(Boolean) ?? 0

// The sea is behind the ticket, dark and close; then the ship sails.
function sea({ say, c, W, H }: Stage<{ sea: Slot<string> }>, sails: number, more: number) {
  const keys: Keyed[] = [
    [-0.2, { scale: sails ? 1.5 : 1.32 }],
    [sails, { scale: sails ? 1.46 : 1.32, x: 0 }, 'even'],
    [sails + 0.6, { scale: 1.32 }, 'both'],
    [sails + more, { x: 8 }, 'even'],
  ]
  return photo(say.sea, {
    ...partOf(say.sea, { x: 0, y: 0, w: W, h: H }, 0.9),
    paper: c.paper,
    from: -0.2,
    fadeIn: 0.2,
    until: more,
    around: [W * 0.74, H * 0.98],
    keys,
  })
}

// Shows a line every half beat, which leaves time to read the last one.
const pace = (things: string[], seconds: number) =>
  Math.min(b(0.5), (seconds - 0.75) / Math.max(1, Math.min(5, things.length)))
