// All frames share one thread. Opened together, each stays empty until the last one is there; so they open in turn.
const waiting: (() => Promise<unknown>)[] = []
const patience = 3000 // one that doesn't open holds up nobody for longer
let isOpening = false

export function inTurn<T>(open: () => Promise<T>, first = false): Promise<T> {
  const opened = new Promise<T>((done, fail) => {
    const turn = () => open().then(done, fail)
    if (first) waiting.unshift(turn)
    else waiting.push(turn)
  })
  void next()
  return opened
}
async function next() {
  if (isOpening) return
  isOpening = true
  for (let turn; (turn = waiting.shift());)
    await Promise.race([turn(), new Promise(done => setTimeout(done, patience))])
  isOpening = false
}
