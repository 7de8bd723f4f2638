// Models make mistakes with tools, and see nothing but the answers. Each row is a call with one: it is either done as it
// was meant, or refused with the place and a way to mend it. PAGE_SERVER names the program.
import assert from 'node:assert/strict'
import { readFileSync } from 'node:fs'
import { before, test } from 'node:test'
import { setTimeout as sleep } from 'node:timers/promises'
import { Client } from '@modelcontextprotocol/sdk/client/index.js'
import { StreamableHTTPClientTransport } from '@modelcontextprotocol/sdk/client/streamableHttp.js'
import { address, call, faults, page, program, startPages } from './program.mjs'

before(() => startPages('/'))

async function connect(path) {
  const { mcp } = await program.ask({ do: 'info' })
  const client = new Client({ name: 'tests', version: '1' })
  await client.connect(new StreamableHTTPClientTransport(new URL(path, mcp)))
  const use = async (name, args) => {
    const { content, isError } = await client.callTool({ name, arguments: args }, undefined, { timeout: 60000 })
    const text = content.at(-1).text
    return isError ? { refused: text } : { done: text && /^[{["]/.test(text) ? JSON.parse(text) : text }
  }
  use.tools = async () => (await client.listTools()).tools
  return use
}

// Tries all rows and reports every one that went wrong. `read` returns the document as the program has it.
async function tryAll(rows, { use, read, told }) {
  const wrong = []
  for (const [tool, args, wanted] of rows) {
    const given = typeof args === 'function' ? args(await read()) : args
    const old = await read()
    const { refused, done } = await use(tool, given)
    const now = await read()
    const row = `${tool} ${JSON.stringify(given)}`
    const say = text => wrong.push(`${row}\n    ${text}\n    ${refused ?? JSON.stringify(done).slice(0, 300)}`)
    if (wanted instanceof RegExp) {
      if (refused === undefined) say('was done')
      else if (!wanted.test(refused)) say(`isn't ${wanted}`)
      try {
        assert.deepEqual(now, old)
      } catch {
        say('was refused, but has changed the document')
      }
      continue
    }
    if (refused !== undefined) {
      say('was refused')
      continue
    }
    try {
      assert.ok(wanted(now, done), 'the document has something else')
      told?.(now, done)
    } catch (fault) {
      say(fault.message)
    }
  }
  if (wrong.length) assert.fail(`\n${wrong.join('\n')}`)
}

// ---- The examples of the descriptions

// Lists the first example of each text, with the path to it.
function examplesIn(value, shared, path = []) {
  if (typeof value === 'string' && value.startsWith('@')) return examplesIn(shared[value.slice(1)], shared, path)
  if (typeof value === 'string') {
    const [, query] = value.match(/query\(예: ([^)]+)\)/) ?? []
    const [, found] = value.match(/예: (.+)/) ?? []
    if (!found) return []
    const list = /^(?:\w+ )?(\[.*\])/.exec(found)?.[1]
    const ends = list && [...list.matchAll(/\]/g)].map(({ index }) => list.slice(0, index + 1))
    const text = ends?.find(text => text.split('[').length === text.split(']').length)
    return [
      {
        path: query ? ['query'] : path,
        example: query ?? (text ? JSON.parse(text) : found.split(/ [·/→] |, |\)|\. /)[0]),
      },
    ]
  }
  return Object.entries(value ?? {}).flatMap(([name, inner]) =>
    /^(own|enum)$/.test(name)
      ? []
      : examplesIn(inner, shared, /^(properties|items|description)$/.test(name) ? path : [...path, name]),
  )
}
// What else these tools need. All others are called with the example alone.
const color = { key: 'textColor', field_type: 'color', default_value: '#FFFFFF' }
const around = {
  look: { mode: 'frames' },
  manage_screens: { action: 'add' },
  create_wireframe_slot: { slot_title: '틀', x_pct: 10, y_pct: 10, w_pct: 50, h_pct: 50 },
  set_keyframes: { track_id: 'title', keyframes: [{ frame: 0, prop: 'x', value: 0 }] },
  edit_timeline: { action: 'speed', track_ids: ['title'] },
  render_video: { action: 'start' },
  manage_sound: { action: 'add' },
  manage_captions: { action: 'cut_words' },
  save_custom_module: {
    id: 'mine',
    kind: 'ui-component',
    title: '내 것',
    format: 'html',
    html: '<p style="color: {{textColor}}">가</p>',
    params_schema: [color],
    motion_channels: [{ key: 'textColor', group: '글', points: [] }],
  },
  stage_render: { name: 'a.mp4' },
}
// Not there in this test: speech, and a saved film.
const lacking = /말소리가 담긴 클립이 없어요|"code":"(file|unsaved)"/

// Puts the example into the place that its path names, within the first element of lists.
function withExample(given, path, example) {
  const args = structuredClone(given)
  let at = args
  for (const name of path.slice(0, -1)) at = Array.isArray(at[name]) ? at[name][0] : at[name]
  at[path.at(-1)] = example
  return args
}
async function tryExamples(file, use, more = () => ({})) {
  const { tools, shared } = JSON.parse(readFileSync(new URL(`../../app/${file}`, import.meta.url)))
  for (const { name: tool, description, properties } of tools)
    for (const { path, example } of examplesIn({ description, properties }, shared)) {
      const args = withExample({ ...around[tool], ...(properties.base_revision && (await more())) }, path, example)
      const { refused, done } = await use(tool, args)
      const row = `${tool} ${JSON.stringify(args)}`
      assert.ok(refused === undefined || lacking.test(refused), `${row}: ${refused}`)
      if (path[0] === 'query') assert.ok((done.buttons ?? done).length, `${row} finds nothing`)
    }
}

// ---- Cut films

const clip = (scene, id) => scene.tracks.find(clip => clip.id === id)
const key = (frame, prop, value) => ({ keyframes: [{ frame, prop, value }] })
const set = change => ({ track_id: 'title', ...change })
const keyed = (prop, value) => scene =>
  clip(scene, 'title').keyframes.some(key => key.prop === prop && key.value === value)

const template = html => ({
  sources: { html },
  params_schema: [
    { key: 'title', field_type: 'string', default_value: '안녕' },
    { key: 'items', field_type: 'textarea', default_value: '하나\n둘' },
  ],
})
const problem =
  (line, message) =>
  (_, { ok, problems }) =>
    !ok && problems[0].line === line && message.test(problems[0].message)

const cutting = [
  // numbers as texts, and other forms of the same number
  ['set_keyframes', set(key(10, 'opacity', '1')), keyed('opacity', 1)],
  ['set_keyframes', set(key('20', 'x', ' 5.5 ')), keyed('x', 5.5)],
  ['set_keyframes', set(key(30.0, 'rotation', '-90')), keyed('rotation', -90)],
  ['upsert_node', set({ layer: '5' }), scene => clip(scene, 'title').layer === 5],
  ['upsert_node', set({ start_frame: '60', label: '제목' }), scene => clip(scene, 'title').start_frame === 60],
  ['upsert_node', set({ muted: 'false', transform: { x: '10' } }), scene => clip(scene, 'title').transform.x === 10],
  ['upsert_node', set({ params: { size: '20' } }), scene => clip(scene, 'title').params.size === 20],
  ['upsert_node', set({ label: '이름', locked: null }), scene => clip(scene, 'title').label === '이름'],
  ['control_viewport', { total_frames: '600' }, scene => scene.total_frames === 600],
  [
    'create_wireframe_slot',
    { slot_title: '틀', x_pct: '10', y_pct: 10, w_pct: 50, h_pct: 50 },
    scene => scene.tracks.at(-1).params.xPct === 10,
  ],
  ['manage_project', { action: 'settings', fps: '30' }, scene => scene.fps === 30],
  ['edit_timeline', { action: 'move', track_ids: ['box'], to: '30' }, scene => clip(scene, 'box').start_frame === 30],
  [
    'edit_timeline',
    { action: 'set', track_ids: ['box'], look: { blur: '3' } },
    scene => clip(scene, 'box').look.blur === 3,
  ],
  [
    'delete_node',
    { track_id: 'box', duplicate: 'true' },
    scene => clip(scene, 'box') && scene.tracks.at(-1).label.endsWith('(Copy)'),
  ],
  ['set_keyframes', set({ mode: 'MERGE', ...key(40, 'y', 7) }), keyed('y', 7)],
  // units
  ['set_keyframes', set(key('600ms', 'x', 1)), /keyframes\[0\]\.frame .*정수.*프레임이에요.*600ms/],
  ['set_keyframes', set(key(0, 'opacity', '50%')), /keyframes\[0\]\.value .*단위 없는 숫자.*50%/],
  ['set_keyframes', set(key(0, 'opacity', 50)), /keyframes\[0\]\.value .*0 ~ 1/],
  ['set_keyframes', set(key(0.5, 'x', 1)), /keyframes\[0\]\.frame .*초가 아니라 프레임/],
  ['upsert_node', set({ end_frame: '2s' }), /end_frame .*초가 아니라 프레임.*2s/],
  ['upsert_node', set({ transform: { opacity: 80 } }), /transform\.opacity .*0 ~ 1/],
  ['upsert_node', set({ params: { size: '12px' } }), /params\.size .*숫자.*12px/],
  ['upsert_node', set({ params: { size: 480 } }), /params\.size .*1 ~ 100.*480/],
  ['edit_timeline', { action: 'split', track_ids: ['title'], frame: 1.5 }, /frame .*초가 아니라 프레임/],
  ['edit_timeline', { action: 'move', track_ids: ['title'], by: '1초' }, /by .*초가 아니라 프레임.*1초/],
  ['manage_project', { action: 'settings', fps: '30fps' }, /fps .*숫자.*30fps/],
  ['upsert_node', set({ params: { textColor: '갈색' } }), /params\.textColor .*#RRGGBB.*갈색/],
  // wrong names
  ['set_keyframes', set({ keyframes: [{ time: 1, prop: 'x', value: 1 }] }), /keyframes\[0\]\.time\n.*frame/],
  ['set_keyframes', set(key(0, 'positionX', 1)), /positionX\n.*prop .*x · y · scale/],
  ['set_keyframes', set({ keys: [] }), /keys\n쓸 수 있는 것: .*keyframes/],
  ['set_keyframes', { id: 'title', ...key(0, 'x', 1) }, /없는 이름이에요: id\n.*track_id/],
  ['upsert_node', set({ opacity: 0.5 }), /opacity\n쓸 수 있는 것: transform\.opacity/],
  ['upsert_node', set({ transform: { positionX: 5 } }), /transform\.positionX\n.*x/],
  ['upsert_node', set({ gizmo_bounds: { x: 5 } }), /gizmo_bounds\.x\n.*xPct/],
  ['upsert_node', set({ startFrame: 5 }), /startFrame\n쓸 수 있는 것: start_frame/],
  ['upsert_node', set({ 이름: '제목' }), /이름\n쓸 수 있는 것: .*label/],
  ['manage_screens', { action: 'add', duration: 60 }, /duration\n쓸 수 있는 것: .*duration_frames/],
  ['edit_timeline', { action: 'move', track_id: 'title', to: 5 }, /track_id\n쓸 수 있는 것: track_ids/],
  [
    'edit_timeline',
    { action: 'set', track_ids: ['title'], look: { brightnes: 1 } },
    /look\.brightnes\n쓸 수 있는 것: brightness/,
  ],
  ['use_template', { action: 'create', template: 'notice', slots: {} }, /slots\n.*values/],
  // choices
  ['control_viewport', { aspect_ratio: '21:9' }, /21:9\naspect_ratio 에 쓸 수 있는 것: 9:16 · 16:9 · 1:1/],
  ['control_viewport', { view_mode: 'final' }, /final\nview_mode 에 쓸 수 있는 것: render/],
  ['manage_screens', { action: 'create' }, /알 수 없는 manage_screens action: create\naction 에 쓸 수 있는 것: add/],
  ['manage_screens', {}, /action 에 쓸 수 있는 것: add/],
  ['upsert_node', { module_id: 'basic-text', kind: 'text' }, /kind 에 쓸 수 있는 것: .*media · audio/],
  ['upsert_node', { module_id: 'no-such', kind: 'ui-component' }, /^없는 효과예요: no-such[^\n]*$/],
  ['upsert_node', set({ transform: { blendMode: 'add' } }), /transform\.blendMode 에 쓸 수 있는 것: normal/],
  ['upsert_node', set({ params: { align: 'center' } }), /params\.align .*왼쪽 · 가운데 · 오른쪽.*center/],
  ['edit_timeline', { action: 'cut', track_ids: ['title'] }, /action 에 쓸 수 있는 것: .*split/],
  ['edit_timeline', { action: 'transition', kind: 'fade' }, /kind 에 쓸 수 있는 것: dissolve/],
  ['use_template', { action: 'create', template: 'teaser' }, /template 에 쓸 수 있는 것: launch/],
  // what another action reads
  ['manage_screens', { action: 'add', start_frame: 0, end_frame: 60 }, /end_frame .*action=update/],
  ['manage_project', { action: 'settings', project_id: 'other', title: '다른 것' }, /other .*open/],
  [
    'edit_timeline',
    { action: 'length', length: 500, all: false, kind: null, dir: '', volume: 0 },
    scene => scene.total_frames === 500,
  ],
  ['edit_timeline', { action: 'trim', track_ids: ['title'], speed: 2 }, /speed .*action=speed/],
  // what could be stored and not be seen
  ['upsert_node', set({ module_id: 'no-such' }), /^없는 효과예요: no-such/],
  ['upsert_node', set({ kind: 'camera' }), scene => clip(scene, 'title').kind === 'ui-component'],
  ['run_command', { command: 'remove', track_ids: ['shut'] }, /잠겨 있습니다. 먼저 잠금을 푸세요$/],
  ['upsert_node', { track_id: 'shut', start_frame: 60 }, /잠겨 있습니다. 먼저 잠금을 푸세요$/],
  ['manage_screens', { action: 'update', screen_id: 'first', start_frame: 90, end_frame: 30 }, /구간.*90~30/],
  ['control_viewport', { background_color: '어둡게' }, /background_color .*#RRGGBB.*어둡게/],
  ['manage_project', { action: 'settings', accent_color: 'dark blue' }, /accent_color .*#RRGGBB/],
  ['edit_timeline', { action: 'set', track_ids: ['box'], look: { brightness: 120 } }, /look\.brightness .*0 ~ 3/],
  ['edit_timeline', { action: 'set', track_ids: ['box'], volume: 80 }, /volume .*0 ~ 4/],
  ['render_video', { action: 'start', bloom: 35 }, /bloom .*0 ~ 2/],
  ['manage_sound', { action: 'add', key: 'sfx:whoosh-soft', volume: 50 }, /volume .*0 ~ 4/],
  [
    'apply_scene_json',
    { composition: { tracks: [{ id: 'new', module_id: 'basic-text', layer: 1, params: { size: '20px' } }] } },
    /"new": params\.size .*숫자.*20px/,
  ],
  [
    'apply_scene_json',
    { composition: { tracks: [{ id: 'new', module_id: 'no-such', layer: 1, start_frame: 0, end_frame: 9 }] } },
    /"new": 없는 효과예요: no-such/,
  ],
  ['apply_scene_json', { composition: { aspect_ratio: '1:1', tracks: [] } }, /width 와 height/],
  // lists and objects
  ['set_keyframes', set({ keyframes: { frame: 0, prop: 'x', value: 1 } }), /keyframes .*배열로/],
  ['set_keyframes', set({ keyframes: [[0, 'x', 1]] }), /keyframes\[0\] .*객체로/],
  [
    'set_keyframes',
    set({ keyframes: [{ ...key(0, 'x', 1).keyframes[0], bezier: 'ease-out' }] }),
    /keyframes\[0\]\.bezier .*배열로.*ease-out/,
  ],
  [
    'set_keyframes',
    set({ keyframes: [{ ...key(0, 'x', 1).keyframes[0], bezier: [0, 1] }] }),
    /keyframes\[0\]\.bezier .*4개/,
  ],
  ['upsert_node', set({ keyframes: {} }), /keyframes .*배열로/],
  ['upsert_node', set({ params: '{"text":"안녕"}' }), /params .*객체로/],
  ['upsert_node', set({ transform: [5, 5] }), /transform .*객체로/],
  ['upsert_node', set({ motion_channels: {} }), /^motion_channels는 배열이어야 해요$/],
  ['upsert_node', { track_id: 'shut', motion_channels: {} }, /^잠긴 레이어의 모션은 바꿀 수 없어요$/],
  ['edit_timeline', { action: 'split', track_ids: 'title', frame: 90 }, /track_ids .*배열로/],
  ['apply_scene_json', { composition: '{"tracks":[]}' }, /composition\.tracks 배열이 필수입니다/],
  [
    'apply_scene_json',
    scene => ({ composition: { ...scene, tracks: [{ ...clip(scene, 'box'), ...key(0, 'opacity', 'full') }] } }),
    /tracks\[0\]\.keyframes\[0\]\.value .*숫자/,
  ],
  ['apply_scene_json', scene => ({ composition: { ...scene, title: '다시' } }), ({ title }) => title === '다시'],
  // what is missing
  ['set_keyframes', set({ keyframes: [{ frame: 0, prop: 'x' }] }), /keyframes\[0\]\.value .*필요/],
  ['set_keyframes', { track_id: 5, ...key(0, 'x', 1) }, /^track_id 가 필요합니다/],
  ['upsert_node', { track_id: 'title' }, /바꿀 것이 없어요/],
  ['upsert_node', { label: '새 글' }, /module_id 가 필수/],
  ['edit_timeline', { action: 'slip', track_ids: ['title'] }, /by/],
  // what is gone
  ['set_keyframes', { track_id: 'gone', ...key(0, 'x', 1) }, /'gone'/],
  ['upsert_node', { track_id: 'gone', label: '제목' }, /'gone' 클립은 없어요.*get_scene_info/],
  ['delete_node', { track_id: 'gone' }, /'gone'/],
  ['control_viewport', { selected_track_id: 'gone' }, /'gone'/],
  ['manage_screens', { action: 'delete', screen_id: 'gone' }, /최소 1개|'gone'/],
  ['manage_screens', { action: 'update', screen_id: 'gone', name: '끝' }, /'gone'/],
  ['edit_timeline', { action: 'remove', track_ids: ['gone'] }, /gone.*lanes/],
  ['manage_media', { action: 'place', media_ids: ['gone'] }, /gone.*list/],
  ['manage_project', { action: 'open', project_id: 'gone' }, /gone.*list/],
  ['run_command', { command: 'add-scene' }, /add-scene.*목록/],
  // one clip twice
  ['run_command', { command: 'mute', track_ids: ['title', 'title'] }, scene => clip(scene, 'title').muted],
  [
    'edit_timeline',
    { action: 'set', track_ids: ['title', 'title'], muted: false },
    scene => !clip(scene, 'title').muted,
  ],
  // code
  ['check_module_code', template('<p>{{titel}}</p>'), problem(1, /titel .*title · items/)],
  ['check_module_code', template('<p>{{title}}</p>\n<i each="x in itms">{{x}}</i>'), problem(2, /itms/)],
  ['check_module_code', template('<i each="x in items | lines" if="$first && wide">{{x}}</i>'), (_, { ok }) => ok],
  ['check_module_code', { sources: { html: '<p>', js: 'glow()' }, format: 'html' }, problem(1, /glow/)],
  ['check_module_code', { html: '<p></p>' }, /html\n쓸 수 있는 것: sources\.html/],
  // done, with a warning
  ['set_keyframes', { track_id: 'box', ...key(0, 'x', 1) }, (_, { warning }) => /밖에 있어요/.test(warning)],
  ['upsert_node', { track_id: 'box', ...key(0, 'x', 1) }, (_, { warning }) => /밖에 있어요/.test(warning.keyframes)],
  ['set_keyframes', set(key(60, 'volume', 1)), (_, { warning }) => /소리 클립에만/.test(warning)],
  // done, and put where there is room
  [
    'upsert_node',
    { track_id: 'over', module_id: 'basic-text', start_frame: 40, end_frame: 80, layer: 3 },
    (scene, { adjusted }) => adjusted.clips.some(({ id, layer }) => id === 'over' && layer === clip(scene, id).layer),
  ],
  [
    'apply_scene_json',
    scene => ({
      composition: { ...scene, tracks: scene.tracks.map(clip => (clip.id === 'over' ? { ...clip, layer: 3 } : clip)) },
    }),
    (scene, { adjusted }) => adjusted.clips.some(({ id, layer }) => id === 'over' && layer === clip(scene, id).layer),
  ],
  [
    'upsert_node',
    set({ params: { color: '#222222' } }),
    (_, { warning }) => warning.valid_params.includes('textColor'),
  ],
  ['upsert_node', set({ params: { texte: '안녕' } }), (_, { warning }) => warning.valid_params.includes('text')],
]

// What the answer shows of the scene is what the scene has.
function sameAsTold(scene, { node, track, duplicated_node, screen, track_id, keyframes }) {
  for (const told of [node, track, duplicated_node].filter(Boolean)) assert.deepEqual(told, clip(scene, told.id))
  if (screen)
    assert.deepEqual(
      screen,
      scene.screens.find(({ id }) => id === screen.id),
    )
  if (keyframes) assert.deepEqual(keyframes, clip(scene, track_id).keyframes)
}

test('in a cut film', { timeout: 240000 }, async () => {
  const spec = { width: 1920, height: 1080, fps: 60, total_frames: 540, tracks: [], title: '실수' }
  spec.screens = [{ id: 'first', name: '처음', start_frame: 0, end_frame: 120 }]
  const id = await call('editor_project_create', { spec })
  await page.goto(new URL(`/editor?project=${id}`, address).href)
  await page.getByText('무엇으로 시작할까요?').waitFor()
  const use = await connect('/mcp')
  for (let known = 0; !known; await sleep(50)) known = (await use('get_editor_status', {})).done?.modules?.builtin
  const read = async () => (await use('get_scene_info', { include_full_json: true })).done
  for (const [track_id, module_id, more] of [
    ['title', 'basic-text', {}],
    ['box', 'basic-shape', { start_frame: 120, end_frame: 240, layer: 3 }],
    ['shut', 'basic-text', { locked: true, layer: 4 }],
  ])
    assert.ok((await use('upsert_node', { track_id, module_id, ...more })).done)
  await tryAll(cutting, { use, read, told: sameAsTold })
  await tryExamples('editor_mcp/timeline_tools.json', use)
  assert.deepEqual(faults, [])
})

// ---- Layered films

const layer = ({ document }, id) =>
  document.artboards.flatMap(board => board.layers ?? []).find(layer => layer.id === id)
const base =
  more =>
  ({ revision }) => ({ base_revision: revision, ...more })
const apply = (command, more) => base({ command, ...more })
const prop = (prop, value, target = 'dot') => apply({ op: 'set_prop', path: { target, prop }, value })
const dot = { id: 'new', kind: 'rect', x: 5, y: 5, w: 50, h: 50, color: '#ff0000' }
const composed = (layer, scene) =>
  base({ scenes: [{ name: '둘', duration: 1, layers: [{ ...dot, ...layer }], ...scene }] })

const drawing = step =>
  base({
    lanes: [
      {
        agent: '하늘',
        steps: [
          {
            ...(step.prop
              ? {}
              : {
                  points: [
                    [0, 0],
                    [90, 90],
                  ],
                }),
            ...step,
          },
        ],
      },
    ],
  })
const shader = code =>
  apply({
    op: 'add_part',
    layer: 'dot',
    list: 'effects',
    id: 'wave',
    kind: 'material_shader',
    name: '물결',
    props: { wgsl: { text: code } },
  })
const wrongShader = (_, { check, issues = check.issues }) =>
  issues[0].target === 'wave' && /glow/.test(issues[0].message) && /:2:\d+ error/.test(issues[0].message)

const layered = [
  // revisions
  [
    'stage_apply',
    ({ revision }) => ({ base_revision: `${revision}`, command: { op: 'set_layer', layer: 'dot', name: '공' } }),
    film => layer(film, 'dot').name === '공',
  ],
  [
    'stage_apply',
    ({ revision }) => ({ base_revision: revision - 1, command: { op: 'remove_layer', layer: 'dot' } }),
    /"actual".*stale_revision/,
  ],
  ['stage_apply', { command: { op: 'remove_layer', layer: 'dot' } }, /base_revision/],
  ['stage_apply', { base_revision: 'latest', command: { op: 'remove_layer', layer: 'dot' } }, /base_revision/],
  // one command
  ['stage_apply', prop('opacity', '0.5'), /command\.value.*0\.5/],
  ['stage_apply', prop('opacity', 50), /opacity.*1/],
  ['stage_apply', prop('alpha', 0.5), /alpha/],
  ['stage_apply', prop('opacity', 0.5, 'gone'), /gone/],
  ['stage_apply', prop('fill.color', 'red'), /fill\.color|#rrggbb/],
  ['stage_apply', prop('position', { x: 5, y: 5 }), /command\.value.*x/],
  ['stage_apply', apply({ op: 'move_layer', layer: 'dot' }), /op|move_layer/],
  ['stage_apply', apply({ op: 'set_layer', id: 'dot', name: '공' }), /layer|id/],
  ['stage_apply', apply({ op: 'set_layer', layer: 'dot', naem: '공' }), /naem/],
  ['stage_apply', base({ commands: [] }), /stage_batch/],
  ['stage_apply', apply({ op: 'set_layer', layer: 'dot', name: '공' }, { lable: '이름' }), /lable.*`command`/],
  ['stage_apply', base({ command: 'remove dot' }), /command/],
  ['stage_batch', base({ commands: { op: 'set_layer', layer: 'dot', name: '공' } }), /commands/],
  [
    'stage_batch',
    base({
      commands: [
        { op: 'set_layer', layer: 'dot', name: 'a' },
        { op: 'remove_layer', layer: 'gone' },
      ],
    }),
    /gone/,
  ],
  // what nobody can draw
  ['stage_apply', shader('fn effect(p: vec2f) -> vec4f {\n  return src(p) * glow;\n}'), wrongShader],
  ['stage_check', {}, wrongShader],
  [
    'stage_apply',
    apply({ op: 'remove_part', part: 'wave' }),
    (_, { check, label }) => !check.errors && label === '부품 지우기',
  ],
  // a step without a name
  ['stage_apply', prop('opacity', 0.5), (_, { label }) => label === '불투명도 바꾸기'],
  [
    'stage_apply',
    apply({ op: 'set_layer', layer: 'dot', name: '동그라미' }, { label: '' }),
    (_, { label }) => label === '레이어 바꾸기',
  ],
  // scenes
  ['stage_compose', composed({ w: undefined }), /layers\[0\]".*"new".*w와 h.*둘/],
  ['stage_compose', composed({ color: 'red' }), /"new".*#rrggbb/],
  ['stage_compose', composed({ opacity: '50%' }), /layers\[0\]\.opacity/],
  ['stage_compose', composed({ kind: 'circle' }), /new.*ellipse/],
  ['stage_compose', composed({ text: '안녕' }), /new.*text/],
  [
    'stage_compose',
    composed({
      x: [
        [0, 5],
        [3, 9],
      ],
    }),
    /layers\[0\].*new position\.x.*둘/,
  ],
  ['stage_compose', composed({}, { duration: 0 }), /둘/],
  ['stage_compose', composed({}, { duration: '2s' }), /duration/],
  ['stage_compose', composed({}, { bg: 'black' }), /scenes\[0\]\.bg.*#rrggbb.*둘/],
  ['stage_compose', composed({ id: '상자' }), /상자|id/],
  // drawing
  ['stage_cursor', drawing({ tool: 'circle', id: 'c' }), /1단계.*circle.*ellipse/],
  ['stage_cursor', drawing({ tool: 'ellipse', id: 'c', colour: '#ff0000' }), /1단계.*colour.*color/],
  ['stage_cursor', drawing({ tool: 'ellipse', id: 'c', points: [{ x: 5, y: 5 }] }), /\[x,y\]/],
  ['stage_cursor', drawing({ tool: 'key', id: 'dot', prop: 'rotation', value: 5, ease: 'bounce' }), /bounce.*smooth/],
  ['stage_cursor', drawing({ tool: 'key', id: 'dot', prop: 'rotation', value: 5, ease: [0, 1] }), /0,1.*x1,y1,x2,y2/],
  // This one is selected afterwards, so the panels show what is wrong with the next edit.
  ['stage_cursor', drawing({ tool: 'ellipse', id: 'seen', color: '#ff0000' }), film => layer(film, 'seen')],
  ['stage_cursor', drawing({ tool: 'style', id: 'seen', prop: 'fill.color', value: 'green' }), /색/],
  ['stage_cursor', drawing({ tool: 'style', id: 'gone', prop: 'opacity', value: 1 }), /gone.*stage_summary/],
  ['stage_cursor', base({ steps: [] }), /lanes/],
  // reading
  ['stage_get', { id: 'gone' }, /gone/],
  ['stage_get', { layer: 'dot' }, /layer/],
  ['stage_summary', { limit: '5' }, /limit.*정수/],
  ['stage_summary', { limit: 1000 }, /limit.*100/],
  ['stage_frame', { time: '0.5' }, /time.*초/],
  ['stage_frame', { time: '0.5s' }, /time.*초/],
  ['stage_frame', { frame: 5 }, /time/],
  ['stage_ui', { query: '장면 추가' }, (_, { buttons }) => buttons[0].button === 'add_scene'],
  ['stage_ui', { query: '실행 취소' }, (_, { buttons }) => buttons.some(({ button }) => button === 'undo')],
  ['stage_ui', { button: 'add_scene' }, /base_revision|다시 조회/],
  ['stage_timeline', { zoom: '2' }, /zoom.*숫자/],
  ['stage_timeline', { zoom: 200 }, /zoom.*64/],
  ['stage_timeline', { layer: 'gone' }, /stage_summary/],
]

test('in a layered film', { timeout: 240000 }, async () => {
  await page.goto(new URL('/editor', address).href)
  await page.locator('[data-area=timeline]').waitFor()
  await program.ask({ do: 'agent_run', id: 'run', info: { run: 'run', read_only: false } })
  const use = await connect('/mcp/stage/run')
  const read = async () => {
    const { document, revision } = (await use('stage_read', {})).done
    return { document, revision }
  }
  const { refused } = await use('stage_compose', composed({ id: 'dot' }, { name: '하나' })(await read()))
  assert.equal(refused, undefined)
  await tryAll(layered, { use, read })
  await tryExamples('stage_mcp/catalogue.json', use, async () => ({ base_revision: (await read()).revision }))

  // The help has an example for each command. Its objects may be missing, but its form is right.
  for (const op of (await use.tools()).find(({ name }) => name === 'stage_help').inputSchema.properties.op.enum) {
    const { example } = (await use('stage_help', { op })).done.commands[0]
    const { refused } = await use('stage_apply', apply(JSON.parse(example))(await read()))
    assert.doesNotMatch(refused ?? '', /"code":"shape"/, `${op}: ${example}`)
    if (refused === undefined) await use('stage_undo', { base_revision: (await read()).revision })
  }

  // What the page answers right after an edit is about the film with that edit.
  for (let turn = 0; turn < 6; ++turn) {
    const { done: edited } = await use('stage_apply', prop('rotation', turn + 1)(await read()))
    const { done: found } = await use('stage_ui', { query: '장면 더하기' })
    const { done: seen } = await use('stage_timeline', {})
    assert.deepEqual([found.revision, seen.revision], [edited.revision, edited.revision])
    const { done: pressed, refused } = await use('stage_ui', { button: 'add_scene', base_revision: edited.revision })
    assert.equal(pressed?.revision, edited.revision + 1, refused)
  }

  // Of two edits at once one is done, and the other one is told to read again.
  const { revision } = await read()
  const both = await Promise.all(
    [1, 2].map(name => use('stage_apply', apply({ op: 'set_layer', layer: 'dot', name: `${name}` })({ revision }))),
  )
  assert.equal(both.filter(({ done }) => done).length, 1)
  assert.match(both.find(({ refused }) => refused).refused, /stale_revision.*stage_summary/)
  assert.equal(layer(await read(), 'dot').name, `${both.findIndex(({ done }) => done) + 1}`)
  assert.deepEqual(faults, [])
})

// ---- Designs

const drawn = (tool, ...points) => base({ steps: [{ tool, points }] })
const star = (op, more) => design => ({
  base_revision: design.revision,
  commands: [{ op, ids: [design.nodes[0].id], ...more }],
})
const fade = edit => design => ({ base_revision: design.revision, id: design.nodes[0].id, edit })

const designed = [
  [
    'design_cursor',
    drawn('star', [5, 5], [90, 90]),
    ({ nodes }) => nodes[1].kind === 'star' || nodes[1].parent === nodes[0].id,
  ],
  ['design_cursor', drawn('circle', [5, 5], [90, 90]), /tool.*ellipse/],
  ['design_cursor', drawn('star', [5, 5]), /points/],
  ['design_cursor', drawn('star', '5,5', '90,90'), /points/],
  [
    'design_batch',
    design => ({ ...star('set', { props: { name: '별' } })(design), base_revision: `${design.revision}` }),
    ({ nodes }) => nodes[0].name === '별',
  ],
  ['design_batch', star('set', { props: { opacity: '50%' } }), /opacity/],
  ['design_batch', star('set', { props: { opacity: 50 } }), /opacity.*1/],
  ['design_batch', star('set', { props: { colour: '#ff0000' } }), /colour/],
  ['design_batch', star('paint', {}), /op는 add/],
  ['design_batch', base({ commands: [{ op: 'remove', ids: ['gone'] }] }), /gone/],
  ['design_batch', base({ commands: { op: 'remove', ids: [] } }), /commands/],
  ['design_batch', { base_revision: 0, commands: [{}] }, /stale_revision/],
  ['design_batch', { commands: [{}] }, /base_revision/],
  ['design_get', { id: 'gone' }, /gone/],
  ['design_find', { query: '별' }, /query|name/],
  ['design_motion', fade({ type: 'track', field: 'OPACITY', keys: [{ time: 0, value: 50 }] }), /OPACITY.*0부터 1/],
  ['design_motion', fade({ type: 'preset', style: 'Fade' }), /style.*Opacity/],
  ['design_motion', fade({ type: 'preset', style: 'Opacity', duration: '500ms' }), /duration/],
]

test('in a design', { timeout: 240000 }, async () => {
  await page.goto(new URL('/design', address).href)
  const use = await connect('/mcp/design')
  const read = async () => (await use('design_list', {})).done
  for (let known; !known; await sleep(100)) known = (await use('design_summary', {})).done
  await use('design_cursor', drawn('frame', [0, 0], [400, 400])(await read()))
  await tryAll(designed, { use, read })
  assert.deepEqual(faults, [])
})
