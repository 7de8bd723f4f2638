// Arranges pictures of different shapes in rows of equal height.

const [tall, gap] = [264, 20]

// `left` is the free space in the last row, in the same units as the pictures' shapes.
export function rowsOf<T>(
  items: readonly T[],
  shapeOf: (item: T) => number,
  width: number,
): { items: T[]; left: number }[] {
  const rows: { items: T[]; left: number }[] = []
  let [row, sum]: [T[], number] = [[], 0]
  let height = tall // height of the last full row
  for (const item of items) {
    row.push(item)
    sum += shapeOf(item)
    if (sum * tall + (row.length - 1) * gap < width) continue
    rows.push({ items: row, left: 0 })
    height = (width - (row.length - 1) * gap) / sum
    ;[row, sum] = [[], 0]
  }
  if (row.length) rows.push({ items: row, left: Math.max(0, (width - row.length * gap) / height - sum) })
  return rows
}
