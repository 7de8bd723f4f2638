import { accentColor, choice, color, font, image, leave, number, template, text, textColor, toggle } from '../module'
import { moves } from '../scripts'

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
    text('call', '부르는 말', '첫 배 타기'),
    toggle('words', '글 보이기', true),
    choice('form', '짜임', ['가운데', '한 줄']),
    choice('back', '로고 바탕', ['둥근 네모', '동그라미', '없음']),
    number('size', '로고 크기', 34, [1, 150, 0.5], '%'),
    number('most', '가로로 긴 로고의 너비', 0, [0, 170, 0.5], '%'),
    choice('grows', '긴 로고가 뻗는 쪽', ['양쪽', '오른쪽', '왼쪽']),
    number('nameSize', '이름 크기', 12, [1, 60, 0.1], '%'),
    textColor('#14323F'),
    accentColor('#FF9A5C'),
    color('letterColor', '첫 글자 색', '#14323F'),
    font,
    leave,
  ],
  html: `<div class="box" fit exit="fade 0.3s" class:row="form == '한 줄'">
  <div class="logo" class:circle="back == '동그라미'" class:bare="back == '없음'"><img if="logo" src="{{logo}}"><b if="!logo"></b></div>
  <div class="words" if="words"><p class="name" if="name" enter="rise 0.5s at 0.25s by 4u">{{name}}</p><p class="call" if="call" enter="fade 0.5s at 0.55s">{{call}}</p></div>
</div>`,
  css: `.box > * { contain: layout; }
.box { position: absolute; inset: var(--pad); display: flex; flex-direction: column; align-items: center; justify-content: center; gap: calc(5 * var(--u)); color: var(--textColor); text-align: center; }
.row { flex-direction: row; text-align: left; }
.logo { flex: none; display: grid; place-items: center; width: calc(var(--size) * var(--u)); height: calc(var(--size) * var(--u)); border-radius: calc(0.24 * var(--size) * var(--u)); background: var(--accentColor); }
.circle { border-radius: calc(0.5 * var(--size) * var(--u)); }
.bare { background: none; }
img { width: 66%; height: 66%; object-fit: contain; }
.bare img { width: 100%; height: 100%; }
b { font: 700 calc(var(--size) * 0.56 * var(--u)) / 1 var(--font); color: var(--letterColor); }
.name { font: 700 calc(var(--nameSize) * var(--u)) / 1.2 var(--font); letter-spacing: -0.04em; overflow-wrap: normal; }
.call { margin-top: 0.5em; font-size: calc(var(--nameSize) * 0.46 * var(--u)); font-weight: 600; opacity: 0.85; }`,
  js: `${moves}
const logo = $('.logo'), letter = $('b'), image = $('img');
const form = image && image.naturalHeight ? image.naturalWidth / image.naturalHeight : 1;
// 가로로 긴 로고는 바탕의 너비를 거의 다 쓴다
if (form > 1.6 && params.back !== '없음') image.style.width = '88%';
// 정사각형 로고만큼 커 보이도록, 자리가 있으면 옆으로 더 뻗는다. 한쪽으로는 클립의 끝까지만 보인다
const end = params.grows === '양쪽' ? W / u : (W / u + params.size) / 2;
const more = Math.max(0, Math.min(params.most, params.size * Math.sqrt(form), end) - params.size);
logo.style.width = (params.size + more) * u + 'px';
const aside = params.grows === '오른쪽' ? more / 2 : params.grows === '왼쪽' ? -more / 2 : 0;
if (letter) letter.textContent = [...params.name.trim()][0] ?? '';
logo.style.transform = 'translateX(' + aside * u + 'px) scale(' + (0.82 + 0.18 * back(part(0, 0.5))) + ')';
logo.style.opacity = part(0, 0.2);`,
})
