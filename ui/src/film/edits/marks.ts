// Markers and colour tags in the timeline.
import type { Marker, Project } from '../document/document'
import type { Command } from '../document/command'

export const markColors = ['#ef6969', '#f0a35c', '#e8cc5a', '#7cc98b', '#6fb4ec', '#b394ee']

const annotate = (change: object): Command => ({ op: 'annotate', change })
export const putMarker = (marker: Marker) => annotate({ marker })
export const removeMarker = (marker: Marker) => annotate({ remove: marker.id })

interface Tag {
  kind: string
  target?: string
  colors: string[]
}
// Maps the id of each tagged thing to its colour.
export const tagsOf = (annotations: Project['annotations']): Map<string, string> =>
  new Map(
    ((annotations?.tags as Tag[] | undefined) ?? []).flatMap(({ kind, target, colors }) =>
      kind === 'clip' && target && colors[0] ? [[target, colors[0]] as const] : [],
    ),
  )
export const tagOf = (project: Project, target: string): string | null =>
  tagsOf(project.annotations).get(target) ?? null
export const putTag = (target: string, color: string | null) =>
  annotate({ tag: { kind: 'clip', target, colors: color ? [color] : [] } })
