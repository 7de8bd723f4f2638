import { accentColor, bgColor, color, font, leave, lines, number, template, textColor } from '../module'
import { moves, typing } from '../scripts'

export const codeWindow = template({
  id: 'code-window',
  kind: 'ui-component',
  title: '코드 창',
  description: '어두운 창에 한 줄씩 글이 찍힙니다. = 앞의 말과 괄호 안은 다른 색',
  visual_trigger: '개발 도구, AI 가 알아들은 것, 설정',
  tags: ['코드', '창', '화면', '글', 'editor'],
  params_schema: [
    lines('text', '줄', '마음 = "조용히"\n배 = 첫배(06:10)\n방 = 창문(바다 쪽)\n할 일 = 없음'),
    number('every', '한 줄의 사이', 0.54, [0.05, 20, 0.01], '초'),
    number('delay', '기다림', 0.25, [0, 20, 0.01], '초'),
    number('size', '글자 크기', 8.4, [1, 40, 0.1], '%'),
    number('width', '너비', 108, [10, 400, 0.5], '%'),
    { ...number('height', '높이', 0, [0, 400, 0.5], '%'), description: '0이면 글만큼' },
    textColor('#E9EEF0'),
    bgColor('#0A1216', '창 색'),
    accentColor('#FF9A5C'),
    color('nameColor', '이름 색', '#7FB7B0'),
    font,
    leave,
  ],
  html: `<div class="box" fit><div class="window" enter="pop 0.4s" exit="fade 0.3s">
  <div class="dots"><i></i><i></i><i></i></div>
  <p each="line in text | lines | limit: 10" data-text="{{line}}"><i>{{line}}</i><span></span></p>
</div></div>`,
  css: `.box > * { contain: layout; }
.box { position: absolute; inset: var(--pad-x); display: grid; grid-template: 100% / 100%; place-items: center; }
.window { width: min(calc(var(--width) * var(--u)), 100%); padding: 0.8em 1em 1em; border-radius: 0.6em; background: var(--bgColor); color: var(--textColor); box-shadow: 0 0.4em 1.6em rgb(0 0 0 / 0.35), inset 0 0 0 0.03em rgb(255 255 255 / 0.1); font: 500 calc(var(--size) * var(--u)) / 1.62 var(--font); letter-spacing: -0.015em; }
.dots { display: flex; gap: 0.24em; margin-bottom: 0.7em; }
.dots i { width: 0.3em; height: 0.3em; border-radius: 50%; background: rgb(255 255 255 / 0.24); }
p { display: grid; white-space: pre-wrap; overflow-wrap: anywhere; }
p > * { grid-area: 1 / 1; font-style: normal; }
p > i { visibility: hidden; }
em { font-style: normal; color: var(--nameColor); }
b { font-weight: 500; color: var(--accentColor); }
u { display: inline-block; width: 0.06em; height: 1.05em; margin-left: 0.08em; vertical-align: -0.17em; background: var(--accentColor); }`,
  js: `${moves}
${typing}
const lines = $$('p'), pane = $('.window').style;
pane.height = params.height ? params.height * u + 'px' : '';
pane.overflow = params.height ? 'hidden' : '';
lines.forEach((line, at) => {
  const text = line.dataset.text, since = t - params.delay - at * params.every, speed = Math.max(24, [...text].length / params.every * 1.25);
  const count = clamp(since * speed, 0, [...text].length), said = typed(text, count), name = text.indexOf('=');
  const parts = [], add = (tag, text) => text && parts.push(tag ? Object.assign(document.createElement(tag), { textContent: text }) : text);
  add('em', said.slice(0, Math.max(0, name)));
  said.slice(Math.max(0, name)).split(/(\\([^)]*\\)?)/).forEach((piece, odd) => {
    if (odd % 2) {
      add('', '(');
      add('b', piece.replace(/[()]/g, ''));
      if (piece.endsWith(')')) add('', ')');
    } else add('', piece);
  });
  const here = since >= 0 && (at === lines.length - 1 || since < params.every) || at === 0 && since < 0;
  if (here && (count > 0 && count < [...text].length || t % 1.06 < 0.53)) parts.push(document.createElement('u'));
  line.lastElementChild.replaceChildren(...parts);
});`,
})
