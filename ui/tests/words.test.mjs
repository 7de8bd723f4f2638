// Changes a cut film by requests in words. The models are simulated, and one of them gives bad answers. PAGE_SERVER
// names the program.
import assert from 'node:assert/strict'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { after, before, test } from 'node:test'
import { installAgents } from '../../app/driver/agent_stand_in.mjs'
import { button, faults, page, program, shot, startPages } from './program.mjs'

const home = mkdtempSync(join(tmpdir(), 'stage-home-'))
const clip = { module_id: 'basic-text', kind: 'ui-component', layer: 2, start_frame: 0, end_frame: 120 }
const module = {
  id: 'glow',
  kind: 'ui-component',
  title: '반짝이',
  format: 'html',
  html: '<p style="opacity:{{size}}">반짝</p>',
  params_schema: [{ key: 'size', label: '밝기', field_type: 'number', default_value: '1', min: 0, max: 1, step: 0.1 }],
  motion_channels: [
    {
      key: 'size',
      group: '글',
      points: [
        { time: 0, value: '0', ease: 'linear' },
        { time: 1, value: '1', ease: 'hold' },
      ],
    },
  ],
}
const answers = (asked, reply) => ({ program: 'claude', asked, steps: [{ pause: 400 }, { reply }] })
const plays = [
  answers('지시]\n아무 말이나', { patched_node: 'x' }),
  answers('노드 JSON 설계자', { summary: '글을 크게 했습니다', patched_node: { id: '?', label: '큰 글' } }),
  answers('명령]\n인사를 둘로', {
    summary: '인사를 하나 더 넣었습니다',
    title: '두 인사',
    width: 1920,
    height: 1080,
    fps: 60,
    total_frames: 300,
    tracks: [{ id: 'second', label: '둘째', ...clip, start_frame: 200, end_frame: 300 }],
  }),
  answers('시니어 크리에이티브', module),
  { program: 'claude' },
]

before(() => startPages('/', { env: installAgents(home, { plays }, ['claude']) }))
after(() => rmSync(home, { recursive: true, force: true, maxRetries: 10 }))

async function wish(name, text) {
  await page.getByLabel(name, { exact: true }).fill(text)
  await page.keyboard.press('Enter')
}
const scene = () =>
  program.ask({
    do: 'call',
    name: 'foundry_get_composition',
    args: { jobId: new URL(page.url()).searchParams.get('project') },
  })

test('a clip, the film and a module are asked for in words', { timeout: 120000 }, async () => {
  await button('컷 편집').click()
  await button('새 영상, 가로 16:9').click()
  await page.getByRole('tab', { name: '모듈' }).click()
  await button('글').dblclick()

  // An unusable answer changes nothing, and the request stays in the field.
  await wish('클립에 바라는 것', '아무 말이나')
  await page.getByText('AI가 타임라인을 돌려주지 않았어요. 다시 시켜 주세요').waitFor()
  await shot('words-refused')
  assert.equal(await page.getByLabel('클립에 바라는 것').inputValue(), '아무 말이나')
  await wish('클립에 바라는 것', '크게')
  await page.getByText('글을 크게 했습니다').waitFor()
  await page.locator('.ins').getByText('큰 글', { exact: true }).waitFor()
  await shot('words-clip')
  await button('되돌리기').last().click()
  await page.locator('.ins').getByText('큰 글', { exact: true }).waitFor({ state: 'detached' })

  await wish('만들 모듈', '반짝이는 것')
  await page.getByText('모듈 “반짝이”를 만들었습니다').waitFor()
  await shot('words-module')
  await button('놓기').click()
  await page.locator('.ins').getByText('밝기').first().waitFor()

  await page.keyboard.press('Escape')
  await wish('영상에 바라는 것', '인사를 둘로')
  await page.getByText('인사를 하나 더 넣었습니다').waitFor()
  await shot('words-film')
  await page.keyboard.press('Control+s')
  await page.getByText('버전으로 저장했습니다').waitFor()
  const { title, tracks } = await scene()
  assert.equal(title, '두 인사')
  assert.deepEqual(
    tracks.map(({ label }) => label),
    ['둘째'],
  )
  assert.deepEqual(faults, [])
})
