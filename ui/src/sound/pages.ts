// The sound pages, in the order of their tabs.
import type { Kind } from './sounds'

export const pages: [path: string, name: string, kind?: Kind][] = [
  ['/sound', '전체'],
  ['/sound/sfx', '효과음', 'sfx'],
  ['/sound/bgm', '음악', 'bgm'],
  ['/sound/voice', '목소리', 'voice'],
  ['/sound/pairs', '짝'],
  ['/sound/connect', '연결'],
]
export const pageOf = (kind: Kind) => pages.find(page => page[2] === kind)?.[0]
