import { accentColor, bgColor, color, font, leave, number, template, text, textColor } from '../module'
import { moves } from '../scripts'

export const areas = template({
  id: 'areas',
  kind: 'ui-component',
  title: '넓이 견주기',
  description: '두 값을 화면의 넓이로 견줍니다. 작은 값은 가는 띠만 남습니다',
  visual_trigger: '전과 뒤, 줄어든 시간이나 돈',
  tags: ['그래프', '견주기', '넓이', 'chart', 'graph', 'compare', 'size'],
  params_schema: [
    text('before', '앞의 말', '12분'),
    number('beforeValue', '앞의 값', 720, [0, 1000000000]),
    text('after', '뒤의 말', '10초'),
    number('afterValue', '뒤의 값', 10, [0, 1000000000]),
    number('size', '글자 크기', 34, [5, 120, 0.5], '%'),
    color('beforeColor', '앞의 색', '#0C1F27'),
    textColor('#F9ECD9'),
    accentColor('#FF9A5C', '띠의 색'),
    bgColor('#FF9A5C'),
    color('afterTextColor', '뒤의 글자 색', '#14323F'),
    font,
    leave,
  ],
  html: `<div class="all" exit="fade 0.3s">
  <div class="ground"></div>
  <div class="before"><p>{{before}}</p></div>
  <div class="sliver"></div>
  <p class="after">{{after}}</p>
</div>`,
  css: `.all, .ground { position: absolute; inset: 0; }
.ground { background: var(--bgColor); }
.before, .sliver, .after { position: absolute; }
.before { background: var(--beforeColor); color: var(--textColor); overflow: hidden; }
p { white-space: nowrap; font: 700 calc(var(--size) * var(--u)) / 1 var(--font); letter-spacing: -0.06em; }
.before p { position: absolute; left: var(--pad-x); top: calc(0.8 * var(--pad-x)); }
.sliver, .after { color: var(--afterTextColor); }
.sliver { background: var(--afterTextColor); }`,
  js: `${moves}
// 둘의 넓이가 값과 같은 비로 놓인다
const wide = W > H * 1.1, whole = wide ? W : H, top = whole * 0.56, most = Math.max(params.beforeValue, params.afterValue, 1e-9);
const first = top * params.beforeValue / most * out(part(0, 0.6)), thin = Math.max(0.6 * u, top * params.afterValue / most), gap = 4 * u;
const place = (one, from, size) => {
  one.style.cssText += wide ? ';top:0;bottom:0;left:' + from + 'px;width:' + size + 'px' : ';left:0;right:0;top:' + from + 'px;height:' + size + 'px';
};
place($('.before'), 0, first);
place($('.sliver'), top + gap, thin * back(part(0.75, 0.25)));

// 뒤의 말은 띠 옆에, 자리가 없으면 띠 위에 놓인다
const [before, after] = $$('p'), rest = whole - top - gap - thin, inside = rest < thin && thin > 16 * u;
keep.wide ??= [before, after].map(word => word.offsetWidth / parseFloat(getComputedStyle(word).fontSize));
const room = inside ? thin : rest, size = Math.min(params.size * u, wide ? 1e9 : room * 0.86, ((wide ? room : W) - 8 * u) / keep.wide[1]);
before.style.fontSize = Math.min(params.size * u, ((wide ? top : W) - 12 * u) / keep.wide[0]) + 'px';
after.style.fontSize = size + 'px';
const from = top + gap + (inside ? 0 : thin) + (wide ? 3 * u : (room - size) / 2);
after.style.cssText += wide ? ';left:' + from + 'px;bottom:' + 5 * u + 'px' : ';left:' + 6 * u + 'px;top:' + from + 'px';
after.style.opacity = part(0.8, 0.15);
after.style.color = inside ? params.accentColor : '';`,
})
