import { accentColor, bgColor, color, font, leave, lines, number, smallFont, template, textColor } from '../module'
import { moves } from '../scripts'

export const plans = template({
  id: 'plans',
  kind: 'ui-component',
  title: '요금제',
  description: '요금 칸이 아래에서 솟아오르고, 고른 칸이 가장 높이 섭니다',
  visual_trigger: '요금 고르기, 상품 견주기',
  tags: ['값', '요금', '카드', '견주기', 'pricing', 'price'],
  params_schema: [
    {
      ...lines(
        'rows',
        '칸',
        '하루 | 0원 | 한 번 써 보기\n한 달 | 4,900 | 섬 열두 곳, 첫 배 먼저\n한 해 | 39,000 | 두 달 거저',
      ),
      description: '한 줄에 하나: 이름 | 값 | 설명',
    },
    number('best', '강조할 칸', 2, [0, 4]),
    number('size', '글자 크기', 13, [1, 60, 0.1], '%'),
    textColor('#14323F'),
    bgColor('#F9ECD9'),
    accentColor('#FF9A5C'),
    color('bestColor', '강조한 칸의 글자', '#14323F'),
    font,
    smallFont,
    leave,
  ],
  html: `<div class="box" fit>
  <div class="plan" each="row in rows | rows: name, price, note | limit: 4" class:best="$n == best"><p class="name">{{row.name}}</p><strong data-value="{{row.price}}">{{row.price}}</strong><p class="note" if="row.note">{{row.note}}</p></div>
</div>`,
  css: `.box > * { contain: layout; }
.box { position: absolute; inset: 0 var(--pad-x); display: flex; align-items: flex-end; justify-content: center; gap: calc(3 * var(--u)); }
.plan { flex: 1 1 0; min-width: 0; max-width: calc(80 * var(--u)); height: 54%; overflow: hidden; padding: calc(5 * var(--u)); border-radius: calc(4 * var(--u)) calc(4 * var(--u)) 0 0; background: var(--bgColor); color: var(--textColor); font-family: var(--smallFont); font-size: calc(var(--size) * var(--u)); box-shadow: 0 0 calc(5 * var(--u)) rgb(0 0 0 / 0.16); }
.best { flex-grow: 1.3; height: 74%; background: var(--accentColor); color: var(--bestColor); }
.name { font-size: 0.42em; font-weight: 600; overflow-wrap: normal; }
strong { display: block; margin: 0.12em 0 0.2em; font: 700 0.92em / 1.15 var(--font); letter-spacing: -0.05em; white-space: nowrap; font-variant-numeric: tabular-nums; }
.best strong { font-size: 1.4em; }
.note { font-size: 0.36em; font-weight: 500; line-height: 1.4; opacity: 0.75; overflow-wrap: anywhere; }
.tall .box, .square .box { flex-direction: column; align-items: stretch; justify-content: center; inset-block: var(--pad-top) var(--pad-bottom); }
.tall .plan, .square .plan { flex: none; max-width: none; height: auto; border-radius: calc(4 * var(--u)); padding: calc(3.4 * var(--u)) calc(5 * var(--u)); }`,
  js: `${moves}
const all = $$('.plan'), length = t / Math.max(progress, 1e-6), gone = params.leave && progress > 0 ? 1 - clamp((length - t) / 0.3, 0, 1) : 0;
all.forEach((plan, at) => {
  const best = at + 1 === params.best, start = best ? 0.2 : at * 0.08;
  plan.style.transform = 'translateY(' + (1 - out(part(start, 0.7)) + gone * gone) * H * 0.8 + 'px)';
});
if (!keep.fitted) {
  keep.fitted = true;
  for (const one of $$('.name, strong')) if (one.scrollWidth > one.clientWidth) one.style.fontSize = parseFloat(getComputedStyle(one).fontSize) * one.clientWidth / one.scrollWidth + 'px';
}
$$('strong').forEach((one, at) => {
  const value = one.dataset.value, number = Number(value.replace(/[^\\d]/g, '')), k = out(part(0.25 + at * 0.05, 0.6));
  one.textContent = number && k < 1 ? value.replace(/[\\d,]*\\d/, Math.round(number * k).toLocaleString('en')) : value;
});`,
})
