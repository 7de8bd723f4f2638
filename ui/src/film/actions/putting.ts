// Adds media, artboards and effects to the film.
import cards from '../../../effects/effects.json'
import { alphaOf } from '../../kit/color/color'
import { floating } from '../../kit/floating/floating.svelte'
import { ellipse } from '../../kit/picture/paths'
import { refusal } from '../../native/errors'
import { carried, spot, type DropPlace } from './carrying.svelte'
import { components } from '../components.svelte'
import { isParticles, showsParticles, type Artboard, type Layer, type Media, type Props } from '../document/document'
import { asCommand, type Command } from '../document/command'
import { film } from '../film.svelte'
import { imports, type Brought } from '../files/imports.svelte'
import { partLabel } from '../document/labels'
import { componentId } from '../edits/links'
import { mediaFacts } from '../files/media.svelte'
import { unfoldAll } from '../opened.svelte'
import { newId } from '../edits/ids'
import { freeName } from '../edits/names'
import { particleStart } from '../edits/particles'
import { among, boardLayer, filmSong, mediaLayer, stemOf, fileTitle, type Spot } from '../edits/place'
import { player } from '../playing/player.svelte'
import { selection } from '../selection.svelte'
import { tables } from '../document/tables.svelte'
import { snap } from '../document/time'

// Puts several layers on top of one another.
const stacked = (spot: Spot, count: number): Spot =>
  spot.index === undefined ? spot : { ...spot, index: spot.index + count }
