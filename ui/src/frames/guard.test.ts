import { expect, test } from 'vitest'
import { guardLoops } from './guard'

// Each must do what it did, and ask as often as it goes round.
const scripts: [script: string, result: unknown, asked: number][] = [
  ['let n = 0; for (let i = 0; i < 3; i++) { n += i } return n', 3, 3],
  ['let n = 0; for (let i = 0; i < 3; i++) for (const each of [1, 2]) n += each; return n', 9, 9],
  ['let n = 0; while (n < 4) n++; return n', 4, 4],
  ['let n = 0; do n++; while (n < 4); return n', 4, 4],
  ['let n = 0; do { n++ } while (n < 4) return n', 4, 4],
  ['const seen = []; for (const key in { a: 1, b: 2 }) if (key) seen.push(key); else seen.pop(); return seen.join()', 'a,b', 2],
  ['const text = "for (;;) {}"; /* while (1) */ return text', 'for (;;) {}', 0],
  ['let n = 0; out: for (;;) { for (;;) { if (++n > 2) break out } } return n', 3, 4],
]

test('loops ask whether they may go on', () => {
  for (const [script, result, asked] of scripts) {
    let count = 0
    expect(new Function('goOn', guardLoops(script))(() => count++), script).toBe(result)
    expect(count, script).toBe(asked)
  }
  const endless = guardLoops('while (true);')
  expect(() => new Function('goOn', endless)(() => { throw new Error('enough') })).toThrow('enough')
})
