// Creates the commands that add copied layers to an artboard with new ids.
import {
  clipsOf,
  cuttersOf,
  isInSpace,
  isParticles,
  listOf,
  partLists,
  partsIn,
  wordOf,
  type Artboard,
  type Channels,
  type Layer,
  type PartList,
  type Part,
  type Project,
} from '../document/document'
import { asCommand, type Command } from '../document/command'
import { membersOf } from './edits'
import { linksOf } from './links'
import { copyNames } from './names'

// These layers and everything in their groups, the lowest first.
export function withMembers(board: Artboard, layers: Layer[]): Layer[] {
  const taken = new Set([...layers, ...membersOf(board.layers, layers)])
  return board.layers.filter(layer => taken.has(layer))
}

const channels = (target: string, channels: Channels = {}): Command[] =>
  Object.entries(channels)
    .filter(([, { keys }]) => keys.length)
    .map(([prop, { keys }]) => ({ op: 'set_channel', path: { target, prop }, keys }))

export const addParts = (
  layer: string,
  list: PartList,
  parts: Part[],
  newId: (start: string) => string,
  parent?: string,
): Command[] =>
  parts.flatMap(part => {
    const id = newId('part')
    const { kind, name, enabled, props } = part
    return [
      {
        op: 'add_part',
        id,
        layer,
        list,
        kind,
        enabled,
        ...(parent && { parent }),
        ...(name && { name }),
        ...(props && { props }),
      },
      ...channels(id, part.channels),
      ...addParts(layer, list, part.children ?? [], newId, id),
    ]
  })

// Removes the properties of the position in space, which are copied as a separate record.
const outside = <T>(record: Record<string, T> | undefined) =>
  record && Object.fromEntries(Object.entries(record).filter(([name]) => !isInSpace(name)))

// What layers, or commands that add them, refer to by name or id, among other values.
export function namedIn(users: (Layer | Command)[]): Set<unknown> {
  const named = new Set<unknown>()
  JSON.stringify(users, (_, value: unknown) => (named.add(value), value))
  return named
}
export const renamed = <User>(users: User[], ids: Map<unknown, string>): User[] =>
  ids.size ? JSON.parse(JSON.stringify(users), (_, value) => ids.get(value) ?? value) : users

// All films share one folder for files, so another film only needs entries for the files that are used.
export function bringFiles<User extends Layer | Command>(
  users: User[],
  from: Project,
  into: Project,
  newId: (start: string) => string,
): { commands: Command[]; users: User[] } {
  const named = namedIn(users)
  const [fonts, media] = [into.fonts ?? [], into.media ?? []]
  const writes = users.some(({ kind }) => (kind as Layer['kind'] | undefined)?.type === 'text')
  const ids = new Map<unknown, string>() // new ids of media that have another one there, or whose id is taken
  const files = (from.media ?? []).filter(({ id, path }) => {
    if (!named.has(id) || media.some(other => other.id === id && other.path === path)) return false
    const known = media.find(other => other.path === path)
    if (known || media.some(other => other.id === id)) ids.set(id, known?.id ?? newId('media'))
    return !known
  })
  return {
    commands: [
      // Texts without a font use the first one.
      ...(from.fonts ?? [])
        .filter(({ family }, at) => named.has(family) || (writes && !at && !fonts.length))
        .filter(({ family }) => !fonts.some(other => other.family === family))
        .map(font => asCommand({ op: 'add_font', ...font })),
      ...files.map(item => asCommand({ op: 'add_media', ...item, id: ids.get(item.id) ?? item.id })),
    ],
    users: renamed(users, ids),
  }
}

