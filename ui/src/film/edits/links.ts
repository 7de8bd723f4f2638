// Components in a document: pages of HTML that lie in the film as transparent films. No state: a test can run it.
import type { Component } from '../../native/commands'
import type { Artboard, Layer, Media, Project } from '../document/document'
import type { Command } from '../document/command'
import { mediaLayer, type Spot } from './place'
import { sourceOf } from '../document/source'

// A draft has motion blur that only an export draws.
const film = /^assets\/html-(?:draft-)?([\da-f]{32})\.mov$/i
export const componentId = (media: Media | undefined): string | null => media?.path.match(film)?.[1] ?? null
export const componentOf = (layer: Layer | undefined, project: Project): Media | null => {
  const media = layer?.kind.type === 'media' ? project.media?.find(({ id }) => id === layer.kind.media) : undefined
  return componentId(media) ? media! : null
}

export const secondsOf = ({ frames, fps }: Pick<Component, 'frames' | 'fps'>) => (frames * fps.den) / fps.num

export function addComponent(
  component: Component,
  path: string,
  media: string,
  layer: string,
  where: Spot,
  project: Project,
): Command[] {
  const item: Media = { id: media, kind: 'video', path }
  const { width, height } = component
  const added = mediaLayer(item, { width, height, duration: secondsOf(component) }, where, project, layer)
  return [
    { op: 'add_media', id: media, kind: 'video', path },
    { ...added, name: component.name },
  ]
}

// ---- Links: a layer that is where an element of a component is, at the moment of its event

export interface Link {
  source: string
  event: string
  label: string
  time: number
  point: [number, number]
}
export const linksOf = (layer: Layer) => (layer.motion_links ?? []) as Link[]

const number = (layer: Layer, prop: string, otherwise: number) => Number(layer.props?.[prop] ?? otherwise)

// Where and when an event of a component happens on its artboard, as its layer lies there.
export function placeEvent(
  source: Layer,
  { time, point }: { time: number; point?: [number, number] | null },
): Pick<Link, 'time' | 'point'> {
  const [x, y] = point ?? [0, 0]
  const [across, down] = [
    (x - number(source, 'anchor.x', 0)) * number(source, 'scale.x', 1),
    (y - number(source, 'anchor.y', 0)) * number(source, 'scale.y', 1),
  ]
  const { from, speed } = sourceOf(source)
  const turn = (number(source, 'rotation', 0) * Math.PI) / 180
  const place = (value: number) => Math.round(value * 100) / 100
  return {
    time: source.range.start + (time - from) / speed,
    point: [
      place(number(source, 'position.x', 0) + across * Math.cos(turn) - down * Math.sin(turn)),
      place(number(source, 'position.y', 0) + across * Math.sin(turn) + down * Math.cos(turn)),
    ],
  }
}

const axes = ['position.x', 'position.y'] as const
const setKeys = (layer: Layer, { time, point }: Pick<Link, 'time' | 'point'>): Command[] =>
  axes.map((prop, axis) => ({ op: 'set_key', path: { target: layer.id, prop }, time, value: point[axis] }))
const removeKeys = (layer: Layer, time: number): Command[] =>
  axes
    .filter(prop => layer.channels?.[prop]?.keys.some(key => Math.abs(key.time - time) < 1e-6))
    .map(prop => ({ op: 'remove_key', path: { target: layer.id, prop }, time }))

export function link(
  layer: Layer,
  source: Layer,
  event: { id: string; name: string; time: number; point?: [number, number] | null },
): Command[] {
  const placed = placeEvent(source, event)
  const links = linksOf(layer).filter(other => other.source !== source.id || other.event !== event.id)
  return [
    ...setKeys(layer, placed),
    {
      op: 'set_layer',
      layer: layer.id,
      motion_links: [...links, { source: source.id, event: event.id, label: event.name, ...placed }],
    },
  ]
}
export const unlink = (layer: Layer, gone: Link): Command[] => [
  ...removeKeys(layer, gone.time),
  { op: 'set_layer', layer: layer.id, motion_links: linksOf(layer).filter(other => other !== gone) },
]

// After a change of the component its events may be elsewhere: their keys follow.
export function relink(board: Artboard, source: Layer, events: NonNullable<Component['events']>): Command[] {
  return board.layers.flatMap(layer => {
    const mine = linksOf(layer).filter(other => other.source === source.id)
    if (!mine.length) return []
    const moved = mine.flatMap(old => {
      const event = events.find(({ id }) => id === old.event)
      return event ? [{ old, now: { ...old, label: event.name, ...placeEvent(source, event) } }] : []
    })
    // All old keys go first: one may stand where another one comes.
    return [
      ...mine.flatMap(old => removeKeys(layer, old.time)),
      ...moved.flatMap(({ now }) => setKeys(layer, now)),
      {
        op: 'set_layer',
        layer: layer.id,
        motion_links: [...linksOf(layer).filter(other => other.source !== source.id), ...moved.map(({ now }) => now)],
      },
    ]
  })
}
