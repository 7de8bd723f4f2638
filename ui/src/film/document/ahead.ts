// Predicts the results of simple edits, so that they are visible before the program has answered. Everything whose
// result isn't certain waits.
import { keysOf, type Layer, type Project, type Range, type StyleRange, type Value } from './document'
import type { Command } from './command'

const members = ['name', 'visible', 'blend', 'adjustment', 'isolate'] as const

export function changed(layer: Layer, command: Command): Layer {
  switch (command.op) {
    case 'set_locked':
      return layer.locked === command.locked ? layer : { ...layer, locked: !!command.locked }
    case 'set_layer': {
      const given = members.filter(name => command[name] !== undefined && command[name] !== layer[name])
      return given.length ? { ...layer, ...Object.fromEntries(given.map(name => [name, command[name]])) } : layer
    }
    case 'set_parent':
      return { ...layer, parent: (command.parent as string | null) ?? undefined }
    case 'set_layer_range': {
      const { start, end } = command.range as Range
      return layer.range.start === start && layer.range.end === end ? layer : { ...layer, range: { start, end } }
    }
    case 'set_prop': {
      const [{ prop }, value] = [command.path as { prop: string }, command.value as Value]
      const same = JSON.stringify(layer.props?.[prop]) === JSON.stringify(value)
      return same || keysOf(layer, prop).length ? layer : { ...layer, props: { ...layer.props, [prop]: value } }
    }
    case 'reset_prop': {
      const { [(command.path as { prop: string }).prop]: old, ...props } = layer.props ?? {}
      return old === undefined ? layer : { ...layer, props }
    }
    case 'set_text_styles':
      return { ...layer, text_styles: command.styles as StyleRange[] }
    default:
      return layer
  }
}

export function ahead(project: Project, commands: Command[]): Project {
  const byLayer = new Map<string, Command[]>()
  for (const command of commands) {
    const id = (command.layer ?? (command.path as { target?: string } | undefined)?.target) as string | undefined
    if (id) byLayer.set(id, [...(byLayer.get(id) ?? []), command])
  }
  let any = false
  const artboards = project.artboards.map(board => {
    let own = false
    const layers = board.layers.map(layer => {
      const next = byLayer.get(layer.id)?.reduce(changed, layer) ?? layer
      own ||= next !== layer
      return next
    })
    any ||= own
    return own ? { ...board, layers } : board
  })
  return any ? { ...project, artboards } : project
}
