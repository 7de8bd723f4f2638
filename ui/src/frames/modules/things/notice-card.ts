import {
  accentColor,
  bgColor,
  font,
  image,
  leave,
  lines,
  number,
  smallFont,
  template,
  text,
  textColor,
} from '../module'
import { logoWidth, moves } from '../scripts'

export const noticeCard = template({
  id: 'notice-card',
  kind: 'ui-component',
  title: '알림 카드',
  description: '휴대폰 알림처럼 위에서 톡 떨어집니다',
  visual_trigger: '새 소식, 답이 왔을 때, 앱 소개',
  tags: ['알림', '카드', '앱', '소식', 'notification', 'alert'],
  params_schema: [
    text('app', '이름', '솔섬 여행'),
    text('when', '때', '지금'),
    lines('text', '말', '첫 배와 바다 쪽 방을\n잡아 두었어요'),
    image('logo', '그림'),
    number('size', '글자 크기', 8.4, [1, 40, 0.1], '%'),
    number('width', '가장 좁은 너비', 0, [0, 400, 0.5], '%'),
    number('height', '가장 낮은 높이', 0, [0, 400, 0.5], '%'),
    textColor('#14323F'),
    bgColor('#F9ECD9'),
    accentColor('#FF9A5C'),
    font,
    smallFont,
    leave,
  ],
  html: `<div class="box" fit exit="drop 0.3s by 12u"><div class="note">
  <div class="icon"><img if="logo" src="{{logo}}"><b if="!logo"></b></div>
  <div class="words"><p class="small">{{app}}{{app && when ? ' · ' : ''}}{{when}}</p><p class="line" each="line in text | lines | limit: 4">{{line}}</p></div>
</div></div>`,
  css: `.box > * { contain: layout; }
.box { position: absolute; inset: var(--pad); display: grid; grid-template: 100% / 100%; place-items: center; }
.note { display: flex; align-items: center; gap: 0.7em; min-width: min(calc(var(--width) * var(--u)), 100%); max-width: 100%; min-height: calc(var(--height) * var(--u)); padding: 0.85em 1.5em 0.85em 0.85em; border-radius: 1.1em; background: var(--bgColor); color: var(--textColor); box-shadow: 0 0.5em 2em rgb(0 0 0 / 0.25); font-family: var(--smallFont); font-size: calc(var(--size) * var(--u)); }
.tall .note, .square .note { flex-direction: column; align-items: flex-start; justify-content: center; padding: 1.1em 1em 1.2em; }
.icon { flex: none; display: grid; grid-template: 100% / 100%; place-items: center; width: 3em; height: 3em; overflow: hidden; border-radius: 0.75em; background: var(--accentColor); }
.icon img { width: 68%; height: 68%; object-fit: contain; }
.icon b { font: 700 1.7em / 1 var(--font); }
.small { margin-bottom: 0.3em; font-size: 0.5em; opacity: 0.65; }
.line { font: 700 1em / 1.28 var(--font); letter-spacing: -0.035em; overflow-wrap: anywhere; }`,
  js: `${moves}
${logoWidth}
const letter = $('.icon b');
if (letter) letter.textContent = [...params.app.trim()][0] ?? '';
const note = $('.note'), k = part(0, 0.55);
// 긴 로고는 그림 칸을 넓히되, 글을 밀어내지 않는다
const [image] = $$('.icon img');
if (image && keep.size !== params.size) {
  keep.size = params.size;
  const icon = $('.icon'), words = $('.words'), em = parseFloat(getComputedStyle(note).fontSize);
  icon.style.width = '3em';
  const free = W > H * 1.1 ? 0.5 + ($('.box').clientWidth - words.offsetLeft + icon.offsetLeft - words.offsetWidth) / em : note.clientWidth / em - 2;
  icon.style.width = logoWidth(image, 3, free) + 'em';
}
note.style.transform = 'translateY(' + -(1 - back(k)) * 18 * u + 'px)';
note.style.opacity = part(0, 0.15);
$('.icon').style.transform = 'scale(' + back(part(0.2, 0.35)) + ')';
$$('.line, .small').forEach((line, at) => {
  line.style.opacity = part(0.25 + at * 0.08, 0.25);
});`,
})
