// Components in a document: HTML pages that are part of the film as transparent videos. Has no state, so tests can run
// it.
import type { Component } from '../../native/commands'
import { keysOf, type Artboard, type Key, type Layer, type Media, type Project } from '../document/document'
import type { Command } from '../document/command'
import { holdStill, makeWay } from './edits'
import { mediaLayer, type Spot } from './place'
import { sourceOf } from '../document/source'

// Drafts lack motion blur, which is only added for exports.
const film = /^assets\/html-(?:draft-)?([\da-f]{32})\.mov$/i
export const componentId = (media: Media | undefined): string | null => media?.path.match(film)?.[1] ?? null
export const componentOf = (layer: Layer | undefined, project: Project): Media | null => {
  const media = layer?.kind.type === 'media' ? project.media?.find(({ id }) => id === layer.kind.media) : undefined
  return componentId(media) ? media! : null
}

export const componentSeconds = ({ frames, fps }: Pick<Component, 'frames' | 'fps'>) => (frames * fps.den) / fps.num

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
  const added = mediaLayer(item, { width, height, duration: componentSeconds(component) }, where, project, layer)
  return [
    { op: 'add_media', id: media, kind: 'video', path },
    { ...added, name: component.name },
  ]
}

// ---- Links: a layer is at the place of a component's element when its event happens

export interface Link {
  source: string
  event: string
  label: string
  time: number
  point: [number, number]
}
export const linksOf = (layer: Layer) => (layer.motion_links ?? []) as Link[]

const number = (layer: Layer, prop: string, otherwise: number) => Number(layer.props?.[prop] ?? otherwise)

// Returns the time and place of a component's event on the artboard, as its layer is placed there.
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

// Moves the layer's position keys from the old place of each link to the new one. If no keys are left, the layer stays
// at the last place.
interface Step {
  old?: Link
  now?: Pick<Link, 'time' | 'point'>
}
const axes = ['position.x', 'position.y'] as const
// The key may be off by part of a frame, because the film rounds to frames.
const keyNear = (keys: Key[], time: number) =>
  keys
    .filter(key => Math.abs(key.time - time) < 1 / 47)
    .sort((a, b) => Math.abs(a.time - time) - Math.abs(b.time - time))[0]
function place(layer: Layer, steps: Step[]): Command[] {
  return axes.flatMap((prop, axis) => {
    const old = keysOf(layer, prop)
    const gone = new Set(steps.flatMap(({ old: link, now }) => [link, now].map(at => at && keyNear(old, at.time))))
    const come = steps.flatMap(({ old: link, now }): Key[] =>
      now
        ? [
            {
              interp: { type: 'linear' },
              ...(link && keyNear(old, link.time)),
              time: now.time,
              value: now.point[axis]!,
            },
          ]
        : [],
    )
    const keys = [...old.filter(key => !gone.has(key)), ...come].sort((a, b) => a.time - b.time)
    if (keys.length) return [...makeWay(layer, prop), { op: 'set_channel', path: { target: layer.id, prop }, keys }]
    return old[0] ? holdStill(layer, prop, old[0].value) : []
  })
}

export function link(
  layer: Layer,
  source: Layer,
  event: { id: string; name: string; time: number; point?: [number, number] | null },
): Command[] {
  const placed = placeEvent(source, event)
  const links = linksOf(layer).filter(other => other.source !== source.id || other.event !== event.id)
  return [
    ...place(layer, [{ old: linksOf(layer).find(other => !links.includes(other)), now: placed }]),
    {
      op: 'set_layer',
      layer: layer.id,
      motion_links: [...links, { source: source.id, event: event.id, label: event.name, ...placed }],
    },
  ]
}
export const unlink = (layer: Layer, gone: Link): Command[] => [
  ...place(layer, [{ old: gone }]),
  { op: 'set_layer', layer: layer.id, motion_links: linksOf(layer).filter(other => other !== gone) },
]

// When a component changes, its events may move. The keys of linked layers follow.
export function relink(board: Artboard, source: Layer, events: NonNullable<Component['events']>): Command[] {
  return board.layers.flatMap(layer => {
    const mine = linksOf(layer).filter(other => other.source === source.id)
    if (!mine.length) return []
    const steps = mine.map(old => {
      const event = events.find(({ id }) => id === old.event)
      return { old, now: event && { ...old, label: event.name, ...placeEvent(source, event) } }
    })
    return [
      ...place(layer, steps),
      {
        op: 'set_layer',
        layer: layer.id,
        motion_links: [
          ...linksOf(layer).filter(other => other.source !== source.id),
          ...steps.flatMap(({ now }) => now ?? []),
        ],
      },
    ]
  })
}
