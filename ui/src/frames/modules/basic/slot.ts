import { color, number, template, text, toggle } from '../module'

export const wireframeSlotBox = template({
  id: 'wireframe-slot-box',
  kind: 'ui-component',
  title: '자리',
  description: '나중에 채울 자리. 무엇이 올지 이름과 메모를 적어 둡니다',
  visual_trigger: '짜임을 먼저 잡을 때',
  tags: ['자리', '도면', '기본', 'placeholder'],
  params_schema: [
    text('slotTitle', '이름', '자리'),
    text('slotRole', '역할', ''),
    text('specNote', '메모', ''),
    number('xPct', '왼쪽', 12, [0, 95, 0.1], '%'),
    number('yPct', '위', 16, [0, 95, 0.1], '%'),
    number('wPct', '너비', 76, [4, 100, 0.1], '%'),
    number('hPct', '높이', 36, [4, 100, 0.1], '%'),
    color('wireColor', '색', '#71717A'),
    toggle('visibleInRender', '완성 화면에도 보이기', true),
  ],
  html: `<div class="slot" if="visibleInRender">
  <svg><line x2="100%" y2="100%"/><line x1="100%" x2="0" y2="100%"/></svg>
  <div class="words" fit><small if="slotRole">{{slotRole}}</small><b>{{slotTitle}}</b><p if="specNote">{{specNote}}</p></div>
</div>`,
  css: `.slot { position: absolute; left: calc(var(--xPct) * 1%); top: calc(var(--yPct) * 1%); width: calc(var(--wPct) * 1%); height: calc(var(--hPct) * 1%); border: calc(0.3 * var(--u)) dashed var(--wireColor); border-radius: calc(1 * var(--u)); background: color-mix(in srgb, var(--wireColor) 10%, transparent); color: var(--wireColor); overflow: hidden; }
svg { position: absolute; inset: 0; width: 100%; height: 100%; opacity: 0.22; }
line { stroke: var(--wireColor); stroke-width: calc(0.2 * var(--u)); }
.words { position: absolute; inset: calc(2 * var(--u)); display: flex; flex-direction: column; align-items: center; justify-content: center; gap: calc(0.6 * var(--u)); text-align: center; }
small, p { font-size: calc(3.2 * var(--u)); }
b { font-size: calc(6.4 * var(--u)); font-weight: 600; line-height: 1.2; }`,
})
