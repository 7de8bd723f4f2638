// Collects reels in a window that shows their site. Here it is a page that tries to access the program and reports what
// it found as captions of its pictures.
import assert from 'node:assert/strict'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { after, test } from 'node:test'
import { startService } from './services.mjs'
import { startDisplay, startProgram } from './start.mjs'

const page = `<!doctype html><meta charset=utf-8><body><a href="/reel/Reel_one/?a"><img></a><a href="/name/reels/"></a><script>
const addresses = ['app://localhost/', 'app://localhost/command/video_jobs', 'asset://localhost/etc/passwd',
  'stage://localhost/frame', 'file:///etc/passwd']
const reach = address => fetch(address, { method: address.startsWith('app') ? 'POST' : 'GET' })
  .then(() => 'open', () => 'closed')
Promise.all(addresses.map(reach)).then(found => {
  document.querySelector('img').alt = ['찾음', ...found, typeof pageHost].join(' ')
  const press = () => {
    const button = document.getElementById('mivex-ig-import-btn')
    if (button && !button.disabled) button.click()
    else setTimeout(press, 50)
  }
  press()
})
</script>`

const folder = mkdtempSync(join(tmpdir(), 'stage-site-'))
const stops = [() => rmSync(folder, { recursive: true, force: true, maxRetries: 10 })]
after(() => stops.reverse().forEach(stop => stop()))

test('reels come from a window that reaches nothing of ours', { timeout: 120_000 }, async () => {
  const site = await startService()
  const display = await startDisplay('1600x1000')
  site.answers.set('GET /name/reels/', [200, page])
  const program = await startProgram(process.env.APP_DRIVER, ['--reels', site.address], display.env)
  stops.push(site.stop, display.stop, program.stop)
  const call = (name, args) => program.ask({ do: 'call', name, args })

  const input = 'https://www.instagram.com/name/reels/'
  const channel = await call('video_channel_fetch', { input })
  assert.deepEqual([channel.id, channel.title], ['https://www.instagram.com/name', '@name · Instagram Reels'])
  assert.deepEqual(
    channel.videos.map(video => [video.video_id, video.title, video.kind]),
    [['Reel_one', '찾음 closed closed closed closed closed undefined', 'short']],
  )
  assert.equal((await call('video_channels')).length, 1)
})
