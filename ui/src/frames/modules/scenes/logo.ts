import {
  accentColor,
  choice,
  color,
  font,
  image,
  leave,
  lines,
  number,
  smallFont,
  template,
  text,
  textColor,
  toggle,
} from '../module'
import { logoWidth, moves } from '../scripts'

export const logo = template({
  id: 'logo',
  kind: 'ui-component',
  title: '로고',
  description: '로고가 내려앉고 이름과 부르는 말이 뒤따릅니다. 로고가 없으면 이름의 첫 글자',
  visual_trigger: '맺는 장면, 첫 장면',
  tags: ['로고', '이름', '맺음', '브랜드', 'brand', 'outro', 'ending'],
  params_schema: [
    image('logo', '로고'),
    text('name', '이름', '솔섬 여행'),
    lines('call', '부르는 말', '첫 배 타기'),
    toggle('words', '글 보이기', true),
    choice('form', '짜임', ['가운데', '한 줄']),
    choice('back', '로고 바탕', ['둥근 네모', '동그라미', '없음']),
    number('size', '로고 크기', 34, [1, 150, 0.5], '%'),
    toggle('long', '긴 로고는 넓게', false),
    choice('side', '맞춤', ['가운데', '왼쪽', '오른쪽']),
    number('gap', '글과의 사이', 5, [0, 100, 0.1], '%'),
    number('nameSize', '이름 크기', 12, [1, 200, 0.1], '%'),
    text('letter', '첫 글자', ''),
    number('weight', '부르는 말 굵기', 600, [100, 900, 10]),
    textColor('#14323F'),
    accentColor('#FF9A5C'),
    color('letterColor', '첫 글자 색', '#14323F'),
    font,
    smallFont,
    leave,
  ],
  html: `<div class="box" fit exit="fade 0.3s" class:row="form == '한 줄'" class:left="side == '왼쪽'" class:right="side == '오른쪽'">
  <div class="logo" class:circle="back == '동그라미'" class:bare="back == '없음'"><img if="logo" src="{{logo}}"><b if="!logo"></b></div>
  <div class="words" if="words"><p class="name" if="name" enter="rise 0.5s at 0.25s by 4u">{{name}}</p><p class="call" if="call" enter="fade 0.5s at 0.55s">{{call}}</p></div>
</div>`,
  css: `.box > * { contain: layout; }
.box { position: absolute; inset: var(--pad); display: flex; flex-direction: column; align-items: center; justify-content: center; gap: calc(var(--gap) * var(--u)); color: var(--textColor); text-align: center; }
.left { align-items: flex-start; text-align: left; }
.right { align-items: flex-end; text-align: right; }
.row { flex-direction: row; align-items: center; text-align: left; }
.row.left { justify-content: flex-start; }
.row.right { flex-direction: row-reverse; align-items: flex-end; justify-content: space-between; }
.words { max-width: 100%; text-wrap: balance; }
.row .words { min-width: 0; }
.logo { flex: none; display: grid; grid-template: 100% / 100%; place-items: center; width: calc(var(--size) * var(--u)); height: calc(var(--size) * var(--u)); border-radius: calc(0.24 * var(--size) * var(--u)); background: var(--accentColor); }
.circle { border-radius: calc(0.5 * var(--size) * var(--u)); }
.bare { background: none; }
img { width: 66%; height: 66%; object-fit: contain; }
.bare img { width: 100%; height: 100%; }
b { font: 700 calc(var(--size) * 0.56 * var(--u)) / 1 var(--font); color: var(--letterColor); }
.name { font: 700 calc(var(--nameSize) * var(--u)) / 1.2 var(--font); letter-spacing: -0.04em; overflow-wrap: normal; }
.call { margin-top: 0.5em; font-size: calc(var(--nameSize) * 0.46 * var(--u)); font-weight: var(--weight); opacity: 0.85; }
.call:only-child { margin: 0; font-family: var(--smallFont); letter-spacing: -0.01em; opacity: 1; }`,
  js: `${moves}
${logoWidth}
const logo = $('.logo'), letter = $('b'), image = $('img');
const form = image && image.naturalHeight ? image.naturalWidth / image.naturalHeight : 1;
const bare = params.back === '없음';
if (image) logoWidth(image, params.size, 0, bare);
// 긴 로고는 옆으로 뻗고, 글은 남는 자리에 맞춘다
const laid = [form, params.size, params.nameSize, params.gap, params.weight].join();
if (params.long && keep.laid !== laid) {
  keep.laid = laid;
  const box = $('.box'), [words] = $$('.words'), row = params.form === '한 줄';
  const wide = image ? logoWidth(image, params.size, box.clientWidth / u * (words && row ? 0.55 : 1), bare) : params.size;
  const across = bare && form < 1 ? wide * form : wide;
  box.style.setProperty('--u', u + 'px');
  logo.style.width = across * u + 'px';
  if (bare && form > 1 && row) logo.style.height = across / form * u + 'px';
  const high = box.clientHeight - (row ? 0 : (params.size + params.gap) * u);
  const fits = (space, least) => {
    words.style.whiteSpace = space;
    for (let size = 1; size > least; size *= 0.97) {
      words.style.setProperty('--u', size * u + 'px');
      if (words.scrollWidth <= words.clientWidth + 1 && words.offsetHeight <= high + 1) return true;
    }
  };
  // 조금만 작아져도 되면 줄을 더 나누지 않는다
  if (words) fits('pre', 0.75) || fits('pre-line', 0.2);
}
if (letter) letter.textContent = [...(params.letter || params.name).trim()][0] ?? '';
logo.style.transform = 'scale(' + (0.82 + 0.18 * back(part(0, 0.5))) + ')';
logo.style.opacity = part(0, 0.2);`,
})
