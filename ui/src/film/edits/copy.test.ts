import { expect, test } from 'vitest'
import type { Layer, Project } from '../document/document'
import { bringFiles } from './copy'

const film = (files: Partial<Project>) => files as Project
const layer = (kind: Layer['kind'], props = {}) => ({ id: 'layer-1', kind, props }) as Layer
const bring = (layers: Layer[], from: Partial<Project>, into: Partial<Project>) =>
  bringFiles(layers, film(from), film(into), start => `${start}-new`)
const pictures = [
  { id: 'media-1', kind: 'image' as const, path: 'assets/a.png' },
  { id: 'media-2', kind: 'image' as const, path: 'assets/b.png' },
]
const fonts = [
  { family: 'Pretendard', path: 'fonts/p.ttf' },
  { family: 'Serif', path: 'fonts/s.ttf' },
]

test('what is pasted into another film brings its files along', () => {
  const [picture, plain, serif] = [
    layer({ type: 'media', media: 'media-1' }),
    layer({ type: 'text' }),
    layer({ type: 'text' }, { 'font.family': { text: 'Serif' } }),
  ]
  expect(bring([picture], { media: pictures }, { media: pictures }).commands).toEqual([])
  expect(bring([picture], { media: pictures }, {}).commands).toEqual([{ op: 'add_media', ...pictures[0] }])
  expect(bring([plain], { fonts }, {}).commands).toEqual([{ op: 'add_font', ...fonts[0] }])
  expect(bring([plain], { fonts }, { fonts: [fonts[1]!] }).commands).toEqual([])
  expect(bring([serif], { fonts }, { fonts: [fonts[0]!] }).commands).toEqual([{ op: 'add_font', ...fonts[1] }])
})

test('media keep their picture where the other film uses their id for another', () => {
  const picture = layer({ type: 'media', media: 'media-1' })
  const other = bring([picture], { media: pictures }, { media: [{ ...pictures[1]!, id: 'media-1' }] })
  expect(other.commands).toEqual([{ op: 'add_media', ...pictures[0], id: 'media-new' }])
  expect(other.users[0]!.kind.media).toBe('media-new')
  const known = bring([picture], { media: pictures }, { media: [{ ...pictures[0]!, id: 'photo' }] })
  expect(known.commands).toEqual([])
  expect(known.users[0]!.kind.media).toBe('photo')
})