// Particles can show or follow other layers.
const shownBy = (part: Part) => (isParticles(part.kind) ? wordOf(part.props?.layer) : '')
// The layers that this one needs besides its parent.
export const neededBy = (layer: Layer): string[] => [
  ...cuttersOf(layer),
  ...[...partsIn(listOf(layer, 'effects'))].map(shownBy).filter(Boolean),
]
const redirected = (parts: Part[], find: (id: string) => string | undefined): Part[] =>
  parts.map(part => {
    const layer = find(shownBy(part))
    return {
      ...part,
      ...(layer && { props: { ...part.props, layer } }),
      ...(part.children && { children: redirected(part.children, find) }),
    }
  })

// Gives a copy the mattes and links of its source. `find` returns the layers that take the place of the source's.
export function joinCopy(source: Layer, id: string, find: (id: string | undefined) => string | undefined): Command[] {
  const mask = find(source.mask?.layer)
  const clips = clipsOf(source).flatMap(clip => {
    const other = find(clip.layer)
    return other ? [{ ...clip, layer: other }] : []
  })
  const links = linksOf(source).flatMap(link => {
    const source = find(link.source)
    return source ? { ...link, source } : []
  })
  return [
    ...(links.length ? [asCommand({ op: 'set_layer', layer: id, motion_links: links })] : []),
    ...(mask ? [asCommand({ op: 'set_mask', layer: id, mask: { ...source.mask, layer: mask } })] : []),
    ...(clips.length ? [asCommand({ op: 'set_layer', layer: id, clips })] : []),
  ]
}

// What a layer refers to is kept if it was copied too or is on the artboard.
export function pasteLayers(
  layers: Layer[],
  board: Artboard,
  newId: (start: string) => string,
  at = board.layers.length, // the number of layers below
): { commands: Command[]; ids: string[]; copies: Map<string, string> } {
  const ids = new Map(layers.map(layer => [layer.id, newId('layer')]))
  const there = new Set(board.layers.map(layer => layer.id))
  const find = (id: string | undefined) => (id ? (ids.get(id) ?? (there.has(id) ? id : undefined)) : undefined)

  const names = copyNames(layers, board.layers)
  const made = layers.flatMap((layer, place): Command[] => {
    const id = ids.get(layer.id)!
    const name = names[place]!
    const { kind, range, blend, adjustment, isolate, transform_3d, props, text_styles } = layer
    const { continuous_raster, cloud, meta } = layer as unknown as Record<string, any>
    const { origin: _, ...kept } = meta ?? {}
    const given = {
      adjustment,
      isolate,
      continuous_raster,
      cloud,
      transform_3d: transform_3d ?? undefined,
      props: outside(props),
      ...(Object.keys(kept).length && { meta: kept }),
    }
    return [
      {
        op: 'add_layer',
        id,
        artboard: board.id,
        name,
        kind,
        range,
        index: at + place,
        blend,
        ...Object.fromEntries(Object.entries(given).filter(([, value]) => value !== undefined)),
      },
      ...(text_styles ? [asCommand({ op: 'set_text_styles', layer: id, styles: text_styles })] : []),
      ...channels(id, outside(layer.channels)),
      ...(layer.char_channels ?? []).map(({ prop, start, end, keys }) =>
        asCommand({
          op: 'set_channel',
          path: { target: id, prop, sub: { type: 'chars', start, end } },
          keys,
        }),
      ),
      ...partLists.flatMap(list => addParts(id, list, redirected(listOf(layer, list), find), newId)),
    ]
  })
  // References to other layers, set after all layers exist.
  const joined = layers.flatMap((layer): Command[] => {
    const id = ids.get(layer.id)!
    const parent = find(layer.parent)
    return [
      ...(parent ? [asCommand({ op: 'set_parent', layer: id, parent })] : []),
      ...joinCopy(layer, id, find),
      ...(layer.visible ? [] : [asCommand({ op: 'set_layer', layer: id, visible: false })]),
      ...(layer.locked ? [asCommand({ op: 'set_locked', layer: id, locked: true })] : []),
    ]
  })
  return {
    commands: [...made, ...joined],
    ids: layers.filter(layer => !layer.parent || !ids.has(layer.parent)).map(layer => ids.get(layer.id)!),
    copies: ids,
  }
}
