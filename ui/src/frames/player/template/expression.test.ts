import { expect, test } from 'vitest'
import { parse } from './expression'

const scope = {
  title: 'Hi <b>',
  price: 1234567.5,
  plan: { name: '기본' },
  best: '2',
  $n: 2,
  none: '',
  stats: '손님 | 12 | +3%\n\n 잔 | 7',
  tags: 'a, b,,c',
}

test('expressions', () => {
  for (const [text, value] of Object.entries({
    'plan.name': '기본',
    'price | comma': '1,234,567.5',
    '$n == best ? "추천" : ""': '추천',
    "none || 'x' + $n": 'x2',
    '1 + 2 * 3 - 4 / (1 + 1)': 5,
    '!(none && title) && 3 >= 3': true,
    "'+3%' < 0 || '-5%' == '-5%'": true,
    'stats | rows: name, value, change | limit: 1': [{ name: '손님', value: '12', change: '+3%' }],
    'stats | lines | count': 2,
    'stats | lines: true': ['손님 | 12 | +3%', '', ' 잔 | 7'],
    "tags | list | join: ' · ' | upper": 'A · B · C',
    '(stats | lines | count) > 1 ? "여럿" : "하나"': '여럿',
    'title.constructor': undefined,
    'plan.__proto__.x': undefined,
    missing: undefined,
  }))
    expect(parse(text).run(scope), text).toEqual(value)
  expect(parse('stats | rows: name, value | limit: best').names).toEqual(['stats', 'best'])
})

test('what is refused', () => {
  for (const text of ['alert(1)', 'title.at(0)', 'a = 1', 'a | nope', '(a', 'a ? b', '', 'a b', 'a[0]', '`x`'])
    expect(() => parse(text), text).toThrow()
})
