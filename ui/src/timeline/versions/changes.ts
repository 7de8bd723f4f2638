// Summarises the changes since an earlier version in a few rows.
import { isCaption } from '../scene/clips'
import type { Clip, Scene } from '../scene/scene'

export interface ChangeRow {
  icon: string
  ink: string // the name of the colour: "media", "sound", "html" or "text"
  title: string
  about: string
}

const most = 4 // names per row
const names = (labels: readonly string[]) => {
  const all = [...new Set(labels.map(label => label.replace(/\.\w{2,4}$/, '')))]
  return all.length > most ? `${all.slice(0, most).join(', ')} 외 ${all.length - most}개` : all.join(', ')
}
const isFilm = ({ kind }: Clip) => kind === 'media'
const isLoose = ({ kind, link_id }: Clip) => kind === 'audio' && !link_id
const isModule = (clip: Clip) => clip.kind !== 'media' && clip.kind !== 'audio' && !isCaption(clip)

// Returns how many seconds each file or module is used.
function lasting(
  { tracks, fps }: Scene,
  which: (clip: Clip) => boolean,
): Map<string, { label: string; seconds: number }> {
  const all = new Map<string, { label: string; seconds: number }>()
  for (const clip of tracks.filter(which)) {
    const id = `${clip.params.media_id ?? clip.module_id}`
    const seconds = (clip.end_frame - clip.start_frame) / fps
    all.set(id, { label: clip.label, seconds: (all.get(id)?.seconds ?? 0) + seconds })
  }
  return all
}

const groups = [
  { which: isFilm, icon: 'film', ink: 'media', name: '영상' },
  { which: isModule, icon: 'component', ink: 'html', name: '모듈' },
  { which: isLoose, icon: 'music', ink: 'sound', name: '소리' },
]

function comings({ which, icon, ink, name }: (typeof groups)[number], then: Scene, now: Scene): ChangeRow[] {
  const [before, after] = [lasting(then, which), lasting(now, which)]
  const added = [...after].filter(([id]) => !before.has(id)).map(([, { label }]) => label)
  const gone = [...before].filter(([id]) => !after.has(id)).map(([, { label }]) => label)
  const rows: ChangeRow[] = []
  if (added.length) rows.push({ icon: 'plus', ink, title: names(added), about: `${name} ${added.length}개 더함` })
  if (gone.length) rows.push({ icon: 'minus', ink, title: names(gone), about: `${name} ${gone.length}개 뺌` })
  if (which === isModule) return rows
  for (const [id, { label, seconds }] of after) {
    const by = seconds - (before.get(id)?.seconds ?? seconds)
    if (Math.abs(by) < 0.1) continue
    const title = `${names([label])} ${Math.abs(by).toFixed(1)}초`
    rows.push({ icon: by < 0 ? 'scissors' : icon, ink, title, about: by < 0 ? '잘라 냄' : '늘림' })
  }
  return rows
}

// Films that are in both versions but in another order.
function moved(then: Scene, now: Scene): ChangeRow[] {
  const order = (scene: Scene, other: Scene) => {
    const there = new Set(other.tracks.filter(isFilm).map(clip => clip.params.media_id))
    const mine = scene.tracks.filter(clip => isFilm(clip) && there.has(clip.params.media_id))
    mine.sort((a, b) => a.start_frame - b.start_frame)
    return [...new Map(mine.map(clip => [clip.params.media_id, clip])).values()]
  }
  const [before, after] = [order(then, now), order(now, then)]
  const other = after.filter((clip, at) => clip.params.media_id !== before[at]?.params.media_id)
  return other.length
    ? [{ icon: 'film', ink: 'media', title: names(other.map(({ label }) => label)), about: '차례가 바뀜' }]
    : []
}

// Clips that are in both versions but with other values.
function adjusted(then: Scene, now: Scene): ChangeRow[] {
  const said = ({ params, transform, keyframes, look, muted, transition_in, fade_in, fade_out }: Clip) =>
    JSON.stringify([params, transform, keyframes, look, !!muted, transition_in, fade_in, fade_out])
  const before = new Map(then.tracks.map(clip => [clip.id, clip]))
  return [
    { which: (clip: Clip) => isFilm(clip) || isModule(clip), icon: 'pencil', ink: 'html', about: '모양이나 값이 바뀜' },
    { which: (clip: Clip) => clip.kind === 'audio', icon: 'volume-2', ink: 'sound', about: '소리가 바뀜' },
  ].flatMap(({ which, ...row }) => {
    const other = now.tracks.filter(clip => {
      const was = before.get(clip.id)
      return which(clip) && was && was !== clip && said(was) !== said(clip)
    })
    return other.length ? [{ ...row, title: names(other.map(({ label }) => label)) }] : []
  })
}

function captions(then: Scene, now: Scene): ChangeRow[] {
  const [before, after] = [then, now].map(({ tracks }) => tracks.filter(isCaption).length) as [number, number]
  if (before === after) return []
  const title = `자막 ${Math.abs(after - before)}줄`
  return [{ icon: 'captions', ink: 'text', title, about: after > before ? '더함' : '뺌' }]
}

function film(then: Scene, now: Scene): ChangeRow[] {
  const pairs: [string, string, string][] = [
    ['크기', `${then.width} × ${then.height}`, `${now.width} × ${now.height}`],
    ['프레임', `${then.fps} fps`, `${now.fps} fps`],
    ['바탕색', then.background_color, now.background_color],
    ['강조색', then.accent_color, now.accent_color],
  ]
  return pairs
    .filter(([, before, after]) => before !== after)
    .map(([title, before, after]) => ({ icon: 'settings', ink: 'solid', title, about: `${before} → ${after}` }))
}

export const changesOf = (then: Scene, now: Scene): ChangeRow[] => [
  ...film(then, now),
  ...moved(then, now),
  ...groups.flatMap(group => comings(group, then, now)),
  ...captions(then, now),
  ...adjusted(then, now),
]

// Such as "오늘 14:20", "어제 18:20" or "12월 27일 9:05".
export function whenText(time: number, now = Date.now()): string {
  const [then, today] = [new Date(time), new Date(now)]
  const days = Math.round((new Date(today.toDateString()).getTime() - new Date(then.toDateString()).getTime()) / 864e5)
  const year = then.getFullYear() === today.getFullYear() ? '' : `${then.getFullYear()}년 `
  const day = days === 0 ? '오늘' : days === 1 ? '어제' : `${year}${then.getMonth() + 1}월 ${then.getDate()}일`
  return `${day} ${then.getHours()}:${`${then.getMinutes()}`.padStart(2, '0')}`
}
