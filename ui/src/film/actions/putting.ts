// Media, artboards and effects put into the film by hand.
import starts from './effects.json'
import { floating } from '../../kit/floating/floating.svelte'
import { ellipse } from '../../kit/picture/paths'
import { refusal } from '../../native/errors'
import { spot, type Place } from './carrying.svelte'
import { components } from '../components.svelte'
import { listOf, type Artboard, type Layer, type Media, type Props } from '../document/document'
import type { Command } from '../document/command'
import { film } from '../film.svelte'
import { imports, type Brought } from '../files/imports.svelte'
import { partLabel } from '../document/labels'
import { componentId } from '../edits/links'
import { mediaFacts } from '../files/media.svelte'
import { openParts } from '../opened.svelte'
import { newId } from '../edits/parts'
import { boardLayer, filmSong, mediaLayer, stemOf, titleOf, type Spot } from '../edits/place'
import { player } from '../playing/player.svelte'
import { selection } from '../selection.svelte'
import { tables } from '../document/tables.svelte'
import { snap } from '../document/time'

// Each of several lies above the one before it.
const above = (spot: Spot, count: number): Spot =>
  spot.index === undefined ? spot : { ...spot, index: spot.index + count }
export async function putMedia(list: Media[], place: Partial<Place> = {}, brought?: Brought) {
  const where = spot(place)
  if (!where || !list.length) return
  where.range.start = snap(where.range.start, film.project.fps)
  try {
    const made = await Promise.all(
      list.map(async (media, count) => {
        const id = newId('layer')
        return [
          id,
          {
            ...mediaLayer(media, await mediaFacts.ask(media), above(where, count), film.project, id),
            ...(componentId(media) && { name: components.name(media) }),
          },
        ] as const
      }),
    )
    const label =
      list.length > 1
        ? `${list.length}개 놓기`
        : `“${componentId(list[0]) ? components.name(list[0]!) : stemOf(titleOf(list[0]!))}” 놓기`
    const commands = made.map(([, command]) => command)
    if (await (brought ? imports.join(brought, label, commands) : film.change(label, commands)))
      selection.all(made.map(([id]) => id))
  } catch (failure) {
    floating.complain(refusal(failure).message)
  }
}
export async function putSong(media: Media) {
  const facts = await mediaFacts.ask(media).catch(failure => void floating.complain(refusal(failure).message))
  if (facts) film.change('배경음 깔기', filmSong(media, facts, film.project, film.length, newId))
}
export async function putBoard(board: Artboard, place: Partial<Place> = {}) {
  const where = spot(place)
  if (where) await film.change(`“${board.name}” 놓기`, [boardLayer(board, where, film.project)])
}

// Effects

// Those with a picture, in the order of the library, with what they begin with where their defaults change nothing.
export const offered = Object.keys(starts)
const begin = starts as Record<string, Props>

export const isParticles = (kind: string) => kind.startsWith('sim_')

// Particles that come without an emitter of their own get one.
const emitters: Record<string, [kind: string, props: (film: { width: number; height: number }) => object]> = {
  sim_particles: [
    'sim_point',
    ({ width, height }) => ({ 'position.x': width / 2, 'position.y': height / 2, spread: 360, rate: 60 }),
  ],
}
function effect(layer: string, kind: string, more: Props = {}): Command[] {
  const id = newId('effect')
  const emitter = emitters[kind]
  return [
    {
      op: 'add_part',
      id,
      layer,
      list: kind === 'path_mask' ? 'masks' : 'effects',
      kind,
      props: { ...begin[kind], ...more },
    },
    ...(emitter
      ? [{ op: 'add_part', layer, list: 'effects', parent: id, kind: emitter[0], props: emitter[1](film.project) }]
      : []),
  ]
}
export function takes(layer: Layer | undefined, kind: string): boolean {
  const def = tables.parts.get(kind)
  if (!layer || layer.locked || !def) return false
  return (
    (!def.layers.length || def.layers.includes(layer.kind.type)) &&
    !(layer.kind.type === 'media' && film.project.media?.find(({ id }) => id === layer.kind.media)?.kind === 'audio')
  )
}
// What has a middle begins in the layer's.
function middle(layer: Layer): [number, number] {
  const value = (name: string) => Number(layer.props?.[name] ?? 0)
  if (value('size.width') && !listOf(layer, 'shapes').length) return [value('size.width') / 2, value('size.height') / 2]
  return [value('anchor.x'), value('anchor.y')]
}
export function effectOn(layer: Layer, kind: string): Command[] {
  const [x, y] = middle(layer)
  const has = (name: string) => tables.parts.get(kind)?.props.some(def => def.name === name)
  if (kind === 'path_mask') return effect(layer.id, kind, { path: ellipse([0, 0], [2 * (x || 100), 2 * (y || 100)]) })
  return effect(layer.id, kind, has('center_x') ? { center_x: x, center_y: y } : {})
}

// Onto these layers; particles without one fill the picture.
export async function putEffect(kind: string, layers: Layer[]) {
  const fitting = layers.filter(layer => takes(layer, kind) && (!isParticles(kind) || layer.kind.type === 'solid'))
  if (fitting.length) {
    const commands = fitting.flatMap(layer => effectOn(layer, kind))
    for (const { id } of commands) if (id) openParts.add(id as string)
    return void film.change(`${partLabel(kind)} 더하기`, commands)
  }
  if (!isParticles(kind))
    return void floating.say(layers.length ? '이 레이어에는 쓸 수 없습니다' : '효과를 더할 레이어를 먼저 고르세요')
  const where = spot({ time: player.scene?.source_in ?? 0 })
  if (!where) return
  const id = newId('layer')
  const { width, height } = film.project
  const made = await film.change(`${partLabel(kind)} 더하기`, [
    {
      op: 'add_layer',
      id,
      artboard: where.board,
      name: partLabel(kind),
      kind: { type: 'solid' },
      range: where.range,
      props: { 'size.width': width, 'size.height': height, 'fill.color': '#00000000' },
    },
    ...effect(id, kind),
  ])
  if (made) selection.only(id)
}
