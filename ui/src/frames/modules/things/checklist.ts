import { accentColor, font, leave, lines, number, template, text, textColor } from '../module'
import { moves } from '../scripts'

export const checklist = template({
  id: 'checklist',
  kind: 'ui-component',
  title: '할 일',
  description: '줄이 하나씩 나오고 칸이 차례로 채워집니다',
  visual_trigger: '준비물, 차례, 끝낸 일',
  tags: ['목록', '할 일', '확인', 'todo', 'tasks'],
  params_schema: [
    text('title', '제목', ''),
    lines('rows', '줄', '신분증\n멀미약\n현금 조금'),
    number('done', '채운 수', 2, [0, 20]),
    number('every', '한 줄의 사이', 0.5, [0, 10, 0.01], '초'),
    number('size', '글자 크기', 14, [1, 60, 0.1], '%'),
    textColor('#14323F'),
    accentColor('#E8743B'),
    font,
    leave,
  ],
  html: `<div class="box" fit><div class="all" exit="fade 0.3s">
  <p class="title" if="title" enter="fade 0.4s">{{title}}</p>
  <div class="row" each="row in rows | lines | limit: 8"><i><b></b><svg viewBox="0 0 24 24"><path d="M5 12.5L10.2 17.5L19 7.5"/></svg></i><p>{{row}}</p></div>
</div></div>`,
  css: `.box > * { contain: layout; }
.box { position: absolute; inset: var(--pad-top) calc(1.4 * var(--pad-x)) var(--pad-bottom); display: flex; align-items: center; color: var(--textColor); }
.all { font-size: calc(var(--size) * var(--u)); }
.title { margin-bottom: 0.9em; font-size: 0.42em; font-weight: 500; opacity: 0.7; }
.row { display: flex; align-items: center; gap: 0.42em; font: 700 1em / 1.36 var(--font); letter-spacing: -0.035em; }
.row p { white-space: nowrap; }
i { position: relative; flex: none; width: 0.64em; height: 0.64em; border-radius: 0.15em; box-shadow: inset 0 0 0 0.055em currentColor; }
b { position: absolute; inset: 0; border-radius: inherit; background: var(--accentColor); }
svg { position: absolute; inset: 8%; width: 84%; height: 84%; fill: none; stroke: #fff; stroke-width: 3.6; stroke-linecap: round; stroke-linejoin: round; stroke-dasharray: 24; }`,
  js: `${moves}
$$('.row').forEach((row, at) => {
  const start = 0.1 + at * params.every, tick = at < params.done ? part(start + 0.28, 0.25) : 0;
  row.style.opacity = part(start, 0.15);
  $$('.row p')[at].style.transform = 'translateX(' + (1 - out(part(start, 0.5))) * 6 * u + 'px)';
  $$('i')[at].style.transform = 'scale(' + back(part(start, 0.3)) + ')';
  $$('b')[at].style.transform = 'scale(' + back(tick) + ')';
  $$('i path')[at].style.strokeDashoffset = 24 * (1 - out(part(start + 0.36, 0.3)) * (at < params.done));
});`,
})
