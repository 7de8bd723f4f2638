// How the library works on videos, from their address to what it learns from them: for each kind of video, with the
// program killed halfway, and with malicious sources. yt-dlp and ffmpeg are real. The speech model and the agents are
// simulated.
import assert from 'node:assert/strict'
import { execFileSync } from 'node:child_process'
import {
  copyFileSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { after, before, test } from 'node:test'
import { setTimeout as sleep } from 'node:timers/promises'
import { installAgents } from '../../app/driver/agent_stand_in.mjs'
import { placeModel, startService } from './services.mjs'
import { startProgram } from './start.mjs'
import { datasets, records, videoAnswers } from './video-answers.mjs'

const folder = mkdtempSync(join(tmpdir(), 'stage-videos-'))
const film = join(folder, 'film.mp4')
const libraries = []
let site

before(async () => {
  const voice = join(folder, 'voice.wav')
  execFileSync('espeak-ng', [
    '-v',
    'ko',
    '-w',
    voice,
    '오늘은 김치찌개를 끓입니다. 김치와 돼지고기를 볶다가 물을 붓고 십 분 더 끓입니다.',
  ])
  const picture = ['-f', 'lavfi', '-i', 'testsrc=s=640x360:r=30:d=6', '-i', voice, '-af', 'apad', '-t', '6']
  execFileSync('ffmpeg', ['-v', 'error', ...picture, '-pix_fmt', 'yuv420p', film])
  site = await startService()
  for (const method of ['GET', 'HEAD']) site.answers.set(`${method} /film.mp4`, [200, readFileSync(film)])
})
after(() => {
  for (const library of libraries) library.program?.stop()
  site.stop()
  rmSync(folder, { recursive: true, force: true, maxRetries: 10 })
})

const heard = [
  [0.2, 2.5, '오늘은 김치찌게를 끓입니다'],
  [2.5, 4.5, '십 분 더 끓입니다'],
]
const hears = { program: 'whisper-cli', heard }
// Starts a library of its own, whose tools do what `plays` says.
async function openLibrary(plays) {
  const home = mkdtempSync(join(folder, 'home-'))
  const env = installAgents(home, { plays: [...plays, hears, { program: 'claude' }] }, ['claude', 'whisper-cli'])
  const data = join(home, 'data')
  placeModel(data)
  const library = {
    home,
    data,
    async start() {
      library.program = await startProgram(process.env.APP_DRIVER, ['--no-window'], env, data)
    },
    call: (name, args = {}) => library.program.ask({ do: 'call', name, args }),
    // Waits until `ready` is true for the jobs.
    async jobs(ready = jobs => jobs.every(job => job.done)) {
      for (const end = Date.now() + 120_000; ; await sleep(50)) {
        const jobs = await library.call('video_jobs')
        if (ready(jobs)) return jobs
        assert.ok(Date.now() < end, `still: ${jobs.map(job => `${job.label} (${job.enrich_label})`)}`)
      }
    },
    learned: id =>
      JSON.parse(
        execFileSync('python3', [
          '-c',
          'import sqlite3, sys; print(sqlite3.connect(sys.argv[1]).execute("SELECT data FROM video_enrich WHERE job_id = ?", (sys.argv[2],)).fetchone()[0])',
          join(data, 'mivex.db'),
          id,
        ]),
      ),
  }
  libraries.push(library)
  await library.start()
  return library
}

test('videos of each kind are read to their end', async () => {
  const corrects = {
    program: 'claude',
    asked: '잘못 들은 말과 오타',
    // The second line isn't about this video.
    steps: [
      {
        reply: {
          corrections: [
            { idx: 0, fixed: '오늘은 김치찌개를 끓입니다', reason: '오타', sure: true },
            { idx: 77, fixed: '남의 줄', reason: '', sure: true },
          ],
        },
      },
    ],
  }
  const tells = {
    program: 'claude',
    asked: '지식 자료로만 대화하는',
    steps: [{ reply: { answer: '두부는 마지막에 넣어요.\n[[이어질 질문]]\n김치는 얼마나 볶아요?' } }],
  }
  const library = await openLibrary([corrects, tells, ...videoAnswers])
  const keys = { food: 'recipe', cine: 'video_analysis', skill: 'skill', motion: 'motion', tech: 'tech' }
  const ids = {}
  for (const domain of Object.keys(datasets)) {
    const sources = [`${site.address}/film.mp4?${domain}`]
    ;[ids[domain]] = await library.call('video_analyze_many', { sources, domain, tags: ['#집밥', '집밥'] })
  }
  for (const job of await library.jobs()) {
    assert.deepEqual([job.error, job.enrich_state, job.user_tags], [null, 'done', ['집밥']], job.domain)
    const learned = library.learned(job.id)
    const notes = ['브랜드 · 용어 2개를 사전에 넣었어요', '비슷한 이미지 도구가 없어서 건너뛰었어요 (준비에서 설치)']
    assert.deepEqual(learned.notes, job.domain === 'fashion' ? notes : [])
    assert.equal(learned.frame_scan.frames.length, 6)
    // All answers are stored, and nothing that belongs to other kinds of video.
    const holds = (record, answer) => assert.deepEqual(record, { ...record, ...answer })
    holds(learned.dataset, datasets[job.domain])
    assert.deepEqual([learned.final.v, learned.skips.lines], [2, heard.length])
    for (const [domain, key] of Object.entries(keys)) {
      if (domain === job.domain) holds(learned[key], records[domain])
      else assert.ok(!(key in learned), `${job.domain}: ${key}`)
    }
  }
  assert.deepEqual(
    library.learned(ids.food).corrections.map(line => [line.idx, line.original]),
    [[0, heard[0][2]]],
  )
  const job = await library.call('video_result', { id: ids.food })
  assert.deepEqual(
    job.transcript.map(line => line.text),
    heard.map(line => line[2]),
  )
  const preview = await library.call('video_final_preview', { id: ids.food })
  assert.deepEqual([preview.polished, preview.dataset.recipe.dish], [true, records.food.dish])
  const lines = readFileSync(await library.call('video_export'), 'utf8')
    .trimEnd()
    .split('\n')
  assert.equal(lines.length, Object.keys(datasets).length)
  assert.equal((await fetch(await library.call('video_media_url', { id: ids.food }))).status, 200)
  // Adding the same film again leads to the existing one.
  assert.equal(await library.call('video_analyze', { source: `${site.address}/film.mp4?food` }), ids.food)

  // What was learned can be searched by its meaning once the tool for that is installed. The tool ends with the
  // program.
  const question = { query: '김치찌개에 두부는 언제 넣나요?' }
  assert.match(await refusal(library, 'video_local_search', question), /먼저 설치해 주세요/)
  execFileSync(join(import.meta.dirname, '../../app/driver/stand_ins/python_packages.py'), ['ready', library.data])
  const built = await library.call('video_local_build')
  assert.deepEqual([built.videos, built.errors], [Object.keys(datasets).length, []])
  const [hit] = await library.call('video_local_search', question)
  assert.deepEqual([hit.video, /두부/.test(hit.text)], [ids.food, true])
  assert.equal((await library.call('video_local_status')).chunks, built.embedded)

  // It also answers questions. The page keeps them with their answers.
  const asked = { question: '두부는 마지막에 넣어야 부서지지 않나요?', history: [] }
  const reply = await library.call('video_chat', asked)
  assert.deepEqual([reply.answer, reply.suggestions], ['두부는 마지막에 넣어요.', ['김치는 얼마나 볶아요?']])
  assert.ok(reply.found > 3 && reply.local)
  assert.match(await refusal(library, 'video_chat', { ...asked, question: ' ' }), /질문이 비어 있어요/)
  assert.match(await refusal(library, 'video_chat', { ...asked, history: 'a' }), /history/)
  const room = 'video-brain'
  const said = { room, role: 'agent', body: reply.answer, tools: [], createdAt: 1 }
  const id = await library.call('video_chat_log', said)
  assert.match(await refusal(library, 'video_chat_log', { ...said, role: 'a' }), /적을 수 없는 대화예요/)
  await library.call('video_chat_set_extra', { id, extra: { found: reply.found } })
  assert.match(await refusal(library, 'video_chat_set_extra', { id, extra: 1 }), /잘못된 값이에요/)
  const [message] = await library.call('video_chat_history', { room })
  assert.deepEqual([message.body, message.extra], [reply.answer, { found: reply.found }])
  assert.equal(running(library.home).length, 2)
  await library.program.ask({ do: 'quit' })
  await ended(library)
})

// Finds processes of a library that are still running, by the home folder in their environment.
const running = home =>
  readdirSync('/proc').filter(id => {
    try {
      return /^\d+$/.test(id) && readFileSync(`/proc/${id}/environ`, 'latin1').includes(`HOME=${home}\0`)
    } catch {
      return false
    }
  })

async function ended(library, step) {
  for (let turn = 0; turn < 60 && running(library.home).length; ++turn) await sleep(50)
  assert.deepEqual(running(library.home), [], step)
}

// Simulates a program that hangs if `words` are in its command line, but only when the library is first started.
const hangingProgram = (name, words) =>
  `#!/bin/sh\ncase "$*" in *"${words}"*) [ -e "$HOME/again" ] || sleep 60;; esac\nexec /usr/bin/${name} "$@"\n`

const phases = [
  { step: 'download', program: ['yt-dlp', 'film.mp4'] },
  { step: 'split', program: ['ffmpeg', 'video_only'] },
  { step: 'frames', program: ['ffmpeg', '%06d.jpg'] },
  { step: 'transcribe', play: { program: 'whisper-cli' } },
  { step: 'correct', play: { program: 'claude', asked: '잘못 들은 말과 오타' } },
  { step: 'vision', play: { program: 'claude', asked: '연속 프레임 이미지' } },
  { step: 'recipe', play: { program: 'claude', asked: '레시피로 정리해라' } },
  { step: 'dataset', play: { program: 'claude', asked: '중립 데이터로 정리해라' } },
]
for (const quits of [false, true]) {
  test(`a job goes on after the program ${quits ? 'quit' : 'was killed'} in any phase`, async () => {
    await Promise.all(
      phases.map(async ({ step, program, play }) => {
        const library = await openLibrary(play ? [{ ...play, steps: [{ pause: 60_000 }] }] : [])
        if (program)
          writeFileSync(join(library.home, '.local/bin', program[0]), hangingProgram(...program), { mode: 0o755 })
        const source = `${site.address}/film.mp4`
        const [id] = await library.call('video_analyze_many', { sources: [source], domain: 'food' })
        await library.jobs(([job]) => job.step === step)
        while (running(library.home).length < 2) await sleep(20)
        await sleep(200)
        if (quits) await library.program.ask({ do: 'quit' })
        else library.program.child.kill('SIGKILL')
        await ended(library, step)

        writeFileSync(join(library.home, 'again'), '')
        const script = join(library.home, 'agents.json')
        const { plays, ...rest } = JSON.parse(readFileSync(script))
        writeFileSync(script, JSON.stringify({ ...rest, plays: plays.filter(each => !each.steps) }))
        await library.start()
        const jobs = await library.jobs()
        assert.deepEqual(
          jobs.map(job => [job.id, job.error, job.enrich_state]),
          [[id, null, 'done']],
          step,
        )
        const job = await library.call('video_result', { id })
        assert.deepEqual([job.transcript.length, job.frame_count, job.notes], [heard.length, 6, []], step)
        assert.deepEqual(library.learned(id).notes, [], step)
        library.program.stop()
      }),
    )
  })
}

test('what a user puts right outlives the run that is under way, and the next ones', { timeout: 60_000 }, async () => {
  const slowly = (asked, name, reply) => ({
    program: 'claude',
    asked,
    steps: [{ write: `$HOME/${name}` }, { pause: 1000 }, { reply }],
  })
  const library = await openLibrary([
    slowly('콘텐츠인지 첨부된', 'classifying', { domain: 'food' }),
    slowly('MotionSpec', 'learning', records.motion),
    ...videoAnswers,
  ])
  const until = async name => {
    while (!existsSync(join(library.home, name))) await sleep(20)
  }
  const [id] = await library.call('video_analyze_many', { sources: [film] })
  await until('classifying')
  await library.call('video_set_domain', { id, domain: 'motion' })
  await until('learning')
  const motion = { title: '내 것' }
  await library.call('video_save_motion', { id, motion })
  // The next start begins the run again.
  await library.program.ask({ do: 'quit' })
  await ended(library)
  await library.start()
  const [job] = await library.jobs()
  assert.deepEqual([job.domain, job.enrich_state], ['motion', 'done'])
  const learned = library.learned(id)
  assert.deepEqual([learned.motion, learned.dataset.title], [motion, datasets.motion.title])
  await library.call('video_enrich', { ids: [id] })
  await library.jobs(([job]) => job.enrich_state === 'done')
  assert.deepEqual(library.learned(id).motion, motion)
})

test('a step that fails leaves a note, and the others go on', async () => {
  const fails = asked => ({ program: 'claude', asked, steps: [{ errors: '한도' }], status: 1 })
  const library = await openLibrary(['잘못 들은 말과 오타', '연속 프레임 이미지', '레시피로 정리해라'].map(fails))
  const [id] = await library.call('video_analyze_many', { sources: [film], domain: 'food' })
  const [job] = await library.jobs()
  assert.deepEqual([job.error, job.enrich_state], [null, 'done'])
  const result = await library.call('video_result', { id })
  const learned = library.learned(id)
  assert.match(result.notes.join(), /^자막 교정을 하지 못했어요: [^]*한도/)
  assert.deepEqual(
    learned.notes.map(note => note.split(':')[0]),
    ['프레임별 이미지 분석 실패', '레시피 정리 실패'],
  )
  assert.ok(learned.dataset && !learned.recipe)
  // The job is repeated once the agent answers again.
  writeFileSync(
    join(library.home, 'agents.json'),
    JSON.stringify({ notes: '/dev/null', plays: [{ program: 'claude' }] }),
  )
  await library.call('video_enrich', { ids: [id] })
  await library.jobs(([job]) => job.enrich_state === 'done')
  assert.deepEqual(library.learned(id).notes, [])
  assert.ok(library.learned(id).recipe)
})

test('products of fashion videos are checked, described and explained', async () => {
  // A page on this machine. No model may make the program open it.
  const pages = { n: 0, name: '워크 재킷', product_pages: [`${site.address}/inner`] }
  const verifies = { program: 'claude', asked: '상품 목록이다. 미국', steps: [{ reply: { items: [pages] } }] }
  const library = await openLibrary([verifies, ...videoAnswers])
  assert.deepEqual(await library.call('video_dict'), [])
  assert.equal(await library.call('video_dict_expand'), 0)
  const [id] = await library.call('video_analyze_many', { sources: [film], domain: 'fashion' })
  await library.jobs()
  const { items } = library.learned(id)
  assert.deepEqual([Object.keys(items), items.m0i0.refs, items.m0i0.group], [['m0i0'], [], '들판워크재킷'])
  assert.ok(!site.asked.some(({ name }) => name === 'GET /inner'))

  const dictionary = await library.call('video_dict')
  assert.deepEqual(
    dictionary.map(entry => [entry.name, entry.videos, entry.related.map(link => link.name)]),
    [
      ['들판', 1, ['면 트윌']],
      ['면 트윌', 0, []],
      ['체인스티치', 1, []],
    ],
  )
  assert.deepEqual(await library.call('video_look_status'), { missing: 1, total: 1 })
  assert.deepEqual(await library.call('video_look_fill'), { done: 1, total: 1, empty: 0 })
  assert.equal(library.learned(id).items.m0i0.look, '남색 면 재킷')
  assert.deepEqual(await library.call('video_look_status'), { missing: 0, total: 1 })
  rmSync(join(library.home, '.local/bin/claude'))
  for (const name of ['video_look_fill', 'video_dict_expand'])
    assert.match(await refusal(library, name), /에이전트|CLI/)
})

// Tests that the program explains why it can't do something.
const refusal = (library, name, args) =>
  library.call(name, args).then(
    () => null,
    fault => fault.actual,
  )

test('sources that mean harm do none', async () => {
  const library = await openLibrary([])
  const page = '<title>--exec touch ../../x</title><video src="/film.mp4?a"></video><video src="/film.mp4?b"></video>'
  site.answers.set('GET /two', [200, page])
  const odd = join(folder, '100% -y "$(id)"')
  mkdirSync(odd)
  const named = join(odd, '-i %03d.mp4')
  copyFileSync(film, named)
  const endless = join(folder, 'endless.mp4')
  const still = 'color=s=64x36:r=1/3600:d=360000'
  execFileSync('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', still, '-pix_fmt', 'yuv420p', endless])
  const list = join(folder, 'list.mp4')
  writeFileSync(list, `#EXTM3U\n#EXT-X-TARGETDURATION:9\n#EXTINF:9,\n${film}\n#EXT-X-ENDLIST\n`)

  const sources = [`${site.address}/two`, named, endless, list, `${site.address}/gone.mp4`]
  const ids = await library.call('video_analyze_many', { sources, domain: 'other' })
  const jobs = await library.jobs()
  const [two, own, long, playlist, gone] = ids.map(id => jobs.find(job => job.id === id))
  assert.match(two.title, /^--exec touch/)
  assert.deepEqual([two.error, own.error, own.title], [null, null, '-i %03d'])
  assert.equal(long.error, '24시간이 넘는 영상은 분석할 수 없어요')
  assert.match(playlist.error, /영상 분리 실패/)
  assert.match(gone.error, /^영상을 내려받지 못했어요\nERROR: .*404/s)
  assert.deepEqual(readdirSync(join(library.data, 'videos', gone.id)).sort(), ['frames', 'meta.json', 'status.json'])

  // One site reports a film of 50 MB, the other is a live broadcast.
  const says = { title: '긴 설명', ext: 'mp4', description: 'x'.repeat(50 << 20) }
  writeFileSync(join(library.home, 'info.json'), JSON.stringify(says))
  const program = `#!/bin/sh
for word; do last=$word; [ "$before" = -o ] && out=\${word%/*}; before=$word; done
case $last in *live) echo "[download] 방송 does not pass filter (!is_live), skipping .."; exit;; esac
cp "${film}" "$out/video.mp4"; cp "$HOME/info.json" "$out/video.info.json"\n`
  writeFileSync(join(library.home, '.local/bin/yt-dlp'), program, { mode: 0o755 })
  const others = [`${site.address}/long`, `${site.address}/live`]
  const [wordy, live] = await library.call('video_analyze_many', { sources: others, domain: 'other' })
  const found = Object.fromEntries((await library.jobs()).map(job => [job.id, job]))
  assert.deepEqual([found[wordy].error, found[wordy].title], [null, 'video'])
  assert.equal(found[live].error, '실시간 방송과 24시간이 넘는 영상은 분석할 수 없어요')
})

