// Packs several files into one, without compression, because pictures can't be compressed further.

const table = Uint32Array.from({ length: 256 }, (_, at) => {
  let value = at
  for (let bit = 0; bit < 8; bit++) value = value & 1 ? 0xedb88320 ^ (value >>> 1) : value >>> 1
  return value
})
function crc32(bytes: Uint8Array): number {
  let sum = 0xffffffff
  for (const byte of bytes) sum = table[(sum ^ byte) & 255]! ^ (sum >>> 8)
  return (sum ^ 0xffffffff) >>> 0
}

// Writes the numbers of a record, each with its size in bytes.
function record(...numbers: readonly (readonly [value: number, size: 2 | 4])[]): Uint8Array {
  const bytes = new Uint8Array(numbers.reduce((sum, [, size]) => sum + size, 0))
  const view = new DataView(bytes.buffer)
  let at = 0
  for (const [value, size] of numbers) {
    if (size === 2) view.setUint16(at, value, true)
    else view.setUint32(at, value, true)
    at += size
  }
  return bytes
}
const utf8_names = 0x800
// `unzip` reads names in a code page of DOS, whatever they are marked as, unless they come from Unix. Files from there
// have rights too.
const made_by = (3 << 8) | 20
const plain_file = 0o100644 * 2 ** 16
const first_day = 33 // 1 January 1980, so that the same pictures always give the same file

export function zip(files: readonly { name: string; bytes: ArrayBuffer }[]): ArrayBuffer {
  const [parts, entries]: [Uint8Array[], Uint8Array[]] = [[], []]
  let at = 0
  for (const file of files) {
    const [name, bytes] = [new TextEncoder().encode(file.name), new Uint8Array(file.bytes)]
    const facts = [
      [20, 2],
      [utf8_names, 2],
      [0, 2],
      [0, 2],
      [first_day, 2],
      [crc32(bytes), 4],
      [bytes.length, 4],
      [bytes.length, 4],
      [name.length, 2],
      [0, 2],
    ] as const
    const head = record([0x04034b50, 4], ...facts)
    parts.push(head, name, bytes)
    entries.push(
      record([0x02014b50, 4], [made_by, 2], ...facts, [0, 2], [0, 2], [0, 2], [plain_file, 4], [at, 4]),
      name,
    )
    at += head.length + name.length + bytes.length
  }
  const size = entries.reduce((sum, entry) => sum + entry.length, 0)
  const all = [
    ...parts,
    ...entries,
    record([0x06054b50, 4], [0, 2], [0, 2], [files.length, 2], [files.length, 2], [size, 4], [at, 4], [0, 2]),
  ]
  const whole = new Uint8Array(at + size + 22)
  let end = 0
  for (const part of all) {
    whole.set(part, end)
    end += part.length
  }
  return whole.buffer
}
