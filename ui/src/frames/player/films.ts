// Recordings while the scene plays. A `<video>` takes up to a second to jump, so each stands on the picture with which it is
// needed next long before that. What else it paints is never seen.
import type { Clip, MediaParams, Scene } from '../../timeline/scene/scene'
import { cancel, realNow, wait } from '../inside'
import { closeLayer, enlarged, giveTo, openLayer, type Layer } from './layer'
import { leadsTo, type Take } from './takes'

const mostFilms = 6 // that are open: one of 1920 x 1080 takes 100 MB
const together = 2 // that are moved at once

// Seconds that a film may be away from the moment that is wanted
const soon = 0.05 // it waits for it
const missed = 0.02 // nobody sees that
const audible = 0.25 // then another one is sent ahead, which holds up all others for a while
const late = 0.5 // it begins late rather than not at all
const ahead = 5 // where one stands that was sent ahead

const sooner = 0.03 // seconds that a film's pictures are seen than what is drawn around them
const onward = 0.04 // that a film goes on when it is stopped: it paints one more picture
const stale = 1000 // ms without a new picture

class Film {
  readonly video = document.createElement('video')
  rate = 1
  #rate = 1 // that its decoder is set to
  take: Take | undefined // that it showed last
  stands: number | null = null // on the picture of this second
  goal: number | null = null // or is moved there
  broken = false
  #told = NaN // by its newest picture, which may count from elsewhere
  #painted = 0 // ms, when
  #timer: ReturnType<typeof wait> | undefined

  constructor(
    readonly url: string,
    readonly layer: Layer,
  ) {
    const { video } = this
    Object.assign(video, { muted: true, playsInline: true, preload: 'auto', src: url })
    video.style.cssText = 'position: absolute; inset: 0; width: 100%; height: 100%; opacity: 0'
    video.onerror = () => (this.broken = true)
    layer.root.append(video)
    this.#watch()
  }
  #watch = () =>
    this.video.requestVideoFrameCallback((_, { mediaTime }) => {
      this.#told = mediaTime
      this.#painted = realNow()
      if (!this.broken) this.#watch()
    })

  // Seconds until its picture is to be seen, less than 0 if it should have been.
  until({ second, rate }: Take): number {
    const { video, goal, stands } = this
    return ((goal ?? stands ?? video.currentTime) - Math.min(second, video.duration || Infinity)) / rate
  }

  standsAt(take: Take): boolean {
    const until = this.until(take)
    return (
      this.url === take.url &&
      this.rate === take.rate &&
      this.stands !== null &&
      this.goal === null &&
      until > -missed &&
      until < soon
    )
  }

  // It may begin late.
  waitsFor(take: Take): boolean {
    const until = this.until(take)
    return (
      this.url === take.url &&
      this.rate === take.rate &&
      (this.goal ?? this.stands) !== null &&
      until < soon &&
      until > -late
    )
  }

  // How far it is from that moment; Infinity if it doesn't show it. One that plays goes on as late as it is, but never behind a
  // cut where something was cut out.
  misses(take: Take, fps: number): number {
    if (this.url !== take.url || this.rate !== take.rate || this.goal !== null || this.broken) return Infinity
    const until = this.until(take)
    if (this.stands !== null) return this.waitsFor(take) ? Math.abs(until) : Infinity
    const isStuck = !this.video.paused && realNow() - this.#painted > stale
    if (isStuck || !this.take || !leadsTo(this.take, take, fps) || Math.abs(until) > take.late) return Infinity
    return Math.abs(until) < audible ? 0 : Math.abs(until)
  }