test('commands refuse what they can not do, and change nothing', async () => {
  const library = await openLibrary([])
  const [id] = await library.call('video_analyze_many', { sources: [` ${film} `], domain: 'other' })
  await library.jobs()
  const bad = '잘못된 작업이에요'
  const domain = '모르는 콘텐츠 종류예요'
  const noChannel =
    '유튜브 채널(예: @이름) 또는 인스타그램 릴스 탭(예: https://www.instagram.com/이름/reels/) 주소가 아니에요'
  const refusals = [
    ['video_analyze', { source: '\u3000' }, '유튜브 주소나 영상 파일을 넣어 주세요'],
    ['video_analyze', { source: '--help' }, '영상 파일을 찾을 수 없어요: --help'],
    ['video_analyze_many', { sources: [film, folder] }, `영상 파일을 찾을 수 없어요: ${folder}`],
    ['video_analyze_many', { sources: [], domain: 'Fashion' }, domain],
    ['video_result', { id: '../x' }, bad],
    ['video_open_folder', { id: '..' }, bad],
    ['video_media_url', { id: '' }, bad],
    ['video_set_tags', { id: 'a/b', tags: [] }, bad],
    ['video_set_domain', { id, domain: 'music' }, domain],
    ['video_enrich', { ids: ['a.b'] }, bad],
    ['video_save_analysis', { id, analysis: [] }, '올바른 영상분석 JSON 객체 형식이 아니에요'],
    ['video_save_motion', { id, motion: 'x' }, '올바른 모션 템플릿 형식이 아니에요'],
    ['video_analyze_frames', { id: 'v0', fps: 1 }, '분석 결과가 없어요'],
    ['video_channel_fetch', { input: 'https://youtu.be/aaaaaaaaaaa' }, noChannel],
    ['video_comments_fetch', { id: '../x' }, bad],
    ['video_comments_fetch', { id: 'v0' }, '분석이 끝나지 않은 영상이에요'],
    ['video_set_ad', { id: 'a.b', ad: true }, bad],
    ['video_key_save', { key: 'secret' }, 'Claude API 키는 sk-ant- 로 시작해요'],
  ]
  for (const [name, args, text] of refusals) assert.equal(await refusal(library, name, args), text, name)
  assert.equal((await library.jobs()).length, 1)

  assert.deepEqual(await library.call('video_set_tags', { id, tags: ['#a', 'a', ' '] }), ['a'])
  await library.call('video_set_domain', { id, domain: 'food' })
  await library.call('video_open_folder', { id })
  await library.call('video_save_motion', { id, motion: { title: '내 것' } })
  // Eight pictures of one second, in place of those from the analysis.
  const scan = await library.call('video_analyze_frames', { id, fps: 8, startSec: 2, endSec: 3 })
  assert.deepEqual([scan.frames.length, scan.frames[1].time_sec, scan.mode], [8, 2.13, '8fps (2.0s ~ 3.0s)'])
  assert.ok(scan.frames.every(frame => existsSync(frame.path)))
  await library.call('video_enrich', { ids: [id, id] })
  const [job] = await library.jobs(([job]) => job.enrich_state === 'done')
  assert.deepEqual([job.domain, job.user_tags], ['food', ['a']])
  const learned = library.learned(id)
  assert.deepEqual([learned.frame_scan.frames.length, learned.motion.title, 'recipe' in learned], [6, '내 것', true])

  // Cleaning up leaves only a few pictures, but everything that was seen in the others is kept.
  let clean
  // The job is free once the steps after the enrichment have ended.
  while (!(clean = await library.call('video_cleanup_preview')).jobs) await sleep(50)
  assert.deepEqual(await library.call('video_cleanup_run'), clean)
  assert.deepEqual([clean.jobs, clean.files], [1, 7])
  assert.deepEqual(readdirSync(join(library.data, 'videos', id, 'frames')), ['000001.jpg'])
  await library.call('video_enrich', { ids: [id] })
  await library.jobs(([job]) => job.enrich_state === 'done')
  assert.equal(library.learned(id).frame_scan.frames.length, 6)
  assert.equal((await library.call('video_analyze_frames', { id, fps: 1 })).frames.length, 6)

  // The video is a file, so it has no comments, and it has already been recognised as no advertisement.
  assert.equal(await library.call('video_comments_fetch', { id }), null)
  assert.deepEqual(await library.call('video_comments_fetch_missing'), { done: 1, failed: 0 })
  assert.deepEqual(await library.call('video_detect_ads'), { checked: 0, ads: 0 })
  await library.call('video_set_ad', { id, ad: true })
  await library.call('video_put_away', { ids: [id] })
  const [marked] = await library.jobs()
  assert.deepEqual([marked.ad, marked.ad_by, marked.replaced], [1, 'user', false])

  await library.call('video_key_save', { key: ' sk-ant-1 ' })
  assert.equal((await library.call('video_tools_status')).api_key, true)
  await library.call('video_key_clear')
  assert.equal((await library.call('video_tools_status')).api_key, false)
  const channels = ['@이름', 'https://m.youtube.com/c/x/videos', 'https://youtu.be/aaaaaaaaaaa']
  const answers = await Promise.all(channels.map(input => library.call('video_is_channel', { input })))
  assert.deepEqual(answers, [true, true, false])
})
