// Plays recordings during playback. Their pictures are painted into the clips, and the `<video>`s themselves aren't visible.
// A `<video>` can take a second to seek, so each one is moved well in advance to where it will be needed.
import type { Clip } from '../../timeline/scene/scene'
import { realNow, wait } from '../inside'
import { patient } from './media'
import { isOnItsSide, leadsTo, type Take } from './takes'

const mostFilms = 6 // open at once: a film of 1920 x 1080 takes 100 MB
const together = 2 // films that may seek at the same time

// Seconds between the picture of a film and the wanted one
const early = 0.05 // ahead: the film can start
const missed = 0.02 // behind: too little to be noticed
const late = 0.2 // behind: too much to be shown, so another film is sent ahead
const ahead = 5 // the farthest that a film is sent ahead

const apart = 0.5 // the farthest that a film's newest picture may be from the place where it stands or plays

class Film {
  readonly video = document.createElement('video')
  state: 'moves' | 'stands' | 'plays' = 'stands'
  rate = 1
  broken = false
  #at = 0 // the second at which it stands, or to which it moves
  #take: Take | undefined // what it plays
  #decoded = 1 // the decoder's rate
  #told = NaN // the newest picture's second
  #isNew = false // whether it was reported after the last seek
  #begins = 0 // the file's own time at second 0, which can be seconds away in a trimmed film

