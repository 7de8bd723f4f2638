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
.logo { flex: none; display: grid; place-items: center; width: calc(var(--size) * var(--u)); height: calc(var(--size) * var(--u)); border-radius: 24%; background: var(--accentColor); }
.circle { border-radius: 50%; }
.bare { background: none; }
img { width: 66%; height: 66%; object-fit: contain; }
.bare img { width: 100%; height: 100%; }
b { font: 700 calc(var(--size) * 0.56 * var(--u)) / 1 var(--font); color: var(--letterColor); }
.name { font: 700 calc(var(--nameSize) * var(--u)) / 1.2 var(--font); letter-spacing: -0.04em; overflow-wrap: normal; }
.call { margin-top: 0.5em; font-size: calc(var(--nameSize) * 0.46 * var(--u)); font-weight: 600; opacity: 0.85; }`,
  js: `${moves}
const logo = $('.logo'), letter = $('b'), image = $('img');
// 가로로 긴 로고는 바탕의 너비를 거의 다 쓴다
if (image && params.back !== '없음' && image.naturalWidth > 1.6 * image.naturalHeight) image.style.width = '88%';
if (letter) letter.textContent = [...params.name.trim()][0] ?? '';
logo.style.transform = 'scale(' + (0.82 + 0.18 * back(part(0, 0.5))) + ')';
logo.style.opacity = part(0, 0.2);`,
})
