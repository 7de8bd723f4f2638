// Describes what "this" and "here" mean in a message, based on what the page shows when it is sent.
import { film } from '../film/film.svelte'
import { player } from '../film/playing/player.svelte'
import { selection } from '../film/selection.svelte'
import type { Context } from './conversation.svelte'

const rounded = (value: number) => Math.round(value * 1000) / 1000

const filmText = () => {
  const { width, height } = film.project
  return `열린 영상: ${film.name} (${width} × ${height}, ${rounded(film.length)}초${film.dirty ? ', 저장하지 않은 변경 있음' : ''})`
}

export function stageContext(): Context {
  const { scene } = player
  const layers = selection.layers.slice(0, 20).map(({ name, id }) => `${name} [${id}]`)
  const lines = [
    filmText(),
    `재생 위치: ${rounded(player.seconds)}초${scene ? `, 장면 ${scene.name} [${scene.id}]` : ''}`,
    `고른 레이어: ${layers.join(', ') || '없음'}`,
  ]
  return { prompt: lines.join('\n'), node: selection.layer?.id ?? null }
}

export const homeContext = (): Context => ({ prompt: film.project.scenes.length ? filmText() : '', node: null })
