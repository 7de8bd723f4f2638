// Reads durations as people write them: "2시간 30분", "45 min", "한 시간", "이틀".
const units: [RegExp, number][] = [
  [/^(초|s)/i, 1],
  [/^(분|m(?!o))/i, 60],
  [/^(시간|h)/i, 3600],
  [/^(일|날|d)/i, 86400],
  [/^(주|w)/i, 7 * 86400],
  [/^(달|개월|mo)/i, 30 * 86400],
  [/^(년|해|y)/i, 365 * 86400],
]

const counts = ['한', '두', '세', '네', '다섯', '여섯', '일곱', '여덟', '아홉', '열']
const counted = new RegExp(`(${counts.join('|')})(?=\\s*(초|분|시간|주|달|해))`, 'g')
const days = ['하루', '이틀', '사흘', '나흘', '닷새', '엿새', '이레', '여드레', '아흐레', '열흘']
const withDigits = (said: string) =>
  days.includes(said.trim())
    ? `${days.indexOf(said.trim()) + 1}일`
    : said.replace(counted, count => `${counts.indexOf(count) + 1}`)

// Returns NaN if the text isn't a duration.
export function secondsIn(said: string): number {
  const parts = [...withDigits(said).matchAll(/(\d[\d,.]*)\s*([^\d\s]+)/g)]
  if (!parts.length) return NaN
  return parts.reduce((sum, [, count = '', unit = '']) => {
    const seconds = units.find(([name]) => name.test(unit))?.[1] ?? NaN
    return sum + Number(count.replaceAll(',', '')) * seconds
  }, 0)
}
