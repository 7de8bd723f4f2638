import { accentColor, choice, font, leave, lines, number, smallFont, template, text, textColor } from '../module'
import { stars } from '../scripts'

export const quote = template({
  id: 'quote',
  kind: 'ui-component',
  title: '인용',
  description: '누가 한 말을 크게. *별표*로 감싼 말은 강조색',
  visual_trigger: '인터뷰의 한마디, 책 속 문장, 후기',
  tags: ['인용', '말', '후기', 'testimonial'],
  params_schema: [
    lines('quote', '말', '배는 오지 않아도\n불은 켜 둡니다'),
    text('who', '누가', '김해원, 등대지기'),
    number('size', '글자 크기', 11, [2, 40, 0.1], '%'),
    textColor('#14323F'),
    accentColor('#E8743B'),
    font,
    smallFont,
    choice('align', '맞춤', ['왼쪽', '가운데']),
    leave,
  ],
  html: `<div class="box" fit class:middle="align == '가운데'">
  <div class="all" exit="fade 0.35s">
    <svg class="mark" viewBox="0 0 50 38" enter="pop 0.45s"><path d="M0 38V22C0 9 7 1 20 0V8C14 9 11 13 11 18H20V38ZM28 38V22C28 9 35 1 48 0V8C42 9 39 13 39 18H48V38Z"/></svg>
    <div class="said"><p class="say" each="line in quote | lines | limit: 8" enter="rise 0.6s at 0.12s each 0.09s by 5u">{{line}}</p></div>
    <p class="who" if="who" enter="fade 0.5s at 0.6s">{{who}}</p>
  </div>
</div>`,
  css: `.box > * { contain: layout; }
.box { position: absolute; inset: var(--pad-top) calc(1.4 * var(--pad-x)) var(--pad-bottom); display: flex; align-items: center; color: var(--textColor); }
.middle { justify-content: center; text-align: center; }
.all { font-size: calc(var(--size) * var(--u)); }
.mark { height: 0.78em; fill: var(--accentColor); margin-bottom: 0.42em; }
.middle .mark { margin-inline: auto; }
.said { font-family: var(--font); font-weight: 700; line-height: 1.34; letter-spacing: -0.03em; }
.say { white-space: pre-wrap; overflow-wrap: normal; text-wrap: balance; }
b { font-weight: inherit; color: var(--accentColor); }
.who { margin-top: 1.5em; font-family: var(--smallFont); font-size: 0.42em; font-weight: 500; opacity: 0.72; }`,
  js: stars,
})
