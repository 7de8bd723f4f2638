// Plays recordings during playback. A `<video>` can take a second to seek, so each one is moved to the picture it will be
// needed for well in advance, and stays hidden until then.
import type { Clip, MediaParams, Scene } from '../../timeline/scene/scene'
import { cancel, realNow, wait } from '../inside'
import { closeLayer, enlarged, giveTo, openLayer, type Layer } from './layer'
import { leadsTo, type Take } from './takes'

const mostFilms = 6 // open at once: a film of 1920 x 1080 takes 100 MB
const together = 2 // films that may seek at the same time

// Seconds between the picture of a film and the wanted one
const soon = 0.05 // ahead: the film waits for its moment
const missed = 0.02 // behind: too little to be noticed
const late = 0.2 // behind: too much to be shown, so another film is sent ahead
const ahead = 5 // the farthest that a film is sent ahead

const sooner = 0.03 // seconds by which a film's pictures reach the display before the page around them
const onward = 0.04 // seconds that a film still plays after it was paused
const stale = 1000 // ms without a new picture after which a film counts as stuck

class Film {
  readonly video = document.createElement('video')
  rate = 1
  #rate = 1 // the decoder's current speed
  take: Take | undefined // the last one it played
  stands: number | null = null // the second at which it is paused
  goal: number | null = null // the second to which it is seeking
  broken = false
  #told = NaN // time of its newest picture
  #painted = 0 // ms, when that picture came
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

  // Returns the seconds until its current picture is due. Negative if the film is late.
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

  // Whether it is paused or seeking close enough to start with this take, if need be a little late.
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

  // Returns by how many seconds it would miss the wanted picture, or Infinity if it can't show it. A film that is playing
  // can go on across a cut only if nothing was cut out there.
  misses(take: Take, fps: number): number {
    if (this.url !== take.url || this.rate !== take.rate || this.goal !== null || this.broken) return Infinity
    const until = this.until(take)
    if (this.stands !== null) return this.waitsFor(take) ? Math.abs(until) : Infinity
    const isStuck = !this.video.paused && realNow() - this.#painted > stale
    if (isStuck || !this.take || !leadsTo(this.take, take, fps) || Math.abs(until) > take.late) return Infinity
    return Math.abs(until) < late ? 0 : Math.abs(until)
  }

  // Resolves when the picture is painted, or when the film is moved elsewhere.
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
      // The decoder changes its speed only while it plays, and starts over when it does.
      this.#rate = video.playbackRate = rate
      await video.play().catch(() => {})
      video.pause()
      if (isOver()) return
    }
    this.#told = NaN
    video.currentTime = second + shift
    while (video.seeking && !isOver()) await heard(video, 'seeked')
    // The previous picture may still be on its way to the display. Some browsers don't report a picture that is already shown,
    // hence the limit.
    for (let left = 50; left > 0 && !isOver() && !(Math.abs(this.#told - second) < late); --left)
      await new Promise(done => wait(done, 10))
    if (isOver()) return
    this.stands = second
    this.goal = null
  }

  // Called for every drawn picture. Starts the film in time for `take`, and pauses it before the take's end. Must not be
  // called during a seek: the film would never start.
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
  #takes = 0.3 // seconds that a seek is expected to take
  #unplayable = new Set<string>()

  constructor(private plane: HTMLElement) {}

  // Plays the films that can show the given takes, stops all others, and returns the layers of those that play.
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
  // Whether a film is paused at the start of each take. Files that can't be played don't count.
  stand = (takes: readonly Take[]) =>
    takes.every(take => this.#unplayable.has(take.url) || this.#films.some(film => film.standsAt(take)))

  // Shows a single picture of each film.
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

  // Whether its film lags behind the sound, which is played separately. Then another film takes over as soon as it can.
  isLate = (take: Take) =>
    [...this.#seen].some(film => film.layer.clip === take.clip && Math.abs(film.until(take) + sooner) > late)

  // Hides films by their opacity, because after a seek, films that are hidden in another way don't start to play.
  showOnly(shown: ReadonlySet<Layer>) {
    for (const film of this.#films) {
      const isShown = shown.has(film.layer)
      film.video.style.opacity = isShown ? '' : '0'
      if (isShown) this.#seen.add(film)
      else this.#seen.delete(film)
    }
  }

  // Moves free films to where they are needed next. The takes in `late` should already be visible, so their films are sent a
  // little ahead and wait there.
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
          // A film that is still seeking counts even if it will be late: the time it takes improves the next estimate.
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
