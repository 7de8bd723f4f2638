import { expect, test } from 'vitest'
import type { Key, Layer, PropPath } from '../document/document'
import { layerWith } from '../document/fixtures'
import { keepAnchor, setText, setValue, toggleKey } from './edits'
import { comeIn, keysAlong } from './letters'
import { needs } from './needs'

const key = (time: number, value = 0): Key => ({ time, value, interp: { type: 'linear' } })
const layer = (more: Partial<Layer> = {}) =>
  layerWith('a', { range: { start: 1, end: 4 }, channels: { opacity: { keys: [key(1), key(2)] } }, ...more })

test('a value goes into a key where there are keys', () => {
  expect(setValue(layer(), 'opacity', 0.5, 1.5)).toEqual({
    op: 'set_key',
    path: { target: 'a', prop: 'opacity' },
    time: 1.5,
    value: 0.5,
  })
  expect(setValue(layer(), 'rotation', 5, 1.5)).toEqual({
    op: 'set_prop',
    path: { target: 'a', prop: 'rotation' },
    value: 5,
  })
})
test('a shorter text loses the movements of characters that it no longer has', () => {
  const text = layer({
    kind: { type: 'text' },
    char_channels: [0, 1, 2].map(start => ({ prop: 'offset.y', start, end: start + 1, keys: [key(0)] })),
  })
  const commands = setText(text, '안녕', 0)
  expect(commands.map(command => command.op)).toEqual(['clear_channel', 'set_prop'])
  expect(commands[0]).toMatchObject({ path: { sub: { type: 'chars', start: 2, end: 3 } } })
})
test('a text layer is called by its text until it gets a name of its own', () => {
  const text = (name: string) => layer({ name, kind: { type: 'text' }, props: { text: { text: '첫 줄\n둘째' } } })
  expect(setText(text('첫 줄'), '안녕\n모두', 0).at(-1)).toMatchObject({ op: 'set_layer', name: '안녕' })
  expect(setText(text('제목'), '안녕', 0)).toHaveLength(1)
  expect(setText(text('첫 줄'), '  ', 0)).toHaveLength(1)
})
test('lines that change together keep the styles that each has', () => {
  const text = (more: Partial<Layer>) => layer({ props: { text: { text: '강민준\nKANG\n끝' } }, ...more })
  const texts = (layer: Layer, to: string) => setText(layer, to, 0).map(({ value }) => (value as { text: string }).text)
  const styled = text({ text_styles: [{ start: 4, end: 8, props: { 'font.size': 34 } }] })
  expect(texts(styled, '오세라\nOH\n끝')).toEqual(['오세라\nKANG\n끝', '오세라\nOH\n끝'])
  expect(texts(styled, '강민준\nOH\n끝')).toHaveLength(1)
  expect(texts(styled, '오세라\nOH')).toHaveLength(1)
  expect(texts(text({}), '오세라\nOH\n끝')).toHaveLength(1)
})
test('a shape grows about its middle, and stays on whole pixels', () => {
  const box = layer({ props: { 'anchor.x': 50, 'position.x': 150 } })
  const given = (to: number) =>
    keepAnchor(box, 'size.width', 100, to).map(({ path, value }) => [(path as { prop: string }).prop, value])
  expect(given(200)).toEqual([['anchor.x', 100]])
  expect(given(101)).toEqual([
    ['anchor.x', 50.5],
    ['position.x', 150.5],
  ])
  expect(keepAnchor(layer(), 'size.width', 100, 200)).toEqual([]) // grows from its corner
})
test('letters that are added to a title join their row', () => {
  const moves = (text: string, to: string) => {
    const title = layer({ kind: { type: 'text' }, props: { text: { text } } })
    const char_channels = comeIn(title, 'fade', 0.5, 0, text.length).map(({ path, keys }) => {
      const { prop, sub } = path as { prop: string; sub: { start: number; end: number } }
      return { prop, start: sub.start, end: sub.end, keys: keys as Key[] }
    })
    return setText({ ...title, char_channels }, to, 0).flatMap(({ op, path, keys }) => {
      const { start } = (path as { sub?: { start: number } } | undefined)?.sub ?? {}
      return start === undefined ? [] : [`${op === 'set_channel' ? (keys as Key[])[0]!.time : '-'}:${start}`]
    })
  }
  expect(moves('가나', '가나 다')).toEqual(['2:3'])
  expect(moves('가나', '가다나')).toEqual(['2:2'])
  expect(moves('가나', '나')).toEqual(['-:1'])
  expect(moves('가나', '다라마')).toEqual(['2:2'])
})
test('words that replace others come at their times', () => {
  const come = (text: string, to: string) => {
    const letters = [...text]
    const starts = letters.flatMap((_, at) => ((letters[at - 1] ?? ' ') === ' ' ? [at] : []))
    const char_channels = starts.map((start, place) => ({
      prop: 'opacity',
      start,
      end: (text + ' ').indexOf(' ', start),
      keys: [key(place ** 2)],
    }))
    return keysAlong(char_channels, text, to).map(({ start, end, keys }) => `${to.slice(start, end)} ${keys[0]!.time}`)
  }
  const line = 'Dancing through the city'
  expect(come(line, 'Under neon rain tonight')).toEqual(['Under 0', 'neon 1', 'rain 4', 'tonight 9'])
  expect(come(line, 'Dancing beneath the city')).toEqual(['Dancing 0', 'beneath 1', 'the 4', 'city 9'])
  expect(come(line, 'Dancing home')).toEqual(['Dancing 0', 'home 1'])
  expect(come('sun rises', 'sun sets over me')).toEqual(['sun 0', 'sets over me 1'])
  expect(come(line, 'Dancing all through the city')).toEqual(['Dancing 0', 'through 1', 'the 4', 'city 9'])
})
test('letters come one after another, blanks take no turn', () => {
  const text = layer({
    kind: { type: 'text' },
    props: { text: { text: '가 나다' } },
    char_channels: [{ prop: 'scale', start: 0, end: 1, keys: [key(0)] }],
  })
  const [away, ...made] = comeIn(text, 'fade', 0.1, 0, 4)
  expect(away).toMatchObject({ op: 'clear_channel', path: { prop: 'scale', sub: { start: 0, end: 1 } } })
  expect(made.map(({ path, keys }) => [(path as PropPath).sub?.start, (keys as Key[])[0]!.time])).toEqual([
    [0, 1],
    [2, 1.1],
    [3, 1.2],
  ])
})
test('the key button takes away the key of this frame', () => {
  expect(toggleKey(layer(), 'opacity', 1, 2.01, 1 / 60)).toMatchObject([{ op: 'remove_key', time: 2 }])
  expect(toggleKey(layer(), 'opacity', 1, 2.1, 1 / 60)).toMatchObject([{ op: 'set_key', time: 2.1 }])
})
test('the first key takes the place of a fixed value, the last one leaves one', () => {
  const [fixed, one] = [layer({ props: { rotation: 5 } }), layer({ channels: { rotation: { keys: [key(1, 5)] } } })]
  expect(toggleKey(fixed, 'rotation', 5, 1, 1 / 60).map(({ op }) => op)).toEqual(['reset_prop', 'set_key'])
  const boxed = layer({ props: { 'text.width': 5 } })
  expect(toggleKey(boxed, 'text.width', 5, 1, 1 / 60).map(({ op }) => op)).toEqual(['set_key'])
  expect(toggleKey(one, 'rotation', 5, 1, 1 / 60)).toMatchObject([
    { op: 'clear_channel' },
    { op: 'set_prop', value: 5 },
  ])
})
test('the first keys of a time leave a film as it was', () => {
  const film = layer({ kind: { type: 'media', media: 'm' }, props: { 'media.speed': 2 }, channels: {} })
  expect(
    toggleKey(film, 'time.remap', 0, 2, 1 / 60)
      .filter(({ op }) => op === 'set_key')
      .map(({ time, value }) => [time, value]),
  ).toEqual([
    [1, 0],
    [2, 2],
    [4, 6],
  ])
})
test('a text gets the box that a look of it needs', () => {
  const text = layer({ kind: { type: 'text' }, props: { text: { text: '가나다\n라' }, 'font.size': 10 } })
  const made = (prop: string, value?: string, of = text) =>
    needs(of, prop, value ? { text: value } : true).map(({ path, value }) => [
      (path as { prop: string }).prop,
      typeof value === 'object' ? (value as { text: string }).text : value,
    ])
  expect([
    made('font.size'),
    made('font.italic'),
    made('font.italic', undefined, layer({ ...text, props: { 'text.box': { text: 'fixed' } } })),
  ]).toEqual([[], [['text.box', 'auto']], []])
  expect(made('text.box', 'fixed')).toEqual([
    ['text.width', 30],
    ['text.box', 'auto'],
    ['text.height', 24],
  ])
  expect(made('list.type', 'ordered')).toEqual([
    ['text.box', 'auto'],
    ['text.layout_rules', 'figma'],
  ])
  expect(made('text.line_height_unit', 'px')).toEqual([
    ['text.box', 'auto'],
    ['text.line_height_px', 12],
  ])
})
test('an open line is drawn as if it were closed when its stroke moves to one side', () => {
  const stroke = { id: 'stroke', kind: 'shape_stroke', enabled: true }
  const drawn = (closed: boolean) =>
    layer({
      parts: {
        shapes: [{ id: 'path', kind: 'shape_bezier', enabled: true, props: { path: { closed, points: [] } } }, stroke],
      },
    })
  expect(needs(stroke, 'align', { text: 'inside' }, drawn(false))).toHaveLength(1)
  expect(needs(stroke, 'align', { text: 'inside' }, drawn(true))).toEqual([])
})
test('a colour for a line shows one', () => {
  const color = (props: Layer['props'], value: string) => needs(layer({ props }), 'stroke.color', value)
  expect(color({}, '#ff0000ff')).toMatchObject([{ path: { prop: 'stroke.width' }, value: 4 }])
  expect([color({ 'stroke.width': 2 }, '#ff0000ff'), color({}, '#ff000000')]).toEqual([[], []])
})
