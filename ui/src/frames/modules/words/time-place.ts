import { choice, comes, coming, font, number, percent, template, text, textColor } from '../module'
import { moves } from '../scripts'

export const timePlace = template({
  id: 'time-place',
  kind: 'ui-component',
  title: '때와 곳',
  description: '언제 어디인지 알립니다. 시계는 정한 때까지 흘러가 멈춥니다',
  visual_trigger: '새 장소의 첫 장면, 시간이 흘렀을 때',
  tags: ['때', '곳', '시각', '자막', 'date', 'location'],
  params_schema: [
    text('time', '때', '06:10'),
    text('place', '곳', '솔섬 앞바다'),
    percent('line', '선 길이', 72),
    percent('shown', '드러남'),
    number('size', '글자 크기', 17, [2, 80, 0.1], '%'),
    textColor('#F9ECD9'),
    font,
    choice('align', '맞춤', ['왼쪽', '가운데', '오른쪽']),
    ...coming(),
  ],
  html: `<div class="box" fit class:middle="align == '가운데'" class:right="align == '오른쪽'">
  <div class="all" ${comes}>
    <p class="place" if="place">{{place}}</p>
    <div class="line"></div>
    <p class="time" if="time">{{time}}</p>
  </div>
</div>`,
  css: `.box > * { contain: layout; }
.box { position: absolute; inset: var(--pad-top) var(--pad-x) var(--pad-bottom); display: flex; font-family: var(--font); color: var(--textColor); }
.all { font-size: calc(var(--size) * var(--u)); text-shadow: 0 0 0.3em rgb(0 0 0 / 0.28); }
.all { margin: auto auto 0 0; }
.middle .all { margin-left: auto; text-align: center; }
.right .all { margin: auto 0 0 auto; text-align: right; }
.place { font-size: 0.32em; font-weight: 600; letter-spacing: -0.01em; line-height: 1.25; overflow-wrap: normal; }
.line { height: max(1px, 0.026em); margin: 0.13em 0 0.05em; border-radius: 1em; background: currentColor; transform-origin: 0 50%; }
.middle .line { transform-origin: 50% 50%; }
.right .line { transform-origin: 100% 50%; }
.time { font-weight: 700; line-height: 1.02; letter-spacing: -0.045em; font-variant-numeric: tabular-nums; overflow-wrap: normal; }`,
  js: `${moves}
// 반 시간 앞에서 흘러와 정한 때에 멈춘다
const time = $('.time'), [, hours, minutes] = params.time.match(/^(\\d{1,2}):(\\d{2})$/) ?? [];
if (time && minutes) {
  const now = (hours * 60 + Number(minutes) - Math.round(30 * (1 - out(part(0, 1.4)))) + 1440) % 1440;
  time.textContent = String(Math.floor(now / 60)).padStart(hours.length, '0') + ':' + String(now % 60).padStart(2, '0');
}
$('.line').style.transform = 'scaleX(' + params.line / 100 * out(part(0.15, 0.9)) + ')';
const hidden = 100 - params.shown;
$('.box').style.clipPath = hidden > 0 ? 'inset(0 ' + (params.align === '왼쪽' ? hidden : hidden / 2) + '% 0 ' + (params.align === '왼쪽' ? 0 : hidden / 2) + '%)' : '';`,
})
