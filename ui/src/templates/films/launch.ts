// The camera moves away from a button: it is on a screen, the screen belongs to a phone, and the phone is an app's
// icon.
import { type At, beats, ofBrand, picture, sound, template, words } from '../form'
import { emblem, ems, fade, moreTime, moved, part, photo, rise, sizeFor, stacked, strike, text } from '../pieces'
import { boxOf } from '../place'

const b = beats(140)
// Short dates have one word per line.
const inLines = (date: string) => (date.split(/\s+/).length < 4 ? stacked(date) : date)
const frame = 1.8 // the phone's frame

export const launch = template({
  id: 'launch',
  name: '앱 출시 예고',
  about: '버튼 하나에서 점점 물러나 화면, 휴대폰, 앱 아이콘이 드러납니다',
  ratio: '9:16',
  music: 'bgm:hype',
  cover: '공개',
  slots: {
    button: words('버튼', '자리 고르기', '사기', '지금 바로 예약하기'),
    screen: picture('화면 사진', 'isle'),
    date: words('날짜', '1월 10일', '오늘', '2월 28일 금요일'),
    title: words('제목', '솔섬행,\n열립니다', '시작', '우리 동네 도서관 앱,\n문을 엽니다'),
    name: ofBrand.name,
    logo: ofBrand.logo,
  },
  scenes: [
    {
      name: '버튼',
      seconds: b(3),
      needs: ['button'],
      sounds: [sound('sub-bass', 0, 'hits', 0.35), sound('whoosh-reverse', b(3), 'ends', 0.4)],
      pieces({ say, c, at, W, H, ratio, seconds, until }) {
        const place = at(
            { x: 9, r: 9, b: 12, h: 25 },
            { f: { b: 7, h: 20 }, s: { b: 7, h: 20 }, w: { x: undefined, w: 66 } },
          ),
          here = boxOf(place, { W, H }),
          size = sizeFor(say.button, here.w - 14, 10.5),
          middle = { x: here.x + here.w / 2, y: here.y + here.h / 2 }
        const near = at({ size: 54, y: 112 }, { f: { y: 88 }, s: { y: 74 }, w: { size: 48, y: 66 } }),
          scale = near.size / size,
          begin = (ems(say.button) * near.size) / 2 - middle.x
        const phone = boxOf(phoneAt(at), { W, H }),
          onPhone = {
            x: phone.x + phone.w / 2 - middle.x,
            y: phone.y + phone.h * (ratio === '4:5' ? 0.42 : 0.683) - middle.y,
            scale: (phone.w * 0.74) / here.w,
          }
        const shown = until('공개'),
          gone = until('맺음'),
          icon = boxOf(iconAt(at), { W, H }),
          onIcon = { x: icon.x + icon.w / 2 - middle.x, y: icon.y + icon.h / 2 - middle.y }
        return [
          photo(say.screen, {
            paper: c.paper,
            bright: 0.62,
            blur: 2.6,
            until: 0,
            fadeOut: 0.3,
            toward: [0.48, 0.66],
            keys: [
              [0, { scale: 3 }],
              [seconds - 0.35, { scale: 2.9 }, 'even'],
              [seconds, { scale: 1.3 }, 'both'],
            ],
          }),
          part(
            'button',
            { label: say.button, size, width: here.w, radius: 15, press: gone - b(2) + 1 },
            {
              ...place,
              label: say.button,
              above: 1,
              skip: 1,
              until: gone - seconds,
              fadeOut: 0.1,
              keys: [
                [0, { x: begin + 14, y: near.y - middle.y, scale }],
                [seconds - 0.35, { x: begin - 16, y: near.y - middle.y, scale }, 'even'],
                [seconds, { x: 0, y: 0, scale: 1 }, 'both'],
                [shown - 0.45, { x: 0, y: 0, scale: 1 }],
                [shown, onPhone, 'both'],
                [gone - 0.4, onPhone],
                [gone, { ...onIcon, scale: 0.1 }, 'both'],
              ],
            },
          ),
        ]
      },
    },
    {
      name: '화면',
      seconds: ({ date }) => b(4) + moreTime(date, b(4), b(1)),
      sounds: [sound('impact', 0, 'hits', 0.4), sound('sub-bass', b(1), 'hits', 0.35)],
      pieces: ({ say, c, at, H, seconds }) => [
        photo(say.screen, {
          paper: c.paper,
          bright: 0.72,
          contrast: 1.1,
          from: -0.35,
          until: -0.3,
          keys: moved({ scale: 1.22 }, { scale: 1.16 }, seconds, 'even'),
        }),
        text(inLines(say.date), {
          ...at(
            { x: 6, r: 4, y: 7, size: 38, h: H - 50 },
            { f: { y: 4, size: 34, h: H - 33 }, s: { y: 3, size: 29, h: H - 32 }, w: { y: 8, r: 80, h: 84 } },
          ),
          leading: 104,
          color: say.screen ? '#FFFFFF' : c.text,
          comes: strike(0.3, { words: Math.min(b(1), (seconds - 0.9) / say.date.split(/\s+/).length) }),
          until: -0.3,
          fadeOut: 0.15,
        }),
      ],
    },
    {
      name: '공개',
      seconds: ({ title }) => b(7) + moreTime(title, b(7), b(1)),
      sounds: ({ seconds }) => [sound('whoosh-heavy', 0, 'hits', 0.5), sound('click', seconds - b(2), 'hits')],
      pieces({ say, c, at, W, H, seconds }) {
        const place = phoneAt(at),
          phone = boxOf(place, { W, H }),
          icon = boxOf(iconAt(at), { W, H }),
          middle = { x: phone.x + phone.w / 2, y: phone.y + phone.h / 2 }
        const whole = {
            x: W / 2 - middle.x,
            y: H / 2 - middle.y,
            scale: Math.max(W / (phone.w - 2 * frame), H / (phone.h - 2 * frame)),
          },
          small = { x: icon.x + icon.w / 2 - middle.x, y: icon.y + icon.h / 2 - middle.y, scale: icon.h / phone.h }
        return [
          text(say.date, {
            ...at({ x: 9, y: 13.2, size: 6, rows: 1 }, { f: { y: 8 }, s: { x: 7, y: 50, w: 43 }, w: { y: 44, w: 90 } }),
            plain: true,
            color: c.mark,
            comes: fade(0.3),
            from: 0.1,
            until: -0.25,
          }),
          text(say.title, {
            ...at(
              { x: 8.5, r: 5, y: 26.3, size: 17, h: 47 },
              {
                f: { y: 17, size: 16, h: 42 },
                s: { x: 6.6, y: 61, w: 43, size: 11.8, h: 35 },
                w: { y: 53, w: 92, h: 43 },
              },
            ),
            leading: 122,
            comes: rise(0.5, { by: 6, lines: 0.09 }),
            from: 0.15,
            until: -0.25,
          }),
          part(
            'phone',
            {
              screen: say.screen,
              title: '',
              button: '',
              width: phone.w,
              height: phone.h,
              radius: 11,
              frame,
              bgColor: c.second,
            },
            {
              ...place,
              from: -0.45,
              fadeIn: 0.15,
              fadeOut: 0.1,
              skip: 1,
              keys: [
                [-0.45, whole],
                [0, { x: 0, y: 0, scale: 1 }, 'both'],
                [seconds - 0.4, { x: 0, y: 0, scale: 1 }],
                [seconds, small, 'both'],
              ],
            },
          ),
        ]
      },
    },
    {
      name: '맺음',
      seconds: 2,
      sounds: [sound('shimmer', 0, 'hits')],
      pieces: ({ say, c, at, ratio, W }) => [
        emblem(say, c, {
          ...iconAt(at),
          size: iconAt(at).w,
          w: W - 15,
          ...(ratio === '9:16' && { h: 64 }),
          beside: {
            said: say.name && `${say.name} 앱`,
            size: 7,
            ...(ratio === '9:16' ? { gap: 22.5, under: true } : { gap: 5 }),
            plain: true,
            weight: 500,
          },
          from: -0.1,
        }),
        text(ratio === '16:9' ? say.date : inLines(say.date), {
          ...at(
            { x: 6.5, r: 4, b: 12, size: 41, h: 86 },
            { f: { b: 5, size: 38, h: 84 }, s: { b: 4, size: 29, h: 62 }, w: { b: 4, size: 43, h: 46 } },
          ),
          leading: 104,
          comes: rise(0.45, { by: 8, lines: 0.08 }),
        }),
      ],
    },
  ],
})

const phoneAt = (at: At) =>
  at({ x: 20, y: 78, w: 60, h: 120 }, { f: { x: 22, y: 62 }, s: { x: 53, y: 8, w: 42, h: 110 }, w: { x: 104, y: 5 } })
const iconAt = (at: At) =>
  at({ x: 9, y: 14, w: 32, h: 32 }, { f: { y: 8, w: 24, h: 24 }, s: { y: 8, w: 24, h: 24 }, w: { y: 9 } })
