import { expect, test } from 'vitest'
import type { Text } from '../document/schema'
import { Fonts } from './fonts'
import { itemNumber, layOut } from './layout'
import { packaged, packagedFonts, settled } from './testing'

const fonts = packagedFonts()
const text = (words: string, style: Text['style'] = {}, more: Partial<Text> = {}): Text => ({
  id: 'a',
  kind: 'text',
  text: words,
  style: { 'font.size': 20, ...style },
  ...more,
})
const set = (node: Text) => settled(fonts, () => layOut(node, { fonts }))

test('lines', async () => {
  const cases: [string, Text, string[]][] = [
    ['one line as wide as its text', text('여름밤 숲'), ['여름밤 숲']],
    ['breaks between words', text('여름밤 숲 산책', { 'text.box': 'auto_height' }, { w: 90 }), ['여름밤 숲 ', '산책']],
    [
      'breaks within a word that is too long',
      text('Donaudampfschiff', { 'text.box': 'auto_height' }, { w: 60 }),
      ['Donau', 'dampf', 'schiff'],
    ],
    ['paragraphs, the last one empty', text('a\nb\r\n'), ['a', 'b', '']],
    ['a forced line', text('a\u2028b'), ['a\u2028', 'b']],
    ['hidden lines', text('a\nb\nc', { 'text.overflow': 'hidden', 'text.max_lines': 2 }), ['a', 'b']],
  ]
  for (const [name, node, lines] of cases) {
    const block = await set(node)
    const letters = [...new Intl.Segmenter().segment(node.text!)].map(part => part.segment)
    expect(
      block.lines.map(({ first, end }) => letters.slice(first, end).join('')),
      name,
    ).toEqual(lines)
  }
})

test('places', async () => {
  const line = await set(text('AV', { 'text.line_height_unit': 'auto' }))
  expect([line.w, line.h]).toEqual([25, 24]) // (0.9521 + 0.2412) times the size
  expect(line.lines[0]!.baseline).toBe(19)
  const spaced = await set(text('AV ', { 'text.letter_spacing': 10 }))
  expect(spaced.w).toBe(line.w + 10) // no spacing after the last letter, and white space isn't counted
  const right = await set(
    text('AV', { 'text.box': 'fixed', 'text.align': 'right', 'text.vertical_align': 'bottom' }, { w: 100, h: 100 }),
  )
  expect(right.letters[1]!.right).toBeCloseTo(100)
  expect(right.lines[0]!.bottom).toBeCloseTo(100)
  const just = await set(text('a b c d e f', { 'text.box': 'auto_height', 'text.align': 'justify' }, { w: 45 }))
  expect(just.letters[just.lines[0]!.end - 2]!.right).toBeCloseTo(45)
  const cut = await set(
    text('가나다 라마바 사아자', { 'text.box': 'fixed', 'text.overflow': 'ellipsis' }, { w: 80, h: 30 }),
  )
  expect(cut.lines).toHaveLength(1)
  expect(cut.letters[10]!.left).toBe(cut.letters[10]!.right)
  expect(cut.lines[0]!.width).toBeLessThanOrEqual(80.5)
})

test('slanted letters have a face of their own where the family brings one', async () => {
  const cases = [
    ['Inter', true, 'Inter-3.19-italic'],
    ['Inter', false, 'Inter-3.19-roman'],
    ['Pretendard', true, 'PretendardVariable'],
  ] as const
  for (const [family, italic, file] of cases) {
    const { glyphs } = await set(text('a', { 'font.family': family, 'font.italic': italic }))
    expect(fonts.sourceOfFace(glyphs[0]!.font.face)).toEqual({ bundled: `design-fonts/${file}.ttf` })
  }
})

test('lists count by their level', async () => {
  const cases = [
    [1, 3, '3.'],
    [2, 27, 'aa.'],
    [3, 4, 'iv.'],
    [4, 9, '9.'],
    [5, 2, 'b.'],
  ] as const
  for (const [level, number, expected] of cases) expect(itemNumber(number, level)).toBe(expected)
  const item = (level: number) => ({ 'list.type': 'ordered', 'paragraph.level': level }) as const
  const block = await set(text('a\nb\nc', item(0), { ranges: [{ start: 2, end: 3, style: item(2) }] }))
  expect(block.letters[0]!.left).toBe(30)
  expect(block.letters[2]!.left).toBe(60)
  expect(block.glyphs.filter(glyph => glyph.letter === 4)).toHaveLength(3) // the marker "2." and the letter itself
})

test('more fonts than are kept open: those on show stay', async () => {
  const file = packaged.find(({ families }) => families.includes('Inter'))!
  const reads = Array<number>(65).fill(0)
  const fonts = () =>
    new Fonts(
      reads.map((_, at) => ({
        ...file,
        families: [`family ${at}`],
        bytes: () => (reads[at]!++, file.bytes()),
      })),
    )
  const show = (fonts: Fonts, families: number[]) =>
    settled(fonts, () => {
      const blocks = families.map(at => layOut(text('a', { 'font.family': `family ${at}` }), { fonts }))
      return { ready: blocks.every(({ ready }) => ready) }
    })
  const once = reads.map(() => 1)

  const byTurns = fonts()
  for (const at of reads.keys()) await show(byTurns, [0, at])
  expect(reads).toEqual(once)

  reads.fill(0)
  await show(fonts(), [...reads.keys()])
  expect(reads).toEqual(once)
})

test('a font that was installed meanwhile is in the next list, and open ones stay open', async () => {
  const file = packaged.find(({ families }) => families.includes('Inter'))!
  let reads = 0
  const font = (name: string) => ({
    ...file,
    source: { fontId: name },
    families: [name],
    bytes: () => (reads++, file.bytes()),
  })
  let names = ['Old']
  const fonts = new Fonts([], async () => names.map(font))
  const show = (name: string) => settled(fonts, () => layOut(text('a', { 'font.family': name }), { fonts }))
  await show('Old')
  names = ['Old', 'New']
  expect(await fonts.families()).toEqual(['Old'])
  fonts.listAgain()
  expect(await fonts.families()).toEqual(['New', 'Old'])
  await show('Old')
  expect(reads).toBe(1)
})
