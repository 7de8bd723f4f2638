// Comments on a video, and an agent's summary of them.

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
  // Comes from an agent, so anything may be missing. It is null if there are too few comments.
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
// Returns the parts with a value as fractions of their sum, which may differ from 100.
export function moodParts(mood: Partial<Record<(typeof moods)[number][0], number>> = {}) {
  const parts = moods.map(([key, name]) => ({ key, name, part: Math.max(0, Number(mood[key]) || 0) }))
  const whole = parts.reduce((sum, { part }) => sum + part, 0)
  return parts.filter(({ part }) => part > 0).map(each => ({ ...each, part: (each.part / whole) * 100 }))
}
