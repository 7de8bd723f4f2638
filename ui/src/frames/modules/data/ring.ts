import { accentColor, color, font, leave, number, percent, template, text, textColor } from '../module'
import { moves } from '../scripts'

export const ring = template({
  id: 'ring',
  kind: 'ui-component',
  title: '고리 그래프',
  description: '고리가 돌며 값까지 찹니다',
  visual_trigger: '몫, 달성, 비율',
  tags: ['그래프', '비율', '고리', 'donut', 'pie', 'chart', 'graph'],
  params_schema: [
    percent('value', '값', 90),
    text('label', '가운데 말', '또 오겠다'),
    number('size', '크기', 76, [5, 300, 0.5], '%'),
    number('thickness', '굵기', 20, [1, 50], '%'),
    accentColor('#7FB7B0', '색'),
    color('trackColor', '빈 곳 색', '#DCE6E2'),
    textColor('#14323F'),
    font,
    number('time', '걸리는 시간', 1.1, [0, 10, 0.05], '초'),
    leave,
  ],
  html: `<div class="box"><div class="ring" enter="fade 0.25s" exit="fade 0.35s">
  <svg viewBox="0 0 100 100"><circle class="track"/><circle class="part"/></svg>
  <div class="words" if="label"><p class="number"></p><p class="label">{{label}}</p></div>
</div></div>`,
  css: `.box { position: absolute; inset: 0; display: grid; place-items: center; }
.ring { position: relative; width: calc(var(--size) * var(--u)); height: calc(var(--size) * var(--u)); font-size: calc(var(--size) * 0.01 * var(--u)); }
svg { position: absolute; inset: 0; width: 100%; height: 100%; transform: rotate(-90deg); }
circle { cx: 50px; cy: 50px; fill: none; }
.track { stroke: var(--trackColor); }
.part { stroke: var(--accentColor); }
.words { position: absolute; inset: 0; display: flex; flex-direction: column; align-items: center; justify-content: center; text-align: center; color: var(--textColor); }
.number { font: 700 20em / 1 var(--font); letter-spacing: -0.04em; font-variant-numeric: tabular-nums; }
.label { margin-top: 0.35em; max-width: 9em; font-size: 5.6em; font-weight: 500; line-height: 1.25; }`,
  js: `${moves}
const k = out(part(0.1, params.time)), wide = params.thickness, r = 50 - wide / 2, round = 2 * Math.PI * r;
for (const circle of $$('circle')) {
  circle.setAttribute('r', r);
  circle.setAttribute('stroke-width', wide);
}
$('.part').style.strokeDasharray = round * params.value / 100 * k + ' ' + round * 2;
const number = $('.number');
if (number) number.textContent = Math.round(params.value * k) + '%';`,
})
