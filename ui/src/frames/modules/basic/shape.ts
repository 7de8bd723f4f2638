import { bgColor, choice, color, comes, coming, number, percent, section, template } from '../module'

export const basicShape = template({
  id: 'basic-shape',
  kind: 'ui-component',
  title: '도형',
  description: '사각형, 동그라미, 세모, 별, 화살표 같은 도형 하나. 크기와 모서리, 색, 테두리를 고릅니다',
  visual_trigger: '색 판, 강조 표시, 버튼 바탕, 화면을 나누는 면',
  tags: ['도형', '면', '기본', 'rectangle', 'circle'],
  params_schema: [
    choice('shape', '모양', ['사각형', '동그라미', '세모', '마름모', '육각형', '별', '하트', '화살표', '말풍선']),
    number('width', '너비', 40, [0, 400, 0.1], '%'),
    number('height', '높이', 40, [0, 400, 0.1], '%'),
    number('radius', '모서리', 4, [0, 200, 0.1], '%'),
    bgColor('#E5484D', '색'),
    percent('fill', '색의 짙기'),
    ...section(
      '꾸밈',
      number('strokeWidth', '테두리', 0, [0, 50, 0.1], '%'),
      color('strokeColor', '테두리 색', '#16171A'),
      number('turn', '기울기', 0, [-360, 360], '°'),
      percent('shadow', '그림자', 0),
    ),
    ...coming('튀어나오기', '흐려지기', 0.5, 0.3),
  ],
  html: `<div class="all" ${comes}><svg><g transform="translate({{W / 2}} {{H / 2}})"><path/></g></svg></div>`,
  css: `.all, svg { position: absolute; inset: 0; width: 100%; height: 100%; }
path { fill: var(--bgColor); fill-opacity: calc(var(--fill) * 1%); stroke: var(--strokeColor); stroke-width: calc(var(--strokeWidth) * var(--u)); stroke-linejoin: round; transform: rotate(calc(var(--turn) * 1deg)); filter: drop-shadow(0 calc(1 * var(--u)) calc(2.5 * var(--u)) rgb(0 0 0 / calc(var(--shadow) * 0.6%))); }`,
  js: `const w = params.width * u / 2, h = params.height * u / 2, r = Math.min(params.radius * u, w, h);

// 모서리마다 둥글려 잇는다
const joined = (points, round) => points.map(([x, y], at) => {
  const near = ([a, b]) => {
    const far = Math.hypot(a - x, b - y) || 1, k = Math.min(round, far / 2) / far;
    return (x + (a - x) * k) + ' ' + (y + (b - y) * k);
  };
  return (at ? 'L' : 'M') + near(points.at(at - 1)) + 'Q' + x + ' ' + y + ' ' + near(points[(at + 1) % points.length]);
}).join('') + 'Z';
const around = (count, inner = 1) => Array.from({ length: count }, (_, at) => {
  const turn = at / count * Math.PI * 2 - Math.PI / 2, far = at % 2 ? inner : 1;
  return [Math.cos(turn) * w * far, Math.sin(turn) * h * far];
});
const oval = (w, h) => 'M' + -w + ' 0A' + w + ' ' + h + ' 0 1 1 ' + w + ' 0A' + w + ' ' + h + ' 0 1 1 ' + -w + ' 0Z';
const box = (top, bottom) => 'M' + (r - w) + ' ' + top + 'H' + (w - r) + 'A' + r + ' ' + r + ' 0 0 1 ' + w + ' ' + (top + r)
  + 'V' + (bottom - r) + 'A' + r + ' ' + r + ' 0 0 1 ' + (w - r) + ' ' + bottom;
const close = (top, bottom) => 'H' + (r - w) + 'A' + r + ' ' + r + ' 0 0 1 ' + -w + ' ' + (bottom - r) + 'V' + (top + r) + 'A' + r + ' ' + r + ' 0 0 1 ' + (r - w) + ' ' + top + 'Z';

const tail = h * 0.72;
const shapes = {
  동그라미: () => oval(w, h),
  세모: () => joined([[0, -h], [w, h], [-w, h]], r),
  마름모: () => joined(around(4), r),
  육각형: () => joined(around(6), r),
  별: () => joined(around(10, 0.46), r * 0.4),
  하트: () => 'M0 ' + h + 'C' + [-w * 0.5, h * 0.55, -w, h * 0.1, -w, -h * 0.4].join(' ') + 'C' + [-w, -h * 1.15, -w * 0.22, -h * 1.2, 0, -h * 0.5].join(' ')
    + 'C' + [w * 0.22, -h * 1.2, w, -h * 1.15, w, -h * 0.4].join(' ') + 'C' + [w, h * 0.1, w * 0.5, h * 0.55, 0, h].join(' ') + 'Z',
  화살표: () => joined([[-w, -h * 0.36], [w - h, -h * 0.36], [w - h, -h], [w, 0], [w - h, h], [w - h, h * 0.36], [-w, h * 0.36]], r * 0.5),
  말풍선: () => box(-h, tail) + 'H' + (r - w + Math.min(w, h) * 0.5) + 'L' + (r - w) + ' ' + h + 'V' + tail + close(-h, tail),
};
$('path').setAttribute('d', (shapes[params.shape] ?? (() => box(-h, h) + close(-h, h)))());`,
})
