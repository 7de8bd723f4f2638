// Three words on three beats, each as large as the screen. Then silence, and the reason.
import { beats, ofBrand, rows, sound, template, upTo, words, type TemplateScene, type Slots, type Stage } from '../form'
import { emblem, linesIn, moreTime, part } from '../pieces'

const b = beats(72),
  chord = 2.67 // how many seconds the last chord can be heard

// The music ends on an even beat, so the sentence is shown for one or two of them before the reason.
const most = 5
const quiet = ({ length }: string[]) => (Math.min(most, length) % 2 ? 1 : 2)

const slots = {
  words: upTo(most, rows('글', ['오늘', '배는', '쉼'], '쉼', '토요일')),
  reason: words(
    '까닭',
    '바람 14 m/s\n내일 아침에 다시 알립니다',
    '감기',
    '엘리베이터를 고치는 동안\n뒤쪽 계단을 이용해 주세요',
  ),
  name: ofBrand.name,
  logo: ofBrand.logo,
} satisfies Slots

const reasonAt = ({ at, ratio }: Stage<typeof slots>) => ({
  ...at({ r: 8, b: 9, h: 24, size: 5.8 }, { f: { b: 6, h: 18, size: 5 }, s: { b: 6, h: 16, size: 5 } }),
  w: ratio === '16:9' ? 82 : 83.3,
})
// The words leave more space for a reason that fills its place.
function footOf(stage: Stage<typeof slots>) {
  const { b, h, w, size } = reasonAt(stage),
    { say, ratio } = stage
  const beside = w - 16 // without the logo
  return linesIn(say.reason, beside / size) > 2 ? b + h + 3 : ratio === '9:16' || ratio === '16:9' ? 30 : 24
}

const beat = (
  name: string,
  at: number,
  pieces: TemplateScene<typeof slots>['pieces'] = () => [],
): TemplateScene<typeof slots> => ({
  name,
  seconds: say => (say.words[at] ? b(1) : 0),
  sounds: [sound('sub-bass', 0, 'hits', 0.35)],
  pieces,
})

export const notice = template({
  id: 'notice',
  name: '알림',
  about: '화면만 한 낱말이 박자마다 하나씩 나오고, 조용해지면 까닭을 말합니다',
  ratio: '9:16',
  music: 'bgm:calm',
  cover: '까닭',
  slots,
  scenes: [
    beat('첫 말', 0, stage => [
      part(
        'big-letters',
        {
          words: stage.say.words.slice(0, most).join('\n'),
          every: b(1),
          gather: true,
          wordSize: stage.at({ size: 41 }, { f: { size: 30 }, s: { size: 23 }, w: { size: 40 } }).size,
          foot: footOf(stage),
          bgColor: stage.c.onAccent,
        },
        { until: Infinity },
      ),
    ]),
    beat('둘째 말', 1),
    beat('셋째 말', 2),
    beat('넷째 말', 3),
    beat('다섯째 말', 4),
    {
      name: '까닭',
      seconds: say => b(quiet(say.words)) + chord + moreTime(say.reason, chord, b(1)),
      sounds: ({ say }) => [sound('ding', b(quiet(say.words)))],
      pieces(stage) {
        const { say, c } = stage,
          from = b(quiet(say.words)),
          { size, ...place } = reasonAt(stage)
        return [
          emblem(say, c, {
            ...place,
            size: 13,
            on: 'accent',
            beside: { said: say.reason, size, gap: 3, plain: true, weight: 500, color: c.onAccent },
            from,
            fadeIn: 0.4,
            skip: 1.1,
          }),
        ]
      },
    },
  ],
})
