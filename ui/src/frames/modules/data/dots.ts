import { accentColor, color, leave, number, template } from '../module'
import { moves } from '../scripts'

export const dots = template({
  id: 'dots',
  kind: 'ui-component',
  title: '점 그래프',
  description: '수만큼 점이 줄지어 차고, 그 가운데 몇 개만 다른 색으로 튀어나옵니다',
  visual_trigger: '몇 사람 가운데 몇 사람',
  tags: ['그래프', '점', '수', '비율', 'chart', 'graph'],
  params_schema: [
    number('count', '점의 수', 130, [1, 400]),
    number('special', '다른 점의 수', 1, [0, 400]),
    number('columns', '한 줄에', 13, [1, 60]),
    number('width', '너비', 82, [5, 300], '%'),
    number('dot', '점의 크기', 66, [5, 100], '%'),
    color('dotColor', '색', '#14323F'),
    accentColor('#E8743B', '다른 점의 색'),
    leave,
  ],
  html: `<div class="box" exit="fade 0.35s"><svg><g><path class="many"/><path class="few"/></g></svg></div>`,
  css: `.box, svg { position: absolute; inset: 0; width: 100%; height: 100%; }
.many { fill: var(--dotColor); }
.few { fill: var(--accentColor); }`,
  js: `${moves}
const count = Math.round(params.count), columns = Math.min(count, Math.round(params.columns)), rows = Math.ceil(count / columns);
const step = Math.min(params.width * u / columns, (H - 12 * u) / rows), r = step / 2 * params.dot / 100;
const circle = (at, size) => {
  const x = (at % columns + 0.5) * step, y = (Math.floor(at / columns) + 0.5) * step;
  return size > 0.01 ? 'M' + (x - size).toFixed(2) + ' ' + y.toFixed(2) + 'a' + size + ' ' + size + ' 0 1 1 ' + 2 * size + ' 0a' + size + ' ' + size + ' 0 1 1 ' + -2 * size + ' 0' : '';
};
const filling = Math.min(1.2, rows * 0.05);
let many = '', few = '';
for (let at = 0; at < count; at++) {
  const row = Math.floor(at / columns);
  if (at < params.special) few += circle(at, r * 1.42 * back(part(0.1 + filling + 0.15 + at * 0.02, 0.35)));
  else many += circle(at, r * out(part(row / rows * filling + at % columns * 0.004, 0.3)));
}
$('.many').setAttribute('d', many);
$('.few').setAttribute('d', few);
$('g').setAttribute('transform', 'translate(' + (W - columns * step) / 2 + ' ' + (H - rows * step) / 2 + ')');`,
})
