// Settings that users make in passing, such as panel sizes, kept between runs.

const read = <T>(name: string, fallback: T): T => {
  try {
    const text = localStorage.getItem(name)
    return text === null ? fallback : (JSON.parse(text) as T)
  } catch {
    return fallback
  }
}

export class Pref<T> {
  #value = $state.raw() as T
  #name: string
  constructor(
    name: string,
    readonly fallback: T,
  ) {
    this.#name = name
    this.#value = read(name, fallback)
  }
  get value(): T {
    return this.#value
  }
  set value(value: T) {
    this.#value = value
    localStorage.setItem(this.#name, JSON.stringify(value))
  }
}
