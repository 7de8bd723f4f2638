// Saved films: their list, and the names that a film may have.
import { tool } from '../film.svelte'

export { agoText } from '../../kit/ago'

export interface SavedFilm {
  name: string
  size_bytes: number
  modified_ms: number
}

export async function savedFilms(): Promise<SavedFilm[]> {
  const films: SavedFilm[] = []
  for (let offset: number | null = 0; offset !== null;) {
    const page: { files: SavedFilm[]; next_offset: number | null } = await tool('stage_list', { offset })
    films.push(...page.files)
    offset = page.next_offset
  }
  return films.sort((a, b) => b.modified_ms - a.modified_ms)
}

export function nameFault(name: string): string | null {
  const stem = name.trim()
  if (!stem) return '이름을 적어 주세요'
  if (!/^[\p{L}\p{N} _-]+$/u.test(stem)) return '글자, 숫자, 공백, -, _만 쓸 수 있습니다'
  if (/^(con|prn|aux|nul|(com|lpt)\p{N})$/iu.test(stem)) return '쓸 수 없는 이름입니다'
  return new TextEncoder().encode(stem).length > 200 ? '이름이 너무 깁니다' : null
}
