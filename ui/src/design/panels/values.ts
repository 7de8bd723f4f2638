// Reads the values of the selected nodes for fields, and sets them.
import { desk } from '../desk.svelte'
import type { Command } from '../document/commands'
import { isSame } from '../document/read'
import { node_kinds, valueOf, type Node, type Row, type Table } from '../document/schema'
import { nodesIn } from '../document/tree'

// Returns the common value, or null if the values differ.
export function agreed<T>(values: readonly T[]): T | null {
  return values.length && values.every(value => isSame(value, values[0])) ? values[0]! : null
}
export const rowOf = (node: Node, member: string): Row | undefined => (node_kinds[node.kind] as Table)[member]
export const common = (nodes: readonly Node[], member: string) =>
  nodes.length > 0 && nodes.every(node => rowOf(node, member))
export const valueIn = (nodes: readonly Node[], member: string) =>
  agreed(nodes.map(node => valueOf(node, member as 'x') as unknown))

// Functions for a field: `live` shows a value while it is being dragged, and `set` keeps it.
export interface Setter<T = unknown> {
  set: (value: T) => void
  live: (value: T) => void
  cancel: () => void
}
export const setter = <T = unknown>(label: string, commands: (value: T) => readonly Command[]): Setter<T> => ({
  set: value => {
    desk.change(`${label} 바꾸기`, commands(value))
  },
  live: value => {
    desk.show(commands(value))
  },
  cancel: desk.drop,
})
export const setMembers = (nodes: readonly Node[], label: string, props: (value: any) => object) =>
  setter(label, value => [{ op: 'set', ids: nodes.map(node => node.id), props: props(value) }])

// Returns the design's colours, the most frequent first.
export function usedColors(): string[] {
  const counts = new Map<string, number>()
  const add = (color: string | undefined) => {
    if (color && !color.endsWith('00')) counts.set(color, (counts.get(color) ?? 0) + 1)
  }
  let left = 4000
  for (const node of nodesIn(desk.design)) {
    if (!left--) break
    if (node.kind === 'group') continue
    for (const paint of [...(node.fills ?? []), ...(node.strokes ?? [])]) {
      if (paint.kind === 'solid') add(paint.color)
      else if ('stops' in paint) paint.stops?.forEach(([, color]) => add(color))
    }
  }
  return [...counts]
    .sort((a, b) => b[1] - a[1])
    .slice(0, 14)
    .map(([color]) => color)
}
