// Draws a scene at any frame. Clips are built when they are first visible, and the oldest ones are removed again.
import type { Clip, Scene } from '../../timeline/scene/scene'
import { begin, realNow, wait } from '../inside'
import { buildModule, problemOf, tellValues } from './building'
import { joinPoses, parallax, poseTransform, readPose, smear, type Pose } from './camera'
import { hides, withoutCovered } from './covered'
import { isMixed, lookOf } from './cut'
import { valuesOf } from './curves'
import { isLaid, layOver } from './overlay'
import { blurWithin, closeLayer, lie, openLayer, place, sizeBox, threeOf, tint, type Layer } from './layer'
import { Films, type Shown } from './films'
import { halvePictures } from './halves'
import { patient, MediaPicture } from './media'
import { momentOf } from './moment'
import { halfOpen, isFixed, seenAt, type Seen } from './order'
import type { Change, Draw, Drawn, Media, Module, Mount, Problem, Shading, Start } from './protocol'
import { shade } from './shading'
import { isolate } from './solo'
import { drawSpace } from './space'
import { stillOf, takeOf, takesAt, takesBehind, type Next } from './takes'
import { transformAt } from './transform'

const maxLayers = 80
const maxWait = 8000 // ms to wait for films and pictures
const maxNext = 3 // films kept ready for the next cuts
const maxStart = 100 // ms that playback waits for the film of a visible clip, whose exact pictures come quickly
const maxCut = 2000 // ms that it waits for the film of another clip, which is needed soon
const usualFont = 'Pretendard, system-ui, sans-serif'
const fill = 'position: absolute; inset: 0'

const make = () => document.createElement('div')

export class Picture {
  scene: Scene
  readonly modules: Map<string, Module>
  media: Record<string, Media>
  shading: Shading
  readonly patience: number

  readonly layers = new Map<string, Layer>()
  frame = 0
  #pictures = 0 // drawn so far
  #size = 1 // display pixels per pixel of the scene

  readonly stage = make()
  readonly #under = make() // hidden
  readonly #ground = make()
  readonly #moved = make() // moved by cameras
  readonly #over = make() // captions and transition modules
  readonly #films = new Films()

