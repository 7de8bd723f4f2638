import { accentColor, bgColor, color, font, leave, lines, number, percent, template, text, textColor } from '../module'
import { moves } from '../scripts'

export const islandMap = template({
  id: 'island-map',
  kind: 'ui-component',
  title: '섬 지도',
  description: '종이 같은 지도 위로 뱃길이 그려지고 내릴 곳에 점이 찍힙니다',
  visual_trigger: '오는 길, 어디인지, 여행 이야기',
  tags: ['지도', '길', '여행', '곳', 'travel', 'place'],
  params_schema: [
    lines('name', '닿을 곳', '솔섬\n북쪽 나루'),
    {
      ...text(
        'land',
        '땅',
        'M12 -28C22 -36 38 -34 45 -24C53 -13 46 -3 49 8C51 20 40 28 29 25C20 23 21 14 13 9C4 4 -3 0 -1 -9C0 -17 5 -22 12 -28Z',
      ),
      description: 'SVG 의 길. 자리는 화면 가운데에서 잰 %',
    },
    {
      ...text('way', '길', 'M-140 -34C-60 -34 -40 6 -22 2C-10 0 -6 -6 0.5 -9'),
      description: 'SVG 의 길. 자리는 화면 가운데에서 잰 %',
    },
    number('size', '글자 크기', 15, [1, 60, 0.1], '%'),
    number('time', '길이 그려지는 시간', 0.9, [0, 20, 0.05], '초'),
    percent('cover', '땅이 덮기', 0),
    bgColor('#7FB7B0', '바다 색'),
    color('landColor', '땅 색', '#FBF4E6'),
    color('lineColor', '선 색', '#14323F'),
    textColor('#14323F'),
    accentColor('#FF9A5C'),
    font,
    leave,
  ],
  html: `<div class="map" exit="fade 0.3s">
  <svg class="map"><g transform="translate({{W / 2}} {{H / 2}}) scale({{u}})"><g class="zoom">
    <g transform="{{wide ? 'translate(20 4) scale(1.34)' : tall ? 'translate(-4 ' + -0.124 * H / u + ') scale(1.1)' : 'translate(0 -8)'}}"><g class="near">
      <path class="shore" d="{{land}}" stroke-width="22"/><path class="shore" d="{{land}}" stroke-width="12"/>
      <path class="land" d="{{land}}"/>
      <path class="height" d="{{land}}"/><path class="height" d="{{land}}"/><path class="height" d="{{land}}"/>
      <mask id="sailed" maskUnits="userSpaceOnUse" x="-1000" y="-1000" width="2000" height="2000"><path class="trim" d="{{way}}"/></mask>
      <path class="way" d="{{way}}" mask="url(#sailed)"/>
      <g class="pin" transform="scale(0)"><circle r="5.2"/><circle class="core" r="1.9"/></g>
    </g></g>
  </g></g></svg>
  <div class="name" fit><p each="line in name | lines | limit: 3" enter="rise 0.5s at {{time * 0.65}}s each 0.08s by 6u">{{line}}</p></div>
</div>`,
  css: `.map { position: absolute; inset: 0; width: 100%; height: 100%; overflow: hidden; }
div.map { background: var(--bgColor); }
path { fill: none; }
.shore { stroke: var(--lineColor); stroke-opacity: 0.08; stroke-linejoin: round; }
.land { fill: var(--landColor); }
.height { stroke: var(--lineColor); stroke-opacity: 0.22; }
.way { stroke: var(--lineColor); stroke-width: 1.5; stroke-dasharray: 3 2.6; }
.trim { stroke: #fff; stroke-width: 4; }
circle { fill: var(--accentColor); }
.core { fill: var(--landColor); }
.name { position: absolute; inset: 50% var(--pad-x) 0; padding-bottom: calc(0.8 * var(--pad-bottom)); display: flex; flex-direction: column; font: 700 calc(var(--size) * var(--u)) / 1.12 var(--font); letter-spacing: -0.045em; color: var(--textColor); white-space: nowrap; }
.name p:first-child { margin-top: auto; }
.wide .name { right: 50%; }`,
  js: `${moves}
$('.zoom').setAttribute('transform', 'scale(' + (1.1 - 0.1 * out(part(0, 0.9))) + ')');
// 높은 곳일수록 안쪽에 있다
const land = $('.land'), box = land.getBBox(), x = box.x + box.width * 0.55, y = box.y + box.height * 0.46;
$$('.height').forEach((line, at) => {
  const size = 0.78 - at * 0.24;
  line.setAttribute('transform', 'translate(' + x * (1 - size) + ' ' + y * (1 - size) + ') scale(' + size + ')');
  line.setAttribute('stroke-width', 0.7 / size);
});
// 땅이 커져 화면을 덮을 때에는 그 위의 것이 먼저 사라진다
const cover = params.cover / 100, near = 10 ** cover, left = 1 - clamp(cover * 3, 0, 1);
$('.near').setAttribute('transform', 'translate(' + x * (1 - near) + ' ' + y * (1 - near) + ') scale(' + near + ')');
$('.name').style.opacity = left;
$$('.height, .pin').forEach(one => one.setAttribute('opacity', left));
const way = $('.way'), length = way.getTotalLength();
if (!length) return;
const end = way.getPointAtLength(length);
$('.trim').style.strokeDasharray = length * both(part(0.1, params.time)) + ' ' + (length + 1);
$('.pin').setAttribute('transform', 'translate(' + end.x + ' ' + end.y + ') scale(' + back(part(params.time, 0.35)) + ')');`,
})
