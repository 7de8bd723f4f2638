import { accentColor, bgColor, font, leave, lines, number, template, toggle } from '../module'
import { moves } from '../scripts'

export const bigLetters = template({
  id: 'big-letters',
  kind: 'ui-component',
  title: '큰 글자',
  description: '낱말이 하나씩 화면을 가득 채웁니다. 바탕과 글자의 색이 번갈아 바뀝니다',
  visual_trigger: '알림, 짧은 구호, 박자에 맞춘 말',
  tags: ['글', '제목', '알림', '박자'],
  params_schema: [
    lines('words', '낱말', '오늘\n배는\n쉼'),
    number('every', '하나의 길이', 0.83, [0.1, 10, 0.01], '초'),
    accentColor('#FF9A5C', '바탕색'),
    bgColor('#14323F', '글자 색'),
    toggle('swap', '번갈아 바꾸기', true),
    font,
    number('size', '꽉 찬 정도', 94, [20, 120], '%'),
    leave,
  ],
  html: `<div class="all" exit="fade 0.2s">
  <div class="word" each="word in words | lines | limit: 12"><p>{{word}}</p></div>
</div>`,
  css: `.all, .word { position: absolute; inset: 0; }
.word { display: grid; place-items: center; overflow: hidden; background: var(--accentColor); color: var(--bgColor); }
.odd { background: var(--bgColor); color: var(--accentColor); }
p { display: grid; place-items: center; font: 700 100px / 1 var(--font); white-space: nowrap; letter-spacing: -0.04em; }
span { display: block; letter-spacing: 0; }`,
  js: `${moves}
const words = $$('.word');
if (!keep.sizes) {
  keep.sizes = words.map(word => {
    const p = word.firstElementChild, letters = [...p.textContent].filter(letter => letter.trim());
    // 한글 몇 자는 칸에 하나씩 놓고, 나머지는 한 줄로 둔다
    if (letters.length > 1 && letters.length < 7 && letters.every(one => /[가-힣]/.test(one))) {
      const across = W > H * 1.1 ? Math.min(letters.length, 4) : letters.length < 3 && H > W * 1.1 ? 1 : 2, down = Math.ceil(letters.length / across);
      p.style.gridTemplateColumns = 'repeat(' + across + ', auto)';
      p.replaceChildren(...letters.map(letter => Object.assign(document.createElement('span'), { textContent: letter })));
      return Math.min(W / across / 0.93, H / down / 0.98);
    }
    return Math.min(W / p.offsetWidth * 100, H / 0.92);
  });
}
const now = Math.min(words.length - 1, Math.floor(t / params.every + 1e-6));
words.forEach((word, at) => {
  word.classList.toggle('odd', params.swap && at % 2 > 0);
  word.style.visibility = at === now ? 'visible' : 'hidden';
  const since = t - at * params.every, last = at === words.length - 1 && at > 0, p = word.firstElementChild;
  p.style.fontSize = keep.sizes[at] * params.size / 100 + 'px';
  // 마지막 낱말은 내려앉고, 나머지는 조금씩 가까워진다
  p.style.transform = last ? 'translateY(' + -(1 - out(clamp(since / 0.5, 0, 1))) * 14 * u + 'px)' : 'scale(' + (1.04 - 0.04 * clamp(since / params.every, 0, 1)) + ')';
});`,
})