  constructor({ scene, modules, media, shading, patience }: Omit<Mount, 'fonts' | 'question'>) {
    this.scene = halfOpen(scene)
    this.modules = new Map(modules.map(module => [module.id, module]))
    this.media = media
    this.shading = shading
    this.patience = patience
    this.stage.append(this.#under, this.#ground, this.#moved, this.#over)
    document.body.append(this.stage)
    this.#dress()
  }

  #dress() {
    const { width, height, background_color: ground = '#F6F5F2', font_family: font } = this.scene
    this.stage.style.cssText = `position: absolute; left: 0; top: 0; overflow: hidden; width: ${width}px; height: ${height}px; background: ${ground}; font-family: ${font ? `"${font}", ` : ''}${usualFont}`
    for (const sheet of [this.#ground, this.#moved])
      sheet.style.cssText = `${fill}; isolation: isolate; background: ${ground}`
    this.#over.style.cssText = fill
  }

  // ---- Changing

  change({ scene, clips = [], order, modules = [], media = this.media, shading = this.shading }: Change) {
    const { scene: before, media: old } = this,
      known = new Map([...before.tracks, ...clips].map(clip => [clip.id, clip])),
      tracks = (order ?? before.tracks.map(({ id }) => id)).flatMap(id => known.get(id) ?? [])
    Object.assign(this, { scene: halfOpen({ ...before, ...scene, tracks }), media, shading })
    for (const module of modules) this.modules.set(module.id, module)

    const anew = new Set(modules.map(({ id }) => id)),
      // If only `play_url` changes, the picture stays the same.
      look = (media?: Media) => JSON.stringify({ ...media, play_url: '' }),
      others = Object.keys({ ...old, ...media }).filter(id => look(media[id]) !== look(old[id])),
      shape = ({ width, height, fps, font_family }: Scene) => [width, height, fps, font_family].join(),
      resized = shape(before) !== shape(this.scene),
      now = new Map(this.scene.tracks.map(clip => [clip.id, clip]))
    for (const [id, layer] of this.layers) {
      const clip = now.get(id),
        shows = () => others.length > 0 && Object.values(clip!.params ?? {}).some(value => others.includes(`${value}`))
      if (!clip || resized || anew.has(clip.module_id) || shows() || !this.#keeps(layer, clip)) this.#close(id)
    }
    this.#dress()
  }

  // Whether a changed clip needn't be built again, because its module can take over the new values.
  #keeps(layer: Layer, clip: Clip): boolean {
    if (layer.clip === clip) return true
    const values = valuesOf(this.modules.get(clip.module_id), clip.params ?? {})
    // If fewer properties of elements are changed, only a new build restores the original values.
    const built = ({ module_id, transform, params }: Clip, { still, moving }: typeof values) =>
      JSON.stringify([
        module_id,
        transform?.widthPct ?? 100,
        transform?.heightPct ?? 100,
        params?.media_id,
        params?.__mivexSolo,
        moving.map(({ id }) => id),
        Object.keys(still).filter(isLaid),
      ])
    if (layer.problem || built(layer.clip, layer.values) !== built(clip, values)) return false
    Object.assign(layer, { clip, values })
    if (layer.media) sizeBox(layer, this.scene, layer.media.media.ratio)
    return true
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
    this.#films.close()
    this.stage.remove()
  }

  // ---- Building clips

  async layerOf(clip: Clip): Promise<Layer> {
    const known = this.layers.get(clip.id)
    if (known) return known
    const module = this.modules.get(clip.module_id),
      media = this.media[clip.params?.media_id as string],
      layer = openLayer(clip, this.scene, valuesOf(module, clip.params ?? {}), media?.ratio),
      { style } = layer.outer
    this.layers.set(clip.id, layer)
    this.#planeOf(clip).append(layer.outer)
    if (clip.kind === 'media') {
      if (media && !media.missing) layer.media = new MediaPicture(layer.root, media)
    } else if (module) {
      Object.assign(style, { display: '', visibility: 'hidden' }) // hidden, not removed, so that elements can be measured
      await buildModule(layer, module, this.scene, id => this.media[id], this.patience)
      halvePictures(layer, this.media, this.scene, this.#size)
      decoding([layer]) // early, because playback doesn't wait for it
      Object.assign(style, { display: 'none', visibility: '' })
    }
    return layer
  }

  // Runs each new module once, on one of its clips, and returns the errors.
  readonly #tried = new Set<Module>()
  async tryModules(): Promise<Problem[]> {
    const problems: Problem[] = []
    for (const clip of this.scene.tracks) {
      const module = this.modules.get(clip.module_id)
      if (!module || this.#tried.has(module) || clip.muted) continue
      this.#tried.add(module)
      const { problem } = await this.layerOf(clip)
      if (problem) problems.push(problem)
    }
    return problems
  }

  #forget() {
    const oldest = [...this.layers.values()].sort((a, b) => a.shown - b.shown)
    for (const { clip, shown } of oldest.slice(0, Math.max(0, oldest.length - maxLayers)))
      if (shown < this.#pictures) this.#close(clip.id)
  }

  // ---- Drawing

  async draw(asked: Draw): Promise<Drawn> {
    const { speed, only, size = 1 } = asked,
      { scene, media } = this,
      frame = speed ? Math.floor(asked.frame) : asked.frame, // like exports
      problems: Problem[] = [],
      all = seenAt(scene, frame, only),
      seen = speed && !only ? withoutCovered(all, frame, scene, media) : all,
      next = speed > 0 ? this.#comes(asked) : undefined,
      takes = seen.flatMap(({ clip }) => takeOf(clip, asked.frame, scene, media, speed) ?? []),
      films = this.#films.play(takes, next?.takes ?? []),
      isPlayed = new Set(takes.map(({ clip }) => clip)),
      loading: Promise<unknown>[] = [],
      drawing = { frame, isDropped: false }
    this.#size = size
    this.#drawing = speed || asked.exact ? undefined : drawing
    for (const { clip } of seen) {
      const layer = await this.layerOf(clip),
        still = isPlayed.has(clip) ? undefined : stillOf(clip, frame, scene, media),
        film = still && (await this.#films.still(still, [...films.values()])),
        fail = (fault: unknown) => problems.push(problemOf(clip, undefined, 'seek', fault, frame))
      if (film) films.set(clip, film)
      if (!films.has(clip) && layer.media)
        loading.push(layer.media.load(clip, frame - clip.start_frame, scene, speed !== 0, size).catch(fail))
    }
    // Unless it plays, everything changes together, once all pictures are loaded.
    const loaded = Promise.all(loading),
      plays = new Promise<void>(done => (this.#plays = done))
    if (!speed && !drawing.isDropped) await Promise.race([asked.exact ? loaded : patient(loaded, maxWait), plays])
    if (drawing.isDropped) return { problems: [], frame }

    const drawn = ++this.#pictures,
      shown = new Set<Layer>()
    this.frame = frame
    if (!speed) this.#paintAll()
    const pose = await this.#aim(seen, frame, problems)
    for (const one of seen) {
      const { clip } = one
      if (clip.kind === 'camera') continue
      const layer = await this.layerOf(clip)
      this.#show(layer, one, pose, { ...asked, frame }, problems, films.get(clip))
      shown.add(layer)
    }
    this.#hideBut(shown)
    shade(this, shown, size)
    if (speed) await this.#build(asked)
    else {
      void loaded.then(() => {
        if (drawn === this.#pictures)
          for (const { media, clip } of shown) media?.show(clip, frame - clip.start_frame, scene.fps)
      })
      for (const layer of shown) if (!layer.media) halvePictures(layer, this.media, scene, size)
      await Promise.race([patient(Promise.all(decoding(shown)), maxWait), plays])
    }
    this.#forget()
    const [film] = films.values()
    return { problems, frame: film?.frame ?? frame }
  }

  #planeOf = (clip: Clip) => (isFixed(clip) ? this.#over : this.#moved)

  // Whether a clip in a transition can't be seen where the other one is, because that hides everything below it.
  #isHidden({ height, cut }: Seen, frame: number): boolean {
    const other = cut?.other
    return !!other && other.height > height && hides(other, frame, this.scene, this.media)
  }

  // Two clips that change into each other can be added up in an element of their own.
  readonly #mixes = new Map<Clip, HTMLElement>() // by the clip that arrives
  #mixOf(seen: Seen, frame: number): HTMLElement | undefined {
    const { clip, height, cut } = seen,
      other = cut?.other,
      blend = ({ transform }: Clip) => transform?.blendMode ?? 'normal'
    if (!other || other.cut?.other !== seen || Math.abs(other.height - height) > 1) return
    if (isFixed(clip) !== isFixed(other.clip) || blend(clip) !== blend(other.clip)) return
    if (!isMixed(cut) || this.#isHidden(seen, frame) || this.#isHidden(other, frame)) return
    const arrives = cut.arrives ? clip : other.clip
    let mix = this.#mixes.get(arrives)
    if (!mix) {
      this.#mixes.set(arrives, (mix = make()))
      this.#planeOf(clip).append(mix)
    }
    mix.style.cssText = `${fill}; pointer-events: none; isolation: isolate; mix-blend-mode: ${blend(clip)}; z-index: ${Math.min(height, other.height)}`
    return mix
  }

  #hideBut(shown: Set<Layer>) {
    for (const [clip, mix] of this.#mixes) {
      const isUsed = [...shown].some(({ outer }) => outer.parentElement === mix)
      if (isUsed) continue
      mix.replaceWith(...mix.children)
      this.#mixes.delete(clip)
    }
    for (const layer of this.layers.values()) {
      layer.outer.style.display = shown.has(layer) ? '' : 'none'
      if (!shown.has(layer)) layer.media?.hide()
    }
  }

  // If web views repaint only parts of a picture, their edges look slightly different, so the result would depend on the
  // previous picture. Changing the background makes them repaint everything.
  #paintAll() {
    this.#under.style.cssText = `${fill}; background: ${this.#pictures % 2 ? '#000' : '#fff'}`
  }

  async #aim(seen: Seen[], frame: number, problems: Problem[]): Promise<Pose> {
    const { width, height, fps } = this.scene,
      poses: Pose[][] = [] // now, half a frame earlier, and half a frame later
    for (const { clip } of seen) {
      if (clip.kind !== 'camera') continue
      const layer = await this.layerOf(clip)
      layer.shown = this.#pictures
      this.#run(layer, 'camera', frame, problems, played => {
        tellValues(layer, momentOf(clip, frame, fps).seconds)
        const poseAt = (frame: number) => {
          const { at, progress, span } = momentOf(clip, frame, fps)
          return readPose(played.camera?.(at, progress, span, fps))
        }
        const now = poseAt(frame)
        poses.push([now, ...(now.motion ? [poseAt(frame - 0.5), poseAt(frame + 0.5)] : [now, now])])
      })
    }
    const [now, before, after] = [0, 1, 2].map(at => joinPoses(poses.map(three => three[at]!))) as [Pose, Pose, Pose],
      [x, y] = smear(before, after),
      blurs = [now.blur > 0 && blurWithin(now.blur), x + y > 0.6 && blurWithin(x, y)]
    this.#moved.style.transform = poseTransform(now, width, height)
    this.#moved.style.filter = blurs.filter(Boolean).join(' ')
    return now
  }

  #show(layer: Layer, seen: Seen, pose: Pose, asked: Draw, problems: Problem[], film?: Shown) {
    const { clip, height, fade, cut } = seen,
      { frame, speed, size = 1 } = asked,
      { scene } = this,
      depth = isFixed(clip) ? '' : parallax(pose, clip.layer ?? 1),
      lies = transformAt(clip, frame),
      scale = size * Math.max(Math.abs(lies.scaleX), Math.abs(lies.scaleY)), // display pixels per pixel of the clip
      isHidden = this.#isHidden(seen, frame),
      look = cut && lookOf(cut, { ...scene, scale: size }, { isHidden, isGround: !!clip.params?.ground }),
      mix = this.#mixOf(seen, frame),
      plane = mix ?? this.#planeOf(clip)
    layer.shown = this.#pictures
    layer.outer.style.display = ''
    if (layer.outer.parentElement !== plane) plane.append(layer.outer)
    lie(layer, height, depth, mix ? 'plus-lighter' : lies.blendMode, look)
    place(layer, lies, fade)
    tint(layer, look, speed ? Math.min(1, scale) : 1)
    const { seconds, at, progress } = momentOf(clip, frame, scene.fps)
    this.#run(layer, 'params', frame, problems, () => tellValues(layer, seconds))
    this.#run(layer, 'seek', frame, problems, played => {
      played.seek(at, progress)
      layOver(layer, layer.told!)
      isolate(layer)
      for (const animation of (layer.root.getRootNode() as ShadowRoot).getAnimations()) {
        animation.pause()
        animation.currentTime = seconds * 1000
      }
      this.#drawSpace(layer, size, speed)
    })
    // A film may be ahead by a picture, which mustn't be one from behind the cut.
    const end = cut ? Infinity : Math.min(clip.end_frame, asked.loop?.[1] ?? Infinity)
    if (film && film.frame < end)
      layer.media?.paint(film.video, clip, film.frame - clip.start_frame, layer.width * scale, layer.height * scale)
    layer.media?.show(clip, frame - clip.start_frame, scene.fps)
  }

  // Errors only apply to one frame, unless a module couldn't start or ran too long: then it isn't called again.
  #run(
    layer: Layer,
    phase: Problem['phase'],
    frame: number,
    problems: Problem[],
    work: (played: NonNullable<Layer['played']>) => void,
  ) {
    const { problem, played, clip } = layer
    if (problem && !problems.includes(problem)) problems.push(problem)
    if (problem || !played) return
    begin(this.patience)
    try {
      work(played)
    } catch (fault) {
      const problem = problemOf(clip, this.modules.get(clip.module_id), phase, fault, frame)
      if (problem.loop) layer.problem = problem
      problems.push(problem)
    }
  }

  #drawSpace(layer: Layer, size: number, speed: number) {
    const scene = threeOf(layer)
    if (!scene) return layer.space?.remove()
    layer.space ??= Object.assign(document.createElement('canvas'), { className: 'space' })
    if (!layer.space.isConnected) layer.root.before(layer.space)
    const { width, height, clip, host } = layer,
      wires = this.shading === 'wireframe' || clip.force_wireframe,
      scale = Math.min(1, size) * (speed ? this.#detail : 1),
      begun = realNow()
    drawSpace(scene, host!.camera, layer.space, { width, height, scale, wires })
    if (speed) this.#adapt(realNow() - begun)
  }

  // During playback without a graphics card, objects in space are drawn with fewer pixels, so that the picture doesn't
  // freeze. Some pictures also wait until the window is painted, so the fastest of the last ones counts.
  #detail = 1
  #fastest = Infinity // ms
  #adapt(took: number) {
    this.#fastest = Math.min(took, this.#fastest + 1)
    if (this.#fastest > 25) this.#detail = Math.max(0.25, this.#detail * 0.8)
    else if (this.#fastest < 12) this.#detail = Math.min(1, this.#detail * 1.05)
  }

  // ---- Preparing what comes next

  #next: (Next & { from: number; scene: Scene; speed: number }) | undefined
  #comes({ frame, speed, loop }: Draw): Next {
    const { scene, media } = this,
      known = this.#next
    if (known?.scene === scene && known.speed === speed && frame >= known.from && frame < known.edge) return known
    const next = takesBehind(scene, frame, media, speed, maxNext, loop)
    this.#next = { ...next, from: frame, scene, speed }
    return next
  }

  // Builds one of the clips that will be visible soon. Called for each picture.
  async #build({ frame, speed, size = 1 }: Draw) {
    const { scene, media } = this,
      soon = ({ start_frame }: Clip) => start_frame > frame && start_frame < frame + 1.5 * scene.fps,
      isOther = (clip: Clip) => clip.kind !== 'audio' && !clip.muted && !takeOf(clip, frame, scene, media, speed),
      next = scene.tracks.find(clip => soon(clip) && isOther(clip) && !this.layers.has(clip.id))
    if (next) void (await this.layerOf(next)).media?.load(next, 0, scene, true, size)
  }

  // Stops waiting for the pictures of a frame that nobody needs any more.
  #drawing: { frame: number; isDropped: boolean } | undefined
  #dropAllBut(frame: number) {
    if (!this.#drawing || this.#drawing.frame === frame) return
    this.#drawing.isDropped = true
    for (const { media } of this.layers.values()) media?.drop()
    this.#plays()
  }

  // Moves films to where playback will start. Resolves when they are ready or have taken too long.
  #start: Start | undefined
  #plays = () => {}
  async ready(start: Start) {
    const { frame, loop, plays } = start
    this.#start = start
    this.#dropAllBut(frame)
    if (!plays) {
      // Films would slow down the picture that is due.
      for (const latest = realNow() + maxWait; this.frame !== frame; await new Promise(done => wait(done, 10)))
        if (this.#start !== start || realNow() > latest) return
    }
    const { scene, media } = this,
      now = takesAt(scene, Math.min(frame + 1, scene.total_frames - 1), media, 1), // the first new picture
      next = takesBehind(scene, frame + 1, media, 1, maxNext, loop).takes,
      first = [...now, ...next.filter(take => take.frame > frame && take.frame < frame + scene.fps / 2)],
      isShown = this.frame === frame && first.every(({ clip }) => clip.start_frame <= frame),
      latest = realNow() + (isShown ? maxStart : maxCut)
    this.#films.prepare(plays ? first : [...now, ...next])
    while (this.#start === start && !this.#films.stand(first) && realNow() < latest)
      await new Promise(done => wait(done, 10))
    if (!plays || this.#start !== start) return
    this.#films.play(now, next)
    this.#dropAllBut(NaN) // a picture that isn't loaded yet would leave its clip blank
    this.#plays()
  }
}

// By default, web views show large pictures later than the elements around them.
const decoding = (shown: Iterable<Layer>): unknown[] =>
  [...shown].flatMap(({ root, media }) =>
    [...root.querySelectorAll('img')].map(one => {
      one.decoding = 'sync'
      return media || !one.src || one.complete ? undefined : one.decode().catch(() => {})
    }),
  )
