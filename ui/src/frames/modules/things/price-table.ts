import { accentColor, font, leave, lines, number, template, text, textColor, color } from '../module'
import { moves } from '../scripts'

export const priceTable = template({
  id: 'price-table',
  kind: 'ui-component',
  title: '가격표',
  description: '이름과 값이 줄지어 나오고, 고른 줄에 색 띠가 밀려 들어옵니다',
  visual_trigger: '값, 시간표, 견주기',
  tags: ['값', '표', '목록', '요금', 'menu', 'list'],
  params_schema: [
    text('title', '제목', '왕복 뱃삯'),
    {
      ...lines('rows', '줄', '어른 | 28,000\n어린이 | 14,000\n섬 주민 | 무료'),
      description: '한 줄에 하나: 이름 | 값',
    },
    number('best', '강조할 줄', 1, [0, 20]),
    number('size', '글자 크기', 8, [1, 40, 0.1], '%'),
    textColor('#14323F'),
    accentColor('#FF9A5C', '띠의 색'),
    color('bestColor', '띠 위의 글자 색', '#14323F'),
    font,
    leave,
  ],
  html: `<div class="box" fit exit="fade 0.3s">
  <h3 if="title" enter="rise 0.5s by 4u">{{title}}</h3>
  <div class="rows"><div class="row" each="row in rows | rows: name, price | limit: 8" class:best="$n == best"><b></b><p>{{row.name}}</p><strong>{{row.price}}</strong></div></div>
</div>`,
  css: `.box > * { contain: layout; }
.box { position: absolute; inset: var(--pad-top) 0 var(--pad-bottom); display: flex; flex-direction: column; justify-content: center; gap: calc(5 * var(--u)); font-size: calc(var(--size) * var(--u)); color: var(--textColor); }
.wide .box { flex-direction: row; align-items: center; justify-content: space-between; gap: 0; }
h3 { padding: 0 1.2em; font: 700 1.6em / 1.2 var(--font); letter-spacing: -0.04em; overflow-wrap: normal; }
.wide h3 { flex: 0 1 38%; }
.wide .rows { flex: 1; }
.row { position: relative; display: flex; align-items: baseline; justify-content: space-between; gap: 1em; padding: 0.75em 1.2em; white-space: nowrap; }
.row::after { content: ''; position: absolute; left: 1.2em; right: 1.2em; bottom: 0; height: max(1px, 0.035em); background: currentColor; opacity: 0.22; }
.row.best::after, .row:last-child::after { display: none; }
b { display: none; }
.best b { display: block; position: absolute; inset: 0; background: var(--accentColor); transform-origin: 0 50%; }
.best { color: var(--bestColor); }
.row p { position: relative; font-size: 0.82em; font-weight: 500; }
strong { position: relative; font: 700 1.9em / 1.1 var(--font); letter-spacing: -0.045em; font-variant-numeric: tabular-nums; }`,
  js: `${moves}
$$('.row').forEach((row, at) => {
  const start = 0.15 + at * 0.1;
  row.style.opacity = part(start, 0.2);
  row.style.transform = 'translateY(' + (1 - out(part(start, 0.6))) * 7 * u + 'px)';
});
const band = $('.best b');
if (band) band.style.transform = 'scaleX(' + out(part(0.55, 0.6)) + ')';`,
})
