// Moves layers to an artboard of their own, which one layer shows in their place. Has no state, so tests can run it.
import { asCommand, type Command } from '../document/command'
import { backdropEffects } from '../../native/commands'
import { listOf, lookOf, type Artboard, type Layer, type Project } from '../document/document'
import { namedIn, neededBy, pasteLayers, renamed } from './copy'
import { putTag, tagsOf } from './marks'

// These layers, and those that belong to them: their children, and what they need. The lowest is first.
function together(board: Artboard, layers: Layer[]): Layer[] {
  const taken = new Set(layers.map(layer => layer.id))
  for (let size = 0; size !== taken.size;) {
    size = taken.size
    for (const layer of board.layers) {
      if (layer.parent && taken.has(layer.parent)) taken.add(layer.id)
      if (taken.has(layer.id)) neededBy(layer).forEach(id => taken.add(id))
    }
  }
  return board.layers.filter(layer => taken.has(layer.id))
}

// Adds an artboard with copies of these layers.
export function addBoard(
  { annotations }: Project,
  layers: Layer[],
  { name, width, height }: Pick<Artboard, 'name' | 'width' | 'height'>,
  newId: (start: string) => string,
): { id: string; commands: Command[] } {
  const id = newId('board')
  const { commands, copies } = pasteLayers(layers, { id, name, width, height, layers: [] }, newId)
  return {
    id,
    commands: [
      { op: 'add_artboard', id, name, width, height },
      ...commands,
      ...[...tagsOf(annotations)].flatMap(([target, color]) => {
        const copy = copies.get(target)
        return copy ? putTag(copy, color) : []
      }),
    ],
  }
}

// Copies the artboards that these layers show, and those inside them, unless the film still has them.
export function bringBoards(
  layers: Layer[],
  from: Project,
  kept: Artboard[],
  newId: (start: string) => string,
): { commands: Command[]; layers: Layer[] } {
  const ids = new Map<unknown, string>()
  const commands: Command[] = []
  const bring = (layers: Layer[]): Layer[] => {
    const named = namedIn(layers)
    for (const board of from.artboards) {
      if (!named.has(board.id) || ids.has(board.id) || kept.some(({ id }) => id === board.id)) continue
      const made = addBoard(from, bring(board.layers), board, newId)
      ids.set(board.id, made.id)
      commands.push(...made.commands)
    }
    return renamed(layers, ids)
  }
  return { layers: bring(layers), commands }
}

const readsBelow = (layer: Layer) =>
  layer.adjustment || listOf(layer, 'effects').some(({ enabled, kind }) => enabled && backdropEffects.includes(kind))
const overlap = ({ range: a }: Layer, { range: b }: Layer) => a.start < b.end && b.start < a.end

// Returns the reason if the picture couldn't stay the same.
export function nestLayers(
  project: Project,
  board: Artboard,
  layers: Layer[],
  name: string,
  newId: (start: string) => string,
): { id: string; commands: Command[] } | string {
  const inner = together(board, layers)
  const taken = new Set(inner.map(layer => layer.id))
  const others = board.layers.filter(layer => !taken.has(layer.id))
  const tied =
    others.find(other => neededBy(other).some(id => taken.has(id))) ??
    others.find(other => inner.some(layer => layer.parent === other.id))
  if (tied) return `“${tied.name}” 레이어와 이어져 있습니다. 함께 고르세요.`

  // The look of a single layer can be that of the layer that shows it.
  const alone = inner.length === 1 ? inner[0]! : null
  const mixed = inner.find(layer => readsBelow(layer) || (!alone && layer.blend !== 'normal'))
  if (mixed) return `“${mixed.name}” 레이어가 아래 그림과 섞여서 모습이 달라집니다.`

  const at = (layer: Layer) => board.layers.indexOf(layer)
  const seen = others.filter(layer => layer.visible && lookOf(layer, project.media ?? []) !== 'sound')
  const [lowest, highest] = [at(inner[0]!), at(inner.at(-1)!)]
  const covers = (above: boolean) =>
    seen.find(other =>
      inner.some(
        layer =>
          overlap(layer, other) &&
          (above ? at(layer) < at(other) && at(other) < highest : at(layer) > at(other) && at(other) > lowest),
      ),
    )
  const between = covers(true)
  if (between && covers(false)) return `“${between.name}” 레이어가 사이에 있습니다. 함께 고르세요.`

  const id = newId('layer')
  const { width, height } = board
  const start = Math.min(...inner.map(layer => layer.range.start))
  const copied = alone ? [{ ...alone, blend: 'normal' as const }] : inner
  const made = addBoard(project, copied, { name, width, height }, newId)
  return {
    id,
    commands: [
      ...made.commands,
      {
        op: 'add_layer',
        id,
        artboard: board.id,
        name,
        kind: { type: 'artboard', artboard: made.id },
        range: { start, end: Math.max(...inner.map(layer => layer.range.end)) },
        index: between ? lowest : highest + 1,
        ...(alone && { blend: alone.blend }),
        props: {
          'anchor.x': width / 2,
          'anchor.y': height / 2,
          'position.x': width / 2,
          'position.y': height / 2,
          ...(start && { 'time.source_in': start }), // the layers keep their times
        },
      },
      ...inner
        .filter(layer => layer.locked)
        .map(layer => asCommand({ op: 'set_locked', layer: layer.id, locked: false })),
      // Nothing that others use can be removed.
      ...inner.flatMap(({ id, mask, clips }) => [
        ...(mask ? [asCommand({ op: 'set_mask', layer: id, mask: null })] : []),
        ...(clips?.length ? [asCommand({ op: 'set_layer', layer: id, clips: [] })] : []),
      ]),
      ...inner
        .filter(layer => !layer.parent)
        .map(layer => asCommand({ op: 'remove_layer', layer: layer.id, with_children: true })),
    ],
  }
}
