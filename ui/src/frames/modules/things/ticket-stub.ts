import { accentColor, color, font, image, leave, number, template, text, textColor } from '../module'
import { barcode, logoWidth, moves } from '../scripts'

export const ticketStub = template({
  id: 'ticket-stub',
  kind: 'ui-component',
  title: '남은 표',
  description: '표의 남은 쪽이 위에서 떨어져 흔들리다 멎습니다. 로고와 이름이 찍혀 있습니다',
  visual_trigger: '맺는 장면, 여행, 초대, 가게 이름표',
  tags: ['표', '로고', '맺음', '종이', 'ticket', 'coupon', 'ending'],
  params_schema: [
    image('logo', '로고'),
    text('name', '이름', '솔섬 여행'),
    number('size', '너비', 66, [10, 300, 0.5], '%'),
    number('hang', '내려온 길이', 76, [10, 400, 0.5], '%'),
    number('turn', '기울기', 3, [-45, 45, 0.5], '°'),
    color('paperColor', '종이 색', '#FBF4E6'),
    textColor('#1D2A30'),
    accentColor('#14323F', '로고 바탕'),
    font,
    leave,
  ],
  html: `<div class="stub" exit="fade 0.3s">
  <div class="in" fit><div class="logo" if="logo"><img src="{{logo}}"></div><p class:large="!logo" if="name">{{name}}</p></div>
  <svg viewBox="0 0 45 20" preserveAspectRatio="none"><path/></svg>
</div>`,
  css: `.stub { position: absolute; left: 50%; top: -20em; width: 66em; height: calc(20em + var(--hang) * var(--u)); margin-left: -33em; padding: 20em 0 18em; font-size: calc(var(--size) * 0.0151515 * var(--u)); border-radius: 0 0 4em 4em; background: var(--paperColor); color: var(--textColor); box-shadow: 0 2em 5em rgb(0 0 0 / 0.22); transform-origin: 50% 0; }
.in { height: 100%; margin: 0 5em; display: flex; flex-direction: column; align-items: center; justify-content: flex-end; gap: 4em; text-align: center; }
.logo { flex: none; display: grid; grid-template: 100% / 100%; place-items: center; width: 26em; height: 26em; border-radius: 6em; background: var(--accentColor); }
img { width: 70%; height: 70%; object-fit: contain; }
p { max-width: 100%; font: 700 calc(var(--size) * 0.18 * var(--u)) / 1.15 var(--font); letter-spacing: -0.045em; overflow-wrap: normal; text-wrap: balance; }
.large { font-size: calc(var(--size) * 0.26 * var(--u)); margin-bottom: 0.25em; }
svg { position: absolute; left: 9em; right: 9em; bottom: 5em; width: 48em; height: 8em; }
path { fill: currentColor; }`,
  js: `${moves}
${barcode}
${logoWidth}
if (!keep.bars) {
  $('path').setAttribute('d', keep.bars = barcode(45, 20));
  for (const name of $$('p')) if (name.scrollWidth > name.clientWidth) name.style.fontSize = parseFloat(getComputedStyle(name).fontSize) * name.clientWidth / name.scrollWidth + 'px';
}
// 바탕이 종이와 같으면 로고만 보인다
for (const image of $$('img')) $('.logo').style.width = logoWidth(image, 26, 56, params.accentColor === params.paperColor) + 'em';
const fall = out(part(0, 0.8)), swing = Math.cos(t * 5.2) * 6 * (1 - part(0, 2)) ** 2;
$('.stub').style.transform = 'translateY(' + (fall - 1) * (params.hang + 8) * u + 'px) rotate(' + (params.turn + swing) + 'deg)';`,
})
