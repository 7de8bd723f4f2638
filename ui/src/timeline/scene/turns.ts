// Sends values to the program one at a time, since its commands may finish in another order. While one is being sent,
// only the newest of the others is kept.
import { untrack } from 'svelte'

export class Turns<T> {
  #next: { value: T } | null = null
  #under: Promise<void> | null = null

  constructor(private send: (value: T) => Promise<unknown>) {}

  // Resolves when this value or a newer one has arrived.
  put(value: T): Promise<void> {
    this.#next = { value }
    return (this.#under ??= untrack(() => this.#run())) // the caller must not depend on what is read in here
  }
  // An error doesn't matter if a newer value was accepted afterwards.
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
