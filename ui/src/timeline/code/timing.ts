// Calls that depend on real time. In a film they happen at other moments than in the viewer.
import type { Warning } from '../../frames/player/protocol'

const calls = [
  ['setTimeout', 'setTimeout 은 프레임에 묶이지 않아 렌더한 영상에서 어긋나요. seek(frame) 안에서 프레임으로 셈하세요'],
  [
    'setInterval',
    'setInterval 은 프레임에 묶이지 않아 렌더한 영상에서 어긋나요. seek(frame) 안에서 프레임으로 셈하세요',
  ],
  ['Date.now', 'Date.now 대신 seek(frame) 의 frame / host.fps 를 쓰세요'],
  ['performance.now', 'performance.now 대신 seek(frame) 의 frame / host.fps 를 쓰세요'],
] as const

export const timingWarnings = (script = ''): Warning[] =>
  calls.flatMap(([call, message]) => {
    const at = script.indexOf(call)
    return at < 0 ? [] : [{ pane: 'js' as const, line: script.slice(0, at).split('\n').length, message }]
  })
