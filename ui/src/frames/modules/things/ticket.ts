import {
  accentColor,
  choice,
  color,
  font,
  leave,
  number,
  percent,
  smallFont,
  template,
  text,
  textColor,
} from '../module'
import { barcode, moves } from '../scripts'

export const ticket = template({
  id: 'ticket',
  kind: 'ui-component',
  title: '탑승권',
  description: '종이 표가 비스듬히 내려앉습니다. 점선을 따라 찢을 수 있습니다',
  visual_trigger: '여행, 초대, 예매, 자리 안내',
  tags: ['표', '여행', '종이', '초대', 'boarding', 'pass'],
  params_schema: [
    text('date', '날짜', '1월 10일 토요일'),
    text('from', '떠나는 곳', '뭍'),
    text('to', '닿는 곳', '솔섬'),
    text('timeLabel', '때 이름', '떠나는 때'),
    text('time', '때', '06:10'),
    text('seatLabel', '자리 이름', '자리'),
    text('seat', '자리', '12가'),
    number('size', '크기', 76, [10, 300, 0.5], '%'),
    number('turn', '기울기', -5, [-45, 45, 0.5], '°'),
    choice('come', '들어올 때', ['내려앉기', '펼쳐지기']),
    percent('tear', '찢어짐', 0),
    color('paperColor', '종이 색', '#FBF4E6'),
    textColor('#1D2A30'),
    accentColor('#FF9A5C'),
    font,
    smallFont,
    leave,
  ],
  html: `<div class="box"><div class="ticket" exit="fade 0.3s">
  <div class="part main">
    <p class="small date" if="date">{{date}}</p>
    <div class="way"><h3>{{from}}</h3><svg if="to" viewBox="0 0 30 16"><path d="M1 8H27M20 1.5L27 8L20 14.5"/></svg><h3 if="to">{{to}}</h3></div>
    <div class="when"><div if="time"><p class="small">{{timeLabel}}</p><b>{{time}}</b></div><div if="seat"><p class="small">{{seatLabel}}</p><b>{{seat}}</b></div></div>
  </div>
  <div class="part stub"><svg class="bars" viewBox="0 0 54 20" preserveAspectRatio="none"><path/></svg></div>
</div></div>`,
  css: `.box { position: absolute; inset: 0; display: grid; place-items: center; }
.ticket { position: relative; font-size: calc(var(--size) * 0.013158 * var(--u)); width: 76em; font-family: var(--smallFont); color: var(--textColor); }
.ticket::before { content: ''; position: absolute; inset: 1em 1em var(--torn, 1em); border-radius: 4em; box-shadow: 0 2em 5em rgb(0 0 0 / 0.4); }
.part { position: relative; padding: 0 6.6em; background: var(--paperColor); --hole: 3em; -webkit-mask: var(--cut); mask: var(--cut); }
.main { padding-top: 5.2em; padding-bottom: 4em; border-radius: 4em 4em 0 0; --cut: radial-gradient(circle var(--hole) at 0 100%, transparent 97%, #000) 0 0 / 51% 100% no-repeat, radial-gradient(circle var(--hole) at 100% 100%, transparent 97%, #000) 100% 0 / 51% 100% no-repeat; }
.stub { height: 20em; padding-top: 4.4em; border-radius: 0 0 4em 4em; --cut: radial-gradient(circle var(--hole) at 0 0, transparent 97%, #000) 0 0 / 51% 100% no-repeat, radial-gradient(circle var(--hole) at 100% 0, transparent 97%, #000) 100% 0 / 51% 100% no-repeat; transform-origin: 20% 0; }
.stub::before { content: ''; position: absolute; left: 4.5em; right: 4.5em; top: 0; border-top: 0.5em dashed var(--textColor); opacity: 0.4; }
.small { font-size: 4.2em; line-height: 1.3; opacity: 0.65; }
.way { display: flex; align-items: center; gap: 3em; margin: 0.4em 0 2.6em; }
.way.long { flex-direction: column; align-items: flex-start; gap: 0.6em; }
h3 { font: 700 15em / 1.15 var(--font); letter-spacing: -0.045em; white-space: nowrap; }
.long h3 { font-size: 10em; }
.way svg { flex: none; width: 13em; fill: none; stroke: var(--accentColor); stroke-width: 2.6; }
.long svg { width: 5.4em; margin: 1.6em 0 1.6em 1em; transform: rotate(90deg); }
.when { display: flex; gap: 9em; }
.when .small { white-space: nowrap; }
.when b { font-size: 7em; font-weight: 600; line-height: 1.25; letter-spacing: -0.02em; }
.bars { width: 100%; height: 11em; }
.bars path { fill: currentColor; }`,
  js: `${moves}
${barcode}
// 긴 이름은 위아래로 놓고, 그래도 넘치면 줄인다
const way = $('.way');
if (!keep.laid) {
  keep.laid = true;
  way.classList.toggle('long', way.scrollWidth > way.clientWidth + 1);
  for (const name of $$('h3')) if (name.offsetWidth > way.clientWidth) name.style.fontSize = 10 * way.clientWidth / name.offsetWidth + 'em';
  $('.bars path').setAttribute('d', barcode(54, 20));
}
const ticket = $('.ticket'), come = out(part(0, 0.9)), opens = params.come === '펼쳐지기', shut = opens ? (1 - part(0, 0.3)) ** 3 : 0;
ticket.style.transform = 'translateY(' + (opens ? 0 : (1 - come) * 60 * u) + 'px) rotate(' + (params.turn + 17 * (1 - come) + Math.min(t, 8) * 0.15) + 'deg)' + (shut ? ' perspective(' + 160 * u + 'px) rotateX(' + shut * -88 + 'deg)' : '');
$$('.date, h3, .when > div').forEach((one, at) => {
  one.style.opacity = part(0.15 + at * 0.06, 0.3);
});
const arrow = $('.way svg path');
if (arrow) {
  arrow.style.strokeDasharray = '48';
  arrow.style.strokeDashoffset = 48 * (1 - out(part(0.35, 0.6)));
}
$('.bars').style.clipPath = 'inset(0 ' + (1 - out(part(0.4, 0.7))) * 100 + '% 0 0)';
const tear = params.tear / 100;
ticket.style.setProperty('--torn', tear ? '22em' : '1em');
$('.stub').style.transform = 'translateY(' + tear ** 2 * 90 * u + 'px) rotate(' + tear * 24 + 'deg)';`,
})
