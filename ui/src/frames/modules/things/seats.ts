import { accentColor, color, leave, number, percent, template } from '../module'
import { moves } from '../scripts'

export const seats = template({
  id: 'seats',
  kind: 'ui-component',
  title: '자리 고르기',
  description: '자리들이 고른 곳에서 바깥으로 나타나고, 한 자리가 켜집니다',
  visual_trigger: '예매, 좌석, 남은 자리',
  tags: ['자리', '고르기', '예약', 'booking'],
  params_schema: [
    number('columns', '가로 수', 4, [1, 20]),
    number('rows', '세로 수', 5, [1, 20]),
    number('chosen', '고른 자리', 10, [0, 400]),
    percent('taken', '찬 자리', 35),
    number('seed', '찬 자리 바꾸기', 3, [1, 999]),
    number('press', '고를 때', 1.2, [0, 60, 0.05], '초'),
    number('width', '너비', 72, [5, 300, 0.5], '%'),
    color('seatColor', '자리 색', '#FFFFFF'),
    accentColor('#FF9A5C'),
    leave,
  ],
  html: `<div class="box"><div class="all" exit="fade 0.3s"></div></div>`,
  css: `.box { position: absolute; inset: 0; display: grid; grid-template: 100% / 100%; place-items: center; }
.all { display: grid; gap: calc(var(--width) * 0.05 * var(--u)); width: min(calc(var(--width) * var(--u)), 100%); }
p { position: relative; border-radius: 18%/24%; background: var(--seatColor); }
b { position: absolute; inset: 0; border-radius: inherit; background: var(--accentColor); box-shadow: 0 0 0 calc(1.4 * var(--u)) var(--seatColor); }`,
  js: `${moves}
const columns = Math.round(params.columns), rows = Math.round(params.rows), chosen = Math.round(params.chosen) - 1, all = $('.all');
const made = [columns, rows, chosen, params.taken, params.seed].join();
if (keep.made !== made) {
  keep.made = made;
  all.style.gridTemplateColumns = 'repeat(' + columns + ', 1fr)';
  let seed = params.seed * 48271;
  keep.taken = Array.from({ length: columns * rows }, (_, at) => {
    seed = seed * 16807 % 2147483647;
    return at !== chosen && seed / 2147483647 < params.taken / 100;
  });
  all.replaceChildren(...keep.taken.map((_, at) => {
    const seat = document.createElement('p');
    if (at === chosen) seat.append(document.createElement('b'));
    return seat;
  }));
}
const cell = params.width * u / columns * 0.8, tall = Math.min(cell * 0.74, (H - 16 * u) / rows * 0.78);
[...all.children].forEach((seat, at) => {
  const away = Math.hypot(at % columns - chosen % columns, Math.floor(at / columns) - Math.floor(chosen / columns)), come = part(0.05 + away * 0.06, 0.35);
  seat.style.height = tall + 'px';
  seat.style.transform = 'scale(' + (0.6 + 0.4 * out(come)) + ')';
  seat.style.opacity = (keep.taken[at] ? 0.26 : 0.94) * clamp(come * 2, 0, 1);
});
const light = $('b');
if (light) {
  const k = part(params.press, 0.3);
  light.style.opacity = clamp(k * 4, 0, 1);
  light.style.transform = 'scale(' + (0.8 + 0.2 * back(k)) + ')';
}`,
})
