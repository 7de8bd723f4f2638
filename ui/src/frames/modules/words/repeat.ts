import { accentColor, font, leave, number, percent, template, text, textColor } from '../module'
import { moves } from '../scripts'

export const repeat = template({
  id: 'repeat',
  kind: 'ui-component',
  title: '되풀이 글',
  description: '같은 말이 줄지어 흐르고 한가운데 한 줄만 또렷합니다',
  visual_trigger: '지겨운 일, 되풀이되는 수고, 힘주는 말',
  tags: ['글', '되풀이', '바탕'],
  params_schema: [
    text('text', '글', '전화 세 통'),
    number('rows', '줄 수', 7, [1, 30]),
    number('size', '글자 크기', 22, [2, 100, 0.5], '%'),
    number('leading', '줄 사이', 112, [70, 250], '%'),
    textColor('#F9ECD9'),
    accentColor('#F9ECD9', '또렷한 줄의 색'),
    percent('dim', '나머지의 짙기', 14),
    number('drift', '흐르는 빠르기', 4, [-100, 100, 0.5], '%'),
    font,
    leave,
  ],
  html: `<div class="box" exit="fade 0.3s"><p></p></div>`,
  css: `.box { position: absolute; inset: 0; overflow: hidden; }
p { position: absolute; left: 0; top: 50%; white-space: pre; font: 700 calc(var(--size) * var(--u)) / calc(var(--leading) * 1%) var(--font); letter-spacing: -0.045em; color: var(--textColor); }
p span { display: block; }
i { font-style: normal; opacity: calc(var(--dim) * 1%); }
b { font-weight: inherit; color: var(--accentColor); }`,
  js: `${moves}
const box = $('p'), rows = Math.round(params.rows), middle = Math.floor((rows - 1) / 2);
if (keep.rows !== rows) {
  keep.rows = rows;
  const word = params.text + '\\u2002';
  box.textContent = word;
  keep.wide = box.offsetWidth / (params.size * u); // em
  const times = Math.min(40, Math.ceil(W / box.offsetWidth) + 3);
  box.replaceChildren(...Array.from({ length: rows }, (_, at) => {
    const row = document.createElement('span'), add = (tag, count) => count > 0 && row.append(Object.assign(document.createElement(tag), { textContent: word.repeat(count) }));
    add('i', at === middle ? 1 : times);
    if (at === middle) {
      add('b', 1);
      add('i', times - 2);
    }
    return row;
  }));
}
const wide = keep.wide * params.size * u;
box.style.transform = 'translateY(' + -(middle + 0.5) * params.size * u * params.leading / 100 + 'px)';
[...box.children].forEach((row, at) => {
  const away = at - middle, side = at % 2 ? 1 : -1, start = away ? ((away * 0.37 % 1) + 1) % 1 * wide * 0.6 : wide - 5 * u;
  const moved = away ? side * t * params.drift * u : t * params.drift * u * 0.15, come = (1 - out(part(Math.abs(away) * 0.05, 0.6))) * 30 * u;
  const x = away ? -(((start + moved) % wide) + wide) % wide : -start - moved;
  row.style.transform = 'translateX(' + (x + come * -side) + 'px)';
  row.style.opacity = part(Math.abs(away) * 0.05, 0.25);
});`,
})
