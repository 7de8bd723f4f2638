// The line that crosses out the old way tilts, opens like a blade and reveals the new one.
import {
  beats,
  ofBrand,
  sound,
  template,
  words,
  type Keyed,
  type Slot,
  type Slots,
  type Stage,
  type State,
  type Timing,
} from '../form'
import { emblem, fade, ground, moreTime, moved, part, pop, rise, shape, sizeFor, text, together } from '../pieces'
import type { Size } from '../place'
import { secondsIn } from '../times'

const slow = beats(96),
  fast = beats(120)

const timed = ({ took, takes }: { took: string; takes: string }) => secondsIn(took) > 0 && secondsIn(takes) >= 0

// ---- The edge: one long sheet, which looks like a line while it is thin

const thin = 8,
  long = 300
type Place = [x: number, y: number]
// Its upper side passes through two points.
const edge = ({ W, H }: Size, from: Place, to: Place, thick = long): State => ({
  x: (from[0] + to[0]) / 2 - W / 2,
  y: (from[1] + to[1]) / 2 - H / 2,
  turn: (Math.atan2(to[1] - from[1], to[0] - from[0]) * 180) / Math.PI,
  scale: 1,
  stretch: thick / thin,
})
// From the left to the right side, or from bottom to top in a wide picture.
const across = (size: Size, from: number, to: number): State =>
  size.W > size.H
    ? edge(size, [(size.W * from) / 100, size.H], [(size.W * to) / 100, 0])
    : edge(size, [0, (size.H * from) / 100], [size.W, (size.H * to) / 100])

const scenes = ['긋기', '뒤집기', '길이', '맺음']
// A single sheet for all scenes, created by the first one. Its position is different in each, and it moves around the
// cuts.
function sheet(
  { c, W, H, ratio, until, before }: Pick<Stage<Slots>, 'c' | 'W' | 'H' | 'ratio' | 'until' | 'before'>,
  scene: string,
) {
  if (before && scenes.includes(before)) return undefined
  const size = { W, H },
    wide = ratio === '16:9',
    tall = ratio === '9:16'
  const middle = wide ? 52 : ratio === '4:5' ? 66 : tall ? 74 : 52,
    slope = Math.tan((26 * Math.PI) / 180) * (W / 2)
  const stroke = edge(size, [0, middle + slope], [W, middle - slope], thin)
  const states: Record<string, State> = {
    긋기: stroke,
    뒤집기: wide ? across(size, 42, 56) : tall ? across(size, 52, 38) : across(size, 54, 40),
    길이: wide ? across(size, -30, -16) : across(size, -8, -22),
    맺음: wide ? across(size, 56, 70) : across(size, 80, tall ? 66 : 68),
  }
  const gone = wide ? across(size, 102, 116) : across(size, 116, 102),
    away = { ...stroke, x: stroke.x! - 1.3 * W, y: stroke.y! + 2.6 * slope }
  const keys: Keyed[] =
    scene === '긋기'
      ? [
          [drawn, away],
          [drawn + 0.28, stroke, 'in'],
        ]
      : [
          [0, gone],
          [0.4, states[scene]!, 'both'],
        ]
  let now = states[scene]!
  for (const name of scenes.slice(scenes.indexOf(scene) + 1)) {
    const at = until(name)
    if (!at) continue
    const [begins, ends] = name === '길이' ? [at - 0.3, at] : [at - 0.2, at + 0.25]
    keys.push([begins, now], [ends, states[name]!, 'both'])
    now = states[name]!
  }
  return {
    ...shape({ color: c.accent, dx: 0, w: long, y: H / 2, h: thin, until: Infinity, label: '금', keys }),
    own: true,
    around: [W / 2, H / 2] as Place,
  }
}
const drawn = 4 / 30 // slightly after the beat

// The name of the old way, from when it is crossed out.
const before = ({ say, c, at }: Pick<Stage<{ then: Slot<string> }>, 'say' | 'c' | 'at'>, timing: Timing) =>
  text(say.then, {
    ...at({ x: 9, r: 5, y: 11 }, { f: { y: 8 }, s: { y: 6 }, w: { y: 9, r: 96 } }),
    size: 6,
    plain: true,
    color: c.text,
    opacity: 0.65,
    comes: fade(0.2),
    ...timing,
  })

