import { asCommand, type Command } from '../document/command'
import { beforeEach, expect, test, vi } from 'vitest'

// Each font has some letters, and the program reports those that are missing in the film.
const has: Record<string, string> = {
  'design-fonts/PretendardVariable.ttf': '가나다ab',
  'google-fonts/notosanskr-100.woff2': '漢か가',
  'design-fonts/Noto-COLRv1.ttf': '🎉',
}
const film = vi.hoisted(() => ({ project: { fonts: [] as unknown[] }, put: [] as string[], asked: 0 }))
vi.mock('../../native/native', () => ({
  call: async (name: string, args: { text: string; bundled: string; baseRevision: number; args: typeof edit }) => {
    if (name === 'design_fonts_list') return []
    if (name === 'stage_document') {
      film.put.push(...args.args.commands.map(({ path }) => path))
      return { revision: args.args.base_revision + 1 }
    }
    if (name === 'design_stage_put_font') {
      film.put.push(args.bundled)
      return { revision: args.baseRevision + 1 }
    }
    film.asked++
    const known = ['design-fonts/PretendardVariable.ttf', ...film.put].map(file => has[file]).join('') + '\n'
    return [...args.text].filter(letter => !known.includes(letter)).join('')
  },
}))
const { bringLetters } = await import('./letters')
const edit = { base_revision: 0, commands: [{ path: '' }] }
const write = async (text: string) =>
  (
    await bringLetters(film.project.fonts, 7, [
      { op: 'set_prop', path: { target: 'a', prop: 'text' }, value: { text } },
    ])
  ).base_revision

beforeEach(() => Object.assign(film, { project: { fonts: [{}] }, put: [], asked: 0 }))

test('fonts come for the letters that the film lacks', async () => {
  expect(await write('가나다')).toBe(7)
  expect(await write('다나')).toBe(7) // already known
  expect(film).toMatchObject({ put: [], asked: 1 })
  expect(await write('가 漢か 🎉'.replaceAll(' ', ''))).toBe(9)
  expect(film.put.toSorted()).toEqual(['design-fonts/Noto-COLRv1.ttf', 'google-fonts/notosanskr-100.woff2'])
  const [text, plain] = ['가ส', '가'].map(text =>
    asCommand({ op: 'set_prop', path: { target: text, prop: 'text' }, value: { text } }),
  )
  const boxes = { op: 'set_prop', path: { target: '가ส', prop: 'text.missing' }, value: { text: 'notdef' } }
  expect((await bringLetters(film.project.fonts, 7, [text!, plain!])).commands).toEqual([text, boxes, plain])
})

test('emoji never become the font of all texts', async () => {
  film.project.fonts = []
  const font = asCommand({ op: 'add_font', family: 'Pretendard', path: 'design-fonts/PretendardVariable.ttf' })
  const text = { op: 'add_layer', props: { text: { text: 'ab🎉' } } } as unknown as Command
  for (const _ of ['a film', 'the next one, without fonts as well']) {
    film.put = []
    expect(await bringLetters(film.project.fonts, 7, [font, text])).toEqual({ base_revision: 9, commands: [text] })
    expect(film.put).toEqual(['design-fonts/PretendardVariable.ttf', 'design-fonts/Noto-COLRv1.ttf'])
  }
  film.put = []
  const plain = { op: 'add_layer', props: { text: { text: 'ab' } } } as unknown as Command
  expect(await bringLetters(film.project.fonts, 7, [font, plain])).toEqual({
    base_revision: 7,
    commands: [font, plain],
  })
})
