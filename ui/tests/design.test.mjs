// Makes a poster from scratch with keys and pointer, in a real browser on the real program. PAGE_SERVER names the
// program that serves the pages, PICTURES a folder for screenshots.
import assert from 'node:assert/strict'
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { before, test } from 'node:test'
import { fileURLToPath } from 'node:url'
import { address, boxOf, call, faults, page, program, shot, startPages } from './program.mjs'

before(() => startPages())

const press = keys => page.keyboard.press(keys)
const step = label => page.locator('.hist [aria-current=true]', { hasText: label }).waitFor()
const value = async name =>
  Number(await page.getByRole('spinbutton', { name, exact: true }).first().getAttribute('aria-valuenow'))
const layer = name => page.getByRole('treeitem', { name, exact: true })

// Positions are pixels of the canvas element.
async function at([x, y]) {
  const box = await boxOf(page.locator('[data-canvas]'))
  return [box.x + x, box.y + y]
}
async function drag(from, to, leave = () => page.mouse.up()) {
  await page.mouse.move(...(await at(from)))
  await page.mouse.down()
  await page.mouse.move(...(await at(to)), { steps: 6 })
  await leave()
}
async function pull(selector, by) {
  const box = await boxOf(page.locator(selector).first())
  await pullAt([box.x + box.width / 2, box.y + box.height / 2], by)
}
// Drags what the timeline of a frame of 4 seconds shows in a row.
async function pullTime(row, seconds, by) {
  const box = await boxOf(page.getByLabel('움직임 시간'))
  await pullAt([box.x + 16 + (seconds / 4) * (box.width - 32), box.y + row * 24 + 12], by)
}
async function pullAt([x, y], [dx, dy]) {
  await page.mouse.move(x, y)
  await page.mouse.down()
  await page.mouse.move(x + dx, y + dy, { steps: 6 })
  await page.mouse.up()
}
// Waits until the colour is visible there, since the picture follows an edit after a moment.
async function seen(place, [r, g, b]) {
  const [x, y] = await at(place)
  for (let left = 60; left > 0; left--) {
    const png = (await page.screenshot({ clip: { x, y, width: 1, height: 1 } })).toString('base64')
    const pixel = await page
      .evaluate(async png => {
        const pen = new OffscreenCanvas(1, 1).getContext('2d')
        pen.drawImage(await createImageBitmap(await (await fetch(`data:image/png;base64,${png}`)).blob()), 0, 0)
        return [...pen.getImageData(0, 0, 1, 1).data]
      }, png)
      .catch(() => null)
    if (pixel && Math.hypot(pixel[0] - r, pixel[1] - g, pixel[2] - b) < 12) return
    await page.waitForTimeout(50)
  }
  assert.fail(`not this colour at ${place}`)
}

test('small shapes among others', { timeout: 60000 }, async () => {
  await page.goto(new URL('/design', address).href)
  await page.locator('[data-canvas]').waitFor()
  await press('r')
  await drag([300, 200], [500, 300])
  await step('사각형 그리기')
  // Near an edge, it doesn't become flat.
  await press('e')
  await drag([396, 296], [405, 305])
  await step('타원 그리기')
  assert.deepEqual([await value('너비'), await value('높이')], [9, 9])
  // Its grips reach over the rectangle, which can be clicked there.
  const beside = await at([384, 284])
  await page.mouse.move(...beside)
  await page.locator('[data-canvas] .hint').waitFor()
  await page.mouse.click(...beside)
  await layer('사각형').and(page.locator('[aria-selected=true]')).waitFor()
  await press('Control+z')
  await press('Control+z')
})

