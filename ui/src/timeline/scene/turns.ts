// Commands on the program's workers can overtake each other. So the newest value goes out only when the one before was
// answered, and those between them never do.
import { untrack } from 'svelte'

export class Turns<T> {
  #next: { value: T } | null = null
  #under: Promise<void> | null = null

  constructor(private send: (value: T) => Promise<unknown>) {}

  // Done when this value or a newer one has arrived.
  put(value: T): Promise<void> {
    this.#next = { value }
    return (this.#under ??= untrack(() => this.#run())) // what it reads is nobody's business
  }
  // A newer value makes up for one that was refused.
  async #run() {
    let fault: { failure: unknown } | null = null
    while (this.#next) {
      const { value } = this.#next
      this.#next = null
      fault = await this.send(value).then(
        () => null,
        failure => ({ failure }),
      )
    }
    this.#under = null
    if (fault) throw fault.failure
  }
}
