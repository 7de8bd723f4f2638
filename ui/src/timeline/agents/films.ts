// Exports films, sounds and single pictures for agents, and reports progress.
import { call } from '../../native/native'
import { sizeOf } from '../../kit/exports/exporting'
import { isActive, jobs } from '../export/jobs.svelte'
import { cinematic, finishes, isSoundFormat, isVideo, plain, type FilmFormat } from '../export/settings'
import { specOf } from '../export/spec'
import { toDraw } from '../export/drawing'
import { cropToRange } from '../scene/edits/crop'
import { playhead } from '../scene/playhead.svelte'
import type { Optics, Scene } from '../scene/scene'
import { actionOf } from './actions'
import { film, jobRow, lacking, writeHtml } from './export'

interface Args extends Partial<Optics> {
  action: string
  format?: 'mp4' | 'gif' | 'audio' | 'html'
  path: string // checked by the program already
  resolution?: number
  fps?: number
  cover_frame?: number | null
  cover_file?: boolean
  overwrite?: boolean
  codec?: 'h264' | 'hevc'
  quality?: number
  from?: number
  to?: number
  use_range?: boolean
  sound?: boolean
  job_id?: string
  frame?: number
  preset?: 'standard' | 'cinematic'
  software_encoder?: boolean
}

// ---- Reading the choices

function formatOf({ format = 'mp4', codec = 'h264', path }: Args): FilmFormat {
  if (format === 'audio') return path.toLowerCase().endsWith('.wav') ? 'wav' : 'm4a'
  return format === 'gif' ? 'gif' : codec
}

// Uses the film's own finish or a preset, and replaces the values that are given separately.
function opticsOf(args: Args, { render_optics }: Scene): Partial<Optics> | null {
  const named = Object.fromEntries(Object.entries(args).filter(([name]) => name in plain))
  const base = args.preset ? { standard: plain, cinematic }[args.preset] : render_optics
  const optics = { ...plain, ...base, ...named }
  return finishes(optics) ? optics : null
}

const wholeIn = (name: string, value: number, low: number, high: number) => {
  if (!Number.isInteger(value) || value < low || value > high)
    throw new Error(`${name} 은(는) ${low} ~ ${high} 사이의 정수예요: ${value}`)
  return value
}

function rangeOf({ from, to, use_range }: Args, { range, total_frames }: Scene): [number, number] {
  if (use_range && !range)
    throw new Error("정한 구간이 없어요. edit_timeline(action='range') 로 정하거나 from · to 를 적으세요")
  const [first, last] = (use_range && range) || [0, total_frames]
  const start = wholeIn('from', from ?? first, 0, total_frames - 1)
  return [start, wholeIn('to', to ?? last, start + 1, total_frames)]
}

// ---- Actions

async function start(args: Args) {
  const scene = film()
  const range = rangeOf(args, scene)
  if (args.format === 'html') {
    const whole = range[0] === 0 && range[1] === scene.total_frames
    return writeHtml(args.path, whole ? scene : cropToRange({ ...scene, range }))
  }
  const format = formatOf(args)
  const gif = format === 'gif'
  const side = args.resolution ?? (gif ? 480 : undefined)
  const spec = {
    ...specOf(scene, {
      ...{ path: args.path, format, range },
      quality: wholeIn('quality', args.quality ?? 72, 1, 100),
      sound: args.sound ?? true,
      optics: opticsOf(args, scene),
      ...(side && { size: sizeOf(scene, side) }),
      rate: args.fps ?? (gif ? 15 : scene.fps),
      ...(typeof args.cover_frame === 'number' &&
        isVideo(format) && {
          cover: {
            frame: wholeIn('cover_frame', args.cover_frame, 0, scene.total_frames - 1),
            apart: !!args.cover_file,
            overwrite: !!args.overwrite,
          },
        }),
    }),
    software_encoder: !!args.software_encoder,
  }
  const job = await jobs.start(spec)
  const { out_width: width = spec.width, out_height: height = spec.height, out_fps: fps = spec.fps } = spec
  return {
    ...jobRow(job),
    ...(!isSoundFormat(format) && { width, height, fps, ...lacking(scene) }),
    hint: "뒤에서 만들고 있어요. render_video(action='list') 로 진행률을 보세요",
  }
}

async function list() {
  return { jobs: (await call('editor_render_list')).map(jobRow).reverse() }
}
async function cancel({ job_id }: Args) {
  const job = (await call('editor_render_list')).find(({ id }) => id === job_id)
  if (!job) throw new Error(`그런 작업이 없어요. action='list' 의 job_id 를 적으세요`)
  if (!isActive(job)) return { canceled: false, ...jobRow(job) }
  await call('editor_render_cancel', { id: job.id })
  return { canceled: true, job_id: job.id }
}
async function clear() {
  await call('editor_render_clear')
  await jobs.read()
  return list()
}

async function still(args: Args) {
  const scene = film()
  const { width, height } = scene
  const last = scene.total_frames - 1
  const frame = wholeIn('frame', args.frame ?? Math.min(last, Math.floor(playhead.frame)), 0, last)
  const optics = opticsOf(args, scene)
  const path = await call('editor_save_still', { scene: toDraw(scene), frame, width, height, path: args.path, optics })
  return { ok: true, path, frame, width, height, ...lacking(scene) }
}

const does: Record<string, (args: Args) => unknown> = { start, list, cancel, clear, still }
export function renderVideo(args: Args) {
  const run = actionOf(does, args.action)
  return run(args)
}
