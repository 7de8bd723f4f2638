import { accentColor, bgColor, color, font, image, leave, lines, number, template, text, textColor } from '../module'
import { moves } from '../scripts'

export const phone = template({
  id: 'phone',
  kind: 'ui-component',
  title: '휴대폰',
  description: '화면 사진을 넣은 휴대폰. 아래에서 올라오고, 손가락이 단추를 누릅니다',
  visual_trigger: '앱 소개, 화면 보여 주기',
  tags: ['휴대폰', '앱', '화면', '기기', 'mobile', 'app', 'mockup'],
  params_schema: [
    image('screen', '화면 사진'),
    lines('title', '화면 속 제목', '솔섬행,\n열립니다'),
    text('button', '단추', '자리 고르기'),
    { ...number('width', '너비', 0, [0, 300, 0.5], '%'), description: '0이면 화면에 맞춥니다' },
    { ...number('height', '높이', 0, [0, 400, 0.5], '%'), description: '0이면 화면에 맞춥니다' },
    number('radius', '모서리', 7, [0, 100, 0.1], '%'),
    number('frame', '테두리', 1.3, [0, 10, 0.1], '%'),
    color('frameColor', '테두리 색', '#0B0D10'),
    bgColor('#7FB7B0', '화면 색'),
    accentColor('#FF9A5C', '단추 색'),
    textColor('#14323F'),
    font,
    number('press', '누를 때', 1.8, [0, 60, 0.05], '초'),
    leave,
  ],
  html: `<div class="box"><div class="phone" exit="drop 0.35s by 20u"><div class="screen">
  <img if="screen" src="{{screen}}">
  <div class="title" if="title"><p each="line in title | lines | limit: 4">{{line}}</p></div>
  <div class="press" if="button"><p>{{button}}</p><i></i></div>
</div></div></div>`,
  css: `.box { position: absolute; inset: 0; display: grid; place-items: center; }
.phone { padding: calc(var(--frame) * var(--u)); border-radius: calc(var(--radius) * var(--u)); background: var(--frameColor); box-shadow: 0 calc(2 * var(--u)) calc(7 * var(--u)) rgb(0 0 0 / 0.28); }
.screen { position: relative; width: 100%; height: 100%; overflow: hidden; border-radius: max(0px, calc((var(--radius) - var(--frame)) * var(--u))); background: var(--bgColor); color: var(--textColor); }
img { position: absolute; inset: 0; width: 100%; height: 100%; object-fit: cover; }
.title { position: absolute; left: 0.6em; right: 0.4em; top: 1.3em; font: 700 15em / 1.2 var(--font); letter-spacing: -0.045em; }
img + .title { color: #fff; text-shadow: 0 0 0.5em rgb(0 0 0 / 0.4); }
.press { position: absolute; left: 8em; right: 8em; bottom: 9em; height: 20em; display: grid; place-items: center; border-radius: 6em; background: var(--accentColor); }
.press p { font-size: 8em; font-weight: 700; letter-spacing: -0.02em; white-space: nowrap; }
i { position: absolute; left: 72%; top: 62%; width: 17em; height: 17em; margin: -8.5em; border-radius: 50%; background: rgb(255 255 255 / 0.42); box-shadow: 0 0 0 1em #fff; }`,
  js: `${moves}
const phone = $('.phone'), come = out(part(0, 0.9));
const tall = params.height * u || Math.min(H * 0.84, W * 1.34), wide = params.width * u || tall * 0.48;
phone.style.width = wide + 'px';
phone.style.height = tall + 'px';
phone.style.fontSize = wide / 100 + 'px';
phone.style.transform = 'translateY(' + (1 - come) * (H + tall) / 2 + 'px) rotate(' + (1 - come) * 8 + 'deg)';
const button = $('.press'), finger = $('i'), at = params.press;
if (button) {
  const down = Math.sin(part(at, 0.24) * Math.PI), near = out(part(at - 0.5, 0.5));
  button.style.transform = 'scale(' + (1 - 0.05 * down) + ')';
  finger.style.opacity = part(at - 0.5, 0.2) * (1 - part(at + 0.4, 0.3));
  finger.style.transform = 'translateY(' + (1 - near) * 14 * u + 'px) scale(' + (1 - 0.18 * down) + ')';
}`,
})
