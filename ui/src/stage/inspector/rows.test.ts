import { expect, test } from 'vitest'
import tables from '../../../../engine/stage-kinds/layer_props.cpp?raw'
import type { Def } from '../../film/document/tables.svelte'
import { propLabel } from '../../film/document/labels'
import { inCommon, propertyGroups, inOrder, rowsOf } from './rows'

const def = (name: string, kind: Def['kind'] = 'number'): Def => ({
  name,
  kind,
  label: '',
  unit: 'none',
  default: 0,
  range: null,
  animatable: true,
})
const rows = (defs: Def[], part = '') =>
  rowsOf(defs, def => propLabel(def.name, part || undefined), part).map(
    row => `${row.label}: ${row.defs.map(def => def.name).join(' ')}`,
  )

test('several layers share the properties and values that all of them have', () => {
  const [shape, solid] = [
    [def('opacity'), def('corner.radius'), { ...def('size.width'), range: [0, 100] } as Def],
    [{ ...def('size.width'), range: [1, null] } as Def, def('opacity')],
  ]
  expect(inCommon([shape, solid, shape]).map(({ name, range }) => [name, range])).toEqual([
    ['opacity', [-Infinity, Infinity]],
    ['size.width', [1, 100]],
  ])
  expect(inCommon([shape, shape])).toBe(shape)
})
test('what belongs together shares a row', () => {
  expect(
    rows(
      inOrder([
        def('anchor.x'),
        def('anchor.y'),
        def('opacity'),
        def('position.x'),
        def('position.y'),
        def('rotation'),
      ]),
    ),
  ).toEqual(['위치: position.x position.y', '회전: rotation', '기준점: anchor.x anchor.y', '불투명도: opacity'])
  expect(rows([def('size.width'), def('size.height'), def('fill.color', 'color'), def('stroke.width')])).toEqual([
    '너비, 높이: size.width size.height',
    '채우기: fill.color',
    '선 굵기: stroke.width',
  ])
  expect(rows(['x', 'y', 'z'].map(axis => def(`transform_3d.rotation.${axis}`)))).toEqual([
    '3D 회전: transform_3d.rotation.x transform_3d.rotation.y transform_3d.rotation.z',
  ])
  expect(rows([def('text.width'), def('text.height')])).toEqual(['상자 크기: text.width text.height'])
  expect(rows([def('color', 'color'), def('opacity'), def('spread'), def('size')], 'outer_glow')).toEqual([
    '색: color opacity',
    '번짐: spread',
    '크기: size',
  ])
})
test('every property of a layer stands in one group', () => {
  const ofLayers = tables.replace(/^Rows char_props[^]*?^}/m, '') // those for letters have their own panel
  const names = new Set([...ofLayers.matchAll(/\b\w+\(\s*"([\w.]+)",/g)].map(([, name]) => name!))
  expect(names.size).toBeGreaterThan(50)
  expect([...names].filter(name => propertyGroups.filter(([, , pattern]) => pattern.test(name)).length !== 1)).toEqual(
    [],
  )
})
test('the width of a line is no side of a box', () => {
  expect(rows([def('width'), def('height')], 'cloud_helix')).toHaveLength(2)
  expect(rows([def('width'), def('height')], 'shape_rect')).toHaveLength(1)
})