// Returns the place directly above these layers, or on top if there are none.
export function above(layers: Layer[]): Pick<Spot, 'index'> {
  const board = film.board(player.scene)?.layers ?? []
  const at = Math.max(-1, ...layers.map(layer => board.indexOf(layer)))
  return at < 0 ? {} : { index: at + 1 }
}
// Gives each new layer a name of its own.
function namesOn(board: string) {
  const taken = new Set(film.boards.get(board)?.layers.map(({ name }) => name))
  return (wanted: string) => {
    const name = freeName(wanted, taken)
    taken.add(name)
    return name
  }
}
export async function putMedia(list: Media[], place: Partial<DropPlace> = {}, brought?: Brought, props: Props = {}) {
  const where = spot(place)
  if (!where || !list.length) return
  where.range.start = snap(where.range.start, film.project.fps)
  try {
    const made = await Promise.all(
      list.map(async (media, count) => {
        const id = newId('layer')
        const layer = mediaLayer(media, await mediaFacts.ask(media), stacked(where, count), film.project, id)
        return [
          id,
          {
            ...layer,
            ...(Object.keys(props).length && { props: { ...(layer.props as Props), ...props } }),
            ...(componentId(media) && { name: components.name(media) }),
          },
        ] as const
      }),
    )
    const label =
      list.length > 1
        ? `${list.length}개 놓기`
        : `“${componentId(list[0]) ? components.name(list[0]!) : stemOf(fileTitle(list[0]!))}” 놓기`
    const names = namesOn(where.board)
    const commands = made.map(([, command]) => ({ ...command, name: names(`${command.name}`) }))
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
export async function putBoard(board: Artboard, place: Partial<DropPlace> = {}) {
  const where = spot(place)
  if (!where) return
  const id = newId('layer')
  const layer = { ...boardLayer(board, where, film.project), id, name: namesOn(where.board)(board.name) }
  await selection.expect([id], film.change(`“${board.name}” 놓기`, [layer]))
}

// Effects

// The library's effects in their order. Hidden ones are only used by designs.
export const offered = Object.entries(cards).flatMap(([kind, card]) => ('hidden' in card ? [] : kind))
// Initial values for effects whose defaults would change nothing.
const start = (kind: string): Props | undefined => (cards as Record<string, { start?: Props }>)[kind]?.start

const isCloud = (kind: string) => kind.startsWith('cloud_')
export const standsAlone = (kind: string) => isParticles(kind) || isCloud(kind)

// Plain particles get an emitter, and the part that has their size and colour.
const inside: Record<string, string[]> = { sim_particles: ['sim_stop', 'sim_point'] }
function effect(layer: string, kind: string, more: Props = {}): Command[] {
  const id = newId('effect')
  const { width, height } = film.project
  return [
    {
      op: 'add_part',
      id,
      layer,
      list: kind === 'path_mask' ? 'masks' : 'effects',
      kind,
      props: { ...start(kind), ...more },
    },
    ...(inside[kind] ?? []).map(kind =>
      asCommand({
        op: 'add_part',
        id: newId('part'),
        layer,
        list: 'effects',
        parent: id,
        kind,
        props: particleStart(kind, width, height),
      }),
    ),
  ]
}
// Particles replace the surface of their layer, so they are only offered if it is transparent.
export const canHold = (layer: Layer, kind: string) =>
  !isParticles(kind) ||
  (layer.kind.type === 'solid' &&
    (alphaOf(`${layer.props?.['fill.color'] ?? '#ffffffff'}`) === 0 || showsParticles(layer)))
// Adds points and lines in space around the layer's position.
function cloud(layer: string, kind: string): Command[] {
  const id = newId('cloud')
  const part = { op: 'add_part', layer, list: 'shapes' } as const
  return [
    { ...part, id, kind: 'cloud_3d' },
    { ...part, id: newId('cloud'), parent: id, kind, props: start(kind) },
  ]
}

export function takes(layer: Layer | undefined, kind: string): boolean {
  const def = tables.parts.get(kind)
  if (!layer || layer.locked || !def || isCloud(kind)) return false
  if (isParticles(kind) && showsParticles(layer)) return false // the old ones would vanish
  return (
    canHold(layer, kind) &&
    (!def.layers.length || def.layers.includes(layer.kind.type)) &&
    !(layer.kind.type === 'media' && film.project.media?.find(({ id }) => id === layer.kind.media)?.kind === 'audio')
  )
}
// Effects with a centre start in the middle of the layer's picture, and a mask surrounds what is visible.
export function effectOn(layer: Layer, kind: string): Command[] {
  const has = (name: string) => tables.parts.get(kind)?.props.some(def => def.name === name)
  const size = (name: string) => Number(layer.props?.[`size.${name}`] ?? 200)
  const whole = { left: 0, top: 0, right: size('width'), bottom: size('height') } // for layers that aren't visible now
  if (kind === 'path_mask') {
    const { left, top, right, bottom } = carried.viewer?.box(layer) ?? whole
    return effect(layer.id, kind, { path: ellipse([left, top], [right, bottom]) })
  }
  const { left, top, right, bottom } = carried.viewer?.pixels(layer) ?? whole
  const middle = { center_x: Math.round((left + right) / 2), center_y: Math.round((top + bottom) / 2) }
  return effect(layer.id, kind, has('center_x') ? middle : {})
}

// Adds a layer that draws nothing itself: its effects change everything below it.
export async function putAdjustment(kind?: string) {
  const where = spot({ time: player.scene?.source_in ?? 0, ...above(selection.layers) })
  if (!where) return
  const id = newId('layer')
  const { width, height } = film.project
  const made = film.change(kind ? `${partLabel(kind)} 더하기` : '조정 레이어 더하기', [
    {
      op: 'add_layer',
      id,
      artboard: where.board,
      name: namesOn(where.board)('조정 레이어'),
      kind: { type: 'solid' },
      adjustment: true,
      ...among(where),
      range: where.range,
      props: { 'size.width': width, 'size.height': height, 'fill.color': '#ffffffff' },
    },
    ...(kind ? effect(id, kind) : []),
  ])
  await selection.expect([id], made)
}

// Adds an effect to these layers. Particles without a suitable layer fill the picture, above the selection.
export async function putEffect(kind: string, layers: Layer[]) {
  const fitting = layers.filter(layer => takes(layer, kind))
  if (fitting.length) {
    const edits = fitting.map(layer => effectOn(layer, kind))
    // A layer that can't have it doesn't keep the others from getting it.
    const reasons = edits.length > 1 ? await film.whyNot(edits, 2000) : []
    const possible = edits.filter((_, index) => !reasons[index])
    const commands = (possible.length ? possible : edits).flat()
    unfoldAll(commands)
    if (!(await film.change(`${partLabel(kind)} 더하기`, commands))) return
    const left = edits.length - possible.length
    if (left) floating.say(`레이어 ${left}개는 그대로입니다. ${reasons.find(why => why)}`)
    return
  }
  if (!standsAlone(kind))
    return void (layers.length
      ? floating.say('이 레이어에는 쓸 수 없습니다')
      : floating.say('효과를 더할 레이어를 먼저 고르세요', { name: '모든 레이어에', run: () => putAdjustment(kind) }))
  const where = spot({ time: player.scene?.source_in ?? 0, ...above(layers) })
  if (!where) return
  const [id, name] = [newId('layer'), partLabel(kind)]
  const { width, height } = film.project
  const layer = (kind: Layer['kind'], props: Props): Command => ({
    op: 'add_layer',
    id,
    artboard: where.board,
    name: namesOn(where.board)(name),
    kind,
    ...among(where),
    range: where.range,
    props,
  })
  const commands = isCloud(kind)
    ? [
        layer({ type: 'shape', shape: 'rect' }, { 'position.x': width / 2, 'position.y': height / 2 }),
        ...cloud(id, kind),
      ]
    : [
        layer({ type: 'solid' }, { 'size.width': width, 'size.height': height, 'fill.color': '#00000000' }),
        ...effect(id, kind),
      ]
  unfoldAll(commands)
  if (await film.change(`${name} 더하기`, commands)) selection.only(id)
}
