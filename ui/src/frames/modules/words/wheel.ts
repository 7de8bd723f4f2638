import { accentColor, font, leave, lines, number, percent, template, text, textColor } from '../module'
import { moves } from '../scripts'

export const wheel = template({
  id: 'wheel',
  kind: 'ui-component',
  title: '낱말 바퀴',
  description: '낱말이 박자마다 돌아 바뀌고, 뒤의 말은 그대로 있습니다',
  visual_trigger: '여러 쓰임새, 할 수 있는 일들',
  tags: ['글', '바퀴', '박자', '바뀌는 말', 'text', 'words', 'rotate'],
  params_schema: [
    lines('words', '도는 낱말', '걷고\n쉬고\n먹고'),
    text('rest', '그대로 있는 말', '싶은 날'),
    number('every', '한 번 도는 사이', 0.54, [0.1, 10, 0.01], '초'),
    number('size', '글자 크기', 25, [2, 100, 0.5], '%'),
    textColor('#F9ECD9'),
    accentColor('#FF9A5C'),
    percent('dim', '나머지의 짙기', 16),
    font,
    leave,
  ],
  html: `<div class="box" fit exit="fade 0.3s">
  <div class="reel"><p each="word in words | lines | limit: 12">{{word}}</p></div>
  <p class="rest" if="rest" enter="fade 0.3s">{{rest}}</p>
</div>`,
  css: `.box > * { contain: layout; }
.box { position: absolute; inset: 0 var(--pad-x); display: flex; align-items: center; justify-content: center; gap: 0.24em; font: 700 calc(var(--size) * var(--u)) / 1.26 var(--font); letter-spacing: -0.045em; color: var(--textColor); white-space: nowrap; }
.tall .box, .square .box { flex-direction: column; align-items: flex-start; gap: 0; }
.reel { position: relative; display: grid; }
.reel p { grid-area: 1 / 1; }`,
  js: `${moves}
const words = $$('.reel p'), turn = Math.floor(t / params.every + 1e-6), now = turn ? turn - 1 + out(clamp((t - turn * params.every) / Math.min(0.3, params.every), 0, 1)) : 0;
const tall = W <= H * 1.1, count = words.length;
// 나갈 때에는 위아래로 갈라진다
const length = t / Math.max(progress, 1e-6), gone = params.leave && progress > 0 ? 1 - clamp((length - t) / 0.3, 0, 1) : 0;
for (const [part, way] of [['.reel', -1], ['.rest', 1]]) {
  const half = $$(part)[0];
  if (half) half.style.translate = '0 ' + way * gone * gone * H * 0.5 + 'px';
}
words.forEach((word, at) => {
  let away = ((at - now) % count + count) % count;
  if (away > count / 2) away -= count;
  const near = clamp(1 - Math.abs(away), 0, 1), edge = clamp(tall && away < 0 ? 1 + away * 4 : 2 - Math.abs(away), 0, 1);
  // 말이 아래에 있으면 위에서만 온다
  word.style.transform = 'translateY(' + away * (tall ? -100 : 118) + '%)';
  word.style.opacity = (params.dim / 100 + (1 - params.dim / 100) * near) * edge * part(0, 0.25);
  word.style.color = 'color-mix(in srgb, ' + params.accentColor + ' ' + near * 100 + '%, ' + params.textColor + ')';
});`,
})
