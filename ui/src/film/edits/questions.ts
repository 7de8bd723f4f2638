// Divides many edits into questions that the program answers quickly. Has no state, so tests can run it.
import { limits } from '../../native/commands'
import type { Command } from '../document/command'

// `first` is the place of the first batch among the edits. Those that are too long for any question are left empty.
export function questions(edits: Command[][]): { first: number; batches: Command[][] }[] {
  const asked: { first: number; batches: Command[][] }[] = []
  let commands = Infinity
  edits.forEach((edit, first) => {
    const batch = edit.length > limits.tried_commands ? [] : edit
    commands += batch.length
    const last = asked.at(-1)
    if (last && commands <= limits.tried_commands && last.batches.length < limits.tried_batches)
      last.batches.push(batch)
    else {
      asked.push({ first, batches: [batch] })
      commands = batch.length
    }
  })
  return asked
}
