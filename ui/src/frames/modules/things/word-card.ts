import { bgColor, font, leave, lines, number, smallFont, template, text, textColor } from '../module'

export const wordCard = template({
  id: 'word-card',
  kind: 'ui-component',
  title: '글 카드',
  description: '누가 한 말을 적은 카드. 긴 말은 위로 자라고, 더 길면 글자가 작아집니다',
  visual_trigger: '후기, 한마디, 쌓이는 쪽지',
  tags: ['후기', '카드', '종이', '말', 'text', 'review'],
  params_schema: [
    lines('text', '말', '등대지기 할아버지가\n손을 흔들어 주셨어요'),
    text('who', '누가', '민서'),
    number('width', '너비', 92, [5, 300, 0.5], '%'),
    number('height', '높이', 50, [5, 300, 0.5], '%'),
    number('size', '글자 크기', 8.9, [1, 60, 0.1], '%'),
    textColor('#14323F'),
    bgColor('#F9ECD9', '카드 색'),
    font,
    smallFont,
    leave,
  ],
  // Long texts make the card grow upwards, to about four and a half lines at most.
  html: `<div class="card" exit="fade 0.3s"><div class="words" fit><p class="line">{{text}}</p></div><p class="who" if="who">{{who}}</p></div>`,
  css: `.card { position: absolute; left: calc(50% - var(--width) / 2 * var(--u)); bottom: calc(50% - var(--height) / 2 * var(--u)); width: calc(var(--width) * var(--u)); min-height: calc(var(--height) * var(--u)); --most: calc(6.1 * var(--size) * var(--u)); display: flex; flex-direction: column; justify-content: space-between; gap: calc(0.3 * var(--size) * var(--u)); padding: calc(6 * var(--u)) calc(6.6 * var(--u)) calc(5 * var(--u)); border-radius: calc(4 * var(--u)); background: var(--bgColor); color: var(--textColor); box-shadow: 0 calc(2 * var(--u)) calc(5 * var(--u)) rgb(0 0 0 / 0.22); }
.words { max-height: var(--most); margin: calc(-1 * var(--over)); padding: var(--over); --over: calc(0.2 * var(--size) * var(--u)); }
.line { white-space: pre-wrap; text-wrap: balance; overflow-wrap: anywhere; font: 700 calc(var(--size) * var(--u)) / 1.38 var(--font); letter-spacing: -0.045em; }
.who { font-family: var(--smallFont); font-size: calc(var(--size) * 0.58 * var(--u)); opacity: 0.62; }`,
})