test('a poster from nothing', { timeout: 180000 }, async () => {
  await page.goto(new URL('/design', address).href)
  await page.locator('[data-canvas]').waitFor()

  // Draws a frame with a background, and a moon in it.
  await press('f')
  await drag([200, 60], [600, 620])
  await step('프레임 그리기')
  await page.getByLabel('채우기 색', { exact: true }).fill('10352a')
  await press('Enter')
  await step('채우기 바꾸기')
  await press('e')
  await drag([300, 150], [460, 310])
  await step('타원 그리기')
  assert.deepEqual([await value('너비'), await value('높이')], [160, 160])
  await seen([430, 280], [217, 217, 217]) // until then, a handle of the unfinished moon may be in its middle

  // The moon snaps to the centre of the frame, and one undo step moves it back.
  await drag([380, 230], [402, 228], async () => {
    await page.locator('.guide').first().waitFor({ state: 'attached' })
    await shot('snapping')
    await page.mouse.up()
  })
  await step('옮기기')
  assert.equal(await value('위치 X'), 120)
  await press('Control+z')
  assert.equal(await value('위치 X'), 100)
  await press('Control+Shift+z')
  await seen([400, 230], [217, 217, 217])

  // Escape cancels a drag. The handles move and return together with the picture.
  await drag([400, 230], [500, 330], async () => {
    await seen([500, 330], [217, 217, 217])
    await press('Escape')
  })
  await page.mouse.up()
  assert.equal(await value('위치 X'), 120)
  await seen([400, 230], [217, 217, 217])

  // Enlarges it by a corner while keeping its proportions, rotates it, and gives it a shadow whose size is dragged and
  // typed.
  await page.keyboard.down('Shift')
  await pull('[data-grip="1,1"] rect', [40, 10])
  await page.keyboard.up('Shift')
  await step('크기 바꾸기')
  assert.deepEqual([await value('너비'), await value('높이')], [200, 200])
  await page.getByRole('button', { name: '효과 더하기' }).click()
  await page.getByRole('menuitem', { name: '그림자', exact: true }).click()
  await step('그림자 더하기')
  await page.getByRole('spinbutton', { name: '그림자 흐림' }).click()
  await page.keyboard.type('20*2')
  await press('Enter')
  assert.equal(await value('그림자 흐림'), 40)

  // Types Korean syllable by syllable, as a keyboard sends it.
  await press('t')
  await page.mouse.click(...(await at([230, 480])))
  const keyboard = await page.context().newCDPSession(page)
  for (const [parts, whole] of [
    ['ㅅ 수 숲', '숲'],
    ['ㅇ 으 의', '의'],
    ['ㅂ 바 밤', '밤'],
  ]) {
    for (const text of parts.split(' '))
      await keyboard.send('Input.imeSetComposition', { text, selectionStart: 1, selectionEnd: 1 })
    await keyboard.send('Input.insertText', { text: whole })
  }
  await layer('숲의밤').waitFor()
  await press('Home')
  await press('ArrowRight')
  await press('ArrowRight')
  await page.keyboard.type(' ')
  await layer('숲의 밤').waitFor()
  for (const keys of ['End', 'Shift+ArrowLeft', 'Shift+ArrowLeft']) await press(keys)
  await page.locator('.group button', { hasText: /^글자\s*2$/ }).waitFor()
  await shot('writing')
  // The letters get a colour of their own, and the text stays.
  await page.getByLabel('글자 색', { exact: true }).fill('ffc2ae')
  await press('Enter')
  await step('글자 색 바꾸기')
  await press('Escape')
  await press('Escape')
  await layer('숲의 밤').click()
  await page.getByRole('spinbutton', { name: '글자 크기' }).click()
  await page.keyboard.type('72')
  await press('Enter')
  assert.ok((await value('높이')) > 80)
  await page.getByLabel('채우기 색', { exact: true }).fill('f3e6d0')
  await press('Enter')

  // Fills a picture with shapes that are cut by a mask.
  await press('r')
  await drag([200, 420], [600, 620])
  await press('Shift+[')
  await press('e')
  await drag([240, 400], [560, 560])
  await press('Shift+[')
  await press('Control+m')
  await step('마스크로 쓰기')
  await shot('mask')
  await press('Control+z')
  await press('Control+z')
  await press('Control+z')
  await press('Control+z')
  await press('Control+z')

  // Animates the moon, so that it rises.
  await layer('타원').click()
  await press('Shift+m')
  const play = async () => {
    await press('Home')
    await press('Space')
    await page.waitForFunction(() => parseFloat(document.querySelector('.play .time')?.textContent) > 0.3)
    await press('Space')
  }
  // Dragging it at its only key gives it a second one.
  await page.getByRole('button', { name: '위치 X 키 넣기' }).click()
  await play()
  await pull('polygon.line', [40, 0])
  await step('옮기기')
  await pullTime(1, parseFloat(await page.locator('.play .time').first().textContent()), [120, 0])
  await step('키 옮기기')
  await press('Control+z')
  await press('Control+z')
  await press('Control+z')
  await press('Home')
  await page.getByRole('button', { name: '움직임 더하기' }).first().click()
  await page.getByRole('menuitem', { name: '떠오르기' }).click()
  await step('떠오르기 더하기')
  await page
    .getByRole('button', { name: /떠오르기$/ })
    .last()
    .waitFor()
  await pullTime(0, 0.5, [120, 0])
  await step('움직임 옮기기')
  await play()
  await shot('motion')

  // Several layers get a movement together.
  await layer('타원').click()
  await layer('숲의 밤').click({ modifiers: ['Control'] })
  await page.locator('.tl').getByRole('button', { name: '움직임 더하기' }).click()
  await page.getByRole('menuitem', { name: '나타나기' }).click()
  for (const name of ['타원', '숲의 밤']) {
    await layer(name).click()
    await page.getByRole('button', { name: '나타나기', exact: true }).waitFor()
  }
  await press('Control+z')
  await press('Shift+m')

  // Copies it, aligns the copies and changes their order.
  await layer('프레임').click()
  await press('Control+d')
  assert.equal(await layer('프레임').count(), 2)
  await press('Shift+1')
  await shot('poster')
  assert.deepEqual(faults, [])
})

