// Limits the time of foreign scripts. Their loops and functions call `goOn`, which throws an error when it is over.
export function limitBy(clock: () => number) {
  // The time is checked at every call, or at every eighth while they are fast. Any of them may suddenly take half a second.
  let until = 0,
    looked = 0,
    stride = 1,
    left = 1
  let stopped = false // from then on every loop ends, even if the script catches the error
  // The share of the patience that scripts get. It shrinks whenever one is stopped, since it may begin anew with each
  // picture.
  let trust = 1

  return {
    begin(patience: number) {
      trust = stopped ? Math.max(trust / 2, 0.1) : Math.min(trust * 1.01, 1)
      until = clock() + patience * trust
      stopped = false
    },
    goOn() {
      if (!stopped && --left) return
      const now = clock()
      left = stride = now - looked < 2 ? Math.min(stride * 2, 8) : 1
      looked = now
      stopped ||= now >= until
      if (stopped) throw new Error('스크립트가 끝나지 않습니다')
    },
    ranTooLong: () => stopped,
  }
}
