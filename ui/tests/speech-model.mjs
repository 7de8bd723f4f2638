// Makes a model for the real speech recogniser that has learned a single sentence and writes it whatever it hears. It
// is as small as the recogniser accepts.

// The recogniser uses these numbers to know what each token means.
const tokens = 51866
const first = { end: 50257, begin: 50258, korean: 50264, write: 50360, time: 50365 } // time: 0.00 s, then steps of 0.02 s

export const said = '안녕하세요 오늘은 그릇을 굽습니다'
const words = said.split(' ').map(word => ` ${word}`)
// Each token leads to the next one.
const order = [first.begin, first.korean, first.write, first.time, ...words.keys(), first.time + 100, first.end]

const size = 16
// Rows of a Hadamard matrix and their negatives, which are clearly different from one another in every part.
const code = at =>
  Array.from({ length: size }, (_, column) => {
    let bits = ((at % (size - 1)) + 1) & column
    let sign = at < size - 1 ? 1 : -1
    for (; bits; bits &= bits - 1) sign = -sign
    return sign
  })

const whole = (...values) => Buffer.from(Int32Array.from(values).buffer)
const text = value => Buffer.from(value)

// As 16-bit numbers. There are only small whole numbers.
function half(value) {
  if (!value) return 0
  const power = Math.floor(Math.log2(Math.abs(value)))
  return (value < 0 ? 0x8000 : 0) | ((power + 15) << 10) | ((Math.abs(value) / 2 ** power - 1) * 1024)
}

export function speechModel() {
  const heads = size
  const layers = 4 // the recogniser accepts no fewer
  const moments = 1500
  const pieces = [
    whole(0x67676d6c, tokens, moments, size, heads, layers, 448, size, heads, layers, 1, 1),
    whole(1, 201),
    Buffer.alloc(201 * 4), // zeros, so that it ignores the sound
    whole(words.length + 1),
    ...[...words, ' '].flatMap(word => [whole(text(word).length), text(word)]),
  ]
  const put = (name, shape, { exact = shape.length === 1, values = () => {} } = {}) => {
    const count = shape.reduce((product, side) => product * side, 1)
    const data = exact ? new Float32Array(count) : new Uint16Array(count)
    values((at, value) => (data[at] = exact ? value : half(value)))
    pieces.push(whole(shape.length, name.length, exact ? 0 : 1, ...shape), text(name), Buffer.from(data.buffer))
  }
  const all = value => ({ values: set => Array.from({ length: size }, (_, at) => set(at, value)) })
  const norm = (name, value = 1) => {
    put(`${name}.weight`, [size], all(value))
    put(`${name}.bias`, [size])
  }
  const attention = name => {
    norm(`${name}_ln`)
    for (const part of ['query', 'key', 'value', 'out']) {
      put(`${name}.${part}.weight`, [size, size])
      if (part !== 'key') put(`${name}.${part}.bias`, [size])
    }
  }
  const layer = (name, thinks) => {
    attention(`${name}.attn`)
    norm(`${name}.mlp_ln`)
    const calls = order.slice(1).map((_, at) => at)
    put(`${name}.mlp.0.weight`, [size, 4 * size], {
      values: set => thinks && calls.forEach(at => code(at).forEach((value, column) => set(at * size + column, value))),
    })
    put(`${name}.mlp.0.bias`, [4 * size], { values: set => thinks && calls.forEach(at => set(at, -size / 2)) })
    put(`${name}.mlp.2.weight`, [4 * size, size], {
      values: set =>
        thinks && calls.forEach(at => code(at + 1).forEach((value, row) => set(row * 4 * size + at, 4 * value))),
    })
    put(`${name}.mlp.2.bias`, [size])
  }

  put('encoder.positional_embedding', [size, moments], { exact: true })
  put('encoder.conv1.weight', [3, 1, size])
  put('encoder.conv1.bias', [1, size], { exact: true })
  put('encoder.conv2.weight', [3, size, size])
  put('encoder.conv2.bias', [1, size], { exact: true })
  norm('encoder.ln_post')
  for (let at = 0; at < layers; ++at) layer(`encoder.blocks.${at}`)
  put('decoder.positional_embedding', [size, 448], { exact: true })
  put('decoder.token_embedding.weight', [size, tokens], {
    values: set => order.forEach((token, at) => code(at).forEach((value, column) => set(token * size + column, value))),
  })
  norm('decoder.ln', 2)
  for (let at = 0; at < layers; ++at) {
    layer(`decoder.blocks.${at}`, at === 0)
    attention(`decoder.blocks.${at}.cross_attn`)
  }
  return Buffer.concat(pieces)
}