// Tests the gallery, and changes to files while they are open.
test('designs are kept, found again and never lost', { timeout: 180000 }, async () => {
  const card = name => page.getByRole('link', { name, exact: true })
  const said = text => page.locator('.toast', { hasText: text }).waitFor()

  // Imports a picture, which fills the visible frame.
  await program.ask({
    do: 'dialog',
    paths: [fileURLToPath(new URL('../../examples/film/media/lake.webp', import.meta.url))],
  })
  await press('Control+i')
  await step('그림 넣기')
  await layer('lake').waitFor()

  await press('Control+s')
  await page.getByLabel('디자인 이름').fill('여름밤')
  await press('Enter')
  await page.getByRole('button', { name: '여름밤', exact: true }).waitFor()
  for (let left = 100; !(await call('design_files_list'))[0].hasThumbnail; left--) {
    assert.ok(left, 'no thumbnail')
    await page.waitForTimeout(50)
  }

  // Asks about unsaved work before another design is opened.
  await press('Control+d')
  await page.getByRole('button', { name: '여름밤, 저장하지 않은 변경' }).click()
  await page.getByRole('menuitem', { name: '새 디자인' }).click()
  await page.getByRole('dialog', { name: '저장할까요?' }).getByRole('button', { name: '취소' }).click()

  // Somebody else has written the file in the meantime. It must not be overwritten without asking.
  await call('design_files_rename', { from: '여름밤', to: '다른 이름' })
  await press('Control+s')
  await page.getByRole('dialog', { name: '파일이 바뀌었습니다' }).getByRole('button', { name: '다른 이름으로' }).click()
  await page.getByLabel('디자인 이름').fill('다른 이름')
  await press('Enter')
  await page.getByText('같은 이름의 디자인이 있습니다').waitFor()
  await page.getByLabel('디자인 이름').fill('둘째')
  await press('Enter')
  await page.getByRole('button', { name: '둘째', exact: true }).waitFor()

  // A reloaded page continues where it was, and layers that were folded stay so.
  await page.getByRole('treeitem', { expanded: true }).first().click()
  await press('ArrowLeft')
  await page.reload()
  await page.getByRole('treeitem', { expanded: false }).first().click()
  await press('ArrowRight')
  await layer('lake').first().waitFor()

  await page.goto(new URL('/design/gallery', address).href)
  await card('둘째').waitFor()
  await card('다른 이름').locator('img').waitFor()
  await shot('gallery')
  await card('다른 이름').focus()
  await press('F2')
  await page.getByLabel('이름', { exact: true }).fill('첫째')
  await press('Enter')
  await card('첫째').waitFor()
  await card('첫째').click({ button: 'right' })
  await page.getByRole('menuitem', { name: '복제' }).click()
  await card('첫째 사본').waitFor()
  const idOf = name => JSON.parse(readFileSync(join(program.data, 'design-projects', `${name}.design.json`), 'utf8')).id
  assert.equal(new Set(['첫째', '첫째 사본', '둘째'].map(idOf)).size, 3)
  await card('첫째').click({ modifiers: ['Control'] })
  await card('첫째 사본').click()
  await shot('gallery-selected')
  await page.getByRole('button', { name: '휴지통으로' }).click()
  await said('디자인 2개를 휴지통에 넣었습니다')
  await page.getByRole('button', { name: /^휴지통 ?2$/ }).click()
  await page.getByRole('button', { name: '되살리기' }).first().click()
  await said('되살렸습니다')
  await shot('gallery-trash')
  await page.getByRole('button', { name: '비우기' }).click()
  await page.getByRole('dialog').getByRole('button', { name: '비우기' }).click()
  await page.getByText('휴지통이 비어 있습니다').waitFor()
  assert.equal((await call('design_files_list')).length, 2)
  await press('Escape')
  await card('둘째').click()
  await layer('lake').first().waitFor()

  // Exports a picture to the place that the user chooses.
  const target = join(program.data, 'poster.png')
  await program.ask({ do: 'dialog', paths: [target] })
  await press('Control+Shift+e')
  await page.getByRole('dialog', { name: '내보내기' }).getByRole('button', { name: '내보내기' }).click()
  await page.getByRole('dialog', { name: '내보내기' }).waitFor({ state: 'hidden' })
  assert.equal(readFileSync(target).subarray(1, 4).toString(), 'PNG')
  assert.deepEqual(faults, [])
})

