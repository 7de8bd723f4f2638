import { accentColor, color, leave, number, template } from '../module'
import { moves } from '../scripts'

export const tick = template({
  id: 'tick',
  kind: 'ui-component',
  title: '체크',
  description: '누운 막대 하나가 구부러져 체크 표시가 됩니다',
  visual_trigger: '다 됐을 때, 맞는 답, 따라 하기의 끝',
  tags: ['체크', '완료', '표시', 'check', 'mark', 'done'],
  params_schema: [
    number('width', '너비', 78, [1, 400, 0.5], '%'),
    number('thickness', '굵기', 13, [0.1, 60, 0.1], '%'),
    accentColor('#FF9A5C'),
    number('time', '구부러지는 시간', 0.45, [0, 10, 0.05], '초'),
    number('bar', '처음 막대의 길이', 84, [0, 400, 0.5], '%'),
    number('barThickness', '처음 막대의 굵기', 1.4, [0.1, 60, 0.1], '%'),
    number('barX', '처음 막대의 가로 자리', 0, [-400, 400, 0.5], '%'),
    number('barY', '처음 막대의 세로 자리', -40, [-400, 400, 0.5], '%'),
    color('barColor', '처음 막대의 색', '#FFFFFF'),
    leave,
  ],
  html: `<svg exit="fade 0.3s"><g transform="translate({{W / 2}} {{H / 2}}) scale({{u}})"><path/></g></svg>`,
  css: `svg { position: absolute; inset: 0; width: 100%; height: 100%; overflow: visible; }
path { fill: none; }`,
  js: `${moves}
const k = out(part(0, params.time)), w = params.width, bar = params.bar, x = params.barX, y = params.barY;
const mix = (from, to) => from + (to - from) * k;
const points = [
  [mix(x - bar / 2, -w / 2), mix(y, w * 0.037)],
  [mix(x - bar / 6, -w / 6), mix(y, w * 0.37)],
  [mix(x + bar / 2, w / 2), mix(y, -w * 0.37)],
];
const path = $('path');
path.setAttribute('d', 'M' + points.map(point => point.join(' ')).join('L'));
path.style.strokeWidth = mix(params.barThickness, params.thickness);
path.style.stroke = 'color-mix(in srgb, ' + params.accentColor + ' ' + Math.min(100, k * 130) + '%, ' + params.barColor + ')';`,
})
