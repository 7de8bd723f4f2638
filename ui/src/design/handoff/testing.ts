// A film for tests that handles the few commands used for sending.
import type { Layer, Part, PartList, Project } from '../../film/document/document'
import { partLists, partsOf } from '../../film/document/document'
import type { Command } from '../../film/document/command'

type Any = Record<string, any>
export const emptyFilm = (): Project => ({
  width: 600,
  height: 840,
  fps: { num: 30, den: 1 },
  background: '#000000ff',
  scenes: [{ id: 'intro', name: '처음', range: { start: 0, end: 4 }, artboard: 'main' }],
  artboards: [{ id: 'main', name: '처음', width: 600, height: 840, layers: [] }],
})

const without = (parts: Part[], id: string): Part[] =>
  parts
    .filter(part => part.id !== id)
    .map(part => ({ ...part, ...(part.children && { children: without(part.children, id) }) }))

export function applyTo(film: Project, commands: readonly Command[]): Project {
  film = structuredClone(film)
  let layers = film.artboards[0]!.layers as Any[] // of the artboard that got the latest layer
  const layerOf = (id: string) => layers.find(layer => layer.id === id) ?? fail(id)
  const partOf = (id: string) =>
    layers.flatMap(layer => [...partsOf(layer as Layer)]).find(part => part.id === id) as Any | undefined
  const fail = (id: string): never => {
    throw new Error(`${id} isn't there`)
  }
  const channels = ({ target, prop }: Any) => {
    const owner = partOf(target) ?? layerOf(target)
    return { owner, prop, of: (owner.channels ??= {}) as Any }
  }
  const ops: Record<string, (command: Any) => void> = {
    set_project: ({ op, ...members }) => void Object.assign(film, members),
    add_scene({ id, name, at, duration, new_artboard_id: artboard }) {
      film.scenes.push({ id, name, range: { start: at, end: at + duration }, artboard })
      film.artboards.push({ id: artboard, name, width: film.width, height: film.height, layers: [] })
    },
    add_layer({ op, artboard, index, ...layer }) {
      layers = film.artboards.find(({ id }) => id === artboard)!.layers
      layers.splice(index ?? layers.length, 0, { visible: true, locked: false, blend: 'normal', ...layer })
    },
    remove_layer({ layer }) {
      const gone = new Set([layer])
      for (let size = 0; size !== gone.size;) {
        size = gone.size
        for (const { id, parent } of layers) if (gone.has(parent)) gone.add(id)
      }
      layers.splice(0, layers.length, ...layers.filter(({ id }) => !gone.has(id)))
    },
    set_layer: ({ op, layer, ...members }) => void Object.assign(layerOf(layer), members),
    set_locked: ({ layer, locked }) => void Object.assign(layerOf(layer), { locked }),
    set_parent: ({ layer, parent }) => void Object.assign(layerOf(layer), { parent: parent ?? undefined }),
    set_mask: ({ layer, mask }) => void Object.assign(layerOf(layer), { mask: mask ?? undefined }),
    set_text_styles: ({ layer, styles }) => void Object.assign(layerOf(layer), { text_styles: styles }),
    reorder_layer: ({ layer, index }) =>
      void layers.splice(index, 0, ...layers.splice(layers.indexOf(layerOf(layer)), 1)),
    add_part({ op, layer, list, parent, index, ...part }) {
      const siblings: Any[] = parent
        ? ((partOf(parent) ?? fail(parent)).children ??= [])
        : ((layerOf(layer).parts ??= {})[list as PartList] ??= [])
      siblings.splice(index ?? siblings.length, 0, { enabled: true, ...part })
    },
    remove_part({ part }) {
      for (const { parts = {} } of layers)
        for (const list of partLists) if (parts[list]) parts[list] = without(parts[list], part)
    },
    set_prop: ({ path, value }) => void ((channels(path).owner.props ??= {})[path.prop] = value),
    reset_prop: ({ path }) => void delete channels(path).owner.props[path.prop],
    set_channel({ path, keys }) {
      if (path.sub)
        return void (layerOf(path.target).char_channels ??= []).push({
          prop: path.prop,
          start: path.sub.start,
          end: path.sub.end,
          keys,
        })
      const { of, prop } = channels(path)
      of[prop] = { keys }
    },
    clear_channel({ path }) {
      if (path.sub) {
        const layer = layerOf(path.target)
        layer.char_channels = layer.char_channels.filter(
          ({ prop, start }: Any) => prop !== path.prop || start !== path.sub.start,
        )
        return
      }
      const { of, prop } = channels(path)
      delete of[prop]
    },
  }
  for (const command of commands) (ops[command.op] ?? fail(command.op))(command)
  return film
}