  // Ends when its picture is painted, or when it is moved elsewhere.
  #moves = 0
  async move({ second, rate, shift }: Take) {
    const { video } = this,
      move = ++this.#moves,
      isOver = () => move !== this.#moves || this.broken
    this.goal = second
    this.rate = rate
    this.stop()
    if (video.readyState < 2) await heard(video, 'loadeddata')
    if (isOver()) return
    if (rate !== this.#rate) {
      // The decoder takes another speed only when it plays, and begins anew with it.
      this.#rate = video.playbackRate = rate
      await video.play().catch(() => {})
      video.pause()
      if (isOver()) return
    }
    this.#told = NaN
    video.currentTime = second + shift
    while (video.seeking && !isOver()) await heard(video, 'seeked')
    // The picture before may still be on its way to the display, and some browsers don't tell of one that is there already.
    for (let left = 50; left > 0 && !isOver() && !(Math.abs(this.#told - second) < late); --left)
      await new Promise(done => wait(done, 10))
    if (isOver()) return
    this.stands = second
    this.goal = null
  }

  // So that it shows `take` when what is drawn now is seen, and nothing from its end on. It is told anew with each picture.
  // One that is told to play while it moves would stand still for ever.
  play(take: Take) {
    const { video, rate } = this,
      left = ((take.end ?? Infinity) - video.currentTime - onward) / rate
    this.take = take
    cancel(this.#timer)
    if (left < 0.1) this.#timer = wait(() => video.pause(), left * 1000)
    else if (video.paused) {
      const play = () => {
        this.stands = null
        this.#painted = realNow()
        void video.play().catch(() => {})
      }
      this.#timer = wait(play, (this.until(take) + sooner) * 1000)
    }
  }
  stop() {
    cancel(this.#timer)
    this.video.pause()
    if (this.goal === null) this.stands ??= this.video.currentTime
  }

  close() {
    this.broken = true
    this.stop()
    closeLayer(this.layer)
    this.video.removeAttribute('src')
    this.video.load()
  }
}

const heard = (video: HTMLVideoElement, event: string) =>
  new Promise<void>(done => {
    for (const name of [event, 'error']) video.addEventListener(name, () => done(), { once: true })
  })

export class Films {
  #films: Film[] = []
  #seen = new Set<Film>()
  #takes = 0.3 // seconds that it takes to move one
  #unplayable = new Set<string>()

  constructor(private plane: HTMLElement) {}

  // The layers of those that show what is to be seen now, and play. All others stop.
  play(takes: readonly Take[], scene: Scene): Map<Clip, Layer> {
    const layers = new Map<Clip, Layer>()
    this.#seen = new Set()
    for (const take of takes) {
      const misses = (film: Film) => (this.#seen.has(film) ? Infinity : film.misses(take, scene.fps)),
        [film] = [...this.#films].sort((a, b) => misses(a) - misses(b))
      if (!film || misses(film) === Infinity) continue
      layers.set(take.clip, this.#give(film, take, scene))
      film.play(take)
    }
    for (const film of this.#films) if (film.goal === null && !this.#seen.has(film)) film.stop()
    return layers
  }
  #give(film: Film, { clip }: Take, scene: Scene): Layer {
    this.#seen.add(film)
    giveTo(film.layer, clip, scene)
    film.video.style.objectFit = (clip.params as MediaParams).fit ?? 'contain'
    film.video.style.scale = `${enlarged(film.layer)}`
    return film.layer
  }
  // Whether each has a film that stands on its picture, as far as there can be one.
  stand = (takes: readonly Take[]) =>
    takes.every(take => this.#unplayable.has(take.url) || this.#films.some(film => film.standsAt(take)))

  // Each on this one picture.
  async showStills(takes: readonly Take[], scene: Scene): Promise<[Clip, Layer][]> {
    return Promise.all(
      takes.map(async take => {
        const free = this.#films.filter(film => !this.#seen.has(film)),
          there = free.find(film => film.url === take.url && film.stands === take.second),
          film = there ?? this.#choose(take, new Set(free))!,
          layer = this.#give(film, take, scene)
        if (!there) await film.move(take)
        return [take.clip, layer] as [Clip, Layer]
      }),
    )
  }

  // Its sound is heard apart from it: then another one takes over as soon as it can.
  isLate = (take: Take) =>
    [...this.#seen].some(film => film.layer.clip === take.clip && Math.abs(film.until(take) + sooner) > audible)

  // A film that is hidden in any other way never plays again once it was moved. What is shown stays where it is.
  showOnly(shown: ReadonlySet<Layer>) {
    for (const film of this.#films) {
      const isShown = shown.has(film.layer)
      film.video.style.opacity = isShown ? '' : '0'
      if (isShown) this.#seen.add(film)
      else this.#seen.delete(film)
    }
  }

  // Each stands where it is needed next: `late` ones are already, and get one that waits a little ahead.
  #wanted: [late: readonly Take[], next: readonly Take[]] = [[], []]
  prepare(late: readonly Take[], next: readonly Take[]) {
    this.#wanted = [late, next]
    for (const film of this.#films.filter(({ broken }) => broken)) {
      this.#unplayable.add(film.url)
      this.#close(film)
    }
    const unclaimed = new Set(this.#films.filter(film => !this.#seen.has(film) || film.stands !== null)),
      claim = (take: Take, isThere: (until: number, moves: boolean) => boolean) => {
        const film = [...unclaimed].find(
          film => film.url === take.url && film.rate === take.rate && isThere(film.until(take), film.goal !== null),
        )
        return !!film && unclaimed.delete(film)
      },
      missing = [
        ...late
          // One that will come too late tells how long it takes.
          .filter(take => !claim(take, (until, moves) => until > (moves ? -ahead : -soon) && until < ahead))
          .map(take => ({ ...take, second: take.second + this.#takes * take.rate })),
        ...next.filter(take => !claim(take, until => until > -missed && until < soon)),
      ],
      isBusy = (film: Film) => this.#seen.has(film) || late.some(take => film.waitsFor(take)),
      free = new Set([...unclaimed].filter(film => !isBusy(film)))
    let moving = this.#films.filter(film => film.goal !== null && !free.has(film)).length
    for (const take of missing) {
      if (this.#unplayable.has(take.url)) continue
      const film = moving++ < together && this.#choose(take, free)
      if (!film) return
      free.delete(film)
      void this.#move(film, take).then(() => this.prepare(...this.#wanted))
    }
  }
  #choose(take: Take, free: Set<Film>): Film | undefined {
    const others = [...free].filter(({ url }) => url === take.url)
    if (others.length) return others.find(({ rate }) => rate === take.rate) ?? others[0]
    if (this.#films.length >= mostFilms) {
      const last = [...free].find(({ url }) => url !== take.url)
      if (!last) return [...free][0]
      this.#close(last)
    }
    const layer = openLayer(take.clip, { width: 0, height: 0 })
    layer.outer.style.display = ''
    this.plane.append(layer.outer)
    const film = new Film(take.url, layer)
    this.#films.push(film)
    return film
  }
  async #move(film: Film, take: Take) {
    const begun = realNow()
    await film.move(take)
    if (film.goal !== null) return
    this.#takes = Math.min(4, Math.max((1.5 * (realNow() - begun)) / 1000, this.#takes / 2))
  }

  #close(film: Film) {
    film.close()
    this.#seen.delete(film)
    this.#films.splice(this.#films.indexOf(film), 1)
  }
  close() {
    while (this.#films.length) this.#close(this.#films[0]!)
  }
}
