// What users may type into a number field: a number or a calculation such as "735+40/2".

export function evaluate(text: string): number | null {
  const source = text
    .replace(/[,\s]/g, '')
    .replace(/(px|%|°|dB|초)$/i, '')
    .replace(/[−–]/g, '-')
    .replace(/[×x]/g, '*')
    .replace(/÷/g, '/')
  let at = 0
  const take = (letters: string) => (letters.includes(source[at] ?? ' ') ? source[at++] : '')

  function part(): number {
    const sign = take('+-')
    if (sign) return sign === '-' ? -part() : part()
    if (take('(')) {
      const value = sum()
      return take(')') ? value : NaN
    }
    const digits = /^(\d+\.?\d*|\.\d+)/.exec(source.slice(at))?.[0]
    if (!digits) return NaN
    at += digits.length
    return Number(digits)
  }
  function product(): number {
    let value = part()
    for (let sign; (sign = take('*/'));) value = sign === '*' ? value * part() : value / part()
    return value
  }
  function sum(): number {
    let value = product()
    for (let sign; (sign = take('+-'));) value = sign === '+' ? value + product() : value - product()
    return value
  }

  const value = sum()
  return at === source.length && Number.isFinite(value) ? value : null
}

// Rounds to at most `places` digits after the point, without trailing zeros.
export function numberText(value: number, places = 2): string {
  const rounded = Number(value.toFixed(places))
  return `${Object.is(rounded, -0) ? 0 : rounded}`.replace('-', '−')
}
