import { bgColor, color, font, image, leave, lines, number, smallFont, template, text, textColor } from '../module'
import { moves } from '../scripts'

export const postcard = template({
  id: 'postcard',
  kind: 'ui-component',
  title: '엽서',
  description: '사진이 책상에 떨어지고 그 위로 글 카드가 겹쳐 떨어집니다',
  visual_trigger: '후기, 여행 기억, 편지',
  tags: ['사진', '후기', '종이', '카드', 'photo', 'card'],
  params_schema: [
    image(),
    lines('text', '말', '등대지기 할아버지가\n손을 흔들어 주셨어요'),
    text('who', '누가', '민서'),
    number('size', '글자 크기', 8.6, [1, 40, 0.1], '%'),
    number('turn', '기울기', 3.5, [-30, 30, 0.5], '°'),
    number('delay', '카드가 떨어질 때', 0.5, [0, 10, 0.05], '초'),
    bgColor('#F9ECD9', '카드 색'),
    color('photoColor', '사진 테두리 색', '#FFFFFF'),
    textColor('#14323F'),
    font,
    smallFont,
    leave,
  ],
  html: `<div class="box" exit="drop 0.35s by 40u" class:bare="!image">
  <div class="photo" if="image"><img src="{{image}}"></div>
  <div class="words"><div><p class="line" each="line in text | lines | limit: 5">{{line}}</p></div><p class="who" if="who">{{who}}</p></div>
</div>`,
  css: `.box { position: absolute; inset: 0; }
.photo, .words { position: absolute; box-shadow: 0 0.25em 0.8em rgb(0 0 0 / 0.22); font-size: calc(var(--size) * var(--u)); }
.photo { left: 10%; width: 80%; top: 9%; height: 52%; padding: calc(2.6 * var(--u)); background: var(--photoColor); }
img { width: 100%; height: 100%; object-fit: cover; }
.words { left: 50%; bottom: 14%; translate: -50% 0; width: max-content; min-width: 62%; max-width: 92%; padding: 0.75em 0.85em 0.65em; border-radius: 0.45em; background: var(--bgColor); color: var(--textColor); }
.line { font: 700 1em / 1.38 var(--font); letter-spacing: -0.035em; white-space: pre-wrap; overflow-wrap: anywhere; text-wrap: balance; }
.who { margin-top: 1.1em; font-family: var(--smallFont); font-size: 0.58em; opacity: 0.62; }
.wide .photo { left: 7%; width: 48%; top: 9%; height: 80%; }
.wide .words { left: 69%; bottom: 22%; min-width: 34%; max-width: 54%; }
.square .photo { height: 62%; top: 7%; }
.square .words { bottom: 8%; }
.bare .words, .wide .bare .words { left: 50%; bottom: 50%; translate: -50% 50%; font-size: calc(var(--size) * 1.15 * var(--u)); }`,
  js: `${moves}
// 서로 반대쪽에서 떨어져 조금씩 미끄러진다
const fall = (one, at, turn) => {
  if (!one) return;
  const k = out(part(at, 0.7)), slid = Math.min(8, Math.max(0, t - at)) * 0.35 * u;
  one.style.transform = 'translateY(' + (slid - (1 - k) * 10 * u) + 'px) rotate(' + (turn - (1 - k) * 12 * Math.sign(turn || 1)) + 'deg) scale(' + (1 + (1 - k) * 0.25) + ')';
  one.style.opacity = part(at, 0.12);
};
fall($('.photo'), 0, params.turn);
fall($('.words'), $('.photo') ? params.delay : 0, -params.turn * 1.1);`,
})
