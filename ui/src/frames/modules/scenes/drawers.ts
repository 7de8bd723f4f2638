import {
  accentColor,
  bgColor,
  color,
  font,
  image,
  leave,
  lines,
  number,
  section,
  smallFont,
  template,
  textColor,
  toggle,
} from '../module'
import { moves } from '../scripts'

const photos = ['첫', '둘째', '셋째', '넷째', '다섯째'].map((name, at) => image(`image${at + 1}`, `${name} 서랍 사진`))

export const drawers = template({
  id: 'drawers',
  kind: 'ui-component',
  title: '서랍',
  description: '서랍이 하나씩 열리며 앞 서랍을 밀어 닫습니다. 마지막에는 모두 펼쳐져 목록이 됩니다',
  visual_trigger: '몇 가지 팁, 차례, 까닭',
  tags: ['목록', '팁', '차례', '서랍', 'list', 'tips'],
  params_schema: [
    {
      ...lines(
        'rows',
        '서랍',
        '현금을 챙기세요 | 섬에는 은행이 없습니다\n첫 배를 타세요 | 06:10, 자리가 넉넉합니다\n막배를 확인하세요 | 바람이 세면 일찍 떠납니다',
      ),
      description: '한 줄에 하나: 제목 | 설명',
    },
    number('closed', '닫힌 채 기다리기', 0, [0, 60, 0.01], '초'),
    number('every', '하나의 길이', 2, [0.2, 20, 0.01], '초'),
    toggle('list', '끝에 모두 펼치기', true),
    number('size', '글자 크기', 18, [1, 60, 0.5], '%'),
    bgColor('#14323F'),
    textColor('#F9ECD9'),
    accentColor('#FF9A5C', '첫 서랍'),
    color('secondColor', '둘째 서랍', '#7FB7B0'),
    font,
    smallFont,
    ...section('사진', ...photos),
    leave,
  ],
  html: `<div class="all" exit="fade 0.3s">
  <div class="drawer" each="row in rows | rows: title, note | limit: 5">
    <b class="ground"></b><i class="line"></i><strong class="no">{{$n}}</strong><p class="edge">{{row.title}}</p>
    <div class="item"><p>{{row.title}}</p><small if="row.note">{{row.note}}</small></div>
    <div class="open"><strong>{{$n}}</strong><div class="words"><h3>{{row.title}}</h3><p if="row.note">{{row.note}}</p></div></div>
  </div>
  ${photos.map(({ key }, at) => `<img class="photo" if="${key}" src="{{${key}}}" data-at="${at}">`).join('')}
</div>`,
  css: `.all { position: absolute; inset: 0; overflow: hidden; font-family: var(--smallFont); color: var(--textColor); }
.drawer { position: absolute; left: 0; top: 0; overflow: hidden; background: var(--bgColor); }
.ground, .photo { position: absolute; left: 0; top: 0; opacity: 0; }
.photo { object-fit: cover; background: var(--bgColor); filter: brightness(0.55); }
.line { position: absolute; left: 0; top: 0; background: currentColor; transform-origin: 0 0; }
strong { font-family: var(--font); font-weight: 700; line-height: 0.9; letter-spacing: -0.05em; font-variant-numeric: lining-nums; }
.no { position: absolute; left: 0; top: 0; line-height: 1; }
.edge { position: absolute; left: 0; top: 0; overflow: hidden; white-space: nowrap; text-overflow: ellipsis; font-size: calc(6 * var(--u)); font-weight: 600; line-height: calc(7.8 * var(--u)); letter-spacing: -0.02em; }
.wide .edge { writing-mode: vertical-rl; }
.item { position: absolute; left: 0; top: 0; font-weight: 600; line-height: 1.25; letter-spacing: -0.02em; }
.item p { text-wrap: balance; }
small { display: block; margin-top: 0.3em; font-size: 0.62em; font-weight: 400; line-height: 1.35; letter-spacing: -0.01em; }
.open { position: absolute; left: 0; top: 0; padding: calc(2 * var(--u)) calc(7 * var(--u)) calc(6 * var(--u)); display: flex; flex-direction: column; justify-content: space-between; }
.open strong { margin-left: -0.05em; }
h3 { font: 700 1em / 1.16 var(--font); letter-spacing: -0.045em; overflow-wrap: normal; text-wrap: balance; }
.words p { margin-top: 0.45em; font-size: min(calc(6 * var(--u)), 0.8em); line-height: 1.3; overflow-wrap: normal; text-wrap: balance; }
.wide .open { flex-direction: row; align-items: flex-end; justify-content: flex-start; gap: calc(5 * var(--u)); }`,
  js: `${moves}
const all = $$('.drawer'), count = all.length, wide = W > H * 1.1, tall = H > W * 1.5, whole = wide ? W : H;
const thin = (wide ? 20 : tall ? 17 : 12) * u, big = whole - (count - 1) * thin;

// 안팎을 재는 일은 한 번이면 된다
if (!keep.fitted) {
  keep.fitted = true;
  const light = color => [1, 3, 5].map(at => (parseInt(color.slice(at, at + 2), 16) / 255) ** 2.2).reduce((sum, part, at) => sum + part * [0.21, 0.72, 0.07][at], 0.05);
  const clear = (a, b) => Math.max(light(a), light(b)) / Math.min(light(a), light(b));
  keep.number = clear(params.bgColor, params.secondColor) < 3 ? params.textColor : params.secondColor;
  const photos = $$('.photo').filter(photo => photo.getAttribute('src'));
  const pads = 8 * u, most = wide ? H - pads : (big - pads) * 0.6, opens = all.map(drawer => drawer.querySelector('.open'));
  for (const open of opens) {
    open.style.width = (wide ? big : W) + 'px';
    open.style.height = (wide ? H : big) + 'px';
    open.firstElementChild.style.fontSize = wide ? Math.min(100 * u, big * 0.7) + 'px' : '0';
  }
  // 두 줄 제목이 한 줄보다 크게 읽힌다
  for (const open of opens) {
    const title = open.lastElementChild.firstElementChild;
    title.style.cssText = 'width:max-content;font-size:' + 10 * u + 'px';
    const wide = title.offsetWidth / (10 * u);
    title.style.cssText = wide < 11 ? 'max-width:' + Math.max(4.4, wide * 0.8) + 'em' : '';
  }
  // 제목은 모두 같은 크기로, 번호는 남은 만큼
  let size = params.size;
  const titled = () => {
    const texts = opens.map(open => open.lastElementChild);
    for (const text of texts) text.style.fontSize = size * u + 'px';
    return texts.every((text, at) => text.offsetHeight <= most && text.offsetLeft + text.scrollWidth <= opens[at].clientWidth - 4 * u);
  };
  while (!titled() && size > 3) size -= 0.5;
  const room = Math.min(...opens.map(open => big - pads - open.lastElementChild.offsetHeight));
  all.forEach((drawer, at) => {
    const ground = drawer.querySelector('.ground'), open = opens[at], photo = photos.find(photo => Number(photo.dataset.at) === at);
    const color = [params.accentColor, params.secondColor, params.textColor][at % 3];
    if (!wide) open.firstElementChild.style.fontSize = Math.min(92 * u, room * 1.03) + 'px';
    ground.style.background = color;
    if (photo) ground.replaceWith(photo);
    const sheet = photo ?? ground;
    sheet.style.width = open.style.width;
    sheet.style.height = open.style.height;
    open.style.color = photo ? '#FFFFFF' : clear(params.bgColor, color) >= clear(params.textColor, color) ? params.bgColor : params.textColor;
  });
}

// 어느 때에 어디 놓이는지: 닫힌 채 아래에, 하나가 열린 채, 모두 펼쳐져
const low = (wide ? 20 : tall ? 14 : 12) * u, start = params.closed, gap = 7 * u;
const listed = wide ? [12 * u, (W - 18 * u - gap * (count - 1)) / count] : [(tall ? 14 : H > W ? 9 : 5) * u, 0];
if (!wide) listed[1] = Math.min(53 * u, (H - listed[0] - (tall && count < 4 ? 4 : 16) * u) / count); // 낮은 줄 아래는 로고의 자리다
const beside = !wide && listed[1] < 45 * u;
const shut = at => wide ? { x: W - (count - at) * low, y: 0, w: low, h: H } : { x: 9 * u, y: H - (count - at) * low, w: W - 15 * u, h: low };
const opened = (at, now) => {
  const from = at * thin + (at > now ? big - thin : 0), size = at === now ? big : thin;
  return wide ? { x: from, y: 0, w: size, h: H } : { x: 0, y: from, w: W, h: size };
};
const item = at => wide ? { x: 9 * u + at * (listed[1] + gap), y: listed[0], w: listed[1], h: H - listed[0] } : { x: 9 * u, y: listed[0] + at * listed[1], w: W - 15 * u, h: listed[1] };
const blend = (a, b, k) => Object.fromEntries(Object.keys(a).map(key => [key, a[key] + (b[key] - a[key]) * k]));
const turns = all.map((_, at) => start || at ? both(part(start + at * params.every, 0.4)) : 1);
const list = params.list ? both(part(start + count * params.every, 0.6)) : 0, begun = turns[0];

if (!keep.items) {
  // 목록의 글은 가장 긴 것이 들어갈 만큼
  const blocks = $$('.item'), side = beside ? 22 * u : 0, top = wide ? 40 * u : beside ? 4 * u : 27 * u;
  let size = wide ? 7.4 : 8.4;
  const fits = () => {
    for (const block of blocks) block.style.cssText = 'width:' + (item(0).w - side - (wide ? 0 : 1 * u)) + 'px;font-size:' + size * u + 'px';
    return blocks.every(block => {
      const lines = block.firstElementChild.offsetHeight / (size * u * 1.25);
      return block.offsetHeight + top < item(0).h - (wide ? 24 : 2) * u && block.scrollWidth <= block.clientWidth + 1 && (lines < 1.5 || size < 7);
    });
  };
  while (!fits() && size > 3) size -= 0.2;
  keep.items = { side, top };
}
all.forEach((drawer, at) => {
  let box = shut(at);
  turns.forEach((turn, now) => box = blend(box, opened(at, now), turn));
  box = blend(box, item(at), list);
  const own = (turns[at] - (turns[at + 1] ?? 0)) * (1 - list), since = t - start - at * params.every;
  const inset = begun * (1 - list), one = name => drawer.querySelector(name);
  drawer.style.cssText = 'transform:translate(' + box.x + 'px,' + box.y + 'px);width:' + box.w + 'px;height:' + box.h + 'px';
  one('.ground, .photo').style.opacity = clamp(own * 4, 0, 1);

  // 줄은 왼쪽에서 그어지고, 첫 줄만 강조색이다
  const line = one('.line'), drawn = start ? out(part(0.1 + at * 0.1, 0.4)) : 1, thick = 0.5 * u, first = at === 0 ? 1 - inset : 0;
  line.style.cssText = (wide && list < 0.5 ? 'width:' + thick + 'px;height:100%;transform:scaleY(' : 'height:' + thick + 'px;width:100%;transform:scaleX(') + drawn + ')' +
    (at === 0 ? ';background:' + params.accentColor + ';opacity:' + first : ';opacity:0.3');

  // 번호는 서랍과 함께 자리를 옮긴다
  const no = one('.no'), closedNo = { s: 7, x: wide ? 4 : 0, y: wide ? 8 : low / u / 2 - 3.5 }, edgeNo = { s: 9, x: wide ? 7 : 9, y: wide ? 8 : thin / u / 2 - 4.5 };
  const listNo = { s: wide ? 34 : beside ? Math.min(23, listed[1] / u * 0.62) : 23, x: 0, y: wide ? 4 : beside ? 2.5 : 3.4 };
  const { s, x, y } = blend(blend(closedNo, edgeNo, begun), listNo, list);
  no.style.cssText = 'font-size:' + s * u + 'px;transform:translate(' + x * u + 'px,' + y * u + 'px);color:' + keep.number + ';opacity:' + clamp(1 - own * 4, 0, 1) * (start ? part(0.2 + at * 0.1, 0.3) : 1);

  // 지나간 서랍은 제목을 가장자리에 남긴다
  const edge = one('.edge'), told = since > params.every ? clamp(1 - own * 3, 0, 1) * clamp(1 - list * 4, 0, 1) : 0;
  edge.style.cssText = 'opacity:' + told + (wide ? ';height:' + (H - 32 * u) + 'px;transform:translate(' + (thin / 2 - 3.9 * u) + 'px,' + 24 * u + 'px)' : ';width:' + (W - 27 * u) + 'px;transform:translate(' + 20 * u + 'px,' + (thin / 2 - 3.9 * u) + 'px)');
  const over = wide ? edge.scrollHeight / edge.clientHeight : edge.scrollWidth / edge.clientWidth;
  if (told && over > 1) edge.style.fontSize = Math.max(4.2, 5.9 / over) * u + 'px';

  // 열린 안쪽은 늘 같은 크기라 열리는 동안 글이 흔들리지 않는다
  const open = one('.open');
  open.style.opacity = clamp(own * 2 - 0.9, 0, 1);
  open.firstElementChild.style.transform = 'translateY(' + -(at || start ? 1 - out(clamp((since - 0.05) / 0.5, 0, 1)) : 0) * 30 * u + 'px)';
  [...open.lastElementChild.children].forEach((line, row) => {
    const k = at || start ? clamp((since - 0.2 - row * 0.12) / 0.5, 0, 1) : 1;
    line.style.transform = 'translateY(' + (1 - out(k)) * 8 * u + 'px)';
    line.style.opacity = clamp(k * 3, 0, 1);
  });

  const { side, top } = keep.items, block = one('.item'), [title, note] = block.children, ends = start + count * params.every;
  block.style.transform = 'translate(' + side + 'px,' + (top + (1 - list) * 6 * u) + 'px)';
  title.style.opacity = params.list ? part(ends + 0.3, 0.2) : 0;
  if (note) note.style.opacity = params.list ? part(ends + 0.5 + at * 0.1, 0.3) * 0.7 : 0;
});`,
})
