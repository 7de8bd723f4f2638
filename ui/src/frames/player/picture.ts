// A scene that can be drawn at any frame. Its clips are built when they are first seen, and the oldest go again.
import type { Clip, Scene } from '../../timeline/scene/scene'
import { begin, failed, forgetFailure, ranTooLong, settle } from '../inside'
import { joinPoses, parallax, poseTransform, readPose, smear, type Pose } from './camera'
import { valuesAt, valuesOf, type Values_ } from './curves'
import { isLaid, layOver } from './elements'
import { lineOf, makeHost, playCode } from './host'
import { closeLayer, fadeAt, lie, openLayer, place, smearFilter, threeOf, type Layer } from './layer'
import { MediaPicture, patient } from './media'
import { halfOpen, seenAt, type Seen } from './order'
import type { Change, Draw, Media, Module, Mount, Problem, Shading } from './protocol'
import { drawSpace } from './space'
import { PaneError, playTemplate } from './template/template'
import { transformAt } from './transform'
import { shade } from './shading'

const maxLayers = 80
const usualFont = 'Pretendard, system-ui, sans-serif'

const textOf = (fault: unknown) => String((fault as Error)?.message ?? fault).slice(0, 500)

export class Picture {
  scene: Scene
  modules: Map<string, Module>
  media: Record<string, Media>
  shading: Shading
  readonly layers = new Map<string, Layer>()
  frame = 0
  readonly stage = document.createElement('div')
  readonly #moved = document.createElement('div') // by cameras
  #pictures = 0

  constructor({ scene, modules, media, shading, patience }: Omit<Mount, 'fonts' | 'question'>) {
    this.scene = halfOpen(scene)
    this.modules = new Map(modules.map(module => [module.id, module]))
    this.media = media
    this.shading = shading
    this.patience = patience
    this.stage.append(this.#moved)
    document.body.append(this.stage)
    this.#dress()
  }
  readonly patience: number

  #dress() {
    const { width, height, background_color: ground = '#F6F5F2', font_family: font } = this.scene
    this.stage.style.cssText = `position: absolute; left: 0; top: 0; overflow: hidden; width: ${width}px; height: ${height}px; transform-origin: 0 0; background: ${ground}; font-family: ${font ? `"${font}", ` : ''}${usualFont}`
    this.#moved.style.cssText = `position: absolute; inset: 0; background: ${ground}`
  }

  change({ scene, clips, order, modules, media, shading }: Change) {
    const before = this.scene,
      known = new Map([...before.tracks, ...(clips ?? [])].map(clip => [clip.id, clip]))
    const tracks = (order ?? before.tracks.map(({ id }) => id)).flatMap(id => known.get(id) ?? [])
    this.scene = halfOpen({ ...before, ...scene, tracks })
    if (media) this.media = media
    if (shading) this.shading = shading
    for (const module of modules ?? []) this.modules.set(module.id, module)
    const anew = new Set(modules?.map(({ id }) => id)),
      resized = ['width', 'height', 'fps', 'font_family'].some(
        name => before[name as keyof Scene] !== this.scene[name as keyof Scene],
      )
    const now = new Map(this.scene.tracks.map(clip => [clip.id, clip]))
    for (const [id, layer] of this.layers) {
      const clip = now.get(id)
      if (!clip || resized || anew.has(clip.module_id) || media || !this.#keeps(layer, clip)) this.#close(id)
    }
    this.#dress()
  }

  // A changed clip stays built when its module can take the change over.
  #keeps(layer: Layer, clip: Clip): boolean {
    const before = layer.clip
    if (before === clip) return true
    const size = ({ transform }: Clip) => [transform?.widthPct ?? 100, transform?.heightPct ?? 100].join()
    const values = valuesOf(this.modules.get(clip.module_id), clip.params ?? {}),
      names = ({ still, moving }: Values_) =>
        moving.map(({ id }) => id).join(' ') + ' ' + Object.keys(still).filter(isLaid).join(' ')
    const same =
      !layer.problem &&
      before.module_id === clip.module_id &&
      size(before) === size(clip) &&
      before.params?.media_id === clip.params?.media_id &&
      names(layer.values) === names(values) // what is laid over an element hides what would have to come back
    if (same) {
      layer.clip = clip
      layer.values = values
    }
    return same
  }

