import { choice, color, leave, number, percent, template } from '../module'
import { moves } from '../scripts'

export const steps = template({
  id: 'steps',
  kind: 'ui-component',
  title: '걸음 표시',
  description: '몇 걸음 가운데 어디까지 왔는지 가는 막대로 보여 줍니다',
  visual_trigger: '따라 하기, 여러 장면으로 된 설명',
  tags: ['차례', '진행', '막대', 'progress'],
  params_schema: [
    number('count', '걸음 수', 4, [1, 20]),
    number('now', '지금 걸음', 2, [0, 20, 0.01]),
    number('thickness', '굵기', 1.4, [0.1, 20, 0.1], '%'),
    number('gap', '사이', 1.6, [0, 20, 0.1], '%'),
    choice('place', '자리', ['위', '아래', '가운데']),
    color('color', '색', '#FFFFFF'),
    percent('dim', '남은 걸음의 짙기', 34),
    leave,
  ],
  html: `<div class="box" class:bottom="place == '아래'" class:middle="place == '가운데'"><div class="all" exit="fade 0.3s"></div></div>`,
  css: `.box { position: absolute; inset: 0; padding: calc(1.2 * var(--pad-x)); display: flex; flex-direction: column; }
.bottom { justify-content: flex-end; }
.middle { justify-content: center; }
.all { display: flex; gap: calc(var(--gap) * var(--u)); }
p { position: relative; flex: 1; height: calc(var(--thickness) * var(--u)); overflow: hidden; border-radius: 9em; background: color-mix(in srgb, var(--color) calc(var(--dim) * 1%), transparent); }
b { position: absolute; inset: 0; border-radius: inherit; background: var(--color); }`,
  js: `${moves}
const all = $('.all'), count = Math.max(1, Math.round(params.count));
while (all.children.length < count) {
  const step = document.createElement('p');
  step.append(document.createElement('b'));
  all.append(step);
}
while (all.children.length > count) all.lastElementChild.remove();
// 앞 걸음은 차 있고, 지금 걸음이 찬다
$$('b').forEach((bar, at) => {
  const full = clamp(params.now - at, 0, 1), last = at === Math.ceil(params.now) - 1;
  bar.style.transform = 'translateX(' + (full * (last ? out(part(0.1, 0.6)) : 1) - 1) * 101 + '%)';
});`,
})
