import { accentColor, bgColor, color, leave, number, percent, template } from '../module'
import { moves } from '../scripts'

export const light = template({
  id: 'light',
  kind: 'ui-component',
  title: '햇빛',
  description: '어두운 하늘에 빛이 떠오릅니다. 빛줄기와 해를 더할 수 있습니다',
  visual_trigger: '글 뒤의 바탕, 시작과 끝, 힘줄 때',
  tags: ['바탕', '빛', '해', '하늘', 'sun', 'rays', 'background'],
  params_schema: [
    number('left', '빛 가로', 50, [-50, 150, 0.5], '%'),
    number('top', '빛 세로', 92, [-50, 150, 0.5], '%'),
    number('climb', '떠오르기', 6, [-100, 100, 0.5], '%'),
    number('size', '빛의 크기', 100, [0, 400], '%'),
    percent('beams', '빛줄기', 0),
    number('sun', '해의 크기', 0, [0, 200, 0.5], '%'),
    bgColor('#0C1F27', '하늘 색'),
    accentColor('#FF9A5C', '빛 색'),
    color('haloColor', '둘레 색', '#7FB7B0'),
    leave,
  ],
  html: `<div class="sky" exit="fade 0.3s"><div class="halo"></div><div class="glow"></div><svg><g></g></svg><div class="sun"></div></div>`,
  css: `.sky { position: absolute; inset: 0; overflow: hidden; background: var(--bgColor); }
.sky > div { position: absolute; border-radius: 50%; }
.halo { background: radial-gradient(closest-side, color-mix(in srgb, var(--haloColor) 62%, transparent), color-mix(in srgb, var(--haloColor) 22%, transparent) 52%, transparent); }
.glow { background: radial-gradient(closest-side, color-mix(in srgb, var(--accentColor) 86%, transparent), color-mix(in srgb, var(--accentColor) 42%, transparent) 45%, transparent); }
svg { position: absolute; inset: 0; width: 100%; height: 100%; }
path { fill: var(--accentColor); }
.sun { background: var(--accentColor); box-shadow: 0 0 calc(14 * var(--u)) color-mix(in srgb, var(--accentColor) 70%, transparent); }`,
  js: `${moves}
const x = W * params.left / 100, y = H * (params.top - params.climb * progress) / 100, big = params.size / 100, tall = W > H * 1.1 ? 1 : 1.5;
const put = (one, w, h) => {
  one.style.cssText = 'left:' + (x - w / 2) + 'px;top:' + (y - h / 2) + 'px;width:' + w + 'px;height:' + h + 'px';
};
put($('.halo'), 190 * u * big, 122 * u * big * tall);
put($('.glow'), 122 * u * big, 70 * u * big * tall);
const sun = params.sun * u * out(part(0, 0.6));
put($('.sun'), sun, sun);

// 열두 갈래에서 스물네 갈래 사이로 가늘게 퍼진다
const rays = $('g');
if (!keep.rays) {
  keep.rays = true;
  rays.append(...Array.from({ length: 24 }, () => document.createElementNS('http://www.w3.org/2000/svg', 'path')));
}
const far = Math.hypot(W, H) * 1.2, open = out(part(0, 0.7)) * params.beams / 100;
[...rays.children].forEach((ray, at) => {
  const turn = (at * 15 + t * 2) * Math.PI / 180, half = 0.044 * open, on = way => (Math.cos(turn + way) * far).toFixed(1) + ' ' + (Math.sin(turn + way) * far).toFixed(1);
  ray.setAttribute('d', open > 0 ? 'M0 0L' + on(-half) + 'L' + on(half) + 'Z' : '');
  ray.setAttribute('fill-opacity', 0.5 * open);
});
rays.setAttribute('transform', 'translate(' + x + ' ' + y + ')');`,
})
