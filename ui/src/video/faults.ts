// Explains errors in a sentence that says what to do. The programs' own messages are kept for those who can use them.

import { floating } from '../kit/floating/floating.svelte'
import { failureMarks, knownTexts } from '../native/commands'
import { refusal } from '../native/errors'

export interface Fault {
  doing: string // what went wrong
  say: string
  details: string // empty: the sentence is sufficient
}

// The errors and notes that the program lists, also where they are part of a longer text. Videos keep them as texts.
export type Known = keyof typeof knownTexts
export const codeOf = (text: string) =>
  (Object.keys(knownTexts) as Known[]).find(code => text.includes(knownTexts[code]))

export const notes = {
  isFailure: (note: string) => failureMarks.some(mark => note.includes(mark)),
  isUnheard: (note: string) => ['no_recogniser', 'no_speech_model'].includes(codeOf(note) ?? ''),
  lacksTool: (note: string) => codeOf(note) === 'no_similar_tool',
}
// What to do on Debian. If it is empty, the text itself says enough.
const advice: Record<Known, string> = {
  no_agent: '영상을 읽을 에이전트가 없습니다. 하나를 설치하고 로그인하세요',
  no_yt_dlp: '주소로 영상을 받으려면 yt-dlp가 있어야 합니다. 터미널에서 pipx install yt-dlp 로 갖추세요',
  no_ffmpeg: '영상을 읽으려면 ffmpeg가 있어야 합니다. 터미널에서 sudo apt install ffmpeg 로 갖추세요',
  no_recogniser: '말을 받아 적는 프로그램이 빠져 있습니다. 이 프로그램을 다시 설치하세요',
  no_python: '파이썬이 없습니다. 터미널에서 sudo apt install python3-venv 로 갖춘 뒤 다시 하세요',
  no_speech_model: '',
  no_similar_tool: '',
}
// The first matching row of each list is used.
type Reasons = [RegExp, string][]
const everywhere: Reasons = [
  [/No space left|ENOSPC/, '디스크가 가득 찼습니다. "준비"에서 디스크를 비우고 다시 하세요'],
  [
    /urlopen error|Errno -[235]\b|Name or service not known|name resolution|Could(n't| not) resolve|ENOTFOUND|EAI_AGAIN|Network is unreachable|No route to host/i,
    '인터넷에 연결되지 않았습니다. 연결을 살핀 뒤 다시 하세요',
  ],
  [
    /ensurepip|python3(\.\d+)?-venv|No module named pip/,
    '파이썬 환경을 만들 수 없습니다. 터미널에서 sudo apt install python3-venv 로 갖춘 뒤 다시 하세요',
  ],
]
const atAgents: Reasons = [
  [
    /usage limit|limit reached|hit your limit|quota|rate.?limit|too many requests|429/i,
    '에이전트의 사용량을 다 썼습니다. 다른 계정을 더하거나 풀린 뒤에 다시 하세요',
  ],
  [
    /not logged in|please (log|sign) ?in|\/login|authenticat|unauthorized|invalid api key|401/i,
    '에이전트에 로그인되어 있지 않습니다. 설정의 에이전트 계정에서 로그인한 뒤 다시 하세요',
  ],
]
const atSites: Reasons = [
  [
    /Sign in to confirm|login required|log in|rate-limit|HTTP Error 4(01|29)|Private video|members-only/i,
    '로그인해야 볼 수 있는 영상입니다. "준비"에서 로그인한 브라우저를 고르고 다시 하세요',
  ],
  [/HTTP Error 4(?!03)\d\d|unavailable|has been removed/i, '그 주소에는 볼 수 있는 영상이 없습니다. 주소를 확인하세요'],
  [
    /is older than|Signature extraction|nsig extraction|HTTP Error 403|Requested format is not available/,
    '이 사이트를 읽기에는 yt-dlp가 오래되었습니다. 터미널에서 pipx install --force yt-dlp 로 새로 받으세요',
  ],
  [/Unsupported URL|No video|no formats/i, '이 주소에서는 영상을 찾지 못했습니다. 영상이 있는 쪽의 주소를 넣으세요'],
  [/HTTP Error 5\d\d|timed out|timeout|Connection (refused|reset)/i, '사이트가 답하지 않습니다. 잠시 뒤 다시 하세요'],
]

// Finds the start of a program's own message: on the next line, or after a colon if it is in another language. Paths
// don't count.
const raw = /\n|: (?!\/)(?=[^]*[A-Za-z]{3,} [a-z]{2,})/

export function explain(text: string): Fault {
  const whole = text.trim()
  const known = codeOf(whole)
  if (known) return { doing: '', say: advice[known] || whole, details: '' }
  const at = whole.search(raw)
  if (at < 0) return { doing: '', say: whole, details: '' }
  const doing = whole.slice(0, at).replace(/ 실패$/, '에 실패했습니다')
  const reasons = [...everywhere, ...(whole.includes(' CLI ') ? atAgents : atSites)]
  const reason = reasons.find(([words]) => words.test(whole))?.[1]
  const told = doing.endsWith('.') ? doing : `${doing}. 잠시 뒤 다시 해 보세요`
  return { doing, say: reason ?? told, details: whole }
}

// Combines steps that failed for the same reason.
export function explainAll(texts: string[]): Fault[] {
  const told = new Map<string, Fault>()
  for (const fault of texts.map(explain)) {
    const same = told.get(fault.say)
    const join = (key: 'doing' | 'details', between: string) => `${same![key]}${between}${fault[key]}`
    told.set(fault.say, same ? { ...same, doing: join('doing', ', '), details: join('details', '\n') } : fault)
  }
  return [...told.values()]
}

export function complain(failure: unknown) {
  const { say, details } = explain(refusal(failure).message)
  floating.complain(say, details ? { name: '자세히', run: () => floating.complain(details) } : undefined)
}
