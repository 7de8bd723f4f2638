// The part of presses.test.mjs that runs in the page. It uses the controls as people do, only faster.
export function pressInPage() {
  for (const id of ['place', 'space', 'body', 'paragraph', 'time', 'sound', 'effects', 'shapes', 'masks', 'joins'])
    localStorage.setItem(`group-${id}`, 'true')

  // ---- What the page and the program tell each other
  const edits = /^stage_(batch|cursor_batch|undo|redo)$/
  const others = /^stage_(try|read|get)$/ // the page may ask this before it sends an edit
  let open = 0 // requests whose answers the page hasn't read yet
  let answers = []
  let seen = -1 // the latest revision that the page has read
  const ask = window.fetch.bind(window)
  let key
  window.fetch = async (path, options) => {
    key ??= options?.headers?.['x-key']
    const { name } = `${path}`.endsWith('/ipc/stage_document') ? JSON.parse(options.body) : {}
    const edit = edits.test(name) || `${path}`.includes('stage_import_batch')
    if (!edit && !others.test(name) && !/stage_missing_letters|stage_put_font|fonts_list/.test(path))
      return ask(path, options)
    ++open
    const answer = await ask(path, options)
    // On a busy machine, much can happen before the page has read an answer. Only then does it go on, perhaps with
    // another request.
    for (const way of ['json', 'text', 'arrayBuffer']) {
      const read = answer[way].bind(answer)
      answer[way] = async () => {
        const json = await read()
        if (edit) answers.push({ name, ok: answer.ok, json })
        setTimeout(() => {
          if (!edit && answer.ok) seen = Math.max(seen, json?.revision ?? -1)
          --open
        })
        return json
      }
    }
    return answer
  }
  const call = async (name, args) => {
    const answer = await ask(`/ipc/${name}`, {
      method: 'POST',
      headers: { 'x-key': key, 'content-type': 'application/json' },
      body: JSON.stringify(args),
    })
    if (answer.ok) return answer.headers.get('content-type').startsWith('application/json') ? answer.json() : null
    throw new Error(await answer.text())
  }
  const tool = (name, args = {}) => call('stage_document', { name, args })

  const turn = () => new Promise(done => setTimeout(done))
  async function until(true_, what = '') {
    for (const end = Date.now() + 30000; Date.now() < end; await turn()) if (true_()) return
    throw new Error(`the page never got there: ${what || true_}`)
  }
  async function answered() {
    for (let quiet = 0; quiet < 3; ++quiet) {
      await turn()
      if (open) quiet = -1
    }
  }
  const caughtUp = async revision => {
    await until(() => !open && seen >= revision)
    for (let left = 4; left--;) await turn() // the page shows what it has read
  }

  // ---- The controls
  const area = () => document.querySelector('[data-area=inspector]')
  const all = selector => [...(area()?.querySelectorAll(selector) ?? [])]
  async function reveal() {
    for (let left = 6; left--;) {
      const folded = all(
        '.group > button[aria-expanded=false], .ph .who[aria-expanded=false], [aria-label$="모두 보이기"][aria-pressed=false], .more',
      )
      if (!folded.length) return
      folded.forEach(button => button.click())
      await turn()
    }
  }
  const nameOf = element => {
    const part = element.closest('.part')?.querySelector('.who')?.textContent?.trim()
    return `${part ? `${part}, ` : ''}${element.getAttribute('aria-label') ?? element.dataset.effect}`
  }
  const menu = () => [...document.querySelectorAll('[role=menu] [role=menuitem]:not([aria-disabled=true])')]
  const keyTo = (element, key) => element.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }))
  const closeMenu = () =>
    document.querySelector('[role=menu]') && keyTo(document.querySelector('[role=menu]'), 'Escape')
  const numbers = ['-999999999', '999999999', '0', '1', '0.01', '-3', '500', '37']

  // Uses one control. The number decides between its possibilities. Returns what was done.
  async function use(control, number) {
    const name = nameOf(control)
    const pick = list => list[Math.floor(number * list.length)]
    if (control.role === 'spinbutton') {
      const value = pick(numbers)
      keyTo(control, 'Enter')
      await turn()
      const input = control.querySelector('input')
      if (!input) return null
      input.value = value
      input.dispatchEvent(new Event('input', { bubbles: true }))
      keyTo(input, 'Enter')
      return `${name} = ${value}`
    }
    control.click()
    if (control.role === 'switch' || control.dataset.effect) return name
    // It first asks what can be chosen.
    await until(() => document.querySelector('[role=menu]'), `a menu of ${name}`)
    const items = menu().filter(item => !/가져오기|그림 위에|간직|비우기/.test(item.textContent))
    if (!items.length) return (closeMenu(), null)
    const item = pick(items)
    const text = item.textContent.trim()
    item.dispatchEvent(new PointerEvent('pointerup', { bubbles: true }))
    return `${name.replace(/:.*/, '')} → ${text}`
  }
  const usable = ':not([aria-disabled=true]):not(:disabled)'
  // Choices and switches stop a film more often than numbers, of which there are more.
  const controls = () =>
    [
      all(`[role=spinbutton]${usable}`),
      all(`.select${usable}`).filter(control => !/^글꼴:/.test(control.getAttribute('aria-label'))), // those of this computer
      all(`[role=switch]${usable}`),
      all(`button[aria-label$=" 더하기"]${usable}`).filter(button => !/연결/.test(button.getAttribute('aria-label'))),
      [...document.querySelectorAll('[data-effect]')],
    ].filter(list => list.length)
  function choose(number) {
    const lists = controls()
    const at = number * lists.length
    const list = lists[Math.floor(at)]
    return list[Math.floor((at % 1) * list.length)]
  }

  const documentText = async () => {
    const { document, revision } = await tool('stage_read')
    delete document.next_id
    return { text: JSON.stringify(document), revision }
  }
  const toasts = () => [...document.querySelectorAll('.toast')]
  const clear = () => toasts().forEach(toast => toast.querySelector('[aria-label="닫기"]')?.click())

  // Presses one control and returns what happened.
  async function press(first, second) {
    await reveal()
    answers = []
    const was = seen
    const told = await use(choose(first), second)
    await answered()
    const bad = answers.find(({ ok }) => !ok)
    // An edit that changes nothing isn't a step.
    const done = answers.filter(({ ok, json }) => ok && json.revision > was)
    if (done.length) await caughtUp(done.at(-1).json.revision)
    return { told, bad: bad?.json, steps: done.length, revision: done.at(-1)?.json.revision }
  }
  const fault = error =>
    `${error?.error?.message ?? error}`.replace(/\d+(\.\d+)?/g, 'N').replace(/\b(id|layer|part|effect)-[\w-]+/g, 'ID')

  async function draws(revision) {
    const { issues } = await tool('stage_check')
    const issue = issues.find(({ severity }) => severity === 'error')
    if (issue) return issue.message
    return call('stage_still', { revision, frame: 0 }).then(
      () => null,
      error => {
        const { error: inner, message } = JSON.parse(error.message)
        return inner?.message ?? message ?? error.message
      },
    )
  }

  async function back(steps, was) {
    for (; steps > 0; --steps) {
      const before = answers.length
      document.body.dispatchEvent(
        new KeyboardEvent('keydown', { key: 'z', code: 'KeyZ', ctrlKey: true, bubbles: true }),
      )
      await until(() => answers.length > before)
      await caughtUp(answers.at(-1).json.revision ?? 0)
    }
    return (await documentText()).text === was
  }

  // The page takes back what only turns out in a picture, perhaps only in that of the viewer.
  const takenBack = () => answers.find(({ name }) => name === 'stage_undo')

  // Every finding needs a reason of its own in the page.
  const ownWords = text => /[가-힣]/.test(text) && !/이렇게 바꾸면 영상을|지원하지 않|오류|한다$|\w_\w|\w-\w/.test(text)

  window.presses = {
    async open(path) {
      closeMenu()
      const { revision } = await tool('stage_read')
      const opened = await tool('stage_open', { base_revision: revision, path, discard: true })
      await caughtUp(opened.revision)
    },
    // One press in ten stays in place for the next ones.
    async some(numbers, end) {
      const found = { presses: 0, refused: [], wrong: [] }
      let setting = null
      let was = (await documentText()).text
      for (let index = 0; index + 1 < numbers.length && Date.now() < end; index += 2) {
        clear()
        // What was selected may have gone with an undone press.
        if (!document.querySelector('[role=treeitem][aria-selected=true]')) break
        let result = { told: 'a press' }
        const tell = (list, fault) =>
          list.push({ fault, press: `${setting ? `${setting.told}, then ` : ''}${result.told}` })
        try {
          result = await press(numbers[index], numbers[index + 1])
          if (!result.told && !result.steps) continue
          ++found.presses
          let why = result.bad && fault(result.bad)
          if (result.steps) {
            why = await draws(result.revision)
            if (why) await until(takenBack, `a film that can be drawn: ${(why = fault(why))}`)
            await answered()
          }
          if (takenBack()) {
            await caughtUp(takenBack().json.revision)
            result.steps = 0
            why ??= 'the viewer failed'
          }
          if (why) {
            await turn()
            const text = toasts().at(-1)?.textContent ?? ''
            tell(found.refused, `${why} (${text})`)
            if (!ownWords(text)) tell(found.wrong, `the page doesn't say why, only "${fault(text)}": ${why}`)
          }
          if (!result.steps && (await documentText()).text !== was) {
            tell(found.wrong, 'a refused press has changed the film')
            break
          }
          if (!setting && result.steps && index % 20 === 0) {
            setting = result
            was = (await documentText()).text
          } else if (!(await back(result.steps, was))) {
            tell(found.wrong, 'undo leads to another document')
            break
          }
        } catch (error) {
          tell(found.wrong, error.message)
          break
        }
      }
      return found
    },
  }
}
