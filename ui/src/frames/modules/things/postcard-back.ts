import { accentColor, bgColor, font, image, leave, lines, number, template, text, textColor } from '../module'
import { moves } from '../scripts'

export const postcardBack = template({
  id: 'postcard-back',
  kind: 'ui-component',
  title: '엽서 뒷면',
  description: '엽서가 뒤집히고 소인이 찍힙니다. 우표에는 로고나 첫 글자가 들어갑니다',
  visual_trigger: '후기 끝, 초대, 맺는 말',
  tags: ['종이', '카드', '우표', '맺음'],
  params_schema: [
    lines('title', '말', '다음은\n내 엽서'),
    lines('rows', '받는 곳', '솔섬 여행\n@solseom'),
    image('logo', '우표 그림'),
    text('letter', '우표 글자', '솔'),
    number('turn', '기울기', -2.5, [-30, 30, 0.5], '°'),
    bgColor('#F9ECD9', '카드 색'),
    textColor('#14323F'),
    accentColor('#FF9A5C'),
    font,
    leave,
  ],
  html: `<div class="box"><div class="back" exit="fade 0.3s">
  <div class="stamp"><img if="logo" src="{{logo}}"><p if="!logo">{{letter}}</p></div>
  <svg viewBox="0 0 60 40"><g><circle cx="16" cy="20" r="14"/><circle cx="16" cy="20" r="10"/><path d="M30 13q4 -3 8 0t8 0t8 0M31 20q4 -3 8 0t8 0t8 0M30 27q4 -3 8 0t8 0t8 0"/></g></svg>
  <h3 fit><span each="line in title | lines | limit: 4">{{line}}</span></h3>
  <div class="to"><p each="row in rows | lines | limit: 4">{{row}}</p></div>
</div></div>`,
  css: `.box { position: absolute; inset: 0; display: grid; place-items: center; perspective: calc(220 * var(--u)); }
.back { position: relative; width: 86em; height: 132em; border-radius: 4em; background: var(--bgColor); color: var(--textColor); box-shadow: 0 2em 6em rgb(0 0 0 / 0.22); }
.stamp { position: absolute; right: 7em; top: 8em; display: grid; place-items: center; width: 28em; height: 34em; background: var(--accentColor); }
.stamp img { width: 66%; height: 66%; object-fit: contain; }
.stamp p { font: 700 17em / 1 var(--font); }
svg { position: absolute; right: 22em; top: 10em; width: 50em; fill: none; stroke: var(--textColor); stroke-width: 1.1; opacity: 0.5; }
h3 { position: absolute; left: 8em; right: 6em; top: 46em; height: 46em; font-size: 1em; display: flex; flex-direction: column; justify-content: center; }
h3 span { display: block; font: 700 18em / 1.14 var(--font); letter-spacing: -0.045em; white-space: nowrap; }
.to { position: absolute; left: 8em; right: 8em; bottom: 9em; display: grid; gap: 4em; }
.to p { font-size: 6em; padding-bottom: 0.25em; border-bottom: 0.06em solid currentColor; white-space: nowrap; overflow: hidden; }
.wide .back, .square .back { width: 132em; height: 84em; }
.wide h3, .square h3 { top: 5em; right: 50em; height: 44em; }
.wide .to, .square .to { right: 50em; bottom: 7em; gap: 3em; }
.wide svg, .square svg { top: 26em; right: 12em; }
.wide .stamp, .square .stamp { top: 7em; }`,
  js: `${moves}
const k = out(part(0, 1)), card = $('.back'), mark = part(0.7, 0.14), lying = W > H * 0.9;
card.style.fontSize = Math.min((W - 14 * u) / (lying ? 132 : 86), (H - 14 * u) / (lying ? 84 : 132)) + 'px';
card.style.transform = 'rotate(' + params.turn + 'deg) rotateY(' + (1 - k) * -110 + 'deg)';
card.style.visibility = k > 0.15 ? 'visible' : 'hidden';
const stamp = $('svg g');
stamp.style.transformOrigin = '16px 20px';
stamp.style.transform = 'rotate(-12deg) scale(' + (1.45 - 0.45 * mark * mark) + ')';
stamp.style.opacity = mark;`,
})
