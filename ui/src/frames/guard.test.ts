import { expect, test } from 'vitest'
import { guardScript } from './guard'

// Each script must return the same as before, and call the check for every round of a loop and every call of a function.
const scripts: [script: string, result: unknown, asked: number][] = [
  ['let n = 0; for (let i = 0; i < 3; i++) { n += i } return n', 3, 3],
  ['let n = 0; for (let i = 0; i < 3; i++) for (const each of [1, 2]) n += each; return n', 9, 9],
  ['let n = 0; while (n < 4) n++; return n', 4, 4],
  ['let n = 0; do n++; while (n < 4); return n', 4, 4],
  ['let n = 0; do { n++ } while (n < 4) return n', 4, 4],
  [
    'const seen = []; for (const key in { a: 1, b: 2 }) if (key) seen.push(key); else seen.pop(); return seen.join()',
    'a,b',
    2,
  ],
  ['const text = "for (;;) {}"; /* while (1) */ return text', 'for (;;) {}', 0],
  ['let n = 0; out: for (;;) { for (;;) { if (++n > 2) break out } } return n', 3, 4],
  ['const add = a => b => a + b; return add(1)(2)', 3, 2],
  [
    'const made = []; for (const n of [1, 2]) made.push(() => ({ n })); for (const each of made) each().n++; return made[1]().n',
    2,
    7,
  ],
  ['let f; for (const n of [1, 2]) f = () => n\nreturn f()', 2, 3],
  ['function deep(n) { return n && deep(n - 1) } return deep(3)', 0, 4],
  [
    'class One { #n = 1; constructor() {} get n() { return this.#n } } return new One().n + { two() { return 2 }, plain: 3 }.two()',
    3,
    3,
  ],
]

test('loops and functions ask whether they may go on', () => {
  for (const [script, result, asked] of scripts) {
    let count = 0
    expect(
      new Function('goOn', guardScript(script, 'goOn'))(() => count++),
      script,
    ).toBe(result)
    expect(count, script).toBe(asked)
  }
  const endless = guardScript('while (true);', 'goOn')
  expect(() =>
    new Function('goOn', endless)(() => {
      throw new Error('enough')
    }),
  ).toThrow('enough')
})
