import { accentColor, bgColor, choice, font, leave, number, template, text, textColor, toggle } from '../module'
import { moves, typing } from '../scripts'

export const field = template({
  id: 'field',
  kind: 'ui-component',
  title: '글칸',
  description: '누가 쓰는 듯 글이 한 자씩 찍힙니다. 넘치면 왼쪽으로 흐릅니다',
  visual_trigger: '검색, 부탁, 이름 적기, AI 에게 묻기',
  tags: ['입력', '글', '검색', '화면', 'input', 'search', 'form'],
  params_schema: [
    text('text', '쓰는 글', '조용한 섬에서 하루 쉬고 싶어'),
    text('label', '칸 이름', ''),
    choice('form', '모양', ['입력창', '글칸', '글만']),
    number('speed', '빠르기', 7, [0.5, 60, 0.5], '자/초'),
    number('delay', '기다림', 0.3, [0, 20, 0.05], '초'),
    toggle('button', '보내기 단추', true),
    number('wait', '다 쓰고 보내기까지', 0.25, [0, 20, 0.01], '초'),
    number('width', '너비', 130, [10, 400], '%'),
    number('size', '글자 크기', 7, [1, 60, 0.1], '%'),
    textColor('#14323F'),
    bgColor('#F9ECD9'),
    accentColor('#FF9A5C'),
    font,
    leave,
  ],
  html: `<div class="box"><div class="field" class:pill="form == '입력창'" class:bare="form == '글만'" enter="pop 0.45s" exit="fade 0.3s">
  <div class="in"><p class="label" if="label">{{label}}</p><div class="view"><p class="text"><span></span><i></i></p></div></div>
  <div class="send" if="button && form == '입력창'"><svg viewBox="0 0 24 24"><path d="M12 19V5M5.5 11.5L12 5L18.5 11.5"/></svg></div>
</div></div>`,
  css: `.box { position: absolute; inset: 0; display: grid; grid-template: 100% / 100%; place-items: center; }
.field { width: min(calc(var(--width) * var(--u)), calc(100% - 2 * var(--pad-x))); display: flex; align-items: center; gap: 0.6em; padding: 0.8em 1em; border-radius: 0.8em; background: var(--bgColor); color: var(--textColor); box-shadow: 0 0.35em 1.4em rgb(0 0 0 / 0.18); font-size: calc(var(--size) * var(--u)); }
.pill { padding: 0.5em 0.5em 0.5em 1.5em; border-radius: 9em; }
.bare { padding: 0; background: none; box-shadow: none; }
.in { flex: 1; min-width: 0; }
.label { margin-bottom: 0.1em; font-size: 0.5em; opacity: 0.62; }
.pill .label { display: none; }
.view { overflow: hidden; height: 1.5em; }
.text { display: inline-block; white-space: pre; font: 600 1em / 1.5 var(--font); letter-spacing: -0.02em; }
.text i { display: inline-block; width: 0.07em; height: 1.06em; margin-left: 0.06em; vertical-align: -0.16em; background: var(--accentColor); }
.send { flex: none; display: grid; place-items: center; width: 2em; height: 2em; border-radius: 50%; background: var(--accentColor); color: var(--bgColor); }
.send svg { width: 1.1em; fill: none; stroke: var(--textColor); stroke-width: 2.6; stroke-linecap: round; stroke-linejoin: round; }`,
  js: `${moves}
${typing}
const count = [...params.text].length, done = params.delay + count / params.speed, now = clamp((t - params.delay) * params.speed, 0, count);
const line = $('.text'), view = $('.view');
$('.text span').textContent = typed(params.text, now);
const over = Math.min(0, view.clientWidth - line.offsetWidth);
line.style.transform = 'translateX(' + over + 'px)';
view.style.webkitMaskImage = over < 0 ? 'linear-gradient(90deg, transparent, #000 1em)' : '';
// 쓰는 동안은 켜져 있고, 멈추면 깜박인다
$('.text i').style.opacity = now > 0 && now < count || (t - (now ? done : 0)) % 1.06 < 0.53 ? 1 : 0;
const send = $('.send'), press = part(done + params.wait, 0.24);
if (send) send.style.transform = 'scale(' + (1 - 0.16 * Math.sin(press * Math.PI)) + ')';`,
})
