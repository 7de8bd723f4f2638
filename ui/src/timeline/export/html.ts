// The film as one file for any browser: its player, modules, media and fonts lie within. Its policy has browsers load nothing
// else; a module may still bring some of them to open a connection.
import { fontsFor } from '../../frames/fonts'
import { guardScript, newQuestion } from '../../frames/guard'
import type { Module, Mount } from '../../frames/player/protocol'
import { policy } from '../../frames/sandbox'
import { reel } from '../scene/reel.svelte'
import type { Scene } from '../scene/scene'
import { toDraw } from './drawing'
import { playFilm } from './playing'
import { soundOf } from './sound'

const mostMedia = 300 << 20 // bytes: a browser reads the file as a whole

// Of each medium the program has a file that any browser shows.
const forWeb = (url: string) => url.replace('/efile/', '/eweb/')

async function asData(url: string, room: { left: number }): Promise<string> {
  const answer = await fetch(url)
  if (!answer.ok) throw new Error('미디어를 읽을 수 없습니다')
  room.left -= Number(answer.headers.get('content-length') ?? 0)
  if (room.left < 0) throw new Error('미디어가 너무 커서 HTML 한 파일에 담을 수 없습니다. MP4로 내보내세요')
  const blob = await answer.blob()
  return new Promise((done, refuse) => {
    const reader = new FileReader()
    reader.onload = () => done(reader.result as string)
    reader.onerror = () => refuse(reader.error)
    reader.readAsDataURL(blob)
  })
}

const hashOf = async (text: string) =>
  btoa(String.fromCharCode(...new Uint8Array(await crypto.subtle.digest('SHA-256', new TextEncoder().encode(text)))))
const inScript = (value: unknown) => JSON.stringify(value).replaceAll('<', '\\u003c')
const inText = (text: string) => text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('"', '&quot;')

async function mountOf(scene: Scene, room: { left: number }): Promise<Mount> {
  const { composition, modules, media } = toDraw(scene)
  const question = newQuestion()
  const guard = ({ code_js = '', js, ...module }: Module): Module => ({
    ...module,
    code_js: guardScript(code_js, question),
    ...(js && { js: guardScript(js, question) }),
  })
  const within: Mount['media'] = {}
  for (const [id, item] of Object.entries(media)) {
    const url = item.missing ? '' : await asData(forWeb(item.url), room)
    within[id] = { ...item, url, play_url: url } as Mount['media'][string]
  }
  const fonts = await fontsFor(`Pretendard JetBrains Mono ${JSON.stringify([composition, modules])}`)
  return {
    scene: composition,
    modules: modules.map(guard),
    media: within,
    fonts,
    shading: 'render',
    question,
    patience: 5000,
  }
}

export async function htmlOf(scene: Scene): Promise<string> {
  const room = { left: mostMedia }
  const mount = await mountOf(scene, room)
  const sounds = soundOf(scene, reel.mediaOf, [0, scene.total_frames])
  const files: Record<string, string> = {}
  for (const { media_id } of sounds)
    if (!mount.media[media_id])
      files[media_id] ??= await asData(forWeb(reel.media.find(item => item.id === media_id)!.url), room)
  const player = await (await fetch('/stage/stage.js')).text()
  const page = `<!doctype html><html lang="ko"><head><meta charset="utf-8"><meta http-equiv="Content-Security-Policy" content="${policy(await hashOf(player))}; media-src data: blob:"></head><body><script>${player}</script></body></html>`
  const script = `(${playFilm.toString()})(${inScript({ page, mount, sounds, files })})`
  const own = `default-src 'none'; script-src 'sha256-${await hashOf(script)}' 'sha256-${await hashOf(player)}' 'unsafe-eval'; style-src 'unsafe-inline'; img-src data: blob:; media-src data: blob:; font-src data: blob:; connect-src data:; frame-src 'self'; base-uri 'none'; form-action 'none'`
  return `<!doctype html>
<html lang="ko">
<head>
<meta charset="utf-8">
<meta http-equiv="Content-Security-Policy" content="${own}">
<meta name="viewport" content="width=device-width">
<title>${inText(scene.title)}</title>
<style>
html, body { margin: 0; height: 100%; overflow: hidden; background: #000 }
iframe { position: absolute; left: 50%; top: 50%; border: 0 }
button { position: absolute; inset: 0; width: 100%; border: 0; background: none; cursor: pointer }
</style>
</head>
<body>
<button aria-label="재생"></button>
<script>${script}</script>
</body>
</html>
`
}