  constructor(readonly url: string) {
    Object.assign(this.video, { muted: true, playsInline: true, preload: 'auto', src: url })
    this.video.onerror = () => (this.broken = true)
    this.#watch()
  }
  #watch = () =>
    this.video.requestVideoFrameCallback((_, { mediaTime }) => {
      if (Number.isNaN(this.#told) && !this.video.currentTime) this.#begins = mediaTime
      this.#told = mediaTime - this.#begins
      this.#isNew = true
      if (!this.broken) this.#watch()
    })

  get #second() {
    const { currentTime, duration } = this.video
    return this.state === 'plays' ? currentTime : Math.min(this.#at, duration || Infinity)
  }
  // A busy machine may decode slowly, or still show the picture from before a seek. Exported pages have no better picture, and
  // some browsers don't report these.
  #isRight({ isOnly }: Take) {
    return isOnly || Math.abs(this.#told - this.#second) < apart * Math.max(1, this.rate)
  }

  // Returns the seconds until its current picture is due. Negative if the film is late.
  until({ second, rate }: Take): number {
    return (this.#second - Math.min(second, this.video.duration || Infinity)) / rate
  }

  // Whether it stands, or will stand, within this range of seconds around the take.
  waitsFor(take: Take, behind: number, before: number): boolean {
    const until = this.until(take)
    return (
      this.state !== 'plays' && this.url === take.url && this.rate === take.rate && until > -behind && until < before
    )
  }

  // Returns by how many seconds it would miss the wanted picture, or Infinity if it can't show it. A film that is playing
  // can go on across a cut only if nothing was cut out there.
  misses(take: Take): number {
    const away = Math.abs(this.until(take))
    if (!this.#isRight(take) || isOnItsSide(take, this.video)) return Infinity
    if (this.state === 'plays')
      return !leadsTo(this.#take!, take) || away > take.late ? Infinity : away < late ? 0 : away
    return this.state === 'stands' && this.waitsFor(take, take.late, early) ? away : Infinity
  }

  // Resolves when the picture is there, or when the film is moved elsewhere.
  #moves = 0
  async move(take: Take) {
    const { video } = this,
      { second, rate, step } = take,
      move = ++this.#moves,
      isOver = () => move !== this.#moves || this.broken,
      reported = async (isThere: () => boolean, ms: number) => {
        for (let left = take.isOnly ? 0 : ms; left > 0 && !isOver() && !isThere(); left -= 10)
          await new Promise(done => wait(done, 10))
      }
    video.pause()
    this.state = 'moves'
    this.#at = second
    this.rate = rate
    if (video.readyState < 2) await heard(video, 'loadeddata')
    // Only the first picture tells `#begins`. There is none yet if the film begins with sound alone.
    if (video.videoWidth) await reported(() => !Number.isNaN(this.#told), 1000)
    if (isOver()) return
    if (rate !== this.#decoded) {
      // The decoder changes its speed only while it plays, and starts over when it does. If it is paused before that, it can later
      // jump to the end of the film.
      this.#decoded = video.playbackRate = rate
      void video.play().catch(() => {})
      await patient(heard(video, 'timeupdate'), 2000)
      video.pause()
      if (isOver()) return
    }
    const isNear = this.#isRight(take)
    this.#isNew = false
    video.currentTime = second + 0.4 * step // just before the middle of the frame, which decides on the exact picture, too
    while (video.seeking && !isOver()) await heard(video, 'seeked')
    // The previous picture may still be there. If it is the wanted one, it isn't always reported again.
    if (isNear) await reported(() => this.#isNew, 200)
    else await reported(() => this.#isRight(take), 5000)
    if (!isOver()) this.state = 'stands'
  }

  // Must not be called during a seek: the film would never start.
  play(take: Take) {
    this.#take = take
    if (this.state === 'plays') return
    this.state = 'plays'
    if (!this.video.ended) void this.video.play().catch(() => {})
  }
  stop() {
    if (this.state !== 'plays') return
    this.video.pause()
    this.state = 'stands'
    // A paused film goes on to its next picture.
    const { second, frame, step } = this.#take!
    this.#at = second + (Math.floor(frame + (this.video.currentTime - second) / step) + 1 - frame) * step
  }

  close() {
    this.broken = true
    this.video.removeAttribute('src')
    this.video.load()
  }
}

export interface Shown {
  video: HTMLVideoElement
  frame: number // of the scene, to which its current picture belongs. May lie between two
}

const heard = (video: HTMLVideoElement, event: string) =>
  new Promise<void>(done => {
    for (const name of [event, 'error']) video.addEventListener(name, () => done(), { once: true })
  })

export class Films {
  #films: Film[] = []
  #takes = 0.3 // seconds that a seek is expected to take
  #unplayable = new Set<string>()

  // Plays the films that can show the given takes, stops all others, and sends them to where they are needed next.
  play(takes: readonly Take[], next: readonly Take[]): Map<Clip, Shown> {
    const shown = new Map<Clip, Shown>(),
      free = new Set(this.#films),
      missing: Take[] = []
    for (const take of takes) {
      const misses = (film: Film) => film.misses(take),
        [film] = [...free].sort((a, b) => misses(a) - misses(b)),
        away = film ? misses(film) : Infinity
      if (away > late) missing.push(take)
      if (!film || away === Infinity) continue
      free.delete(film)
      shown.set(take.clip, { video: film.video, frame: take.frame + (film.until(take) * take.rate) / take.step })
      film.play(take)
    }
    for (const film of free) film.stop()
    this.prepare(next, missing)
    return shown
  }

  // Whether a film stands at the start of each take. Files that can't be played don't count.
  stand = (takes: readonly Take[]) =>
    takes.every(
      take =>
        this.#unplayable.has(take.url) ||
        this.#films.some(film => film.state === 'stands' && film.waitsFor(take, missed, early)),
    )

  // Moves free films to the given takes. Those in `missing` should already be visible, so their films are sent a little
  // ahead and wait there.
  #wanted: [next: readonly Take[], missing: readonly Take[]] = [[], []]
  prepare(next: readonly Take[], missing: readonly Take[] = []) {
    this.#wanted = [next, missing]
    for (const film of this.#films.filter(({ broken }) => broken)) {
      this.#unplayable.add(film.url)
      this.#close(film)
    }
    const free = new Set(this.#films.filter(({ state }) => state !== 'plays')),
      isAwaited = (take: Take, behind: (film: Film) => number, before: number) => {
        const film = [...free].find(film => film.waitsFor(take, behind(film), before))
        return !!film && free.delete(film)
      },
      // These need exactly their film, and the others any that is near.
      later = next.filter(take => !isAwaited(take, () => missed, early)),
      wanted = [
        // A film that is still seeking counts even if it will be late: the time it takes improves the next estimate.
        ...missing
          .filter(take => !isAwaited(take, ({ state }) => (state === 'moves' ? ahead : take.late), ahead))
          .map(take => ({ ...take, second: take.second + this.#takes * take.rate })),
        ...later,
      ]
    let moving = this.#films.filter(film => film.state === 'moves' && !free.has(film)).length
    for (const take of wanted) {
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
      const [last] = free
      if (!last) return
      free.delete(last)
      this.#close(last)
    }
    const film = new Film(take.url)
    this.#films.push(film)
    return film
  }
  async #move(film: Film, take: Take) {
    const begun = realNow()
    await film.move(take)
    if (film.state === 'moves') return
    this.#takes = Math.min(4, Math.max((1.5 * (realNow() - begun)) / 1000, this.#takes / 2))
  }

  // Resolves when a film shows this single picture. `others` are already shown in the same frame.
  async still(take: Take, others: Shown[]): Promise<Shown | undefined> {
    const free = this.#films.filter(
        film => film.state !== 'plays' && !others.some(({ video }) => video === film.video),
      ),
      there = free.find(film => film.state === 'stands' && film.url === take.url && film.until(take) === 0),
      film = there ?? this.#choose(take, new Set(free))
    if (!there) await film?.move(take)
    return film && { video: film.video, frame: take.frame }
  }

  #close(film: Film) {
    film.close()
    this.#films.splice(this.#films.indexOf(film), 1)
  }
  close() {
    while (this.#films.length) this.#close(this.#films[0]!)
  }
}
