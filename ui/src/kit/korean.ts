// Returns “이름”을 or “이름”를: the ending depends on the last sound.

const object = (word: string) => {
  const last = word.match(/[\p{L}\p{N}]/gu)?.at(-1) ?? ''
  const code = last.charCodeAt(0) - 0xac00
  if (code >= 0 && code < 11172) return code % 28 ? '을' : '를'
  return /[013678lmnLMN]/.test(last) ? '을' : '를'
}
export const quoted = (name: string) => `“${name}”${object(name)}`
