// What of a design gets lost in a film, so that it can be said before anything is sent.
import type { Project } from '../../film/document/document'
import { childrenOf, titleOf, type Design, type Node } from '../document/schema'
import { nodeOf, nodesIn } from '../document/tree'
import { moves } from '../motion/sample'
import { spanOf } from '../motion/tracks'
import { isDrawn, shown } from './convert'

// `letters`: they don't appear one after another. `size`: it doesn't change. `inside`: a picture shows what moves in it
// as it is without motion. `mixing`: half-transparent gradients look paler where films mix colours as light. `end`: the
// scene is over before it stops moving.
export type Loss = 'letters' | 'size' | 'inside' | 'mixing' | 'end'
export interface Lost {
  node: string
  title: string
  loss: Loss
}

const sizes = ['WIDTH', 'HEIGHT', 'CORNER_RADIUS'] as const
const grows = ({ motion }: Node) =>
  sizes.some(name => motion?.tracks?.[name]?.length) || !!motion?.presets?.some(({ style }) => style === 'Size')
const lastMove = ({ motion }: Node) =>
  Math.max(
    0,
    ...Object.values(motion?.tracks ?? {}).flatMap(keys => keys.map(({ time }) => time)),
    ...(motion?.presets ?? []).map(preset => spanOf(preset)[1]),
  )
const isHalfClear = (color: string) => !/^(00|ff)?$/i.test(color.slice(7))
const fades = (node: Node) =>
  node.kind !== 'group' &&
  [...shown(node.fills), ...shown(node.strokes)].some(
    paint =>
      'stops' in paint &&
      !!paint.stops &&
      (paint.stops.some(([, color]) => isHalfClear(color)) ||
        new Set(paint.stops.map(([, color]) => color.slice(7).toLowerCase() || 'ff')).size > 1),
  )

export function lossesIn(
  design: Design,
  ids: readonly string[],
  pictures: ReadonlySet<string>,
  film: Pick<Project, 'working_space'> & { length: number }, // of the scene, in seconds
): Lost[] {
  const found: Lost[] = []
  const look = (node: Node) => {
    const lose = (loss: Loss, is: boolean) => is && found.push({ node: node.id, title: titleOf(node), loss })
    const isPicture = pictures.has(node.id)
    const isFixed = isPicture || (node.kind === 'text' && isDrawn(node))
    lose('letters', isFixed && !!node.motion?.presets?.some(({ style }) => style === 'TextStagger'))
    lose('size', isFixed && grows(node))
    lose('inside', isPicture && [...nodesIn(node)].some(inner => inner !== node && moves(inner)))
    lose('mixing', !isPicture && film.working_space !== 'gamma' && fades(node))
    lose('end', !isPicture && lastMove(node) > Math.ceil(film.length * 1000))
    if (!isPicture) childrenOf(node).forEach(look)
  }
  ids.forEach(id => look(nodeOf(design, id)!))
  return found
}
