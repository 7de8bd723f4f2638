import { accentColor, bgColor, color, font, leave, lines, number, template, textColor, toggle } from '../module'
import { moves } from '../scripts'

export const drawers = template({
  id: 'drawers',
  kind: 'ui-component',
  title: '서랍',
  description: '서랍이 하나씩 열리며 앞 서랍을 밀어 닫습니다. 마지막에는 모두 펼쳐져 목록이 됩니다',
  visual_trigger: '몇 가지 팁, 차례, 까닭',
  tags: ['목록', '팁', '차례', '서랍'],
  params_schema: [
    {
      ...lines(
        'rows',
        '서랍',
        '현금을 챙기세요 | 섬에는 은행이 없습니다\n첫 배를 타세요 | 06:10, 자리가 넉넉합니다\n막배를 확인하세요 | 바람이 세면 일찍 떠납니다',
      ),
      description: '한 줄에 하나: 제목 | 설명',
    },
    number('every', '하나의 길이', 2, [0.2, 20, 0.01], '초'),
    toggle('list', '끝에 모두 펼치기', true),
    number('size', '글자 크기', 18, [1, 60, 0.5], '%'),
    bgColor('#14323F'),
    textColor('#F9ECD9'),
    accentColor('#FF9A5C', '첫 서랍'),
    color('secondColor', '둘째 서랍', '#7FB7B0'),
    font,
    leave,
  ],
  html: `<div class="all" exit="fade 0.3s">
  <div class="drawer" each="row in rows | rows: title, note | limit: 5"><b></b>
    <div class="shut"><strong>{{$n}}</strong><div><p>{{row.title}}</p><small>{{row.note}}</small></div></div>
    <div class="open"><strong>{{$n}}</strong><div class="words"><h3>{{row.title}}</h3><p if="row.note">{{row.note}}</p></div></div>
  </div>
</div>`,
  css: `.all { position: absolute; inset: 0; overflow: hidden; background: var(--bgColor); color: var(--textColor); }
.drawer { position: absolute; left: 0; top: 0; width: 100%; height: 100%; overflow: hidden; }
.drawer::before { content: ''; position: absolute; left: 0; top: 0; width: 100%; border-top: max(1px, calc(0.2 * var(--u))) solid currentColor; opacity: 0.3; }
.wide .drawer::before { width: 0; height: 100%; border-top: 0; border-left: max(1px, calc(0.2 * var(--u))) solid currentColor; }
.drawer:first-child::before { display: none; }
b { position: absolute; inset: 0; }
strong { font-family: var(--font); font-weight: 700; line-height: 0.9; letter-spacing: -0.05em; }
.shut { position: absolute; inset: 0; display: flex; align-items: center; gap: calc(4 * var(--u)); padding: 0 calc(1.4 * var(--pad-x)); }
.shut strong { flex: none; width: 0.75em; font-size: calc(9 * var(--u)); color: var(--secondColor); }
.shut p { font-size: calc(5.6 * var(--u)); font-weight: 600; line-height: 1.3; letter-spacing: -0.02em; }
.shut small { display: block; overflow: hidden; font-size: calc(3.8 * var(--u)); line-height: 1.4; }
.open { position: absolute; left: 0; top: 0; padding: calc(7 * var(--u)) calc(1.4 * var(--pad-x)) calc(6 * var(--u)); display: flex; flex-direction: column; justify-content: space-between; color: var(--bgColor); }
.open strong { font-size: calc(62 * var(--u)); margin-left: -0.04em; }
h3 { font: 700 calc(var(--size) * var(--u)) / 1.16 var(--font); letter-spacing: -0.045em; overflow-wrap: normal; text-wrap: balance; }
.words p { margin-top: 0.7em; font-size: calc(5.4 * var(--u)); overflow-wrap: normal; }
.wide .shut { align-items: flex-start; padding: calc(8 * var(--u)) calc(5 * var(--u)); flex-direction: column; }
.wide .open { flex-direction: row; align-items: flex-end; justify-content: flex-start; gap: calc(5 * var(--u)); }
.wide .open strong { font-size: calc(78 * var(--u)); }`,
  js: `${moves}
const all = $$('.drawer'), count = all.length, wide = W > H * 1.1, whole = wide ? W : H, thin = (wide ? 20 : W < H * 0.9 ? 17 : 12) * u;
const grounds = [params.accentColor, params.secondColor, params.textColor];
const opened = at => both(part(at * params.every, at ? 0.4 : 0)) - (at < count - 1 ? both(part((at + 1) * params.every, 0.4)) : 0);
const list = params.list ? both(part(count * params.every, 0.6)) : 0;
// 제목이 먼저 자리를 잡고, 번호가 남은 만큼 커진다
if (!keep.fitted) {
  keep.fitted = true;
  const big = whole - (count - 1) * thin, pads = 15 * u;
  for (const open of $$('.open')) {
    open.style.width = (wide ? big : W) + 'px';
    open.style.height = (wide ? H : big) + 'px';
    const [no, words] = open.children, title = words.firstElementChild, most = wide ? H - pads : (big - pads) * 0.62;
    no.style.fontSize = wide ? Math.min(78 * u, big * 0.5) + 'px' : '0';
    for (let size = params.size; size >= params.size / 2; size -= 0.5) {
      title.style.fontSize = size * u + 'px';
      if (words.offsetHeight <= most && open.scrollWidth <= open.clientWidth) break;
    }
    if (!wide) no.style.fontSize = Math.min(92 * u, (big - pads - words.offsetHeight) * 1.08) + 'px';
  }
}
let from = 0;
all.forEach((drawer, at) => {
  const own = opened(at) * (1 - list), size = (thin + own * (whole - count * thin)) * (1 - list) + whole / count * list, since = t - at * params.every;
  const shut = drawer.querySelector('.shut'), open = drawer.querySelector('.open');
  drawer.style.transform = wide ? 'translateX(' + from + 'px)' : 'translateY(' + from + 'px)';
  drawer.style[wide ? 'width' : 'height'] = size + 'px';
  drawer.querySelector('b').style.cssText = 'opacity:' + clamp(own * 3, 0, 1) * (1 - list) + ';background:' + grounds[at % 3];
  from += size;

  // 열린 안쪽은 늘 같은 크기라 열리는 동안 글이 흔들리지 않는다
  open.style.opacity = clamp(own * 2 - 0.9, 0, 1);
  open.querySelector('strong').style.transform = 'translateY(' + -(1 - out(clamp((since - 0.05) / 0.6, 0, 1))) * 30 * u + 'px)';
  open.querySelector('.words').style.transform = 'translateY(' + (1 - out(clamp((since - 0.2) / 0.6, 0, 1))) * 8 * u + 'px)';

  shut.style.opacity = clamp(1 - own * 3, 0, 1);
  const [, words] = shut.children, [title, note] = words.children, said = since > params.every;
  words.style.display = wide && list < 0.4 ? 'none' : '';
  words.style.opacity = wide ? clamp(list * 3 - 1.6, 0, 1) : said || list > 0 ? 1 : 0;
  title.style.whiteSpace = list > 0 ? 'normal' : 'nowrap';
  title.style.fontSize = (5.6 + 2.4 * list) * u + 'px';
  note.style.height = list * 1.4 * 2 + 'em';
  note.style.opacity = clamp(list * 3 - 2, 0, 1) * 0.7;
  shut.firstElementChild.style.fontSize = (9 + (wide ? 25 : 12) * list) * u + 'px';
});`,
})
