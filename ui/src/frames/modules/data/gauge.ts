import { accentColor, color, font, leave, number, percent, template, text, textColor } from '../module'
import { moves } from '../scripts'

export const gauge = template({
  id: 'gauge',
  kind: 'ui-component',
  title: '바람 눈금',
  description: '바늘이 값까지 올라가 조금 떨립니다. 바람 말고 온도나 빠르기도 됩니다',
  visual_trigger: '세기, 빠르기, 위험한 정도',
  tags: ['눈금', '수', '날씨', '계기', 'meter', 'dial'],
  params_schema: [
    number('value', '값', 14, [-1000, 10000, 0.1]),
    text('unit', '단위', 'm/s'),
    text('label', '이름', '바람'),
    number('from', '눈금 처음', 0, [-1000, 10000]),
    number('to', '눈금 끝', 25, [-1000, 10000]),
    number('warn', '강조할 값부터', 10, [-1000, 10000]),
    percent('shake', '떨림', 30),
    number('size', '크기', 66, [10, 200], '%'),
    textColor('#FFFFFF'),
    accentColor('#FF9A5C'),
    color('lineColor', '눈금 색', '#FFFFFF'),
    font,
    leave,
  ],
  html: `<div class="box"><div class="dial" enter="fade 0.35s" exit="fade 0.35s">
  <svg viewBox="-100 -104 200 134">
    <path class="arc"/><path class="arc high"/><path class="ticks"/>
    <path class="needle" d="M-2.6 14L-0.9 -80Q0 -82 0.9 -80L2.6 14Q0 17 -2.6 14Z"/><circle class="pin" r="6.5"/>
  </svg>
  <div class="words"><p class="value"><span class="number"></span><small>{{unit}}</small></p><p class="label" if="label">{{label}}</p></div>
</div></div>`,
  css: `.box { position: absolute; inset: 0; display: grid; place-items: center; color: var(--textColor); }
.dial { width: calc(var(--size) * var(--u)); font-size: calc(var(--size) * 0.01 * var(--u)); }
.dial svg { width: 100%; }
.arc { fill: none; stroke: var(--lineColor); stroke-opacity: 0.3; stroke-width: 5; }
.high { stroke: var(--accentColor); stroke-opacity: 1; }
.ticks { fill: none; stroke: var(--lineColor); stroke-width: 1.2; stroke-opacity: 0.7; }
.needle, .pin { fill: var(--lineColor); }
.words { margin-top: 1em; text-align: center; text-shadow: 0 0 4em rgb(0 0 0 / 0.25); }
.value { font: 700 24em / 1 var(--font); letter-spacing: -0.03em; font-variant-numeric: tabular-nums; }
.value small { margin-left: 0.25em; font-size: 0.36em; font-weight: 600; letter-spacing: 0; }
.label { margin-top: 0.35em; font-size: 8.4em; font-weight: 500; opacity: 0.8; }`,
  js: `${moves}
const low = params.from, span = params.to - low || 1, place = value => clamp((value - low) / span, 0, 1);
const on = (part, r) => [-Math.cos(part * Math.PI * 1.1 - 0.157) * r, -Math.sin(part * Math.PI * 1.1 - 0.157) * r].map(n => n.toFixed(2)).join(' ');
const arc = (a, b) => b - a > 0.001 ? 'M' + on(a, 92) + 'A92 92 0 ' + (b - a > 0.91 ? 1 : 0) + ' 1 ' + on(b, 92) : '';
const drawn = out(part(0, 0.8)), warn = place(params.warn);
const [all, high] = $$('.arc');
all.setAttribute('d', arc(0, Math.min(warn, drawn)));
high.setAttribute('d', arc(warn, drawn));
$('.ticks').setAttribute('d', Array.from({ length: 11 }, (_, at) => at / 10 <= drawn ? 'M' + on(at / 10, 86) + 'L' + on(at / 10, at % 5 ? 81 : 76) : '').join(''));

// 지나쳤다가 돌아와 떨린다
const k = part(0.15, 1.5), swing = k < 1 ? 1 - Math.exp(-5.5 * k) * Math.cos(k * 9) : 1;
const shake = params.shake / 100 * 0.03 * (Math.sin(t * 7.3) * 0.5 + Math.sin(t * 12.1 + 1) * 0.3 + Math.sin(t * 4.1 + 2) * 0.4) * clamp(t - 0.4, 0, 1);
const at = clamp(place(params.value) * swing + shake, -0.02, 1.02);
$('.needle').setAttribute('transform', 'rotate(' + (at * 198 - 99) + ')');
const digits = (String(params.value).split('.')[1] ?? '').length;
$('.number').textContent = (low + (params.value - low) * out(part(0.15, 1))).toFixed(digits);`,
})
