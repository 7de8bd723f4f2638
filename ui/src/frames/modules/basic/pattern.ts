import { choice, color, comes, coming, image, number, percent, section, template } from '../module'

export const basicPattern = template({
  id: 'basic-pattern',
  kind: 'ui-component',
  title: '무늬',
  description: '한 모양을 줄지어 또는 둥글게 되풀이합니다. 사진을 넣으면 그 모양으로 오려 보여 줍니다',
  visual_trigger: '바탕 무늬, 줄지은 점, 햇살, 사진 오리기',
  tags: ['무늬', '되풀이', '오리기', '기본', 'texture', 'background'],
  params_schema: [
    choice('shape', '모양', ['점', '네모', '세모', '십자', '고리', '줄']),
    choice('order', '늘어놓기', ['줄지어', '엇갈려', '둥글게']),
    number('columns', '가로 수', 12, [1, 60]),
    number('rows', '세로 수', 7, [1, 60]),
    number('size', '크기', 3, [0, 200, 0.1], '%'),
    number('gap', '사이', 10, [0.1, 200, 0.1], '%'),
    color('color', '색', '#E5484D'),
    percent('opacity', '짙기'),
    ...section(
      '변화',
      number('turn', '하나의 기울기', 0, [-360, 360], '°'),
      number('spin', '모두의 기울기', 0, [-360, 360], '°'),
      number('fade', '끝으로 갈수록 작게', 0, [0, 100], '%'),
    ),
    ...section(
      '오리기',
      image('image', '비쳐 보일 사진'),
      choice('mask', '둘레', ['없음', '동그라미', '네모']),
      number('maskSize', '둘레의 크기', 80, [0, 400, 0.1], '%'),
    ),
    ...section('움직임', number('spread', '번지는 시간', 0.8, [0, 10, 0.05], '초')),
    ...coming('없음', '흐려지기'),
  ],
  html: `<div class="all" ${comes}>
  <svg class="all">
    <defs>
      <clipPath id="cut"><path class="cut"/></clipPath>
      <clipPath id="edge"><path class="edge"/></clipPath>
    </defs>
    <g clip-path="{{mask == '없음' ? 'none' : 'url(#edge)'}}"><path class="all-of-them" if="!image"/></g>
  </svg>
  <div class="all" if="image" style="clip-path: {{mask == '없음' ? 'none' : 'url(#edge)'}}"><img class="all" src="{{image}}" style="clip-path: url(#cut)"></div>
</div>`,
  css: `.all { position: absolute; inset: 0; width: 100%; height: 100%; object-fit: cover; }
.all-of-them { fill: var(--color); fill-opacity: calc(var(--opacity) * 1%); }
img { opacity: calc(var(--opacity) * 1%); }`,
  js: `const shape = params.shape, order = params.order, spread = params.spread, columns = Math.round(params.columns), rows = Math.round(params.rows);
const size = params.size * u / 2, gap = params.gap * u, radians = Math.PI / 180;
const spin = params.spin * radians, turn = params.turn * radians;

// 한 모양의 모서리를 한 바퀴 돌려 그린다
const corners = { 네모: [[-1, -1], [1, -1], [1, 1], [-1, 1]], 세모: [[0, -1], [0.95, 0.75], [-0.95, 0.75]], 줄: [[-0.16, -1], [0.16, -1], [0.16, 1], [-0.16, 1]],
  십자: [[-0.25, -1], [0.25, -1], [0.25, -0.25], [1, -0.25], [1, 0.25], [0.25, 0.25], [0.25, 1], [-0.25, 1], [-0.25, 0.25], [-1, 0.25], [-1, -0.25], [-0.25, -0.25]] }[shape];
const ring = (x, y, r, way) => 'M' + (x - r) + ' ' + y + 'a' + [r, r, 0, 1, way, 2 * r, 0].join(' ') + 'a' + [r, r, 0, 1, way, -2 * r, 0].join(' ') + 'Z';
const one = (x, y, r, angle) => {
  if (r < 0.01) return '';
  if (!corners) return ring(x, y, r, 1) + (shape === '고리' ? ring(x, y, r * 0.66, 0) : '');
  const c = Math.cos(angle) * r, s = Math.sin(angle) * r;
  return 'M' + corners.map(([a, b]) => (x + a * c - b * s).toFixed(2) + ' ' + (y + a * s + b * c).toFixed(2)).join('L') + 'Z';
};

let path = '';
const far = order === '둥글게' ? rows * gap : Math.hypot((columns - 1) / 2, (rows - 1) / 2) * gap || 1;
for (let row = 0; row < rows; row++) for (let column = 0; column < columns; column++) {
  let x, y, own = turn + spin;
  if (order === '둥글게') {
    const way = column / columns * Math.PI * 2 + spin;
    own = turn + way + Math.PI / 2;
    x = Math.cos(way) * (row + 1) * gap;
    y = Math.sin(way) * (row + 1) * gap;
  } else {
    const a = (column - (columns - 1) / 2 + (order === '엇갈려' ? (row % 2 - 0.5) / 2 : 0)) * gap, b = (row - (rows - 1) / 2) * gap;
    x = a * Math.cos(spin) - b * Math.sin(spin);
    y = a * Math.sin(spin) + b * Math.cos(spin);
  }
  // 가운데에서 바깥으로 번진다
  const away = Math.min(1, Math.hypot(x, y) / far), k = spread > 0 ? back(clamp(t / spread * 1.8 - away * 0.8, 0, 1)) : 1;
  path += one(W / 2 + x, H / 2 + y, size * k * (1 - away * params.fade / 100), own);
}
for (const all of $$('.cut, .all-of-them')) all.setAttribute('d', path);
const r = params.maskSize * u / 2;
$('.edge').setAttribute('d', params.mask === '네모' ? 'M' + (W / 2 - r) + ' ' + (H / 2 - r) + 'h' + 2 * r + 'v' + 2 * r + 'h' + -2 * r + 'Z' : ring(W / 2, H / 2, r, 1));`,
})
