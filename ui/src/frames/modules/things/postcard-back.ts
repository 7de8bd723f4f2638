import {
  accentColor,
  bgColor,
  color,
  font,
  image,
  leave,
  lines,
  number,
  smallFont,
  template,
  text,
  textColor,
} from '../module'
import { logoWidth, moves } from '../scripts'

export const postcardBack = template({
  id: 'postcard-back',
  kind: 'ui-component',
  title: '엽서 뒷면',
  description: '엽서가 뒤집히고 소인이 찍힙니다. 우표에는 로고나 첫 글자가 들어갑니다',
  visual_trigger: '후기 끝, 초대, 맺는 말',
  tags: ['종이', '카드', '우표', '맺음', 'stamp', 'letter'],
  params_schema: [
    lines('title', '말', '다음은\n내 엽서'),
    lines('rows', '받는 곳', '솔섬 여행\n@solseom'),
    image('logo', '우표 그림'),
    text('letter', '우표 글자', '솔'),
    number('turn', '기울기', -2.5, [-30, 30, 0.5], '°'),
    bgColor('#F9ECD9', '카드 색'),
    textColor('#14323F'),
    accentColor('#FF9A5C', '우표 색'),
    color('stampColor', '로고 바탕색', '#F9ECD9'),
    color('letterColor', '우표 글자 색', '#14323F'),
    font,
    smallFont,
    leave,
  ],
  html: `<div class="box"><div class="back" exit="fade 0.3s">
  <svg viewBox="0 0 60 40"><g><circle cx="16" cy="20" r="14"/><circle cx="16" cy="20" r="10"/><path d="M30 13q4 -3 8 0t8 0t8 0M31 20q4 -3 8 0t8 0t8 0M30 27q4 -3 8 0t8 0t8 0"/></g></svg>
  <div class="stamp"><img if="logo" src="{{logo}}"><p if="!logo">{{letter}}</p></div>
  <h3><span each="line in title | lines | limit: 4">{{line}}</span></h3>
  <div class="to"><p each="row in rows | lines | limit: 4">{{row}}</p></div>
</div></div>`,
  css: `.box { position: absolute; inset: 0; display: grid; place-items: center; perspective: calc(220 * var(--u)); }
.back { position: relative; border-radius: 4em; background: var(--bgColor); color: var(--textColor); box-shadow: 0 2em 6em rgb(0 0 0 / 0.22); }
.stamp { position: absolute; right: 7em; top: 7em; display: grid; grid-template: 100% / 100%; place-items: center; height: 36em; background: var(--accentColor); }
.stamp img { width: 83%; height: 86%; padding: 14%; object-fit: contain; background: var(--stampColor); }
.stamp p { font: 700 18em / 1 var(--font); color: var(--letterColor); }
svg { position: absolute; right: 14em; top: 12em; width: 54em; fill: none; stroke: var(--accentColor); stroke-width: 1.1; }
h3 { position: absolute; }
h3 span { display: block; font: 700 1em / 1.14 var(--font); letter-spacing: -0.045em; overflow-wrap: normal; text-wrap: balance; }
.to { position: absolute; left: 8em; right: 8em; bottom: 9em; display: grid; gap: 4em; }
.to p { font-family: var(--smallFont); font-size: 6.4em; line-height: 1.3; padding-bottom: 0.3em; border-bottom: 0.07em solid currentColor; white-space: nowrap; overflow: hidden; }
.low .stamp { top: 6em; height: 28em; }
.low .stamp p { font-size: 14em; }
.low svg { top: 5em; right: 10em; width: 48em; }
.low .to { bottom: 6em; gap: 2.6em; }
.lying .to { right: 52em; }
.lying svg { top: 9em; right: 10em; }
.long .stamp { height: 30em; }
.long .stamp img { padding: 4%; }
.long svg { margin-right: 16em; }
.low.long .stamp { height: 24em; }
.lying.long svg { display: none; }
.square svg { display: none; }`,
  js: `${moves}
${logoWidth}
const card = $('.back'), lying = W > H * 1.1, wide = lying ? 130 : 86, high = lying ? 84 : clamp(86 * (H - 14 * u) / (W - 14 * u), 84, 152);
card.style.fontSize = Math.min((W - 14 * u) / wide, (H - 12 * u) / high) + 'px';
card.style.width = wide + 'em';
card.style.height = high + 'em';
card.classList.toggle('lying', lying);
const low = !lying && high < 125, long = $$('.stamp img').find(image => image.naturalWidth > 1.6 * image.naturalHeight);
card.classList.toggle('low', low);
// 긴 로고의 우표는 가로로 길다
card.classList.toggle('long', !!long);
const across = long ? logoWidth(long, low ? 24 : 30, low ? 37 : 46) : low ? 23 : 30;
$('.stamp').style.width = across + 'em';

// 말은 주소 위에 서고, 우표와 소인을 비킬 때까지 작아진다
const em = parseFloat(card.style.fontSize), title = $('h3'), to = $('.to').offsetHeight / em;
const most = lying ? 17 : 14 + (high - 84) * 0.074;
const foot = lying ? 8 + 2 * 1.14 * most : high - to - (low ? 10 : 17), stamp = low ? [H > W * 1.1 ? 26 : 77 - across, long ? 32 : 36] : lying ? [62, 50] : [16, 46];
title.style.fontSize = most + 'em';
// 우표 아래는 넓고, 옆은 높다
const sizeIn = (room, top) => {
  for (let size = most; size > 5; size -= 0.5) {
    title.style.fontSize = size + 'em';
    title.style.width = room / size + 'em';
    if (title.scrollWidth <= title.clientWidth + 1 && title.offsetHeight / em <= foot - top) return [size, room];
  }
  return [5, room];
};
if (keep.laid !== W + ' ' + H) {
  keep.laid = W + ' ' + H;
  for (const row of $$('.to p')) row.style.fontSize = 6.4 * Math.min(1, row.clientWidth / row.scrollWidth) + 'em';
  const under = sizeIn(wide - 14, stamp[1]), beside = sizeIn(stamp[0] - 9, 5);
  const [largest, room] = beside[0] > under[0] ? beside : under;
  keep.size = [largest, room];
  // 조금만 작아지면 쓴 대로 줄이 나뉘는 글은 그렇게 한다
  for (let size = largest; size > 0.72 * largest; size -= 0.5) {
    title.style.fontSize = size + 'em';
    title.style.width = room / size + 'em';
    if ($$('h3 span').every(line => line.offsetHeight < 1.5 * size * em)) {
      keep.size = [size, room];
      break;
    }
  }
}
const [size, room] = keep.size;
title.style.fontSize = size + 'em';
title.style.width = room / size + 'em';
title.style.left = 7.4 / size + 'em';
title.style.top = (foot - title.offsetHeight / em) / size + 'em';

const k = out(part(0, 1)), mark = part(0.7, 0.14);
card.style.transform = 'rotate(' + params.turn + 'deg) rotateY(' + (1 - k) * -110 + 'deg)';
card.style.visibility = k > 0.15 ? 'visible' : 'hidden';
const struck = $('svg g');
struck.style.transformOrigin = '16px 20px';
struck.style.transform = 'rotate(-12deg) scale(' + (1.45 - 0.45 * mark * mark) + ')';
struck.style.opacity = mark;`,
})
