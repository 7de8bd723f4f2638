// Reads and writes font files. They are lists of tables, each with a tag of four letters.
import { execFileSync } from 'node:child_process'
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { brotliCompressSync, constants, inflateSync } from 'node:zlib'

export const tablesOf = file =>
  file.toString('latin1', 0, 4) === 'wOFF'
    ? read(file, 12, 44, 20, at => {
        const [begin, size, full] = [4, 8, 12].map(i => file.readUInt32BE(at + i))
        const stored = file.subarray(begin, begin + size)
        return size < full ? inflateSync(stored) : stored
      })
    : read(file, 4, 12, 16, at => file.subarray(file.readUInt32BE(at + 8)).subarray(0, file.readUInt32BE(at + 12)))

const read = (file, count, first, size, bytes) =>
  new Map(
    Array.from({ length: file.readUInt16BE(count) }, (_, i) => {
      const at = first + i * size
      return [file.toString('latin1', at, at + 4), bytes(at)]
    }),
  )

export const numbers = (size, ...values) => {
  const bytes = Buffer.alloc(values.length * size)
  values.forEach((value, i) => bytes.writeUIntBE(value, i * size, size))
  return bytes
}
export const padded = bytes => (bytes.length & 3 ? Buffer.concat([bytes, Buffer.alloc(-bytes.length & 3)]) : bytes)

function sum(bytes) {
  let sum = 0
  for (let at = 0; at < bytes.length; at += 4) sum = (sum + bytes.readUInt32BE(at)) >>> 0
  return sum
}

export function fileOf(tables) {
  const power = 31 - Math.clz32(tables.size)
  const head = [
    numbers(4, 0x10000),
    numbers(2, tables.size, 16 << power, power, (tables.size << 4) - (16 << power)), // for binary search
  ]
  const bodies = []
  let end = 12 + tables.size * 16
  for (const [tag, bytes] of [...tables].sort(([a], [b]) => (a < b ? -1 : 1))) {
    const body = padded(bytes)
    head.push(Buffer.from(tag, 'latin1'), numbers(4, sum(body), end, bytes.length))
    bodies.push(body)
    end += body.length
  }
  return Buffer.concat([...head, ...bodies])
}

// Good enough: saving the last fifth of the size would take minutes.
const packing = {
  [constants.BROTLI_PARAM_MODE]: constants.BROTLI_MODE_FONT,
  [constants.BROTLI_PARAM_QUALITY]: 7,
}
export function packWoff2(file) {
  const tables = [...tablesOf(file)]
  const packed = brotliCompressSync(Buffer.concat(tables.map(([, bytes]) => bytes)), { params: packing })
  const rows = tables.flatMap(([tag, { length }]) => {
    const plain = /glyf|loca/.test(tag) ? 0xff : 0x3f // these tables could also be stored in another form
    const digits = [28, 21, 14, 7].filter(shift => length >> shift).map(shift => 0x80 | (length >> shift))
    return [numbers(1, plain), Buffer.from(tag, 'latin1'), Buffer.from([...digits, length & 0x7f])]
  })
  const rest = padded(Buffer.concat([...rows, packed]))
  const head = [
    Buffer.concat([Buffer.from('wOF2'), file.subarray(0, 4)]),
    numbers(4, 48 + rest.length),
    numbers(2, tables.length, 0),
    numbers(4, file.length, packed.length),
    Buffer.alloc(24), // neither a version nor metadata
  ]
  return Buffer.concat([...head, rest])
}

export function unpackWoff2(file) {
  const folder = mkdtempSync(join(tmpdir(), 'font-')) // because the tool writes its result next to the file
  try {
    writeFileSync(join(folder, 'font.woff2'), file)
    execFileSync('woff2_decompress', [join(folder, 'font.woff2')])
    return readFileSync(join(folder, 'font.ttf'))
  } finally {
    rmSync(folder, { recursive: true })
  }
}