// Sends a design to the film, changes it on both sides, and sends it again.
test('a poster goes to the film twice', { timeout: 180000 }, async () => {
  const stage = (name, args = {}) => program.ask({ do: 'call', name: 'stage_document', args: { name, args } })
  const moon = async () =>
    (await stage('stage_read')).document.artboards
      .flatMap(board => board.layers ?? [])
      .find(layer => layer.name === '달')
  const send = async () => {
    await page.getByRole('button', { name: '영상으로', exact: true }).click()
    const dialog = page.getByRole('dialog', { name: '영상으로 보내기' })
    await dialog.getByRole('button', { name: '보내기', exact: true }).and(page.locator(':enabled')).waitFor()
    return dialog
  }
  const sent = async dialog => {
    await dialog.getByRole('button', { name: '보내기', exact: true }).click()
    await page.locator('.toast', { hasText: '장면에 보냈습니다' }).last().waitFor()
    await dialog.waitFor({ state: 'hidden' })
  }

  await page.getByRole('treeitem', { name: '타원' }).last().click()
  await press('F2')
  await page.getByLabel('이름', { exact: true }).fill('달')
  await press('Enter')
  await layer('프레임').last().click()
  let dialog = await send()
  await dialog.getByText(/새 레이어 \d+개/).waitFor()
  await shot('send')
  await sent(dialog)
  const first = await moon()
  assert.ok(first, 'no moon in the film')

  // The film moves it. The design moves it too and changes its size.
  const { revision } = await stage('stage_read')
  await stage('stage_batch', {
    base_revision: revision,
    label: '달 옮기기',
    commands: [{ op: 'set_prop', path: { target: first.id, prop: 'position.x' }, value: 50 }],
  })
  await layer('달').last().click()
  await page.getByRole('spinbutton', { name: '위치 X' }).click()
  await page.keyboard.type('10')
  await press('Enter')
  await step('위치 바꾸기')
  await layer('프레임').last().click()
  dialog = await send()
  await dialog.getByText('양쪽에서 바꾼 칸 1개').waitFor()
  await dialog.getByRole('radio').first().click()
  await shot('send-conflict')
  await sent(dialog)
  const second = await moon()
  assert.equal(second.id, first.id)
  assert.notEqual(second.props['position.x'], 50)

  // Exports its animation as a film.
  const target = join(program.data, 'poster.mp4')
  await program.ask({ do: 'dialog', paths: [target] })
  await press('Control+Shift+e')
  dialog = page.getByRole('dialog', { name: '내보내기' })
  await dialog.getByRole('button', { name: '영상', exact: true }).click()
  await dialog.getByRole('button', { name: '1배' }).click()
  await shot('export-film')
  await dialog.getByRole('button', { name: '내보내기' }).click()
  await page.locator('.toast', { hasText: 'poster.mp4' }).waitFor({ timeout: 90000 })
  assert.equal(readFileSync(target).subarray(4, 8).toString(), 'ftyp')
  assert.deepEqual(faults, [])
})

