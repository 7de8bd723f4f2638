import {
  accentColor,
  choice,
  color,
  comes,
  coming,
  font,
  lines,
  number,
  percent,
  section,
  template,
  textColor,
  toggle,
} from '../module'
import { stars } from '../scripts'

// Lets the user also choose how far the pieces move, and the time between them.
const far = comes.replaceAll(/(enter|exit)Time}}s/g, '$&' + ' each {{each}}s by {{distance}}u')

export const basicText = template({
  id: 'basic-text',
  kind: 'ui-component',
  title: '글',
  description: '글 한 덩이. 글꼴과 색, 테두리, 뒤에 까는 색을 고릅니다. *별표*로 감싼 말은 강조색',
  visual_trigger: '제목, 한마디, 자막처럼 글만 있으면 되는 곳',
  tags: ['글', '제목', '기본', 'title'],
  params_schema: [
    lines('text', '글', '글을 적으세요'),
    font,
    number('size', '글자 크기', 12, [1, 100, 0.1], '%'),
    number('weight', '굵기', 700, [100, 900, 10]),
    textColor('#16171A'),
    accentColor('#E5484D'),
    choice('align', '맞춤', ['왼쪽', '가운데', '오른쪽'], '가운데'),
    choice('place', '높이', ['위', '가운데', '아래'], '가운데'),
    number('spacing', '글자 사이', -2, [-20, 100, 0.5], '%'),
    number('leading', '줄 사이', 120, [60, 300], '%'),
    ...section(
      '꾸밈',
      number('strokeWidth', '테두리', 0, [0, 10, 0.1], '%'),
      color('strokeColor', '테두리 색', '#FFFFFF'),
      percent('shadow', '그림자', 0),
      toggle('strong', '강조 굵게', false),
      color('bgColor', '뒤에 까는 색', '#FFFFFF'),
      percent('bgOpacity', '까는 색의 짙기', 0),
      number('radius', '모서리', 2, [0, 50, 0.1], '%'),
    ),
    ...section(
      '움직임',
      choice('by', '나누기', ['통째로', '줄마다', '낱말마다', '글자마다']),
      number('each', '하나씩 늦게', 0.03, [0, 5, 0.01], '초'),
      number('distance', '움직이는 거리', 4, [0, 100, 0.5], '%'),
    ),
    ...coming(),
  ],
  html: `<div class="box" fit class:left="align == '왼쪽'" class:right="align == '오른쪽'" class:top="place == '위'" class:bottom="place == '아래'" class:strong="strong">
  <div class="back" class:boxed="bgOpacity > 0" class:edged="strokeWidth > 0">
    <p class="say" if="by == '통째로'" ${far}>{{text}}</p>
    <p class="say" if="by == '줄마다'" each="line in text | lines: true" ${far}>{{line}}</p>
    <p class="say" if="by == '낱말마다'" split="words" ${far}>{{text}}</p>
    <p class="say" if="by == '글자마다'" split="chars" ${far}>{{text}}</p>
  </div>
</div>`,
  css: `.box > * { contain: layout; }
.box { position: absolute; inset: var(--pad-top) var(--pad-x) var(--pad-bottom); display: flex; }
.back { position: relative; margin: auto; border-radius: calc(var(--radius) * var(--u)); font: var(--weight) calc(var(--size) * var(--u)) / calc(var(--leading) * 1%) var(--font); }
.left .back { margin-left: 0; }
.right .back { margin-right: 0; }
.top .back { margin-top: 0; }
.bottom .back { margin-bottom: 0; }
p { white-space: pre-wrap; overflow-wrap: normal; text-wrap: balance; text-align: center; color: var(--textColor); letter-spacing: calc(var(--spacing) * 0.01em); text-shadow: 0 0.04em 0.16em rgb(0 0 0 / calc(var(--shadow) * 1%)); }
/* 빈 줄도 한 줄을 차지한다 */
p:empty::before { content: '\\200b'; }
/* 테두리를 글자 뒤에 칠하면 text-shadow가 그려지지 않는 브라우저가 있다 */
.edged p { text-shadow: none; filter: drop-shadow(0 0.04em 0.08em rgb(0 0 0 / calc(var(--shadow) * 1%))); -webkit-text-stroke: calc(var(--strokeWidth) * 0.02em) var(--strokeColor); paint-order: stroke fill; }
.left p { text-align: left; }
.right p { text-align: right; }
.back { background: color-mix(in srgb, var(--bgColor) calc(var(--bgOpacity) * 1%), transparent); }
.boxed { padding: 0.35em 0.6em; }
b { font-weight: inherit; color: var(--accentColor); }
.strong b { font-weight: 700; }`,
  js: stars,
})
