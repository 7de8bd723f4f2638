// Draws waveforms of sounds.

export const bars = 400

// Returns the highest level in each part of a WAV file, from 0 to 1. The file must have 16 bits per sample, as the
// program writes it; otherwise returns null.
export function wavPeaks(bytes: ArrayBuffer): Float32Array | null {
  if (bytes.byteLength < 46) return null
  const head = new DataView(bytes)
  const word = (at: number) => head.getUint32(at, false)
  const plain =
    word(0) === 0x52494646 &&
    word(12) === 0x666d7420 &&
    head.getUint16(20, true) === 1 &&
    head.getUint16(34, true) === 16 &&
    word(36) === 0x64617461
  return plain ? peaks(new Int16Array(bytes, 44, (bytes.byteLength - 44) >> 1)) : null
}

// Returns the file without what follows its samples. The web view can't read WAV files in which a single byte follows
// them, as it must where their number of bytes is odd.
export function withoutTail(bytes: ArrayBuffer): ArrayBuffer {
  if (audioType(bytes) !== 'audio/wav') return bytes
  const head = new DataView(bytes)
  for (let at = 12; at + 8 <= bytes.byteLength;) {
    const length = head.getUint32(at + 4, true)
    const end = at + 8 + length
    // Recorders that were interrupted leave the length at 0.
    if (head.getUint32(at, false) === 0x64617461) return length && end < bytes.byteLength ? bytes.slice(0, end) : bytes
    at = end + (length % 2)
  }
  return bytes
}

export function peaks(samples: Int16Array | Float32Array): Float32Array {
  const found = new Float32Array(bars)
  let top = 1e-9
  // Every 30th sample is enough for the waveform of a song.
  const step = Math.max(1, Math.floor(samples.length / bars / 800)) | 1
  for (let bar = 0; bar < bars; bar++) {
    let most = 0
    for (
      let at = Math.floor((bar * samples.length) / bars), end = Math.floor(((bar + 1) * samples.length) / bars);
      at < end;
      at += step
    ) {
      const sample = Math.abs(samples[at]!)
      if (sample > most) most = sample
    }
    found[bar] = most
    if (most > top) top = most
  }
  return found.map(value => value / top)
}

// Returns an SVG path with a height of 100 that is symmetrical about its middle.
export function wavePath(peaks: Float32Array): string {
  const height = (value: number) => Math.round(Math.max(1, value * 50))
  const upper = Array.from(peaks, (value, at) => `${at} ${50 - height(value)}`)
  const lower = Array.from(peaks, (value, at) => `${at} ${50 + height(value)}`).reverse()
  return `M${upper.join('L')}L${lower.join('L')}Z`
}

// Encodes each bar as a letter, which is small enough to be stored.
export const packed = (peaks: Float32Array) =>
  String.fromCharCode(...Array.from(peaks, value => 48 + Math.round(value * 70)))
export const unpacked = (text: string) => Float32Array.from(text, letter => (letter.charCodeAt(0) - 48) / 70)

// Returns the media type for `<audio>`, based on the first bytes.
export function audioType(bytes: ArrayBuffer): string {
  const head = new TextDecoder('latin1').decode(bytes.slice(0, 12))
  if (head.startsWith('RIFF')) return 'audio/wav'
  if (head.startsWith('fLaC')) return 'audio/flac'
  if (head.startsWith('OggS')) return 'audio/ogg'
  if (head.slice(4, 8) === 'ftyp') return 'audio/mp4'
  if (head.startsWith('\x1aE\xdf\xa3')) return 'video/webm'
  const [first, second] = new Uint8Array(bytes, 0, Math.min(2, bytes.byteLength))
  return first === 0xff && (second! & 0xf6) === 0xf0 ? 'audio/aac' : 'audio/mpeg'
}
