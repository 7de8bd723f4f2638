// Rows of different heights on top of one another: their positions, and which of them are in view.
export class Stack {
  #tops: Float64Array // one more than there are rows: the last is the end
  readonly count: number

  constructor(heights: ArrayLike<number>) {
    this.count = heights.length
    this.#tops = new Float64Array(this.count + 1)
    for (let row = 0; row < this.count; row++) this.#tops[row + 1] = this.#tops[row]! + heights[row]!
  }
  get whole() {
    return this.#tops[this.count]!
  }
  top = (row: number) => this.#tops[row]!
  height = (row: number) => this.#tops[row + 1]! - this.#tops[row]!

  // Returns the row at a height: -1 above all rows, `count` below them.
  at(y: number): number {
    if (y < 0) return -1
    let [low, high] = [0, this.count]
    while (low < high) {
      const middle = (low + high) >> 1
      if (this.#tops[middle + 1]! <= y) low = middle + 1
      else high = middle
    }
    return low
  }
  // Returns the rows in view between two heights; `end` isn't included.
  between = (from: number, to: number): [first: number, end: number] => [
    Math.max(0, this.at(from)),
    Math.min(this.count, this.at(to) + 1),
  ]
}