  #close(id: string) {
    const layer = this.layers.get(id)
    if (!layer) return
    this.layers.delete(id)
    begin(this.patience)
    closeLayer(layer)
  }
  close() {
    for (const id of [...this.layers.keys()]) this.#close(id)
    this.stage.remove()
  }

  // ---- Building a clip

  problemOf(clip: Clip, phase: Problem['phase'], fault: unknown, frame?: number): Problem {
    const { pane, line } = fault instanceof PaneError ? fault : { pane: 'js' as const, line: lineOf(fault) }
    return {
      clip: clip.id,
      phase,
      pane,
      line,
      message: textOf(fault),
      ...(frame !== undefined && { frame }),
      ...(ranTooLong() && { loop: true }),
    }
  }

  async layerOf(clip: Clip): Promise<Layer> {
    const known = this.layers.get(clip.id)
    if (known) return known
    const module = this.modules.get(clip.module_id),
      layer = openLayer(clip, this.scene, valuesOf(module, clip.params ?? {}))
    this.layers.set(clip.id, layer)
    layer.outer.style.display = '' // what isn't laid out can't be measured
    layer.outer.style.visibility = 'hidden'
    this.#moved.append(layer.outer)
    const media = this.media[clip.params?.media_id as string]
    if (clip.kind === 'media') {
      if (media && !media.missing) layer.media = new MediaPicture(layer.root, media)
    } else if (module) await this.#build(layer, module)
    layer.outer.style.display = 'none'
    layer.outer.style.visibility = ''
    return layer
  }

  async #build(layer: Layer, module: Module) {
    const { clip, root, width, height } = layer,
      params = valuesAt(layer.values, 0),
      host = (layer.host = makeHost(root, width, height, this.scene.fps))
    let phase: Problem['phase'] = 'mount'
    forgetFailure()
    begin(this.patience)
    try {
      layer.played =
        module.format === 'html'
          ? playTemplate(module, host, {
              media: this.media,
              span: this.#spanOf(clip),
              font: this.scene.font_family,
              moving: new Set(layer.values.moving.map(({ id }) => id)),
            })
          : playCode(module.code_js, host, params)
      phase = 'params'
      this.#tell(layer, 0)
      phase = 'mount'
      await settle() // a promise that was refused tells it then
      if (failed() !== undefined) throw new Error(failed())
    } catch (fault) {
      if ((fault as Error)?.name === 'SyntaxError') phase = 'syntax'
      layer.problem = this.problemOf(clip, phase, fault)
    }
    forgetFailure()
  }

  // Seconds since its beginning, also when an earlier piece of it was cut off.
  #tell(layer: Layer, seconds: number) {
    const params = valuesAt(layer.values, seconds),
      { told } = layer
    if (told === params) return
    if (told && Object.keys(params).every(key => params[key] === told[key])) return
    layer.played!.update(params)
    layer.told = params
  }

  #spanOf = (clip: Clip) =>
    clip.source_span ? clip.source_span * this.scene.fps : Math.max(1, clip.end_frame - clip.start_frame)

  // Frames of the module's own time.
  momentOf(clip: Clip, frame: number): { at: number; progress: number; span: number } {
    const { fps } = this.scene,
      last = clip.end_frame - clip.start_frame - 1,
      here = Math.min(Math.max(frame - clip.start_frame, 0), Math.max(0, last + (frame % 1))),
      at = Math.round((here + (clip.source_offset ?? 0) * fps) * 1e4) / 1e4,
      span = this.#spanOf(clip)
    return { at, span, progress: Math.min(1, Math.max(0, at / span)) }
  }

  // ---- Drawing

  async draw({ frame, speed, size = 1, only }: Draw): Promise<Problem[]> {
    const { scene } = this,
      problems: Problem[] = [],
      seen = seenAt(scene, frame, only)
    this.frame = frame
    this.#pictures++
    const pose = await this.#poseAt(seen, frame, problems)
    const shown = new Set<Layer>(),
      loading: Promise<unknown>[] = []
    for (const one of seen) {
      if (one.clip.kind === 'camera') continue
      const layer = await this.layerOf(one.clip)
      shown.add(layer)
      layer.shown = this.#pictures
      layer.outer.style.display = ''
      lie(layer, one.height, one.cut, parallax(pose, one.clip.layer ?? 1), Math.min(scene.width, scene.height) / 100)
      place(layer, transformAt(one.clip, frame), one.cut ? 1 : fadeAt(one.clip, frame))
      if (layer.media)
        loading.push(
          layer.media
            .show(one.clip, frame - one.clip.start_frame, scene, speed, size)
            .catch((fault: unknown) => problems.push(this.problemOf(one.clip, 'seek', fault, frame))),
        )
      if (layer.problem) problems.push(layer.problem)
      else if (layer.played) this.#seek(layer, frame, size, problems)
    }
    this.#keepOld(shown, speed)
    for (const layer of this.layers.values()) if (!shown.has(layer)) layer.outer.style.display = 'none'
    shade(this, shown)
    if (speed === 0) await patient(Promise.all([...loading, ...this.#pending(shown)]), 8000)
    else await this.#prepare(frame)
    this.#forget()
    return problems
  }

  async #poseAt(seen: Seen[], frame: number, problems: Problem[]): Promise<Pose> {
    const { width, height, fps } = this.scene,
      poses: [Pose, Pose, Pose][] = []
    for (const { clip } of seen) {
      if (clip.kind !== 'camera') continue
      const layer = await this.layerOf(clip)
      layer.shown = this.#pictures
      const poseAt = (frame: number) => {
        const { at, progress, span } = this.momentOf(clip, frame)
        return readPose(layer.played!.camera?.(at, progress, span, fps))
      }
      if (layer.problem) problems.push(layer.problem)
      else if (layer.played)
        this.#run(layer, 'camera', frame, problems, () => {
          this.#tell(layer, this.momentOf(clip, frame).at / fps)
          const now = poseAt(frame)
          poses.push([now, ...((now.motion ? [poseAt(frame - 0.5), poseAt(frame + 0.5)] : [now, now]) as [Pose, Pose])])
        })
    }
    const [now, before, after] = [0, 1, 2].map(at => joinPoses(poses.map(three => three[at]!))) as [Pose, Pose, Pose]
    const [x, y] = smear(before, after),
      blurs = [now.blur > 0 && `blur(${now.blur}px)`, x + y > 0.6 && `url(#${smearFilter(x, y)})`]
    this.#moved.style.transform = poseTransform(now, width, height)
    this.#moved.style.filter = blurs.filter(Boolean).join(' ')
    return now
  }

  // Another frame may go well, but not what never ended.
  #run(layer: Layer, phase: Problem['phase'], frame: number, problems: Problem[], work: () => void) {
    begin(this.patience)
    try {
      work()
    } catch (fault) {
      const problem = this.problemOf(layer.clip, phase, fault, frame)
      if (problem.loop) layer.problem = problem
      problems.push(problem)
    }
  }

  #seek(layer: Layer, frame: number, size: number, problems: Problem[]) {
    const { clip, root } = layer,
      { at, progress } = this.momentOf(clip, frame),
      seconds = at / this.scene.fps
    this.#run(layer, 'params', frame, problems, () => this.#tell(layer, seconds))
    this.#run(layer, 'seek', frame, problems, () => {
      layer.played!.seek(at, progress)
      layOver(layer, layer.told!)
      for (const animation of (root.getRootNode() as ShadowRoot).getAnimations()) {
        animation.pause()
        animation.currentTime = seconds * 1000
      }
      this.#drawSpace(layer, size)
    })
  }

  #drawSpace(layer: Layer, size: number) {
    const scene = threeOf(layer)
    if (!scene) return layer.space?.remove()
    layer.space ??= Object.assign(document.createElement('canvas'), { className: 'space' })
    if (!layer.space.isConnected) layer.root.before(layer.space)
    const wires = this.shading === 'wireframe' || layer.clip.force_wireframe,
      scale = Math.min(1, size)
    drawSpace(scene, layer.host!.camera, layer.space, { width: layer.width, height: layer.height, scale, wires })
  }

  // While a film isn't ready yet, the picture before stays, so that nothing flashes at the cut.
  #keepOld(shown: Set<Layer>, speed: number) {
    if (speed === 0) return
    for (const { clip, media } of [...shown]) {
      if (!media || media.ready) continue
      const old = [...this.layers.values()].find(
        other => other.media && other.clip.layer === clip.layer && other.clip.end_frame === clip.start_frame,
      )
      if (old && old.shown === this.#pictures - 1) {
        old.shown = this.#pictures
        shown.add(old)
      }
    }
  }

  #pending(shown: Set<Layer>): Promise<unknown>[] {
    return [...shown].flatMap(({ root, media }) =>
      media
        ? []
        : [...root.querySelectorAll('img')]
            .filter(one => one.src && !one.complete)
            .map(one => one.decode().catch(() => {})),
    )
  }

  // One clip at a time that comes within the next second.
  async #prepare(frame: number) {
    const { tracks, fps } = this.scene,
      next = tracks.find(
        ({ id, start_frame, muted, kind }) =>
          kind !== 'audio' && !muted && start_frame > frame && start_frame < frame + fps && !this.layers.has(id),
      )
    if (next) (await this.layerOf(next)).media?.prepare(next, fps)
  }

  #forget() {
    if (this.layers.size <= maxLayers) return
    const oldest = [...this.layers.values()].sort((a, b) => a.shown - b.shown)
    for (const { clip, shown } of oldest.slice(0, this.layers.size - maxLayers))
      if (shown < this.#pictures) this.#close(clip.id)
  }
}
