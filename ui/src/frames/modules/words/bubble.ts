import { bgColor, choice, font, leave, lines, number, template, textColor, toggle } from '../module'
import { moves } from '../scripts'

export const bubble = template({
  id: 'bubble',
  kind: 'ui-component',
  title: '말풍선',
  description: '귀퉁이에서 자라나는 말풍선',
  visual_trigger: '이야기, 물음과 답, 속마음',
  tags: ['말', '대화', '물음', 'speech', 'chat', 'message'],
  params_schema: [
    lines('text', '말', '지금 어디쯤\n왔을까?'),
    number('size', '글자 크기', 10, [1, 60, 0.1], '%'),
    textColor('#14323F'),
    bgColor('#F9ECD9'),
    font,
    choice('side', '말하는 쪽', ['왼쪽', '오른쪽', '없음']),
    choice('place', '높이', ['위', '가운데', '아래'], '가운데'),
    toggle('round', '동그란 끝', false),
    leave,
  ],
  html: `<div class="box" fit class:right="side == '오른쪽'" class:middle="side == '없음'" class:top="place == '위'" class:bottom="place == '아래'">
  <div class="bubble" class:round="round"><p each="line in text | lines | limit: 5">{{line}}</p></div>
</div>`,
  css: `.box > * { contain: layout; }
.box { position: absolute; inset: var(--pad-top) var(--pad-x) var(--pad-bottom); display: flex; }
.bubble { margin: auto auto auto 0; max-width: calc(84 * var(--u)); padding: 0.62em 0.8em; border-radius: 0.55em 0.55em 0.55em 0; background: var(--bgColor); color: var(--textColor); box-shadow: 0 0.2em 0.7em rgb(0 0 0 / 0.2); font: 700 calc(var(--size) * var(--u)) / 1.32 var(--font); letter-spacing: -0.03em; transform-origin: 0 100%; }
.right .bubble { margin: auto 0 auto auto; border-radius: 0.55em 0.55em 0 0.55em; transform-origin: 100% 100%; }
.middle .bubble { margin: auto; border-radius: 0.55em; transform-origin: 50% 50%; }
.top .bubble { margin-top: 0; }
.bottom .bubble { margin-bottom: 0; }
.bubble.round { border-radius: 9em; padding-inline: 1.1em; }
p { white-space: pre-wrap; overflow-wrap: anywhere; }`,
  js: `${moves}
const bubble = $('.bubble'), length = t / Math.max(progress, 1e-6), gone = params.leave && progress > 0 ? clamp((length - t) / 0.22, 0, 1) : 1;
bubble.style.transform = 'scale(' + (0.2 + 0.8 * back(part(0, 0.4))) * (0.9 + 0.1 * gone) + ')';
bubble.style.opacity = part(0, 0.12) * gone;
$$('p').forEach((line, at) => {
  line.style.opacity = part(0.12 + at * 0.08, 0.2);
});`,
})
