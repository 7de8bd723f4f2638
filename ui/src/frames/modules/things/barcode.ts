import { color, leave, number, template } from '../module'
import { barcode as bars, moves } from '../scripts'

export const barcode = template({
  id: 'barcode',
  kind: 'ui-component',
  title: '바코드',
  description: '줄들이 왼쪽부터 나타나고, 한 번 빛이 지나갑니다',
  visual_trigger: '표, 입장권, 계산대',
  tags: ['바코드', '표', '확인', 'scan'],
  params_schema: [
    number('width', '너비', 70, [1, 400, 0.5], '%'),
    number('height', '높이', 27, [1, 400, 0.5], '%'),
    color('color', '색', '#1D2A30'),
    color('lightColor', '빛의 색', '#E5484D'),
    number('light', '빛이 지날 때', 1.6, [0, 60, 0.05], '초'),
    leave,
  ],
  html: `<div class="code" exit="fade 0.3s"><svg viewBox="0 0 100 20" preserveAspectRatio="none"><path/></svg><i></i></div>`,
  css: `.code { position: absolute; left: 50%; top: 50%; width: calc(var(--width) * var(--u)); height: calc(var(--height) * var(--u)); translate: -50% -50%; }
svg { width: 100%; height: 100%; fill: var(--color); }
i { position: absolute; top: -12%; bottom: -12%; left: 0; width: calc(0.8 * var(--u)); border-radius: 9em; background: var(--lightColor); box-shadow: 0 0 calc(3 * var(--u)) var(--lightColor); }`,
  js: `${moves}
${bars}
if (!keep.drawn) $('path').setAttribute('d', keep.drawn = barcode(100, 20));
$('svg').style.clipPath = 'inset(0 ' + (1 - out(part(0.2, 0.6))) * 100 + '% 0 0)';
const passes = part(params.light, 0.6), light = $('i');
light.style.opacity = passes > 0 && passes < 1 ? 1 : 0;
light.style.transform = 'translateX(' + both(passes) * params.width * u + 'px)';`,
})
