// Opens frames one after the other. They all share one thread, so if they were opened together, each would stay empty
// until the last one is ready.
const waiting: (() => Promise<unknown>)[] = []
const patience = 3000 // how many ms a frame that doesn't open can delay the others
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
