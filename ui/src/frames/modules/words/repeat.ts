import { accentColor, font, leave, number, percent, section, template, text, textColor } from '../module'
import { moves } from '../scripts'

export const repeat = template({
  id: 'repeat',
  kind: 'ui-component',
  title: '되풀이 글',
  description:
    '같은 말이 줄지어 흐르고 한가운데 한 줄만 또렷합니다. 그 줄은 크게 앞으로 나왔다가 작게 물러날 수 있습니다',
  visual_trigger: '지겨운 일, 되풀이되는 수고, 힘주는 말',
  tags: ['글', '되풀이', '바탕', 'text', 'background'],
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
    ...section(
      '앞으로 나오기',
      number('near', '나오는 때', 0, [0, 600, 0.01], '초'),
      number('nearSize', '글자 크기', 43, [2, 100, 0.5], '%'),
      number('nearTop', '위에서', 24, [0, 200, 0.5], '%'),
      number('far', '물러나는 때', 0, [0, 600, 0.01], '초'),
      number('farSize', '글자 크기', 15, [2, 100, 0.5], '%'),
      number('farTop', '위에서', 24, [0, 200, 0.5], '%'),
    ),
    leave,
  ],
  html: `<div class="box" exit="fade 0.3s"><p></p><div class="lit"></div><s></s><s></s></div>`,
  css: `.box { position: absolute; inset: 0; overflow: hidden; font: 700 1px / 1 var(--font); white-space: pre; }
p, .lit { letter-spacing: -0.045em; }
p { position: absolute; left: 0; top: 50%; font-size: calc(var(--size) * var(--u)); line-height: calc(var(--leading) * 1%); color: var(--textColor); }
p span { display: block; }
i { font-style: normal; opacity: calc(var(--dim) * 1%); }
i + i { margin-left: var(--wide); }
.lit { position: absolute; left: 0; top: 0; font-size: 1000px; color: var(--accentColor); }
.lit b { font-weight: inherit; }
.set b { position: absolute; left: 0; top: 0; transform-origin: 0 0; }
s { position: absolute; left: 0; top: 0; background: var(--accentColor); transform-origin: 0 50%; }`,
  js: `${moves}
const box = $('p'), lit = $('.lit'), rows = Math.round(params.rows), middle = Math.floor((rows - 1) / 2);
if (keep.rows !== rows) {
  keep.rows = rows;
  const word = params.text + '\\u2002', times = Math.min(40, Math.ceil(W / (params.size * u)) + 3);
  box.replaceChildren(...Array.from({ length: rows }, (_, at) => {
    const row = document.createElement('span'), add = count => row.append(Object.assign(document.createElement('i'), { textContent: word.repeat(count) }));
    add(at === middle ? 1 : times);
    if (at === middle) add(times);
    return row;
  }));
  keep.wide = box.children[middle].firstChild.offsetWidth / (params.size * u);
  box.style.setProperty('--wide', keep.wide + 'em');
  // 또렷한 줄은 낱말마다 따로 놓인다. 너비는 글자 크기를 1로 센다
  const parts = params.text.trim().split(/(\\s+)/).map(text => Object.assign(document.createElement(text.trim() ? 'b' : 'span'), { textContent: text }));
  lit.classList.remove('set');
  lit.replaceChildren(...parts);
  keep.words = parts.filter(one => one.localName === 'b').map(cell => ({ cell, x: cell.offsetLeft / 1000, w: cell.offsetWidth / 1000 }));
  lit.classList.add('set');
}
const comes = params.near > 0 ? both(part(params.near, 0.3)) : 0, goes = params.far > 0 ? both(part(params.far, 0.5)) : 0;
const wide = keep.wide * params.size * u;
let start = 0;
box.style.transform = 'translateY(' + -(middle + 0.5) * params.size * u * params.leading / 100 + 'px)';
[...box.children].forEach((row, at) => {
  const away = at - middle, side = at % 2 ? 1 : -1, first = away ? ((away * 0.37 % 1) + 1) % 1 * wide * 0.6 : wide - 5 * u;
  const moved = away ? side * t * params.drift * u : t * params.drift * u * 0.15, come = (1 - out(part(Math.abs(away) * 0.05, 0.6))) * 30 * u;
  const x = (away ? -(((first + moved) % wide) + wide) % wide : -first - moved) + come * -side;
  if (!away) start = x + wide;
  row.style.transform = 'translateX(' + x + 'px)';
  row.style.opacity = part(Math.abs(away) * 0.05, 0.25) * (params.near > 0 ? 1 - part(params.near, 0.2) : 1);
});

// 앞으로 나온 말은 세 줄까지 놓인다. 조금 작아지더라도 줄은 적을수록 좋다
const stacked = (most, top, left, longest, right, gain) => {
  const broken = rows => {
    for (let size = most * u; size > 2 * u; size *= 0.97) {
      const places = [];
      let row = 0, from = 0;
      for (const { x, w } of keep.words) {
        if (x > from && (x + w - from) * size > right - left) {
          row++;
          from = x;
        }
        places.push({ size, x: left + (x - from) * size, y: top * u + (row + 0.53) * size * 1.06, end: left + (x + w - from) * size });
      }
      if (row < rows && top * u + (row + 1) * size * 1.06 < H - 5 * u && places.every(({ end }) => end < right + left * 0.3)) return places;
    }
    return keep.words.map(() => ({ size: u, x: left, y: top * u, end: W }));
  };
  return Array.from({ length: longest }, (_, at) => broken(at + 1)).reduce((best, next) => next[0]?.size > best[0]?.size * gain ? next : best);
};
const near = stacked(params.nearSize, params.nearTop, 6 * u, 3, W - 6 * u, 1.25);
const far = stacked(params.farSize, params.farTop, 9 * u, 2, W > H * 1.1 ? W * 0.43 : W - 9 * u, 1.6);
const mix = (a, b, k) => a + (b - a) * k;
keep.words.forEach(({ cell, x, w }, at) => {
  const line = { size: params.size * u, x: start + x * params.size * u, y: H / 2 };
  const [left, middle, size] = ['x', 'y', 'size'].map(key => mix(mix(line[key], near[at][key], comes), far[at][key], goes));
  cell.style.transform = 'translate(' + left + 'px,' + (middle - size * 0.5) + 'px) scale(' + size / 1000 + ')';
});
lit.style.opacity = part(0, 0.4);

// 물러난 말에는 줄이 그어진다
const struck = [...$$('s')];
struck.forEach((line, row) => {
  const words = keep.words.map((word, at) => ({ ...word, ...far[at] })).filter(({ y }) => y === [...new Set(far.map(({ y }) => y))][row]);
  const end = words.at(-1), drawn = params.far > 0 && end ? out(part(params.far + 0.35 + row * 0.1, 0.4)) : 0;
  line.style.cssText = drawn ? 'width:' + (end.x + end.w * end.size - words[0].x) + 'px;height:' + end.size * 0.05 + 'px;transform:translate(' + words[0].x + 'px,' + (end.y + end.size * 0.02) + 'px) scaleX(' + drawn + ')' : 'display:none';
});`,
})
