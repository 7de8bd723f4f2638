// Describes agents' calls for people.
import { toolNames, type CallLogEntry } from '../../native/commands'
import { refusal } from '../../native/errors'
import { lengthText } from '../document/time'

export const toolCount = (surface: string) =>
  Object.keys(toolNames).filter(name => name.startsWith(`${surface}_`)).length

export const failureText = (summary: string) => refusal(summary).message
export const duration = (ms: number) => (ms < 1000 ? `${ms} ms` : `${(ms / 1000).toFixed(1)}초`)

// Groups calls: after a pause of five minutes a new group begins.
export function callGroups(calls: CallLogEntry[]): CallLogEntry[][] {
  const groups: CallLogEntry[][] = []
  calls.forEach((call, index) => {
    const before = calls[index - 1]
    if (before && before.at - call.at < 300000) groups.at(-1)!.push(call)
    else groups.push([call])
  })
  return groups
}

// Describes the purpose of a call: edits have a label, other calls may have a time.
export function callLine(tool: string, args: Record<string, unknown>): string {
  const name = toolNames[tool] ?? tool
  if (typeof args.label === 'string' && args.label.trim()) return args.label.trim()
  return typeof args.time === 'number' ? `${lengthText(args.time)} ${name}` : name
}
