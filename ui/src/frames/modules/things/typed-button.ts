import { accentColor, color, font, leave, lines, number, template, text, textColor } from '../module'
import { moves, typing } from '../scripts'

export const typedButton = template({
  id: 'typed-button',
  kind: 'ui-component',
  title: '쓰다가 버튼',
  description: '큰 글이 한 자씩 찍히고, 깜박이던 표시가 커져 버튼이 됩니다',
  visual_trigger: '물음에 답할 때, 첫 장면, 누르라고 알릴 때',
  tags: ['글', '입력', '버튼', '물음', 'typing', 'search'],
  params_schema: [
    lines('text', '쓰는 글', '토요일에\n뭐 해?'),
    text('label', '버튼의 말', '섬에 가기'),
    number('size', '글자 크기', 25, [1, 100, 0.1], '%'),
    number('every', '한 자의 사이', 0.12, [0.01, 2, 0.005], '초'),
    number('turns', '버튼이 될 때', 1.5, [0, 60, 0.01], '초'),
    number('press', '누를 때', 2, [0, 60, 0.01], '초'),
    number('folds', '접힐 때', 0, [0, 60, 0.01], '초'),
    number('width', '버튼 너비', 90, [5, 400, 0.5], '%'),
    number('height', '버튼 높이', 42, [5, 400, 0.5], '%'),
    number('labelSize', '버튼 글자 크기', 18, [1, 100, 0.1], '%'),
    textColor('#F9ECD9'),
    accentColor('#FF9A5C', '버튼 색'),
    color('labelColor', '버튼 글자 색', '#14323F'),
    font,
    leave,
  ],
  html: `<div class="whole" exit="fade 0.3s">
  <div class="box" fit><div class="said"><p each="line in text | lines">{{line}}</p></div></div>
  <div class="press"><b></b><b></b><p>{{label}}</p><i></i></div>
</div>`,
  css: `.whole { position: absolute; inset: 0; }
.box { position: absolute; inset: calc(var(--pad-top) + 0.08 * min(var(--w), var(--h))) var(--pad-x) var(--pad-bottom); display: flex; align-items: flex-end; }
.said { contain: layout; font: 700 calc(var(--size) * var(--u)) / 1.12 var(--font); letter-spacing: -0.045em; color: var(--textColor); overflow-wrap: normal; text-wrap: balance; }
.press { position: absolute; left: 0; top: 0; display: grid; place-items: center; background: var(--accentColor); color: var(--labelColor); }
.press p { position: relative; font: 700 calc(var(--labelSize) * var(--u)) / 1.2 var(--font); letter-spacing: -0.045em; white-space: nowrap; }
b { position: absolute; inset: 0; background: var(--accentColor); }
i { position: absolute; left: calc(50% + 24 * var(--u)); top: calc(50% + 13 * var(--u)); width: calc(15 * var(--u)); height: calc(15 * var(--u)); margin: calc(-7.5 * var(--u)); border-radius: 50%; background: rgb(255 255 255 / 0.42); box-shadow: 0 0 0 calc(0.7 * var(--u)) #fff, 0 0 0 calc(5 * var(--u)) rgb(255 255 255 / 0.16); }`,
  js: `${moves}
${typing}
const press = $('.press'), label = $('.press p');
// 글자의 자리는 한 번만 잰다. 표시는 그 사이를 옮겨 다닌다
if (!keep.letters) {
  const box = $('.box'), em = parseFloat(getComputedStyle($('.said')).fontSize), spans = [];
  for (const line of $$('.said p')) line.replaceChildren(...[...line.textContent].map(letter => {
    if (!letter.trim()) return letter;
    const span = Object.assign(document.createElement('span'), { textContent: letter });
    spans.push(span);
    return span;
  }));
  keep.letters = spans.map(span => ({ span, letter: span.textContent }));
  const place = (one, side) => one === $('.whole') ? 0 : one[side] + place(one.offsetParent, side);
  keep.marks = spans.map(span => ({
    x: place(span, 'offsetLeft') + span.offsetWidth + 0.1 * em, y: place(span, 'offsetTop') + span.offsetHeight / 2 - 0.5 * em, w: 0.09 * em, h: em,
  }));
  const first = keep.marks[0];
  keep.marks.unshift(first ? { ...first, x: box.offsetLeft } : { x: W / 2, y: H / 2, w: 0, h: 0 });
  const room = (params.width - 14) * u;
  if (label.offsetWidth > room) label.style.fontSize = params.labelSize * u * room / label.offsetWidth + 'px';
}
const count = keep.letters.length, now = clamp((t - 0.1) / params.every, 0, count), written = Math.floor(now + 1e-6), turns = params.label.trim() ? params.turns : 0;
let begins = 0;
const leaving = turns ? part(turns - 0.4, 0.2) : 0;
$('.said').style.opacity = 1 - leaving;
keep.letters.forEach(({ span, letter }, at) => {
  const begun = at === written && now - at > 0.45 && typed(letter, now - at);
  span.style.visibility = at < written || begun ? '' : 'hidden';
  span.textContent = begun || letter;
  if (begun) begins = 1;
});

// 표시가 커져 버튼이 되고, 누르면 둘레로 물결이 번진다
const grown = turns ? both(part(turns - 0.35, 0.35)) : 0, mark = keep.marks[written + begins];
const from = (a, b) => a + (b - a) * grown, wide = params.width * u, high = params.height * u;
const w = from(mark.w, wide), h = from(mark.h, high), x = from(mark.x, (W - wide) / 2), y = from(mark.y, (H - high) / 2);
const shown = grown > 0 || now > 0 && now < count || (t - count * params.every) % 1 < 0.5, rest = count ? 1 : grown;
const down = turns ? Math.sin(part(params.press, 0.26) * Math.PI) : 0, fold = params.folds ? part(params.folds - 0.23, 0.23) ** 2 : 0;
press.style.cssText = 'width:' + w + 'px;height:' + h + 'px;border-radius:' + grown * h / 2 + 'px;opacity:' + (fold < 1 && shown ? rest : 0) +
  ';transform:translate(' + x + 'px,' + y + 'px) perspective(' + 160 * u + 'px) rotateX(' + fold * 90 + 'deg) scale(' + (1 - 0.06 * down) + ')';
label.style.opacity = turns ? part(turns - 0.05, 0.2) : 0;
$$('b').forEach((wave, at) => {
  const k = part(params.press + 0.05 + at * 0.07, 0.55), far = out(k) * (at * 5 + 3) * u;
  wave.style.cssText = 'inset:' + -far + 'px;border-radius:' + (h / 2 + far) + 'px;opacity:' + (turns && k > 0 ? (at ? 0.12 : 0.26) * (1 - k ** 3) : 0);
});
const come = out(part(params.press - 0.4, 0.4));
$('i').style.transform = 'translate(' + (1 - come) * 20 * u + 'px, ' + (1 - come) * 36 * u + 'px) scale(' + (1 - 0.2 * down) + ')';
$('i').style.opacity = turns ? part(params.press - 0.4, 0.15) * (1 - part(params.press + 0.3, 0.15)) : 0;`,
})
