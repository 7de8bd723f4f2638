import { accentColor, font, leave, number, template, text, textColor, toggle } from '../module'
import { moves } from '../scripts'

export const button = template({
  id: 'button',
  kind: 'ui-component',
  title: '버튼',
  description: '손가락이 와서 누르면 둘레로 물결이 번집니다',
  visual_trigger: '누르라고 알릴 때, 앱 소개, 맺는 말',
  tags: ['버튼', '누르기', '앱', '화면', 'click'],
  params_schema: [
    text('label', '말', '섬에 가기'),
    number('width', '너비', 0, [0, 400, 0.5], '%'),
    number('size', '글자 크기', 14, [1, 80, 0.1], '%'),
    number('radius', '모서리', 50, [0, 50], '%'),
    accentColor('#FF9A5C', '색'),
    textColor('#14323F'),
    font,
    number('press', '누를 때', 1.2, [0, 60, 0.05], '초'),
    toggle('finger', '손가락 보이기', true),
    leave,
  ],
  html: `<div class="box" fit><div class="hold" enter="pop 0.45s" exit="fade 0.3s"><div class="press"><b></b><b></b><p>{{label}}</p><i if="finger"></i></div></div></div>`,
  css: `.box > * { contain: layout; }
.box { position: absolute; inset: var(--pad); display: grid; place-items: center; }
.press { position: relative; display: grid; place-items: center; min-width: calc(var(--width) * var(--u)); padding: 0.62em 1.3em 0.66em; border-radius: calc(var(--radius) * 0.05em); background: var(--accentColor); color: var(--textColor); font: 700 calc(var(--size) * var(--u)) / 1.2 var(--font); letter-spacing: -0.035em; white-space: nowrap; }
b { position: absolute; inset: 0; border-radius: inherit; background: var(--accentColor); opacity: 0; }
p { position: relative; }
i { position: absolute; left: 74%; top: 66%; width: 0.86em; height: 0.86em; margin: -0.43em; border-radius: 50%; background: rgb(255 255 255 / 0.42); box-shadow: 0 0 0 0.05em #fff, 0 0.15em 0.6em rgb(0 0 0 / 0.25); }`,
  js: `${moves}
const at = params.press, button = $('.press'), down = Math.sin(part(at, 0.26) * Math.PI);
button.style.transform = 'scale(' + (1 - 0.06 * down) + ')';
$$('b').forEach((wave, n) => {
  const k = part(at + 0.08 + n * 0.09, 0.7), far = out(k) * (n + 1) * 4.5 * u;
  wave.style.inset = -far + 'px';
  wave.style.borderRadius = 'calc(' + params.radius * 0.05 + 'em + ' + far + 'px)';
  wave.style.opacity = k > 0 && k < 1 ? 0.34 * (1 - k) : 0;
});
const finger = $('i');
if (finger) {
  const come = out(part(at - 0.6, 0.55)), gone = part(at + 0.45, 0.3);
  finger.style.transform = 'translate(' + (1 - come) * 22 * u + 'px, ' + (1 - come) * 30 * u + 'px) scale(' + (1 - 0.2 * down) + ')';
  finger.style.opacity = part(at - 0.6, 0.2) * (1 - gone);
}`,
})
