// A chest of drawers. Each drawer that opens closes the others, and in the end all are open and form a list.
import {
  beats,
  ofBrand,
  picture,
  rows,
  sound,
  template,
  upTo,
  words,
  type Piece,
  type TemplateScene,
  type Stage,
} from '../form'
import { drop, emblem, lines, moreTime, part, sizeFor, text } from '../pieces'

const b = beats(120),
  usual = b(4)

const slots = {
  title: words('제목', '섬에\n가기\n전에', '김장', '처음 텃밭을\n가꾸는\n분께'),
  tips: upTo(
    5,
    rows(
      '팁',
      [
        '현금을 챙기세요 | 섬에는 은행이 없습니다',
        '첫 배를 타세요 | 06:10, 자리가 넉넉합니다',
        '막배를 확인하세요 | 바람이 세면 일찍 떠납니다',
      ],
      '쉬세요',
      '씨앗은 하룻밤 물에 불려 두세요 | 껍질이 두꺼운 콩과 호박은 이틀',
    ),
  ),
  photo1: picture('첫째 사진'),
  photo2: picture('둘째 사진'),
  photo3: picture('셋째 사진'),
  photo4: picture('넷째 사진'),
  photo5: picture('다섯째 사진'),
  name: ofBrand.name,
  logo: ofBrand.logo,
}
type Here = Stage<typeof slots>

// All drawers are open equally long.
const each = ({ tips }: Here['say']) => usual + Math.max(0, ...tips.map(tip => moreTime(tip, usual, b(1))))

const names = ['하나', '둘', '셋', '넷', '다섯']
const pictures = ['photo1', 'photo2', 'photo3', 'photo4', 'photo5'] as const

// All drawers are a single object, from the first scene to the end.
function chest({ say, at }: Here): Piece | undefined {
  const count = Math.min(names.length, say.tips.length),
    closed = say.title ? usual : 0
  if (!count) return undefined
  const params = {
    rows: say.tips.slice(0, count).join('\n'),
    closed,
    every: each(say),
    size: at({ size: 18.5 }, { f: { size: 14.5 }, s: { size: 11.5 }, w: { size: 14.5 } }).size,
    ...Object.fromEntries(pictures.map((slot, index) => [`image${index + 1}`, say[slot]])),
  }
  return part('drawers', params, { from: -closed - count * each(say), above: 1 })
}

const drawer = (name: string, index: number): TemplateScene<typeof slots> => ({
  name,
  seconds: say => (say.tips[index] ? each(say) : 0),
  sounds: [sound('whoosh-soft', 0.2, 'hits')],
  // The chest draws this picture, but the field for it belongs to the scene where it is visible.
  pieces({ say }) {
    void say[pictures[index]!]
    return []
  },
})

export const tips = template({
  id: 'tips',
  name: '세 가지 팁',
  about: '서랍이 하나씩 열려 앞의 것을 밀어 닫고, 끝에는 모두 펼쳐져 목록이 됩니다',
  ratio: '9:16',
  music: 'bgm:bright',
  cover: '하나',
  slots,
  scenes: [
    {
      name: '제목',
      seconds: ({ title }) => (title ? usual : 0),
      sounds: [0.05, 0.15, 0.25].map(at => sound('pop-soft', at)),
      pieces({ say, at, W, H, ratio }) {
        const count = Math.min(names.length, say.tips.length),
          wide = ratio === '16:9'
        const closed = count * (wide ? 20 : ratio === '9:16' ? 14 : 12)
        const { size, x, y } = at(
          { x: 6, y: 6, size: 41 },
          { f: { y: 4, size: 27 }, s: { y: 5, size: 26 }, w: { y: 2, size: 29 } },
        )
        const title = ratio === '1:1' ? say.title.replace('\n', ' ') : say.title,
          w = W - x - (wide ? closed + 4 : 4),
          h = H - y - (wide ? 4 : closed + 2)
        return [
          text(title, {
            ...{ x, y, w, h },
            // Short titles are larger.
            size: Math.max(size, Math.min(h / lines(title).length / 1.04, sizeFor(title, w - 2, 1.5 * size))),
            leading: 104,
            comes: drop(0.45, { by: 12, lines: 0.1 }),
            until: 0.4,
            fadeOut: 0,
          }),
        ]
      },
    },
    ...names.map(drawer),
    {
      name: '모두',
      seconds: 4,
      sounds: [sound('ding', b(4))],
      pieces(stage) {
        const { say, c, ratio } = stage
        // Next to the first tip, or below low rows.
        const mark =
          ratio === '16:9'
            ? { x: 9, b: 7, w: 15 }
            : ratio === '9:16' && say.tips.length < 4
              ? { r: 6, y: 18, w: 15 }
              : { r: 6, b: 4, w: 11 }
        return [
          chest(stage),
          emblem(say, c, {
            ...mark,
            above: 1,
            size: mark.w,
            w: 55,
            from: b(4),
            fadeIn: 0.2,
          }),
        ]
      },
    },
  ],
})
