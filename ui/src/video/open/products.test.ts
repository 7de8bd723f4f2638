import { expect, test } from 'vitest'
import { productsOf } from './products'

test('products have the keys that the program gives them, whatever agents left out', () => {
  const moments = [
    { start: 3.6, items: [{}, { brand: '들판', name: '들판 코트', frame_second: 2.4, box: [0.1, 0.2, 1.3, 0.9] }] },
    { start: 9 },
    { start: 9.2, items: [{ brand: '들판', name: '니트', color: '흰색', fit: '넉넉함', box: [0.5, 0, 0.5, 1] }] },
  ]
  const products = productsOf(moments, { m2i0: { look: '흰 니트' } })
  expect(products.map(({ key, title, second, box }) => [key, title, second, box])).toEqual([
    ['m0i0', '이름 없는 상품', 4, null],
    ['m0i1', '들판 코트', 2, [0.1, 0.2, 1, 0.9]],
    ['m2i0', '들판 니트', 9, null],
  ])
  expect([products[2]!.about, products[2]!.checked.look]).toEqual(['흰색, 넉넉함', '흰 니트'])
})
