// The names that every template can use besides the values of its module.
export function sizesFor(width: number, height: number, unit: number, fps: number) {
  const [wide, tall] = [width > height * 1.1, height > width * 1.1]
  return { wide, tall, square: !wide && !tall, W: width, H: height, u: unit, fps }
}
// Names for each item of a list.
export const itemFor = (at: number, count: number) => ({
  $index: at,
  $n: at + 1,
  $count: count,
  $first: !at,
  $last: at === count - 1,
})
