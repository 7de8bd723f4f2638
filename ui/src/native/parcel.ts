// Combines a description and files into one body: the length of the JSON, the JSON, then the files one after another.
export function parcel(manifest: object, files: readonly Uint8Array[]): ArrayBuffer {
  const text = new TextEncoder().encode(JSON.stringify(manifest))
  const body = new Uint8Array(4 + text.length + files.reduce((sum, { length }) => sum + length, 0))
  new DataView(body.buffer).setUint32(0, text.length, true)
  let at = 4
  for (const part of [text, ...files]) {
    body.set(part, at)
    at += part.length
  }
  return body.buffer
}
