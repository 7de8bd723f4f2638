// Recognises pictures that end too early, such as downloads that broke off. Browsers open them as if they were whole but
// draw nothing.
const word = (bytes: Uint8Array, at: number) => String.fromCharCode(...bytes.subarray(at, at + 4))

function isWholePng(bytes: Uint8Array, view: DataView): boolean {
  for (let at = 8; at + 12 <= bytes.length; at += 12 + view.getUint32(at))
    if (word(bytes, at + 4) === 'IEND') return true
  return false
}
// The headers may contain a small picture with its own end, so the search begins after them.
function isWholeJpeg(bytes: Uint8Array, view: DataView): boolean {
  let at = 2
  while (at + 4 <= bytes.length && bytes[at] === 0xff && bytes[at + 1] !== 0xda) at += 2 + view.getUint16(at + 2)
  for (let end = bytes.length - 1; end > at; end--) if (bytes[end] === 0xd9 && bytes[end - 1] === 0xff) return true
  return false
}

export function isWhole(file: ArrayBuffer): boolean {
  const [bytes, view] = [new Uint8Array(file), new DataView(file)]
  if (word(bytes, 0) === '\x89PNG') return isWholePng(bytes, view)
  if (bytes[0] === 0xff && bytes[1] === 0xd8) return isWholeJpeg(bytes, view)
  if (word(bytes, 0) === 'RIFF') return bytes.length >= 8 && view.getUint32(4, true) + 8 <= bytes.length
  return true
}
