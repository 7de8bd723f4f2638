// Reads durations as people write them: "2시간 30분", "45 min".
const units: [RegExp, number][] = [
  [/^(초|s)/i, 1],
  [/^(분|m(?!o))/i, 60],
  [/^(시간|h)/i, 3600],
  [/^(일|날|d)/i, 86400],
  [/^(주|w)/i, 7 * 86400],
  [/^(달|개월|mo)/i, 30 * 86400],
  [/^(년|해|y)/i, 365 * 86400],
]

// Returns NaN if the text isn't a duration.
export function secondsIn(said: string): number {
  const parts = [...said.matchAll(/(\d[\d,.]*)\s*([^\d\s]+)/g)]
  if (!parts.length) return NaN
  return parts.reduce((sum, [, count = '', unit = '']) => {
    const seconds = units.find(([name]) => name.test(unit))?.[1] ?? NaN
    return sum + Number(count.replaceAll(',', '')) * seconds
  }, 0)
}
