// Makes films from a template: by hand on the page, and through an agent with its own text and picture. PAGE_SERVER
// names the program.
import assert from 'node:assert/strict'
import { execFileSync } from 'node:child_process'
import { join } from 'node:path'
import { before, test } from 'node:test'
import { boxOf, call, faults, page, program, shot, startPages, useTools } from './program.mjs'

before(() => startPages('/templates'))

const opened = async () => {
  await page.waitForURL(/\/editor\?project=/)
  const id = new URL(page.url()).searchParams.get('project')
  return { id, scene: await call('foundry_get_composition', { jobId: id }) }
}
const textsOf = ({ tracks }) => tracks.flatMap(({ params }) => params.text ?? params.label ?? [])

test('words, form and sound as they were chosen', async () => {
  await page.getByRole('button', { name: /앱 출시 예고/ }).click()
  await page.locator('iframe').first().waitFor({ state: 'attached' })
  const pictures = await page.locator('iframe').elementHandles()
  await page.getByLabel('제목', { exact: true }).fill('도서관이\n문을 엽니다')
  await page.getByLabel('버튼', { exact: true }).fill('')
  await page.getByRole('button', { name: '1:1', exact: true }).click()
  await page.getByRole('switch', { name: '효과음' }).click()
  // All templates stay visible while somebody types.
  for (const picture of pictures) assert.ok(await picture.evaluate(({ isConnected }) => isConnected))
  await shot('templates')
  await page.getByRole('button', { name: '8초 영상 만들기' }).click()

  const { id, scene } = await opened()
  assert.deepEqual([scene.width, scene.height, scene.total_frames], [1080, 1080, 240])
  assert.ok(textsOf(scene).includes('도서관이\n문을 엽니다'))
  assert.deepEqual(
    scene.screens.map(({ name }) => name),
    ['화면', '공개', '맺음'],
  )
  const files = await call('editor_media_list', { projectId: id })
  const named = new Set(scene.tracks.flatMap(({ params }) => params.media_id ?? params.screen ?? []))
  assert.deepEqual(new Set(files.map(({ id }) => id)), named)
  assert.deepEqual(
    scene.tracks.flatMap(({ sound }) => sound?.role ?? []),
    ['bgm'],
  )
})

test('an agent fills in what it knows', async () => {
  const tool = await useTools()
  const use = args => tool('use_template', args)
  const { templates } = await use({ action: 'list', template: 'launch' })
  assert.ok(templates[0].slots.some(({ slot, longest }) => slot === 'date' && longest))

  await assert.rejects(use({ action: 'create', template: 'launch', values: { titel: '' } }), /titel.*title/)
  const wrong = { title: '가', screen: '/nowhere/a.jpg' }
  await assert.rejects(use({ action: 'create', template: 'launch', values: wrong }), /a\.jpg/)
  // A film as a photo would be read into memory as a whole.
  const film = join(program.data, 'film.mp4')
  execFileSync('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', 'color=red:size=64x64:duration=1', film])
  await assert.rejects(use({ action: 'create', template: 'launch', values: { screen: film } }), /사진이 아닙니다/)
  await page.goto(new URL('/templates', page.url()).href)
  await program.ask({ do: 'dialog', paths: [film] })
  await page.getByRole('button', { name: '바꾸기' }).first().click()
  await page.getByText('여기에는 사진만 넣을 수 있습니다').waitFor()
  await page.getByText('보기 사진').first().waitFor()
  const projects = (await call('editor_project_list')).length

  const values = { 제목: ['새 앱이', '나옵니다'], screen: join(import.meta.dirname, 'frame.jpg'), date: '' }
  const made = await use({ action: 'create', template: 'launch', values, ratio: '16:9', title: '새 앱', brand: 'none' })
  assert.deepEqual([made.title, made.width, made.slots_with_sample], ['새 앱', 1920, ['button', 'name', 'logo']])
  const { id, scene } = await opened()
  assert.equal(made.project_id, id)
  assert.ok(textsOf(scene).includes('새 앱이\n나옵니다'))
  assert.ok(!textsOf(scene).some(text => text.includes('월')))
  assert.ok(scene.tracks.some(({ sound }) => sound?.role === 'sfx'))
  assert.equal((await call('editor_project_list')).length, projects + 1)
  await shot('templates-agent')

  // Sample pictures are cropped to their most important part, as on the page. The user's own pictures are centred.
  const cuts = async values => {
    const { project_id: jobId } = await use({
      action: 'create',
      template: 'app-story',
      values,
      music: false,
      sfx: false,
    })
    const { tracks } = await call('foundry_get_composition', { jobId })
    return tracks.filter(({ kind }) => kind === 'media').map(({ look }) => !!look?.cropL)
  }
  assert.deepEqual(await cuts({}), [true, true, true, true])
  const own = join(import.meta.dirname, 'frame.jpg')
  assert.deepEqual(await cuts({ deck: own, island: own }), [false, true, true, false])
  assert.deepEqual(faults, [])
})

test('any photo that films take is shown in its place', async () => {
  const photo = join(program.data, '사진.tiff')
  execFileSync('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', 'color=red:size=64x64', '-frames:v', '1', photo])
  await page.goto(new URL('/templates', page.url()).href)
  await program.ask({ do: 'dialog', paths: [photo] })
  await page.getByRole('button', { name: '바꾸기' }).first().click()
  await page.getByText('사진.tiff').waitFor()
  await page.locator('aside img[src^="data:image/png"]').first().waitFor()

  // A file that is dropped on a field goes there.
  const box = await boxOf(page.getByText('사진.tiff'))
  const drop = { kind: 'drop', x: box.x + 5, y: box.y + 5, paths: [join(import.meta.dirname, 'frame.jpg')] }
  await page.evaluate(drop => window.hear([['event', 'app://files', drop]]), drop)
  await page.getByText('frame.jpg').waitFor()
})
