// Errors of commands come in four forms: a sentence, a sentence that is JSON, {error: {code, message}, hint}, and
// {code, message, hint, detail}. Pages only use one.

export class Refusal extends Error {
  constructor(
    readonly code: string,
    message: string,
    readonly hint = '',
    readonly detail: unknown = null, // what the program said, if the message is put differently for users
  ) {
    super(message)
  }
  // Somebody else has changed the film meanwhile. Read it and try again.
  get stale() {
    return this.code === 'stale_revision'
  }
}

// The desktop's keyring reports errors in English, without saying what to do.
const keyring = /^(Platform secure storage failure|Couldn't access platform secure storage): /
const keyringText = (fault: string) =>
  fault.endsWith('locked')
    ? '키링이 잠겨 있습니다. 잠금을 풀고 다시 하세요'
    : '키를 안전하게 둘 키링을 쓸 수 없습니다. gnome-keyring 패키지를 설치하고 컴퓨터에 다시 로그인하세요'

// The system also reports faults of drives in English, as do programs like ffmpeg.
const drives: [RegExp, string][] = [
  [/No space left on device|Disk quota exceeded/, '디스크에 빈 공간이 없습니다. 자리를 만들고 다시 하세요'],
  [/Read-only file system/, '이 디스크는 읽기만 됩니다. 쓸 수 있게 한 뒤 다시 하세요'],
  [/Permission denied/, '이 파일이나 폴더에 접근할 권한이 없습니다'],
]
const plain = (message: string) => drives.find(([words]) => words.test(message))?.[1] ?? message

const text = (value: unknown) => (typeof value === 'string' ? value : '')

export function refusal(failure: unknown): Refusal {
  if (failure instanceof Refusal) return failure
  if (failure instanceof Error) return new Refusal('page', failure.message)
  if (typeof failure === 'string') {
    if (keyring.test(failure)) return new Refusal('keyring', keyringText(failure), '', failure)
    if (!failure.startsWith('{')) return new Refusal('', plain(failure), '', failure)
    try {
      return refusal(JSON.parse(failure))
    } catch {
      return new Refusal('', failure)
    }
  }
  const outer = (failure ?? {}) as Record<string, unknown>
  const inner = (typeof outer.error === 'object' && outer.error ? outer.error : outer) as Record<string, unknown>
  // In a batch, the index of the faulty edit is outside of its error.
  const detail = inner.detail ?? (outer.index === undefined ? inner : { ...inner, index: outer.index })
  return new Refusal(
    text(inner.code),
    plain(text(inner.message)) || '알 수 없는 문제가 생겼습니다',
    text(outer.hint),
    detail,
  )
}
