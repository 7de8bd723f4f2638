// The problems of the film, checked after it hasn't changed for a moment.
import { film, tool } from './film.svelte'
import { player } from './playing/player.svelte'
import { selection } from './selection.svelte'
import { filmTime } from './document/time'

export interface Issue {
  severity: 'error' | 'warning'
  message: string
  target?: string | null
  prop?: string
  source: string
}

// Missing files don't matter for media that no layer uses yet.
const liesReady = (id: string | null | undefined) =>
  !!film.project.media?.some(media => media.id === id) &&
  ![...film.layers.values()].some(({ layer }) => layer.kind.media === id)

class Checks {
  issues = $state.raw<Issue[]>([])
  #timer = 0
  #busy = false

  follow = () => {
    const { revision } = film
    if (revision < 0) return
    clearTimeout(this.#timer)
    this.#timer = window.setTimeout(() => this.#look(), this.#busy ? 2000 : 900)
  }
  async #look() {
    if (this.#busy) return this.follow()
    this.#busy = true
    const { revision } = film
    const found = await tool<{ issues: Issue[] }>('stage_check').catch(() => null)
    this.#busy = false
    if (found && revision === film.revision)
      this.issues = found.issues.filter(({ severity, target }) => severity === 'error' || !liesReady(target))
  }

  // Finds the layer with the problem and its artboard.
  layerOf({ target }: Issue) {
    if (!target) return undefined
    return film.layers.get(target) ?? film.layers.get(film.parts.get(target)?.layer.id ?? '')
  }
  place(issue: Issue): string {
    const found = this.layerOf(issue)
    if (found)
      return `${film.project.scenes.find(scene => scene.artboard === found.board.id)?.name ?? found.board.name}, ${found.layer.name}`
    return (
      film.boards.get(issue.target ?? '')?.name ??
      film.project.scenes.find(scene => scene.id === issue.target)?.name ??
      ''
    )
  }
  show(issue: Issue) {
    const found = this.layerOf(issue)
    const scene = film.project.scenes.find(
      scene => scene.id === issue.target || scene.artboard === (found?.board.id ?? issue.target),
    )
    if (scene && scene !== player.seenScene)
      player.seekTo(found ? Math.max(scene.range.start, filmTime(scene, found.layer.range.start)) : scene.range.start)
    if (found) selection.only(found.layer.id)
  }
}
export const checks = new Checks()
