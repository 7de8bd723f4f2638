import { accentColor, color, font, leave, number, percent, template, text, textColor } from '../module'
import { moves } from '../scripts'

export const route = template({
  id: 'route',
  kind: 'ui-component',
  title: '항로 지도',
  description: '점선이 떠난 곳에서 닿을 곳까지 그려집니다. 선만 남기면 여러 장면을 이어 줍니다',
  visual_trigger: '여행 길, 옮겨 가는 이야기, 지도 위',
  tags: ['길', '지도', '여행', '점선', 'map', 'path', 'travel'],
  params_schema: [
    {
      ...text('path', '길', 'M-37 17C-25 -17 -6 30 10 6S28 -16 37 -13'),
      description: 'SVG 의 길. 자리는 화면 가운데에서 잰 %',
    },
    text('from', '떠난 곳', '뭍'),
    text('to', '닿을 곳', '솔섬'),
    color('lineColor', '선 색', '#FFFFFF'),
    accentColor('#FF9A5C', '닿을 곳의 색'),
    textColor('#FFFFFF'),
    font,
    number('strokeWidth', '선 굵기', 1.3, [0.1, 10, 0.1], '%'),
    number('size', '글자 크기', 5.6, [1, 40, 0.1], '%'),
    number('time', '그려지는 시간', 1.6, [0, 30, 0.05], '초'),
    percent('start', '선의 처음', 0),
    percent('end', '선의 끝'),
    leave,
  ],
  html: `<div class="all" exit="fade 0.35s">
  <svg class="all"><g transform="translate({{W / 2}} {{H / 2}}) scale({{u}})">
    <mask id="gone" maskUnits="userSpaceOnUse" x="-1000" y="-1000" width="2000" height="2000"><path class="trim" d="{{path}}"/></mask>
    <path class="line" d="{{path}}" mask="url(#gone)"/>
    <circle class="first"/>
    <g class="last"><circle class="ring"/><circle class="core"/></g>
  </g></svg>
  <p class="name from" if="from">{{from}}</p>
  <p class="name to" if="to">{{to}}</p>
</div>`,
  css: `.all { position: absolute; inset: 0; width: 100%; height: 100%; }
path { fill: none; }
.trim { stroke: #fff; stroke-width: calc(var(--strokeWidth) * 3); }
.line { stroke: var(--lineColor); stroke-width: var(--strokeWidth); stroke-dasharray: calc(var(--strokeWidth) * 1.7) calc(var(--strokeWidth) * 1.7); }
.first { fill: var(--lineColor); }
.ring { fill: var(--accentColor); stroke: var(--lineColor); }
.core { fill: var(--lineColor); }
.name { opacity: 0; position: absolute; left: 0; top: 0; white-space: nowrap; font: 700 calc(var(--size) * var(--u)) / 1.2 var(--font); letter-spacing: -0.02em; color: var(--textColor); text-shadow: 0 0 0.4em rgb(0 0 0 / 0.35); }`,
  js: `${moves}
const smooth = k => k * k * (3 - 2 * k);
const line = $('.line'), length = line.getTotalLength(), wide = params.strokeWidth;
if (!length) return;
const from = length * clamp(params.start / 100, 0, 1), end = length * clamp(params.end / 100, 0, 1), k = smooth(part(0.1, params.time));
const now = Math.max(from, from + (end - from) * k);
$('.trim').style.strokeDasharray = '0 ' + from + ' ' + (now - from) + ' ' + (length + 1);

const first = line.getPointAtLength(from), last = line.getPointAtLength(end), arrived = back(part(0.1 + params.time * 0.82, 0.4));
const put = (dot, { x, y }, size) => {
  dot.setAttribute('transform', 'translate(' + x + ' ' + y + ') scale(' + size + ')');
};
$('.first').setAttribute('r', wide * 1.7);
put($('.first'), first, back(part(0, 0.3)));
$('.ring').setAttribute('r', wide * 2.6);
$('.ring').setAttribute('stroke-width', wide * 0.9);
$('.core').setAttribute('r', wide * 0.8);
put($('.last'), last, params.end >= 100 ? arrived : 0);

// 이름은 화면 안에 머문다
const name = (one, { x, y }, shown) => {
  if (!one) return;
  const w = one.offsetWidth, h = one.offsetHeight, pad = 4 * u, gap = wide * 4 * u;
  const left = clamp(W / 2 + x * u - w / 2, pad, W - pad - w), top = H / 2 + y * u + (y * u + H / 2 + gap + h > H - pad ? -gap - h : gap);
  one.style.transform = 'translate(' + left + 'px, ' + (top + (1 - out(shown)) * 2 * u) + 'px)';
  one.style.opacity = shown;
};
name($('.from'), first, part(0.15, 0.5));
name($('.to'), last, part(0.2 + params.time * 0.85, 0.5));`,
})
