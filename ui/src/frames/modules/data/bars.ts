import { accentColor, color, font, leave, lines, number, template, text, textColor, toggle } from '../module'
import { moves } from '../scripts'

export const bars = template({
  id: 'bars',
  kind: 'ui-component',
  title: '막대 그래프',
  description: '막대가 차례로 자랍니다. 마지막 막대가 강조됩니다',
  visual_trigger: '견주기, 달마다 바뀐 수, 순위',
  tags: ['그래프', '막대', '수', 'bar', 'chart', 'graph'],
  params_schema: [
    text('title', '제목', '해마다 온 손님'),
    {
      ...lines('rows', '값', '2023 | 1120\n2024 | 1580\n2025 | 2040\n2026 | 4180'),
      description: '한 줄에 하나: 이름 | 수',
    },
    text('unit', '단위', '명'),
    toggle('values', '수 보이기', true),
    color('barColor', '막대 색', '#7FB7B0'),
    accentColor('#E8743B', '마지막 막대 색'),
    textColor('#14323F'),
    font,
    number('height', '높이', 46, [5, 150], '%'),
    number('gap', '사이', 30, [0, 200], '%'),
    leave,
  ],
  html: `<div class="box" exit="fade 0.35s">
  <h3 if="title" enter="rise 0.5s by 3u">{{title}}</h3>
  <div class="bars">
    <div class="one" each="row in rows | rows: name, value | limit: 10" class:last="$last">
      <p class="value" if="values" data-value="{{row.value}}"></p><i data-value="{{row.value}}"></i><p class="name">{{row.name}}</p>
    </div>
  </div>
</div>`,
  css: `.box { position: absolute; inset: var(--pad-top) calc(1.5 * var(--pad-x)) var(--pad-bottom); display: flex; flex-direction: column; justify-content: center; gap: calc(5 * var(--u)); color: var(--textColor); }
h3 { font: 700 calc(7 * var(--u)) / 1.2 var(--font); letter-spacing: -0.03em; }
.bars { display: flex; align-items: flex-end; }
.one { flex: 1 1 0; min-width: 0; display: flex; flex-direction: column; padding: 0 calc(var(--gap) * 0.03 * var(--u)); text-align: center; }
.one:first-child { padding-left: 0; }
.one:last-child { padding-right: 0; }
i { display: block; border-radius: calc(0.8 * var(--u)) calc(0.8 * var(--u)) 0 0; background: var(--barColor); }
.last i { background: var(--accentColor); }
p { white-space: nowrap; font-variant-numeric: tabular-nums; }
.value { font-size: calc(4.4 * var(--u)); font-weight: 600; letter-spacing: -0.02em; }
.last .value { font-weight: 800; color: var(--accentColor); }
.name { padding-top: calc(1.4 * var(--u)); font-size: calc(3.6 * var(--u)); opacity: 0.7; }
.last .name { font-weight: 700; opacity: 1; }`,
  js: `${moves}
const all = $$('i'), values = all.map(one => Number(one.dataset.value.replace(/[^\\d.-]/g, '')) || 0), most = Math.max(...values, 1e-9);
const start = at => 0.2 + at * 0.08 + (at === all.length - 1 ? 0.12 : 0);
all.forEach((one, at) => {
  one.style.height = Math.max(0.3, params.height * values[at] / most * out(part(start(at), 0.7))) * u + 'px';
});
$$('.value').forEach((one, at) => {
  const k = out(part(start(at), 0.7));
  one.textContent = Math.round(values[at] * k).toLocaleString('en') + params.unit;
  one.style.opacity = part(start(at), 0.2);
});
$$('.name').forEach((one, at) => {
  one.style.transform = 'translateY(' + (1 - out(part(start(at), 0.5))) * 2 * u + 'px)';
});`,
})
