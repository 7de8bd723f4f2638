import { choice, color, font, lines, number, percent, template, text } from '../module'
import { moves } from '../scripts'

export const caption = template({
  id: 'caption',
  kind: 'anim-plugin',
  title: '자막',
  description: '말하는 낱말이 제때 강조되는 자막 한 덩이',
  visual_trigger: '말소리가 있는 모든 영상',
  tags: ['자막', '글', '말', 'subtitle'],
  params_schema: [
    lines('text', '글', '첫 배는 내가 보냅니다'),
    {
      ...text('times', '낱말의 때', ''),
      description: '낱말마다 처음-끝 초, 빈칸으로 나눔: 0-0.4 0.5-0.9. 비우면 고르게 나눕니다',
    },
    choice('style', '말하는 낱말', ['색', '상자', '커지기', '차오르기', '하나씩', '없음']),
    font,
    number('weight', '굵기', 700, [100, 900, 10]),
    number('size', '크기', 7.8, [1, 40, 0.1], '%'),
    percent('posY', '높이', 84),
    color('color', '글자 색', '#FFFFFF'),
    color('activeColor', '낱말 색', '#FFD58A'),
    number('stroke', '테두리', 0, [0, 10, 0.1], '%'),
    color('strokeColor', '테두리 색', '#16171A'),
    percent('shadow', '그림자', 55),
  ],
  html: `<div class="box"><p split="words" class:edged="stroke > 0">{{text}}</p></div>`,
  css: `/* 아래에서는 위로, 위에서는 아래로 늘어나 여러 줄도 화면을 벗어나지 않는다 */
.box { --up: clamp(0, (var(--posY) - 20) / 60, 1); position: absolute; left: var(--pad-x); right: var(--pad-x); top: calc(var(--posY) * 1% + var(--size) * 0.67 * var(--u) * (2 * var(--up) - 1)); transform: translateY(calc(var(--up) * -100%)); }
p { white-space: pre-wrap; overflow-wrap: break-word; text-wrap: balance; text-align: center; font: var(--weight) calc(var(--size) * var(--u)) / 1.34 var(--font); letter-spacing: -0.02em; color: var(--color); text-shadow: 0 0.03em 0.14em rgb(0 0 0 / calc(var(--shadow) * 1%)), 0 0 0.5em rgb(0 0 0 / calc(var(--shadow) * 0.6%)); }
/* 테두리를 글자 뒤에 칠하면 text-shadow가 그려지지 않는 브라우저가 있다 */
.edged { text-shadow: none; filter: drop-shadow(0 0.03em 0.07em rgb(0 0 0 / calc(var(--shadow) * 1%))) drop-shadow(0 0 0.25em rgb(0 0 0 / calc(var(--shadow) * 0.6%))); -webkit-text-stroke: calc(var(--stroke) * 0.02em) var(--strokeColor); paint-order: stroke fill; }
p .mvt-piece { position: relative; max-width: 100%; white-space: pre-wrap; }
.mvt-piece::before { content: ''; position: absolute; z-index: -1; inset: 0.07em -0.13em; border-radius: 0.18em; background: var(--activeColor); opacity: var(--boxed, 0); }
.mvt-piece::after { content: attr(data-word); position: absolute; left: 0; top: 0; color: var(--activeColor); text-shadow: none; clip-path: inset(0 calc(100% - var(--filled, 0%)) 0 0); }
.box { isolation: isolate; }`,
  js: `${moves}
// 상자 안의 글자는 상자 색에서 잘 읽히는 쪽으로
const parts = [1, 3, 5].map(at => parseInt(params.activeColor.slice(at, at + 2), 16)), onBox = parts[0] * 0.3 + parts[1] * 0.59 + parts[2] * 0.11 > 130 ? '#16171A' : '#FFFFFF';
const words = $$('.mvt-piece'), length = progress > 0 ? t / progress : 1e9;
if (!keep.times) {
  const letters = words.map(word => word.textContent.length + 1), all = letters.reduce((sum, one) => sum + one, 0);
  const given = params.times.trim().split(/\\s+/).map(time => time.split('-').map(Number)).filter(([from]) => Number.isFinite(from));
  let gone = 0;
  // 때를 모르는 낱말은 글자 수만큼 나눠 갖는다
  keep.times = words.map((word, at) => {
    const share = [gone / all, (gone + letters[at]) / all];
    gone += letters[at];
    if (params.style === '차오르기') word.dataset.word = word.textContent;
    return given.length === words.length ? { from: given[at][0], to: given[at][1] ?? given[at + 1]?.[0] } : { share };
  });
}
$('p').style.wordSpacing = { 상자: '0.08em', 커지기: '0.06em' }[params.style] ?? '';
const spoken = keep.times.map(({ from, to, share }) => share ? [share[0] * length, share[1] * length] : [from, to ?? length]);
words.forEach((word, at) => {
  const [from, to] = spoken[at], next = spoken[at + 1]?.[0] ?? Infinity, here = t >= from - 1e-6 && t < Math.max(to, next) - 1e-6, { style } = word;
  const lit = here && params.style !== '없음' && params.style !== '하나씩';
  const boxed = lit && params.style === '상자';
  style.webkitTextStrokeWidth = boxed ? '0' : '';
  style.textShadow = boxed ? 'none' : '';
  style.color = boxed ? onBox : lit && params.style !== '차오르기' ? params.activeColor : '';
  style.setProperty('--boxed', boxed ? 1 : 0);
  style.setProperty('--filled', params.style === '차오르기' ? clamp((t - from) / Math.max(to - from, 1e-6), 0, 1) * 100 + '%' : '0%');
  style.transform = params.style === '커지기' && here ? 'scale(' + (1 + Math.min(0.14, 0.6 / word.textContent.length) * back(clamp((t - from) / 0.18, 0, 1))) + ')' : '';
  style.opacity = params.style === '하나씩' ? clamp((t - from) / 0.08 + 0.3, 0, 1) * (t >= from - 1e-6) : '';
});`,
})
