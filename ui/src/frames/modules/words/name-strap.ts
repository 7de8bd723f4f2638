import { accentColor, bgColor, choice, font, leave, number, percent, template, text, textColor } from '../module'
import { moves } from '../scripts'

export const nameStrap = template({
  id: 'name-strap',
  kind: 'ui-component',
  title: '이름표',
  description: '말하는 사람의 이름과 하는 일',
  visual_trigger: '인터뷰, 새 사람이 나올 때',
  tags: ['이름', '사람', '인터뷰', '자막', 'lower', 'third', 'person', 'title'],
  params_schema: [
    text('name', '이름', '김해원'),
    text('role', '하는 일', '등대지기'),
    number('size', '글자 크기', 7.4, [2, 40, 0.1], '%'),
    textColor('#FFFFFF'),
    accentColor('#FF9A5C', '막대 색'),
    bgColor('#14323F'),
    percent('bgOpacity', '바탕의 짙기', 0),
    font,
    choice('align', '자리', ['왼쪽', '오른쪽']),
    leave,
  ],
  html: `<div class="box" fit class:right="align == '오른쪽'" class:bare="bgOpacity < 1">
  <div class="strap" exit="fade 0.3s">
    <div class="back"></div>
    <div class="bar"></div>
    <div class="words">
      <p class="name" if="name"><span>{{name}}</span></p>
      <p class="role" if="role"><span>{{role}}</span></p>
    </div>
  </div>
</div>`,
  css: `.box > * { contain: layout; }
.box { position: absolute; inset: var(--pad-top) var(--pad-x) var(--pad-bottom); display: flex; color: var(--textColor); font-family: var(--font); }
.strap { position: relative; display: flex; margin-top: auto; font-size: calc(var(--size) * var(--u)); }
.right .strap { margin-left: auto; flex-direction: row-reverse; text-align: right; }
.back { position: absolute; inset: 0; background: color-mix(in srgb, var(--bgColor) calc(var(--bgOpacity) * 1%), transparent); }
.bar { position: relative; flex: none; width: 0.12em; background: var(--accentColor); }
.words { position: relative; padding: 0.42em 0.8em 0.46em 0.5em; }
.right .words { padding: 0.42em 0.5em 0.46em 0.8em; }
.bare .words { padding-block: 0.04em; text-shadow: 0 0 0.35em rgb(0 0 0 / 0.4); }
p { overflow: hidden; padding: 0 0.12em; margin: 0 -0.12em; overflow-wrap: normal; }
p span { display: inline-block; }
.name { font-weight: 700; line-height: 1.24; letter-spacing: -0.02em; }
.role { font-size: 0.6em; font-weight: 500; line-height: 1.4; opacity: 0.9; }`,
  js: `${moves}
// 막대가 서고, 바탕과 글이 그 뒤에서 나온다
const side = params.align === '오른쪽' ? 1 : -1;
$('.bar').style.transform = 'scaleY(' + out(part(0, 0.45)) + ')';
$('.back').style.clipPath = 'inset(0 ' + (side < 0 ? (1 - out(part(0.15, 0.7))) * 100 + '% 0 0)' : '0 0 ' + (1 - out(part(0.15, 0.7))) * 100 + '%)');
$$('p span').forEach((one, at) => {
  one.style.transform = 'translateX(' + side * (1 - out(part(0.18 + at * 0.1, 0.75))) * 104 + '%)';
});`,
})
