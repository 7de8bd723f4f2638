// What viewers say of a video, and what an agent made of it.

interface Opinion {
  kind: string // "칭찬", "비판", "경험" or "요청"
  text: string
  likes: number
}
export interface Comments {
  at: number
  error?: string // why they couldn't be fetched
  likes?: number | null
  views?: number | null
  total?: number | null
  fetched?: number
  top: { text: string; likes: number; reply: boolean; owner: boolean; hearted: boolean; pinned: boolean; at: number }[]
  // Agents answered it, so anything may be missing. Null: there are too few.
  analysis: {
    mood?: { positive?: number; negative?: number; neutral?: number; summary?: string }
    opinions?: Opinion[]
    corrections?: { about: string; text: string; likes: number }[]
    questions?: { question: string; answer: string; likes: number }[]
  } | null
}

export const moods = [
  ['positive', '좋음'],
  ['neutral', '보통'],
  ['negative', '나쁨'],
] as const
// Of the parts that say anything, as shares of their sum, which needn't be 100.
export function moodParts(mood: Partial<Record<(typeof moods)[number][0], number>> = {}) {
  const parts = moods.map(([key, name]) => ({ key, name, part: Math.max(0, Number(mood[key]) || 0) }))
  const whole = parts.reduce((sum, { part }) => sum + part, 0)
  return parts.filter(({ part }) => part > 0).map(each => ({ ...each, part: (each.part / whole) * 100 }))
}