export const compare = template({
  id: 'compare',
  name: '전과 뒤',
  about: '예전 일을 지운 금이 칼날처럼 열리고 새 방법이 들어옵니다',
  ratio: '9:16',
  music: { 예전: 'bgm:tension:30', 뒤집기: 'bgm:bright' },
  cover: '뒤집기',
  slots: {
    old: words('예전', '전화 세 통', '줄서기', '종이 서류 다섯 장 쓰기'),
    then: words('예전 앞에 붙는 말', '예전에는'),
    fresh: words('이제', '한 번\n누르기', '끝', '앱에서 사진\n한 장 찍기'),
    now: words('이제 앞에 붙는 말', '이제는'),
    took: words('걸린 시간', '12분', '1일', '2시간 30분'),
    takes: words('지금 시간', '10초', '0초', '45분'),
    call: { ...ofBrand.call, label: '맺는 말' },
    name: ofBrand.name,
    logo: ofBrand.logo,
  },
  scenes: [
    {
      name: '예전',
      seconds: ({ old }) => slow(4) + moreTime(old, slow(6), slow(1)), // it is still shown in the next scene
      needs: ['old'],
      sounds: ({ seconds }) =>
        Array.from({ length: Math.round(seconds / slow(1)) }, (_, at) => sound('tick', slow(at))),
      pieces({ say, c, at, W, H, ratio, seconds, until }) {
        const size = sizeFor(say.old, W - 11, ratio === '16:9' ? 30 : 21),
          struck = until('긋기') + drawn
        const layout = at(
          { y: 24, size: 43 },
          { f: { y: 20, size: 43 }, s: { y: 18, size: 34 }, w: { y: 28, size: 38 } },
        )
        const small = at({ y: 24, size: 15 }, { f: { y: 17, size: 14 }, s: { y: 15.5, size: 13 }, w: { y: 22 } })
        return [
          ground(c.deep),
          part(
            'repeat',
            {
              text: say.old,
              size,
              leading: 120,
              rows: 2 * Math.ceil(H / size / 2.4) + 1,
              drift: 8,
              accentColor: c.text,
              textColor: c.text,
              near: seconds - 0.3,
              nearSize: layout.size,
              nearTop: layout.y,
              far: until('뒤집기') && until('뒤집기') - 0.2,
              farSize: small.size,
              farTop: small.y,
            },
            {
              until: (until('길이') || until('맺음')) - seconds,
              fadeOut: 0,
              keys: [
                [struck, { opacity: 1 }],
                [struck + 0.28, { opacity: 0.5 }, 'even'],
              ],
            },
          ),
        ]
      },
    },
    {
      name: '긋기',
      seconds: slow(2),
      needs: ['old'],
      sounds: [sound('swish-fast', drawn + 0.14, 'hits'), sound('tape-stop', drawn + 0.28)],
      pieces: stage => [
        // The background is below the words, which started in the previous scene.
        ground(stage.c.deep, { above: -1 }),
        before(stage, { until: stage.until('길이') || stage.until('맺음') }),
        sheet(stage, '긋기'),
      ],
    },
    {
      name: '뒤집기',
      seconds(say) {
        const usual = fast(timed(say) ? 3 : 6)
        return usual + moreTime(say.fresh, usual, fast(1))
      },
      needs: ['fresh'],
      sounds: [sound('impact', 0, 'hits')],
      pieces(stage) {
        const { say, c, at, W } = stage
        const words = at(
          { x: 8.3, r: 5, y: 116, size: 23, h: 58 },
          { f: { y: 78, size: 18, h: 45 }, s: { y: 63, size: 14, h: 35 }, w: { x: 97, r: 5, y: 35, h: 60 } },
        )
        return [
          ground(c.deep, { above: -1 }),
          sheet(stage, '뒤집기'),
          text(say.now, {
            x: words.x! + 0.7,
            y: words.y! - at({ size: 8 }, { f: { size: 7 }, s: { size: 7 } }).size,
            w: W - words.x! - 5,
            size: 6,
            plain: true,
            color: c.onAccent,
            comes: fade(0.2),
            from: 0.1,
          }),
          text(say.fresh, {
            ...words,
            size: Math.max(0.6 * words.size, sizeFor(say.fresh, W - words.x - 9, words.size)),
            leading: 122,
            color: c.onAccent,
            comes: rise(0.45, { by: 10, lines: 0.08 }),
            from: 0.1,
          }),
        ]
      },
    },
    {
      name: '길이',
      seconds: say => (timed(say) ? fast(3) : 0),
      sounds: [sound('whoosh-soft', 0.2, 'hits'), sound('pop', fast(1), 'hits')],
      pieces(stage) {
        const { say, c, W, H, ratio, seconds } = stage,
          wide = ratio === '16:9',
          [was, is] = [secondsIn(say.took), secondsIn(say.takes)]
        // Both areas are true to scale, with space for the new time next to them.
        const { size, gap, room } = {
          '9:16': { size: 44, gap: 9, room: 59 },
          '4:5': { size: 38, gap: 6, room: 50 },
          '1:1': { size: 29, gap: 4, room: 40 },
          '16:9': { size: 31, gap: 5, room: 66 },
        }[ratio]
        const whole = wide ? W : H,
          unit = (whole - gap - room) / (was + is),
          old = was * unit,
          fresh = Math.max(0.6, is * unit),
          left = old + gap + fresh
        const flat = wide ? { y: 0, h: H } : { x: 0, w: W },
          lies = (from: number, length: number) => (wide ? { x: from, w: length } : { y: from, h: length })
        const hidden = wide ? { x: -old } : { y: -old },
          shown = wide ? { x: 0 } : { y: 0 }
        const falls: Timing = {
          fadeOut: 0,
          keys: [
            [0, hidden],
            [0.5, shown],
            [seconds - 0.3, shown],
            [seconds, hidden, 'in'],
          ],
        }
        const inside = wide ? old - 12 : W - 14,
          high = wide ? H : old
        return [
          sheet(stage, '길이'),
          ...together(
            falls,
            shape({ ...flat, ...lies(0, old), color: c.deep }),
            text(say.then, { x: 8, y: 8, w: inside, size: 6, plain: true, color: c.text, opacity: 0.65 }),
            text(say.took, {
              x: 7,
              y: 15,
              w: inside + 2,
              size: sizeFor(say.took, inside, Math.min(38, high - 20)),
              leading: 110,
              color: c.text,
            }),
          ),
          shape({
            ...flat,
            ...lies(old + gap, fresh),
            color: c.onAccent,
            from: fast(1),
            fadeOut: 0.15,
            keys: moved(wide ? { x: 8 } : { y: 8 }, shown, 0.2, 'back', fast(1)),
          }),
          text(say.takes, {
            ...(wide ? { x: left + 4, w: W - left - 6, b: 4 } : { x: 6, r: 4, y: left + 1, h: H - left - 3 }),
            size: sizeFor(say.takes, wide ? W - left - 11 : W - 12, size),
            leading: 110,
            color: c.onAccent,
            comes: pop(0.2),
            from: fast(1),
          }),
        ]
      },
    },
    {
      name: '맺음',
      seconds: 2.25,
      sounds: [sound('success', 0, 'hits')],
      pieces(stage) {
        const { say, c, at } = stage
        const mark = at(
          { x: 8, y: 11, w: 44, h: 44 },
          { f: { y: 7, w: 34, h: 34 }, s: { y: 6, w: 26, h: 26 }, w: { y: 9, w: 40, h: 40 } },
        )
        return [
          sheet(stage, '맺음'),
          emblem(say, c, {
            ...mark,
            size: mark.w,
            w: 70,
            from: 0.15,
            keys: moved({ y: 6 }, { y: 0 }, 0.5, 'out', 0.15),
          }),
          text(say.name, {
            ...at(
              { x: 7, r: 4, y: 64, size: 21, h: 48 },
              {
                f: { y: 47, size: 19, h: 36 },
                s: { y: 36, size: 17, h: 33 },
                w: { y: undefined, b: 7, w: 94, size: sizeFor(say.name, 86, 21), h: 48 },
              },
            ),
            comes: rise(0.5, { by: 6 }),
            from: 0.3,
          }),
          text(say.call, {
            ...at(
              { x: 8, r: 5, b: 9, size: 15, rows: 1 },
              { f: { b: 5, size: 12 }, s: { b: 4, size: 10 }, w: { x: 114, r: 6, b: 8, size: 12 } },
            ),
            color: c.onAccent,
            comes: rise(0.5, { by: 4 }),
            from: 0.55,
          }),
        ]
      },
    },
  ],
})
