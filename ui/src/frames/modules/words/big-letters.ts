import { accentColor, bgColor, font, leave, lines, number, template, toggle } from '../module'
import { moves } from '../scripts'

export const bigLetters = template({
  id: 'big-letters',
  kind: 'ui-component',
  title: '큰 글자',
  description:
    '낱말이 하나씩 화면을 가득 채웁니다. 바탕과 글자의 색이 번갈아 바뀌고, 끝에 한 문장으로 모일 수 있습니다',
  visual_trigger: '알림, 짧은 구호, 박자에 맞춘 말',
  tags: ['글', '제목', '알림', '박자', 'text', 'title', 'headline'],
  params_schema: [
    lines('words', '낱말', '오늘\n배는\n쉼'),
    number('every', '하나의 길이', 0.83, [0.1, 10, 0.001], '초'),
    accentColor('#FF9A5C', '바탕색'),
    bgColor('#14323F', '글자 색'),
    toggle('swap', '번갈아 바꾸기', true),
    font,
    number('size', '꽉 찬 정도', 94, [20, 120], '%'),
    toggle('gather', '끝에 문장으로 모으기', false),
    number('wordSize', '문장의 글자 크기', 41, [5, 100, 0.5], '%'),
    number('foot', '문장 아래 남길 자리', 30, [0, 100], '%'),
    leave,
  ],
  html: `<div class="all" exit="fade 0.2s">
  <p each="word in words | lines | limit: 12">{{word}}</p>
</div>`,
  css: `.all { position: absolute; inset: 0; overflow: hidden; background: var(--accentColor); color: var(--bgColor); }
.odd { background: var(--bgColor); color: var(--accentColor); }
p { position: absolute; inset: 0; white-space: pre; font: 700 1000px / 1 var(--font); letter-spacing: -0.07em; }
p.set span { position: absolute; left: 0; top: 0; transform-origin: 0 0; }`,
  js: `${moves}
const all = $('.all'), words = $$('p'), count = words.length, wide = W > H * 1.1, tall = H > W * 1.1;
if (!count) return;

// 한글은 글자마다, 나머지는 낱말마다 따로 놓인다. 너비는 글자 크기를 1로 센다
if (!keep.words) {
  // 글꼴마다 글자가 줄의 다른 높이에 있다. 보이는 부분의 가운데와 높이를 잰다
  const pen = document.createElement('canvas').getContext('2d');
  pen.font = '700 1000px ' + getComputedStyle(words[0]).fontFamily;
  const ink = pen.measureText(words.map(({ textContent }) => textContent).join(''));
  keep.middle = 0.5 + (ink.fontBoundingBoxAscent - ink.fontBoundingBoxDescent - ink.actualBoundingBoxAscent + ink.actualBoundingBoxDescent) / 2000;
  keep.tall = Math.max(1, (ink.actualBoundingBoxAscent + ink.actualBoundingBoxDescent) / 940);
  keep.words = words.map(word => {
    const said = word.textContent.trim(), letters = /^[가-힣\\s]+$/.test(said);
    word.textContent = '';
    const parts = said.split(/(\\s+)/).filter(Boolean).flatMap(text => {
      const cells = (letters && text.trim() ? [...text] : [text]).map(text => Object.assign(document.createElement('span'), { textContent: text }));
      word.append(...cells);
      return text.trim() ? [cells] : [];
    }).map(cells => cells.map(cell => ({ cell, x: cell.offsetLeft / 1000, w: cell.offsetWidth / 1000 })));
    word.classList.add('set');
    return { letters, parts, cells: parts.flat() };
  });
}
// 여러 낱말이 함께 화면을 채울 때: 낱말 사이에서만 줄을 나눈다
const phrase = parts => {
  const widthOf = cells => cells.at(-1).x + cells.at(-1).w - cells[0].x;
  for (let size = H; ; size *= 0.97) {
    const rows = [];
    for (const cells of parts) {
      const row = rows.at(-1), joined = row && widthOf([row[0], cells.at(-1)]);
      if (row && joined * size <= W * 0.94) row.push(...cells);
      else rows.push([...cells]);
    }
    const step = size * 1.06;
    if (size > 2 * u && (rows.length * step > H * 0.97 || rows.some(row => widthOf(row) * size > W * 0.94))) continue;
    const shown = size * params.size / 94;
    return rows.flatMap((row, at) => row.map(({ x, w }) => ({ size: shown, x: W / 2 + (x - row[0].x + (w - widthOf(row)) / 2) * shown, y: H / 2 + (at + 0.5 - rows.length / 2) * step })));
  }
};
// 화면을 채울 때: 글자 수에 따라 줄을 나눈다
const filled = ({ letters, parts, cells }, rests) => {
  if (letters && parts.length > 1) return phrase(parts);
  const n = cells.length, across = !letters ? 1 : wide ? n < 5 ? n : Math.ceil(n / 2) : n < 3 ? tall ? 1 : n : n < 4 && H > W * 1.5 ? 1 : n < 9 && (tall || n < 5) ? 2 : 3;
  const down = Math.ceil(n / across), widest = Math.max(...cells.map(({ w }) => w + 0.07));
  const size = Math.min(W / across * (n < 2 && letters && tall ? H > W * 1.5 ? 1.06 : 1 : 0.94) / (letters ? 1 : widest), H / down * 0.97 / keep.tall) * params.size / 94;
  const low = rests && n < 2 && letters && tall ? H - size * 0.52 : 0, step = Math.min(H / down, size * 1.1);
  return cells.map((cell, at) => ({ size, x: W * (at % across + 0.5) / across, y: low || H / 2 + (Math.floor(at / across) + 0.5 - down / 2) * step }));
};
// 문장일 때: 낱말마다 한 줄, 넓은 화면과 긴 문장은 이어 쓴다. 아래 자리는 비운다
const sentence = lines => {
  const left = 6.6 * u, top = (H > W * 1.5 ? 5.7 : 3.5) * u, most = W - 2 * left;
  for (let size = params.wordSize * u * Math.max(1, 1.9 - 0.3 * count); ; size *= 0.97) {
    const rows = [];
    for (const parts of lines) parts.forEach((cells, at) => {
      const x = cells[0].x, w = cells.at(-1).x + cells.at(-1).w - x, row = rows.at(-1), joined = row && row.w + 0.2 + w;
      if (row && (at || wide || !tall && count > 3) && joined * size <= most) {
        row.parts.push([cells, row.w + 0.2 - x]);
        row.w = joined;
      } else rows.push({ parts: [[cells, -x]], w });
    });
    const fits = rows.every((row, at) => {
      const low = top + (at + 1) * size * 1.06 > H - params.foot * u;
      return row.w * size <= (low && wide ? W * 0.45 : most) && (!low || wide && top + (at + 1) * size * 1.06 < H);
    });
    if (fits || size < 2 * u) return { size, places: new Map(rows.flatMap((row, at) => row.parts.flatMap(([cells, x]) => cells.map(each => [each.cell, { x: left + (x + each.x + each.w / 2) * size, y: top + (at + 0.53) * size * 1.06 }])))) };
  }
};
// 긴 줄은 나눠야 글자가 훨씬 커질 때만 나눈다
const gathered = () => {
  const whole = sentence(keep.words.map(({ cells }) => [cells])), parted = sentence(keep.words.map(({ parts }) => parts));
  return parted.size > whole.size * 1.3 ? parted : whole;
};
const now = Math.min(count - 1, Math.floor(t / params.every + 1e-6)), joins = params.gather ? both(part(count * params.every, 0.5)) : 0;
all.classList.toggle('odd', params.swap && (params.gather ? count - 1 - now : now) % 2 > 0);
const small = joins > 0 && gathered();

words.forEach((element, at) => {
  const word = keep.words[at], last = at === count - 1, since = t - at * params.every;
  element.style.visibility = at === now || joins > 0 ? 'visible' : 'hidden';
  if (at !== now && !joins) {
    for (const { cell } of word.cells) cell.style.transform = '';
    return;
  }
  // 마지막 낱말은 내려앉고, 나머지는 조금씩 가까워진다
  const rests = last && (count > 1 || params.gather), drop = rests ? (1 - out(part(at * params.every, 0.5))) * 14 * u : 0;
  const near = rests ? 1 : 1.04 - 0.04 * clamp(since / params.every, 0, 1), big = filled(word, rests);
  word.cells.forEach(({ cell, w }, index) => {
    let { size, x: cx, y: cy } = big[index];
    cx = W / 2 + (cx - W / 2) * near;
    cy = H / 2 + (cy - H / 2) * near - drop;
    size *= near;
    if (small) {
      const to = small.places.get(cell), go = last ? joins : 1;
      cx += (to.x - cx) * go;
      cy += (to.y - (last ? 0 : (1 - joins) * H * 0.6) - cy) * go;
      size += (small.size - size) * go;
    }
    // 자간은 오른쪽에만 붙는다
    cell.style.transform = 'translate(' + (cx - (w + 0.07) / 2 * size) + 'px,' + (cy - size * keep.middle) + 'px) scale(' + size / 1000 + ')';
  });
});`,
})
