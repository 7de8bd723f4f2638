import { expect, test } from 'vitest'
import type { Media, Project } from '../document/document'
import type { Command } from '../document/command'
import { addFolder, fileTitle, filmSong, mediaLayer, moveToFolder, removeFolder, renameFolder } from './place'

const film = { width: 960, height: 540, scenes: [], artboards: [] } as unknown as Project
const media = (kind: Media['kind'], path: string): Media => ({ id: 'media-1', kind, path })
const spot = { board: 'main', range: { start: 1, end: 5 } }

test('what keeps names apart is not shown', () => {
  const titles = [
    ['image-mycerac82', 'assets/산-mycerac82.webp'],
    ['media-3', 'assets/산-3.webp'],
    ['image-mycerac82', 'assets/big-mountain.webp'],
  ]
  expect(titles.map(([id, path]) => fileTitle({ id: id!, path: path!, kind: 'image' }))).toEqual([
    '산.webp',
    '산-3.webp',
    'big-mountain.webp',
  ])
})
test('a large picture fits into the film, a short film ends where it ends', () => {
  const picture = mediaLayer(
    media('image', 'assets/별.png'),
    { width: 1920, height: 540, duration: 0 },
    { ...spot, at: [10, 20] }, // because it is as wide as the film
    film,
  )
  expect(picture).toMatchObject({
    name: '별',
    range: { start: 1, end: 5 },
    props: { 'anchor.x': 960, 'position.x': film.width / 2, 'position.y': 20, 'scale.x': 0.5 },
  })
  const middle = { ...spot, at: [film.width / 2 - 3, film.height / 2 + 40] as [number, number] }
  expect(mediaLayer(media('video', 'a.mp4'), { width: 96, height: 54, duration: 2 }, middle, film)).toMatchObject({
    props: { 'position.x': film.width / 2, 'position.y': film.height / 2 + 40 },
  })
  expect(mediaLayer(media('video', 'a.mp4'), { width: 960, height: 540, duration: 2 }, spot, film)).toMatchObject({
    range: { start: 1, end: 3 },
  })
})
test('a song for the whole film makes its artboard once', () => {
  const song = media('audio', 'song.ogg')
  expect(filmSong(song, { width: 0, height: 0, duration: 90 }, film, 20, start => start).map(({ op }) => op)).toEqual([
    'add_artboard',
    'set_project',
    'add_layer',
  ])
  expect(
    filmSong(song, { width: 0, height: 0, duration: 90 }, { ...film, overlay: 'over' }, 20, start => start),
  ).toMatchObject([{ artboard: 'over', range: { start: 0, end: 20 } }])
  const sounding = { ...film, overlay: 'over', soundtrack: song.path }
  expect(filmSong(song, { width: 0, height: 0, duration: 90 }, sounding, 20, start => start)[0]).toMatchObject({
    soundtrack: null,
  })
})
test('folders keep what lies in them when they are renamed, and let it go when they are removed', () => {
  const after = (film: Project, command: Command) => ({
    ...film,
    annotations: command.change as Project['annotations'],
  })
  let next = after(film, addFolder(film, '여행'))
  next = after(next, moveToFolder(next, 'media-1', '여행'))
  expect(renameFolder(next, '여행', '바다')).toMatchObject({
    change: { bins: { folders: ['바다'], files: { 'media-1': '바다' } } },
  })
  expect(removeFolder(next, '여행')).toMatchObject({ change: { bins: { folders: [], files: {} } } })
})
