// Creates the commands that add imported media to the film. Has no state, so tests can run it.
import type { Artboard, Media, Project, Range } from '../document/document'
import { asCommand, type Command } from '../document/command'

export interface Facts {
  width: number
  height: number
  duration: number | null
  has_audio?: boolean
}
export interface Spot {
  board: string
  range: Range
  at?: [number, number] // the centre, in the film
  index?: number // the number of layers below; all if missing
  parent?: string
}
export const among = ({ index, parent }: Spot) => ({ ...(index !== undefined && { index }), ...(parent && { parent }) })

export const fileNameOf = (path: string) => path.slice(path.lastIndexOf('/') + 1)
export const stemOf = (path: string) => fileNameOf(path).replace(/\.[^.]+$/, '')
// To make paths unique, files from pages have the end of their id in their names, and designs a hash. People don't see
// it.
export const fileTitle = ({ id, path }: Media) =>
  fileNameOf(path).replace(/-(\w{8,})(?=\.\w+$)/, (found, end) =>
    id.endsWith(end) || id.startsWith('design-') ? '' : found,
  )

// The centre of something with the size `own` that is dropped `at` a place. It is centred if it fills the film, because
// a dark edge would show otherwise, and if it almost is.
const meant = (at: number | undefined, own: number, size: number) =>
  at === undefined || Math.abs(own - size) < 2 || Math.abs(at - size / 2) < 0.03 * size ? size / 2 : at

// Pictures that are larger than the film are scaled down to fit.
export function mediaLayer(
  media: Media,
  facts: Facts,
  spot: Spot,
  film: Pick<Project, 'width' | 'height'>,
  id?: string,
): Command<'add_layer'> {
  const [{ board, range, at }, { width, height, duration }] = [spot, facts]
  const end = media.kind === 'image' || !duration ? range.end : Math.min(range.end, range.start + duration)
  const scale = Math.min(1, film.width / (width || 1), film.height / (height || 1))
  const [x, y] = [meant(at?.[0], width * scale, film.width), meant(at?.[1], height * scale, film.height)]
  return {
    op: 'add_layer',
    ...(id && { id }),
    artboard: board,
    ...among(spot),
    name: stemOf(fileTitle(media)),
    kind: { type: 'media', media: media.id },
    range: { start: range.start, end },
    ...(media.kind !== 'audio' && {
      props: {
        'anchor.x': width / 2,
        'anchor.y': height / 2,
        'position.x': Math.round(x),
        'position.y': Math.round(y),
        ...(scale < 1 && { 'scale.x': scale, 'scale.y': scale }),
      },
    }),
  }
}

// A song for all scenes goes to the artboard above them.
export function filmSong(
  media: Media,
  facts: Facts,
  film: Project,
  length: number,
  newId: (start: string) => string,
): Command[] {
  const overlay = film.overlay ?? newId('board')
  return [
    ...(film.overlay
      ? []
      : [
          asCommand({ op: 'add_artboard', id: overlay, name: '전체', width: film.width, height: film.height }),
          asCommand({ op: 'set_project', overlay }),
        ]),
    ...(film.soundtrack === media.path ? [asCommand({ op: 'set_project', soundtrack: null })] : []), // or it would play twice
    mediaLayer(media, facts, { board: overlay, range: { start: 0, end: Math.max(length, 1) } }, film),
  ]
}

// The moment after which an artboard shows nothing new. Empty ones have none.
export const endOf = ({ layers }: Pick<Artboard, 'layers'>): number | null =>
  layers.length ? Math.max(...layers.map(layer => layer.range.end)) : null

// Adds an artboard to another one as a layer, as long as it has something to show.
export const boardLayer = (
  inner: Artboard,
  spot: Spot,
  film: Pick<Project, 'width' | 'height'>,
): Command<'add_layer'> => ({
  op: 'add_layer',
  artboard: spot.board,
  ...among(spot),
  name: inner.name,
  kind: { type: 'artboard', artboard: inner.id },
  range: { ...spot.range, end: Math.min(spot.range.end, spot.range.start + (endOf(inner) ?? Infinity)) },
  props: {
    'anchor.x': inner.width / 2,
    'anchor.y': inner.height / 2,
    'position.x': Math.round(spot.at?.[0] ?? film.width / 2),
    'position.y': Math.round(spot.at?.[1] ?? film.height / 2),
  },
})

// Folders of the library

export interface Bins {
  folders: string[]
  files: Record<string, string>
  colors: Record<string, string>
}
export const binsOf = (film: Project): Bins => ({
  folders: [],
  files: {},
  colors: {},
  ...(film.annotations?.bins as Partial<Bins> | undefined),
})
const setBins = (bins: Bins): Command => ({ op: 'annotate', change: { bins } })

export const moveToFolder = (film: Project, media: string, folder: string | null): Command => {
  const { [media]: _, ...files } = binsOf(film).files
  return setBins({ ...binsOf(film), files: folder === null ? files : { ...files, [media]: folder } })
}
export const addFolder = (film: Project, name: string): Command =>
  setBins({ ...binsOf(film), folders: [...binsOf(film).folders, name] })
export const renameFolder = (film: Project, from: string, to: string): Command => {
  const { folders, files, colors } = binsOf(film)
  const renamed = (record: Record<string, string>) =>
    Object.fromEntries(Object.entries(record).map(([key, value]) => [key, value === from ? to : value]))
  return setBins({
    folders: folders.map(name => (name === from ? to : name)),
    files: renamed(files),
    colors: Object.fromEntries(Object.entries(colors).map(([name, color]) => [name === from ? to : name, color])),
  })
}
// The folder's files move out of it.
export const removeFolder = (film: Project, name: string): Command => {
  const { folders, files, colors } = binsOf(film)
  const { [name]: _, ...rest } = colors
  return setBins({
    folders: folders.filter(other => other !== name),
    files: Object.fromEntries(Object.entries(files).filter(([, folder]) => folder !== name)),
    colors: rest,
  })
}
