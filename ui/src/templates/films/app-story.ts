// A dotted line runs through all pictures. Each picture continues it where the last one ended, and finally it surrounds
// the logo.
import {
  beats,
  ofBrand,
  picture,
  sound,
  template,
  words,
  type At,
  type Keyed,
  type Piece,
  type Slots,
  type Stage,
  type Timing,
} from '../form'
import { emblem, ems, fade, ground, moreTime, part, partOf, photo, rise, text } from '../pieces'

const b = beats(78)
const push = 0.4
const read = (said: string, usual = b(2)) => usual + moreTime(said, usual, b(1))

const slots = {
  leaves: words('떠남', '할머니가\n배를 탔다', '간다', '아들이 오늘 처음으로\n혼자 기차를 탔다'),
  deck: picture('첫 사진', 'deck'),
  asks: words('물음', '지금 어디쯤\n왔을까?', '어디?', '내릴 곳을\n지나치진 않았을까?'),
  answer: words('답', '18분 남았어요', '도착', '두 정거장 뒤에 내려요'),
  sea: picture('둘째 사진', 'aerial'),
  waits: words('기다림', '커피 한 잔은 되네', '음', '장 보고 와도 되겠네'),
  evening: picture('셋째 사진', 'keeper'),
  meets: words('만남', '저기 온다', '왔다', '문 앞에 와 있어요'),
  island: picture('넷째 사진', 'light'),
  name: ofBrand.name,
  logo: ofBrand.logo,
} satisfies Slots
type Here = Stage<typeof slots>

// ---- The line

// The height in % at which the line leaves each picture, and enters the next one.
const leavesAt = ({ ratio }: Here, scene = '') =>
  ({ 떠남: 84, 물음: 56, 기다림: ratio === '9:16' ? 58 : 66, 만남: 82 })[scene] ?? 76
const comesAt = (stage: Here) => leavesAt(stage, stage.before)

// `path` is in % of the picture.
function line({ W, H, c }: Here, media: string, path: string, { time, ...timing }: Timing & { time: number }): Piece {
  let count = 0
  const placed = path.replace(/-?[\d.]+/g, value => {
    const [size, low] = count++ % 2 ? [H, -H / 2] : [W, -W / 2]
    return `${Math.round((low + (Number(value) * size) / 100) * 100) / 100} `
  })
  return part(
    'basic-path',
    {
      path: placed,
      strokeColor: media ? '#FFFFFF' : c.mark,
      strokeWidth: 1.3,
      dash: 2.2,
      gap: 2.2,
      tip: '반듯하게',
      draw: time,
      shadow: media ? 45 : 0,
    },
    { label: '점선', ...timing },
  )
}

// ---- A picture that pushes out the previous one, together with everything on it

function pushed({ W, seconds, before }: Here, leaves: boolean, ...pieces: (Piece | undefined)[]) {
  const keys: Keyed[] = [
    ...(before
      ? ([
          [-push, { x: W }],
          [0, { x: 0 }, 'both'],
        ] as Keyed[])
      : []),
    ...(leaves
      ? ([
          [seconds - push, { x: 0 }],
          [seconds, { x: -W }, 'both'],
        ] as Keyed[])
      : []),
  ]
  return pieces.map(
    piece => piece && { from: before ? -push : 0, fadeOut: 0, ...piece, keys: [...(piece.keys ?? []), ...keys] },
  )
}

function back({ W, H, c, seconds }: Here, media: string, matters: number, bright = 1): Piece {
  const keys: Keyed[] = [
    [-push, { scale: 1.08 }],
    [seconds, { scale: 1 }, 'even'],
  ]
  return (
    photo(media, { ...partOf(media, { x: 0, y: 0, w: W, h: H }, matters), paper: c.paper, bright, keys }) ??
    ground(c.background)
  )
}

// A speech bubble, positioned from the top. It grows from its corner.
const bubble = (said: string, at: At, size: number, from: number, side = '왼쪽') =>
  said
    ? part(
        'bubble',
        { text: said, size: Math.max(6.6, Math.min(size, 84 / (ems(said) * 1.08 + 2))), side, place: '위' },
        {
          ...at(
            { dx: side === '왼쪽' ? 2 : 0, dy: 3 },
            { p: { dy: 4 }, f: { dy: -4 }, s: { dy: side === '왼쪽' ? 3 : -1 }, w: { dx: side === '왼쪽' ? 1 : -1 } },
          ),
          label: said,
          from,
        },
      )
    : undefined

