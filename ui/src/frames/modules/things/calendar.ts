import { accentColor, color, font, leave, number, percent, template, text, textColor } from '../module'
import { moves } from '../scripts'

export const calendar = template({
  id: 'calendar',
  kind: 'ui-component',
  title: '달력',
  description: '날들이 줄마다 나타나고 손가락이 하루를 고릅니다',
  visual_trigger: '날짜 알리기, 예약, 남은 날',
  tags: ['날짜', '달력', '고르기', '예약', 'date'],
  params_schema: [
    text('title', '제목', '1월'),
    number('days', '날 수', 31, [1, 31]),
    number('first', '첫날의 요일', 0, [0, 6]),
    number('chosen', '고른 날', 10, [0, 31]),
    number('press', '고를 때', 1.2, [0, 60, 0.05], '초'),
    number('width', '너비', 84, [10, 300, 0.5], '%'),
    number('rowGap', '줄 사이', 2.4, [0, 40, 0.1], '%'),
    textColor('#FFFFFF'),
    color('cellColor', '칸 색', '#0C1F27'),
    percent('cell', '칸의 짙기', 44),
    accentColor('#FF9A5C'),
    color('chosenColor', '고른 날의 글자 색', '#14323F'),
    font,
    leave,
  ],
  html: `<div class="box"><div class="month" exit="fade 0.3s"><h3 if="title">{{title}}</h3><div class="days"></div><i></i></div></div>`,
  css: `.box { position: absolute; inset: 0; display: grid; grid-template: 100% / 100%; place-items: center; }
.month { position: relative; width: calc(var(--width) * var(--u)); font-size: calc(var(--width) * 0.01 * var(--u)); color: var(--textColor); text-shadow: 0 0 0.5em rgb(0 0 0 / 0.3); }
h3 { margin-bottom: 0.45em; font: 700 12em / 1.2 var(--font); letter-spacing: -0.03em; }
.days { display: grid; grid-template-columns: repeat(7, 1fr); gap: calc(var(--rowGap) * 1em) 2.4em; }
.days p { position: relative; display: grid; place-items: center; height: 2.1em; border-radius: 0.4em; font-size: 5.4em; font-weight: 500; font-variant-numeric: tabular-nums; background: color-mix(in srgb, var(--cellColor) calc(var(--cell) * 1%), transparent); }
.days { font-family: var(--font); }
.days b { position: absolute; inset: 0; display: grid; place-items: center; border-radius: inherit; background: var(--accentColor); color: var(--chosenColor); font-weight: 700; text-shadow: none; box-shadow: 0 0 0 0.22em #fff; }
i { position: absolute; left: 0; top: 0; width: 13em; height: 13em; margin: -6.5em; border-radius: 50%; background: rgb(255 255 255 / 0.42); box-shadow: 0 0 0 0.7em #fff, 0 1em 4em rgb(0 0 0 / 0.25); }`,
  js: `${moves}
const holder = $('.days'), days = Math.round(params.days), first = Math.round(params.first), chosen = Math.round(params.chosen);
if (keep.made !== days + ' ' + first + ' ' + chosen) {
  keep.made = days + ' ' + first + ' ' + chosen;
  holder.replaceChildren(...Array.from({ length: days }, (_, at) => {
    const day = document.createElement('p');
    day.textContent = at + 1;
    if (!at) day.style.gridColumnStart = first + 1;
    if (at + 1 === chosen) day.append(Object.assign(document.createElement('b'), { textContent: chosen }));
    return day;
  }));
}
const title = $('h3'), at = params.press;
if (title) title.style.opacity = part(0, 0.3);
[...holder.children].forEach((day, n) => {
  const row = Math.floor((n + first) / 7), come = part(0.1 + row * 0.07, 0.35);
  day.style.opacity = come;
  day.style.transform = 'translateY(' + (1 - out(come)) * 2.5 * u + 'px)';
});
const light = $('b'), finger = $('i'), down = Math.sin(part(at, 0.24) * Math.PI);
finger.style.opacity = light ? part(at - 0.55, 0.2) * (1 - part(at + 0.5, 0.3)) : 0;
if (light) {
  const day = light.parentElement, x = day.offsetLeft + day.offsetWidth * 0.95, y = day.offsetTop + day.offsetHeight * 1.05, near = out(part(at - 0.55, 0.5));
  light.style.opacity = part(at + 0.08, 0.08);
  light.style.transform = 'scale(' + (0.7 + 0.3 * back(part(at + 0.08, 0.3))) + ')';
  finger.style.transform = 'translate(' + (x + (1 - near) * 20 * u) + 'px, ' + (y + (1 - near) * 30 * u) + 'px) scale(' + (1 - 0.16 * down) + ')';
}`,
})
