// Only the program knows which changes leave a film that can be drawn, so panels ask it what they can offer.
import { film } from './film.svelte'
import type { Command } from './document/command'

type Reasons = Record<string, string | null>
const remembered = new Map<string, Reasons>()

// Keeps the reasons against each of these changes. Until there is an answer, the last one for things of the same kind
// stays, so that panels neither wait nor flicker. Must be created with its component.
export class Trial {
  #reasons = $state.raw<Reasons>({})
  #answered = $state('')
  #kind: () => string
  constructor(changes: () => Record<string, Command[]>, kind = () => '') {
    this.#kind = kind
    $effect(() => {
      const [asked, of] = [changes(), kind()]
      let isOld = false
      // The changes may be about something that an edit is only adding now.
      const answer = film.arrived.then(() => (isOld ? null : film.whyNot(Object.values(asked))))
      answer.then(reasons => {
        if (isOld || !reasons) return
        this.#reasons = Object.fromEntries(Object.keys(asked).map((name, index) => [name, reasons[index]!]))
        this.#answered = of
        if (of) remembered.set(of, this.#reasons)
      })
      return () => void (isOld = true)
    })
  }
  whyNot(name: string): string | null {
    const kind = this.#kind()
    return (this.#answered === kind ? this.#reasons : remembered.get(kind))?.[name] ?? null
  }
}