const dot = ({ W, H }: Here, [x, y]: [number, number], size: number, color: string, timing: Timing, params = {}) =>
  part(
    'basic-shape',
    {
      shape: '동그라미',
      width: size,
      height: size,
      bgColor: color,
      enterKind: '튀어나오기',
      enterTime: 0.3,
      ...params,
    },
    { dx: (x * W) / 100 - W / 2, dy: (y * H) / 100 - H / 2, label: '자리', ...timing },
  )

export const appStory = template({
  id: 'app-story',
  name: '앱 이야기',
  about: '점선 하나가 사진에서 사진으로 이어지다가, 마지막에 로고를 감쌉니다',
  ratio: '1:1',
  music: 'bgm:lofi',
  cover: '물음',
  takes: '만남',
  slots,
  scenes: [
    {
      name: '떠남',
      seconds: ({ leaves }) => read(leaves, b(3)),
      needs: ['leaves'],
      sounds: [sound('pop-soft')],
      pieces(stage) {
        const { say, c, at, seconds, ratio } = stage,
          ink = say.deck ? '#FFFFFF' : c.mark
        return pushed(
          stage,
          true,
          back(stage, say.deck, { '9:16': 0.82, '4:5': 0.9, '1:1': 1, '16:9': 1 }[ratio]),
          line(stage, say.deck, 'M22 64C40 54 60 88 101 84', { time: seconds - push }),
          dot(stage, [22, 64], 5.2, ink, {}),
          bubble(say.leaves, at, 11, 0.1),
        )
      },
    },
    {
      name: '물음',
      seconds: ({ asks, answer }) => read(asks) + read(answer),
      needs: ['asks'],
      sounds: ({ say }) => [sound('bubble'), ...(say.answer ? [sound('ding', read(say.asks))] : [])],
      pieces(stage) {
        const { say, c, at, seconds } = stage,
          y = comesAt(stage),
          answers = read(say.asks)
        return pushed(
          stage,
          true,
          back(stage, say.sea, 0.5),
          line(stage, say.sea, `M-1 ${y}C8 ${y + 1} 9 91 16 87C28 80 38 68 50 52`, { time: answers + push }),
          line(stage, say.sea, 'M55 46C70 38 84 60 101 56', {
            from: answers,
            time: seconds - answers - push,
            opacity: 0.6,
          }),
          bubble(say.asks, at, 9, 0),
          say.answer
            ? part(
                'bubble',
                {
                  text: say.answer,
                  size: 6,
                  side: '오른쪽',
                  place: '아래',
                  round: true,
                  font: 'plain',
                  bgColor: c.accent,
                  textColor: c.onAccent,
                },
                { ...at({ dx: -1, dy: -3 }, { p: { dy: 0 }, f: { dy: 8 } }), label: say.answer, from: answers },
              )
            : undefined,
        )
      },
    },
    {
      name: '기다림',
      seconds: ({ waits }) => b(1) + read(waits),
      needs: ['waits'],
      sounds: [sound('pop-soft', b(1))],
      pieces(stage) {
        const { say, at, seconds, ratio } = stage,
          y = comesAt(stage),
          out = leavesAt(stage, '기다림')
        // The line passes behind the person who is waiting.
        const [from, to] = { '1:1': [20, 64], '4:5': [23, 80], '9:16': [37, 66], '16:9': [32, 58] }[ratio]
        return pushed(
          stage,
          true,
          back(stage, say.evening, { '9:16': 0.3, '4:5': 0.4, '1:1': 0.5, '16:9': 0.5 }[ratio]),
          ...(say.evening
            ? [
                line(stage, say.evening, `M-1 ${y}C${from! * 0.4} ${y - 1} ${from! * 0.7} 58 ${from} 58`, {
                  time: push + b(1),
                }),
                line(stage, say.evening, `M${to} ${out + 2}C${to! + 10} ${out + 4} 92 ${out} 101 ${out}`, {
                  from: b(1) + 0.2,
                  time: seconds - b(1) - 0.2 - push,
                }),
              ]
            : [line(stage, '', `M-1 ${y}C30 ${y - 4} 60 74 101 ${out}`, { time: seconds })]),
          bubble(say.waits, at, 9.8, b(1), '오른쪽'),
        )
      },
    },
    {
      name: '만남',
      seconds: ({ meets }) => b(2) + read(meets),
      needs: ['meets'],
      sounds: [sound('success', b(2))],
      pieces(stage) {
        const { say, c, at, W, H, seconds, ratio } = stage,
          y = comesAt(stage)
        const place: [number, number] = [ratio === '16:9' ? 73 : 57, 63.4],
          x = (part: number) => (part * place[0]) / 57
        const into: [number, number] = [(place[0] * W) / 100, (place[1] * H) / 100]
        // The camera moves towards the place until it fills the picture.
        const near = (piece?: Piece) =>
          piece && {
            ...piece,
            around: into,
            keys: [...(piece.keys ?? []), [seconds - 0.5, { scale: 1 }], [seconds, { scale: 3 }, 'in']] as Keyed[],
          }
        const hole = Math.hypot(Math.max(into[0], W - into[0]), Math.max(into[1], H - into[1]))
        return [
          ...pushed(
            stage,
            false,
            near(back(stage, say.island, { '9:16': 0.82, '4:5': 0.88, '1:1': 0.96, '16:9': 1 }[ratio], 0.88)),
            near(
              line(
                stage,
                say.island,
                `M-1 ${y}C${x(16)} ${y} ${x(22)} 74 ${x(40)} 70C${x(48)} 68 ${x(50)} 66 ${x(55)} 64`,
                {
                  time: push + b(2),
                },
              ),
            ),
          ),
          text(say.meets, {
            ...at(
              { x: 6, r: 4, b: 5, size: 22, h: 26 },
              { p: { b: 14, size: 30, h: 37 }, f: { size: 24, h: 30 }, w: { size: 22 } },
            ),
            color: say.island ? '#FFFFFF' : c.text,
            shadow: say.island ? 45 : 0,
            comes: rise(0.5, { by: 10 }),
            from: b(2),
            until: -0.3,
          }),
          dot(
            stage,
            place,
            6.8,
            c.accent,
            { from: b(2) - 0.05, fadeOut: 0 },
            { strokeWidth: 1.2, strokeColor: say.island ? '#FFFFFF' : c.text },
          ),
          dot(
            stage,
            place,
            2,
            c.background,
            {
              from: seconds - 0.5,
              fadeOut: 0,
              keys: [
                [seconds - 0.5, { scale: 0 }],
                [seconds, { scale: hole + 2 }, 'in'],
              ],
            },
            { enterKind: '없음' },
          ),
        ]
      },
    },
    {
      name: '맺음',
      seconds: 2.23,
      sounds: [sound('shimmer')],
      pieces(stage) {
        const { say, c, at, W, H } = stage
        const { size: middle } = at({ size: 41 }, { p: { size: 78 }, f: { size: 52 } }),
          round = 31,
          y = (leavesAt(stage, '만남') * H) / 100 - H / 2,
          foot = middle + round - H / 2,
          begin = -W / 2 - 20
        const path = `M${begin} ${y}C${begin / 2} ${y} ${-16} ${foot} 0 ${foot}A${round} ${round} 0 1 0 -0.1 ${foot}`
        return [
          part(
            'basic-path',
            { path, strokeColor: c.mark, strokeWidth: 1.3, dash: 2.2, gap: 2.2, tip: '반듯하게', draw: 0.9 },
            {
              label: '점선',
              around: [W / 2, middle],
              keys: [
                [0, { turn: 0 }],
                [2.23, { turn: 6 }, 'even'],
              ],
            },
          ),
          emblem(say, c, { size: 30, y: middle - 15, w: 54 }),
          text(say.name, { ...at({ b: 6, size: 13, h: 15 }, { p: { b: 38 } }), comes: fade(0.4), from: 0.35 }),
        ]
      },
    },
  ],
})
