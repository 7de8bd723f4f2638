import { choice, color, comes, coming, number, percent, section, template, text } from '../module'

export const basicPath = template({
  id: 'basic-path',
  kind: 'ui-component',
  title: '선',
  description: '펜으로 그린 선 하나. 처음과 끝을 움직이면 그려지고 지워집니다',
  visual_trigger: '밑줄, 동그라미 치기, 길, 잇는 선, 손으로 그린 표시',
  tags: ['선', '펜', '기본', 'line', 'draw'],
  params_schema: [
    {
      ...text('path', '선', 'M-40 12C-22 -26 -4 30 14 2S34 -18 40 -14'),
      description: 'SVG 의 길. 자리는 화면 가운데에서 잰 %',
    },
    color('strokeColor', '색', '#E5484D'),
    number('strokeWidth', '굵기', 1.6, [0, 40, 0.1], '%'),
    percent('start', '처음', 0),
    percent('end', '끝'),
    ...section(
      '꾸밈',
      choice('tip', '끝 모양', ['둥글게', '반듯하게']),
      choice('arrow', '화살촉', ['없음', '끝에', '처음에', '양쪽에']),
      number('dash', '조각', 0, [0, 40, 0.1], '%'),
      number('gap', '조각 사이', 3, [0, 40, 0.1], '%'),
      color('fillColor', '안쪽 색', '#FFFFFF'),
      percent('fill', '안쪽 색의 짙기', 0),
      percent('shadow', '그림자', 0),
    ),
    ...section('움직임', number('draw', '그려지는 시간', 0.9, [0, 10, 0.05], '초')),
    ...coming('없음', '흐려지기'),
  ],
  html: `<div class="all" ${comes}>
  <svg class="all"><g transform="translate({{W / 2}} {{H / 2}}) scale({{u}})">
    <mask id="drawn" maskUnits="userSpaceOnUse" x="-1000" y="-1000" width="2000" height="2000"><path class="line trim" d="{{path}}" stroke="#fff"/></mask>
    <path class="inside" d="{{path}}"/>
    <path class="line dashed" d="{{path}}" mask="url(#drawn)"/>
    <path class="line plain" d="{{path}}"/>
    <path class="head"/><path class="head"/>
  </g></svg>
</div>`,
  css: `.all { position: absolute; inset: 0; width: 100%; height: 100%; }
path { fill: none; stroke-linejoin: round; }
.line { stroke-width: var(--strokeWidth); }
.dashed, .plain { stroke: var(--strokeColor); }
.inside { fill: var(--fillColor); }
.head { fill: var(--strokeColor); }`,
  js: `const long = params.draw > 0 ? clamp(t / params.draw, 0, 1) : 1;
const k = long * long * (3 - 2 * long);
const line = $('.plain'), length = line.getTotalLength();
if (!length) return;
const from = length * clamp(params.start / 100, 0, 1), to = Math.max(from, from + (length * clamp(params.end / 100, 0, 1) - from) * k);

$('svg').style.filter = params.shadow ? 'drop-shadow(0 0 ' + 0.7 * u + 'px rgb(0 0 0 / ' + params.shadow / 100 + '))' : '';
const dashes = params.dash > 0, cap = params.tip === '둥글게' ? 'round' : 'butt';
for (const path of [line, $('.trim')]) {
  path.style.strokeDasharray = '0 ' + from + ' ' + (to - from) + ' ' + (length + 1);
  path.style.strokeLinecap = cap;
  path.style.visibility = to > from ? '' : 'hidden';
}
line.style.display = dashes ? 'none' : '';
const dashed = $('.dashed');
dashed.style.display = dashes ? '' : 'none';
dashed.style.strokeDasharray = params.dash + ' ' + params.gap;
dashed.style.strokeLinecap = cap;
$('.inside').style.fillOpacity = params.fill / 100 * k;

const size = params.strokeWidth * 1.9 + 0.6;
$$('.head').forEach((head, first) => {
  const shown = to > from && ['양쪽에', first ? '처음에' : '끝에'].includes(params.arrow);
  const at = first ? from : to, tip = line.getPointAtLength(at), back = line.getPointAtLength(at + (first ? 0.5 : -0.5));
  const turn = Math.atan2(tip.y - back.y, tip.x - back.x) * 180 / Math.PI;
  head.setAttribute('d', shown ? 'M' + size + ' 0L' + -size * 0.7 + ' ' + size + 'Q' + -size * 0.2 + ' 0 ' + -size * 0.7 + ' ' + -size + 'Z' : '');
  head.setAttribute('transform', 'translate(' + tip.x + ' ' + tip.y + ') rotate(' + turn + ')');
});`,
})
