import {
  accentColor,
  choice,
  font,
  leave,
  lines,
  number,
  smallFont,
  template,
  text,
  textColor,
  toggle,
} from '../module'
import { moves, stars } from '../scripts'

export const counter = template({
  id: 'counter',
  kind: 'ui-component',
  title: '큰 수',
  description: '수가 세어 올라가거나 숫자판처럼 굴러와 멈추고, 그 수로 시작하는 문장이 이어집니다',
  visual_trigger: '성과, 값, 기록, 남은 날',
  tags: ['수', '세기', '값', '성과', 'number', 'count', 'up'],
  params_schema: [
    text('value', '수', '4,180'),
    text('from', '처음 수', '0'),
    text('unit', '단위', ''),
    lines('words', '이어지는 말', '명이 지난해\n*이 섬*에 다녀갔습니다'),
    choice('way', '움직임', ['세어 올리기', '굴리기']),
    number('time', '걸리는 시간', 0.9, [0, 10, 0.05], '초'),
    number('size', '수의 크기', 62, [5, 200, 0.5], '%'),
    number('wordSize', '말의 크기', 8, [1, 40, 0.1], '%'),
    accentColor('#E8743B', '수의 색'),
    textColor('#14323F'),
    font,
    smallFont,
    toggle('lying', '세로 화면에서 눕히기', false),
    leave,
  ],
  html: `<div class="box" class:lying="lying && !wide">
  <p class="num" data-to="{{value}}" data-from="{{from}}" enter="fade 0.2s" exit="fade 0.3s"><span class="digits"></span><sup if="unit">{{unit}}</sup></p>
  <div class="words" if="words"><p class="say" each="line in words | lines | limit: 5" enter="rise 0.5s at 0.45s each 0.09s by 4u" exit="fade 0.3s">{{line}}</p></div>
</div>`,
  css: `.box { position: absolute; inset: var(--pad-top) var(--pad-x) var(--pad-bottom); display: flex; flex-direction: column; justify-content: center; align-items: flex-start; gap: calc(5 * var(--u)); }
.wide .box { flex-direction: row; align-items: center; justify-content: flex-start; gap: calc(6 * var(--u)); }
.num { flex: none; white-space: nowrap; font: 700 calc(var(--size) * var(--u)) / 0.98 var(--font); letter-spacing: -0.055em; color: var(--accentColor); font-variant-numeric: lining-nums tabular-nums; }
.digits { display: inline-flex; }
.digit { position: relative; display: inline-block; overflow: hidden; height: 0.98em; padding: 0 0.04em; margin: 0 -0.04em; }
.reel { position: absolute; left: 0.04em; top: 0; }
.reel i { display: block; height: 0.98em; font-style: normal; }
sup { display: inline-block; font-size: 0.42em; line-height: 1; vertical-align: 0.82em; margin-left: 0.14em; letter-spacing: 0; }
.words { font-family: var(--smallFont); font-size: calc(var(--wordSize) * var(--u)); font-weight: 400; line-height: 1.32; letter-spacing: -0.02em; color: var(--textColor); }
.say { overflow-wrap: normal; text-wrap: balance; }
b { font-weight: 700; }
.lying .num { position: absolute; left: calc(100% - 0.3 * var(--pad-x)); top: var(--pad-x); transform: rotate(90deg); transform-origin: 0 0; }
.lying .words { position: absolute; left: var(--pad-x); top: var(--pad-top); }`,
  js: `${moves}
${stars}
const digits = $('.digits'), num = $('.num'), { to, from } = num.dataset, rolls = params.way === '굴리기';
const numeric = /\\d/.test(to), plain = text => Number(text.replace(/[^\\d.-]/g, '')) || 0;
if (!keep.wide) {
  digits.textContent = to;
  // 자간은 글자 오른쪽에 붙으므로 마지막 숫자는 그만큼 밖으로 나온다
  keep.wide = num.offsetWidth / (params.size * u) + (params.unit ? 0 : 0.055); // em
  if (rolls && numeric) {
    digits.replaceChildren(...[...to].map(letter => {
      const cell = document.createElement('span');
      cell.textContent = letter;
      if (!/\\d/.test(letter)) return cell;
      cell.className = 'digit';
      cell.style.color = 'transparent';
      const reel = document.createElement('span');
      reel.className = 'reel';
      reel.style.color = 'var(--accentColor)';
      reel.innerHTML = Array.from({ length: 21 }, (_, n) => '<i>' + n % 10 + '</i>').join('');
      cell.append(reel);
      return cell;
    }));
  }
}

// 넘치면 줄인다
const lying = params.lying && W <= H * 1.1, room = lying ? H - 12 * u : W > H * 1.1 && params.words ? W * 0.62 : W - 12 * u;
num.style.fontSize = Math.min(params.size * u, room / keep.wide) + 'px';

if (rolls && numeric) {
  const old = from.replace(/\\D/g, ''), reels = $$('.reel');
  reels.forEach((reel, at) => {
    const back = reels.length - 1 - at, first = Number(old.at(-1 - back) ?? 0), last = Number(reel.parentElement.firstChild.data);
    const k = out(part(back * 0.05, params.time));
    reel.style.transform = 'translateY(' + -(first + (last + 10 - first) * k) * 0.98 + 'em)';
  });
} else if (numeric) {
  const decimals = (to.split('.')[1] ?? '').replace(/\\D/g, '').length, k = out(part(0, params.time));
  const now = (plain(from) + (plain(to) - plain(from)) * k).toFixed(decimals).split('.');
  if (to.includes(',')) now[0] = now[0].replace(/\\B(?=(\\d{3})+$)/g, ',');
  digits.textContent = k < 1 ? to.replace(/-?[\\d.,]*\\d/, now.join('.')) : to;
}`,
})