// Tests what the program asks the page on behalf of agents.
test('agents work on the open design', { timeout: 60000 }, async () => {
  const replies = new Map()
  await page.route('**/ipc/editor_mcp_rpc_reply', route => {
    const { reqId, ...reply } = route.request().postDataJSON()
    replies.get(reqId)?.(reply)
    return route.fulfill({ json: null })
  })
  let number = 0
  const ask = async (name, args = {}) => {
    const id = `test-${number++}`
    const reply = new Promise(done => replies.set(id, done))
    await page.evaluate(
      ([id, params]) => window.hear([['event', 'editor-mcp://rpc', { action: 'design_tool', params, req_id: id }]]),
      [id, { name, args, expires: Date.now() + 24000, source: null }],
    )
    return reply
  }
  const tool = async (name, args) => {
    const { ok, data, error } = await ask(name, args)
    assert.ok(ok, `${name}: ${error}`)
    return data
  }

  const { revision } = await tool('design_summary')
  const { created, revision: after } = await tool('design_cursor', {
    base_revision: revision,
    steps: [
      {
        tool: 'frame',
        points: [
          [2000, 0],
          [2400, 300],
        ],
      },
      {
        tool: 'star',
        points: [
          [2100, 50],
          [2200, 150],
        ],
      },
    ],
  })
  const star = created.at(-1)
  const moved = await tool('design_batch', {
    base_revision: after,
    commands: [{ op: 'set', ids: [star], props: { name: '별 하나', fills: [{ kind: 'solid', color: '#ffcc00ff' }] } }],
  })
  await page.getByLabel('레이어 찾기').fill('별 하')
  await layer('별 하나').waitFor()
  await page.getByLabel('레이어 찾기').fill('')
  await page.locator('.hist [aria-current=true] .i').waitFor() // differs from the user's steps
  const moves = await tool('design_motion', {
    base_revision: moved.revision,
    id: star,
    edit: { type: 'preset', style: 'Rotation', duration: 1 },
  })
  assert.equal((await tool('design_get_motion_context', { id: star })).motion.presets.length, 1)
  for (const [name, args] of [
    ['design_read', {}],
    ['design_get', { id: star }],
    ['design_find', { name: '별' }],
    ['design_list', {}],
    ['design_help', {}],
    ['design_to_editor', { nodeIds: [star] }],
  ])
    await tool(name, args)
  const undone = await tool('design_undo', { base_revision: moves.revision })
  const redone = await tool('design_redo', { base_revision: undone.revision })
  assert.match((await ask('design_undo', { base_revision: revision })).error, /stale_revision/)

  // The settings of the film are filled in, and the user decides.
  const frame = created[0]
  assert.equal(
    (await tool('design_export_video', { base_revision: redone.revision, id: frame, fps: 24 })).status,
    'awaiting_confirmation',
  )
  const dialog = page.getByRole('dialog', { name: '내보내기' })
  await dialog.getByRole('button', { name: '24', exact: true, pressed: true }).waitFor()
  await press('Escape')
  await dialog.waitFor({ state: 'hidden' })
  assert.deepEqual(faults, [])
})
