// The design page in the program's own window, with real keys and a real pointer. The picture is drawn below the
// transparent page. APP_DRIVER names the program.
import assert from 'node:assert/strict'
import { execFileSync } from 'node:child_process'
import { join } from 'node:path'
import { before, test } from 'node:test'
import { setTimeout as sleep } from 'node:timers/promises'
import { middleClick, program, run, startWindow, until } from './program.mjs'

before(() => startWindow({ size: '1440x900' }))

const keys = text => program.ask({ do: 'key', keys: text })
const step = label => until(`document.querySelector('.hist [aria-current=true]')?.innerText.includes('${label}')`)
const tool = async (key, id) => {
  await keys(key)
  await until(`document.querySelector('[data-action=${id}]').ariaPressed === 'true'`)
}
let corner
const at = ([x, y]) => [corner[0] + x, corner[1] + y]
const drag = (from, to) =>
  program.ask({
    do: 'pointer',
    steps: [[...at(from), 'down'], at([(from[0] + to[0]) / 2, (from[1] + to[1]) / 2]), at(to), [...at(to), 'up']],
  })
// Takes a screenshot of the page together with the picture.
async function seen(place, color, seconds = 20) {
  const [x, y] = at(place).map(Math.round)
  const out = join(program.data, 'now.png')
  for (let left = seconds * 5; left > 0; --left) {
    await program.ask({ do: 'picture', out })
    const pixel = execFileSync('ffmpeg', [
      '-v',
      'error',
      '-i',
      out,
      '-vf',
      `crop=1:1:${x}:${y}`,
      '-f',
      'rawvideo',
      '-pix_fmt',
      'rgb24',
      '-',
    ])
    if (Math.hypot(...color.map((value, at) => value - pixel[at])) < 12) return
    await sleep(200)
  }
  assert.fail(`not this colour at ${place}`)
}

test('a drawing in the window', { timeout: 180000 }, async () => {
  await until('window.hear && document.body.innerText.length > 20')
  await run(`document.querySelector('a[href="/design/gallery"]').click()`)
  await until(`[...document.querySelectorAll('button')].find(each => each.innerText.includes('새 디자인'))`)
  await run(`[...document.querySelectorAll('button')].find(each => each.innerText.includes('새 디자인')).click()`)
  corner = await until(
    `(() => { const box = document.querySelector('[data-canvas]')?.getBoundingClientRect(); return box?.width && [box.x, box.y] })()`,
  )

  await tool('f', 'frame')
  await drag([200, 60], [600, 620])
  await step('프레임')
  await tool('e', 'ellipse')
  await drag([300, 150], [460, 310])
  await step('타원')
  await seen([380, 250], [217, 217, 217])
  await seen([500, 400], [255, 255, 255])

  // The picture moves together with its handles.
  await drag([380, 230], [440, 330])
  await step('옮기기')
  await seen([440, 380], [217, 217, 217])
  await seen([330, 200], [255, 255, 255])

  await tool('t', 'text')
  await program.ask({
    do: 'pointer',
    steps: [
      [...at([240, 500]), 'down'],
      [...at([240, 500]), 'up'],
    ],
  })
  await until(`document.activeElement.matches('textarea')`)
  for (const letter of 'forest') await keys(letter)
  await until(`[...document.querySelectorAll('[role=treeitem]')].some(each => each.innerText.includes('forest'))`)
  // Pressing in a panel doesn't take the focus from the text, and the next tool draws at once.
  const press = async selector => {
    const [x, y] = await until(
      `(({ x, y, width, height }) => [x + width / 2, y + height / 2])(document.querySelector('${selector}').getBoundingClientRect())`,
    )
    await program.ask({
      do: 'pointer',
      steps: [
        [x, y, 'down'],
        [x, y, 'up'],
      ],
    })
  }
  await press('[aria-label="가운데"]')
  await step('정렬 바꾸기')
  await until(`document.activeElement.matches('textarea')`)
  await keys('s')
  await until(`[...document.querySelectorAll('[role=treeitem]')].some(each => each.innerText.includes('forests'))`)
  await press('[data-action=rectangle]')
  await drag([240, 520], [300, 560])
  await step('사각형')
  for (const before of ['글 바꾸기', '정렬 바꾸기', '글 쓰기', '옮기기']) {
    await keys('Control+z')
    await step(before)
  }

  // The middle button only moves the canvas, even if there is something to paste.
  await keys('Control+a')
  await keys('Control+c')
  await program.ask({ do: 'pointer', steps: [at([500, 400])] })
  middleClick()
  await sleep(300)
  await step('옮기기')
  await keys('Control+v')
  await step('붙이기')

  // Keys apply to the colour that is open: Delete removes a step of its gradient, not the shape.
  const stops = count => until(`document.querySelectorAll('.stops button').length === ${count}`)
  await press('.swatch')
  await press('[aria-label=칠] button:nth-child(2)')
  await press('.steps .ramp')
  await stops(3)
  await press('.stops button:nth-child(2)')
  await keys('Delete')
  await stops(2)
  await keys('Control+z')
  await stops(3)
  await keys('Escape')

  // Typed text can be undone in every field.
  await press('[placeholder="이름, 글"]')
  for (const [key, text] of [
    ['a', 'a'],
    ['Control+z', ''],
    ['Control+Shift+z', 'a'],
    ['BackSpace', ''],
    ['Control+z', 'a'],
  ]) {
    await keys(key)
    await until(`document.activeElement.value === '${text}'`)
  }
})
