// Cuts a font down to what a few letters need.
import { readFileSync } from 'node:fs'

const wasm = readFileSync(new URL('../../node_modules/harfbuzzjs/dist/harfbuzz-subset.wasm', import.meta.url))
const { exports: hb } = new WebAssembly.Instance(new WebAssembly.Module(wasm))
hb._initialize()

export function cutFont(file, text) {
  const place = hb.malloc(file.length)
  new Uint8Array(hb.memory.buffer).set(file, place)
  const blob = hb.hb_blob_create(place, file.length, 2, 0, 0)
  const face = hb.hb_face_create(blob, 0)
  const wanted = hb.hb_subset_input_create_or_fail()
  for (const letter of text) hb.hb_set_add(hb.hb_subset_input_unicode_set(wanted), letter.codePointAt(0))
  const cut = hb.hb_subset_or_fail(face, wanted)
  const result = hb.hb_face_reference_blob(cut)
  const bytes = Buffer.from(
    Buffer.from(hb.memory.buffer, hb.hb_blob_get_data(result, 0), hb.hb_blob_get_length(result)),
  )
  for (const used of [result, blob]) hb.hb_blob_destroy(used)
  for (const used of [cut, face]) hb.hb_face_destroy(used)
  hb.hb_subset_input_destroy(wanted)
  hb.free(place)
  return bytes
}
