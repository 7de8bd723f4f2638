import { describe, expect, it } from 'vitest'
import type { Project } from '../../film/document/document'
import type { Command as FilmCommand } from '../../film/document/command'
import { edit, type Command } from '../document/edit'
import { example } from '../document/example'
import { readDesign } from '../document/read'
import type { Design } from '../document/schema'
import { convert } from './convert'
import { layersFrom, merge, type Choices } from './merge'
import type { FilmLayer } from './notes'
import { applyTo, emptyFilm } from './testing'

const font = () => 'Pretendard'
function wantedFor(film: Project, design: Design, ids: string[]) {
  return convert(
    {
      design,
      fps: film.fps,
      board: film.artboards[0]!,
      known: layersFrom(film.artboards[0]!, design.id),
      pictures: new Map(),
      pictureOf: () => null,
      familyOf: font,
    },
    ids,
  )
}

class Both {
  film = emptyFilm()
  design = readDesign(example)
  send(choices: Choices = {}, ids = ['forest']) {
    const merged = merge(
      this.film,
      this.design.id,
      [
        {
          board: this.film.artboards[0]!,
          range: { start: 0, end: 4 },
          wanted: wantedFor(this.film, this.design, ids),
        },
      ],
      choices,
    )
    this.film = applyTo(this.film, merged.commands)
    return merged
  }
  draw = (...commands: Command[]) => {
    this.design = edit(this.design, commands).design
  }
  cut = (...commands: FilmCommand[]) => {
    this.film = applyTo(this.film, commands)
  }
  get layers() {
    return this.film.artboards[0]!.layers
  }
  layer = (id: string) => this.layers.find(layer => layer.id === id)!
}
const sent = () => {
  const both = new Both()
  both.send()
  return both
}
const nothing = { commands: [], add: [], change: [], conflicts: [] }
const color = (fill: string): Command => ({
  op: 'set',
  ids: ['grass'],
  props: { fills: [{ kind: 'solid', color: fill }] },
})
const colored = (value: string): FilmCommand => ({
  op: 'set_prop',
  path: { target: 'grass-fill-1', prop: 'color' },
  value,
})

describe('a design sent to a film', () => {
  it('becomes layers that know where they come from', () => {
    const both = new Both()
    expect(both.send().add.map(({ title }) => title)).toEqual(['프레임', '타원', '그룹', '패스', '사각형', '여름밤 숲'])
    expect(both.layers.map(({ id, parent }) => [id, parent])).toEqual([
      ['forest', undefined],
      ['forest-ground', 'forest'],
      ['moon', 'forest'],
      ['hill', 'forest'],
      ['edge', 'hill'],
      ['grass', 'hill'],
      ['title', 'forest'],
    ])
    expect(both.layer('grass').mask).toEqual({ layer: 'edge', mode: 'alpha' })
    expect(both.layer('edge').visible).toBe(false)
    expect(both.send()).toMatchObject(nothing)
  })

  it('changes only what was changed in the design, and keeps what the film did', () => {
    const both = sent()
    both.cut(
      {
        op: 'set_channel',
        path: { target: 'moon', prop: 'opacity' },
        keys: [
          { time: 0, value: 0, interp: { type: 'linear' } },
          { time: 1, value: 1, interp: { type: 'linear' } },
        ],
      },
      { op: 'add_part', id: 'soft', layer: 'grass', list: 'effects', kind: 'gaussian_blur', props: {} },
    )
    both.draw(color('#ff0000ff'))
    const merged = both.send()
    expect(merged).toMatchObject({
      change: [{ key: 'grass/fill-1.color', title: '사각형' }],
      conflicts: [],
      kept: { keys: 2, effects: 1 },
    })
    expect(both.layer('moon').channels!.opacity).toBeDefined()
    expect(both.send()).toMatchObject(nothing)
  })

  it('leaves no fixed value beside new keys, and returns to one without them', () => {
    const both = sent()
    const opacity = () => [both.layer('grass').props!.opacity, !!both.layer('grass').channels?.opacity]
    const move = (OPACITY: { time: number; value: number }[] | null) =>
      both.draw({ op: 'set', ids: ['grass'], props: { opacity: 0.5, motion: { tracks: { OPACITY } } } })
    move(null)
    both.send()
    const still = opacity()
    move([
      { time: 0, value: 0 },
      { time: 1000, value: 1 },
    ])
    both.send()
    expect([still[1], opacity()]).toEqual([false, [undefined, true]])
    move([{ time: 0, value: 1 }])
    expect(both.send().kept.keys).toBe(0) // the film's keys follow the design
    move(null)
    both.send()
    expect(opacity()).toEqual(still)
  })

  it('asks where both have changed a field, until somebody chooses', () => {
    const both = sent()
    both.cut(colored('#0000ffff'))
    both.draw(color('#ff0000ff'))
    const conflict = {
      key: 'grass/fill-1.color',
      node: 'grass',
      title: '사각형',
      design: '#ff0000ff',
      stage: '#0000ffff',
    }
    expect(both.send().conflicts).toEqual([conflict])
    expect(both.send()).toMatchObject({ commands: [], conflicts: [conflict] })
    const film = both.film
    expect(both.send({ grass: 'design' })).toMatchObject({ conflicts: [conflict], unused_choices: ['grass'] })
    expect(both.send({ [conflict.key]: 'stage' })).toMatchObject({ conflicts: [], unused_choices: [] })
    expect(both.send()).toMatchObject(nothing)
    both.film = film
    expect(both.send({ [conflict.key]: 'design' }).change).toHaveLength(1)
    expect(both.layer('grass').parts!.shapes![0]!.children![1]!.props!.color).toBe('#ff0000ff')
  })

  it('asks about words only once, and the name of their layer follows', () => {
    const both = sent()
    const value = { text: '밤' }
    const write = () => {
      both.cut({ op: 'set_prop', path: { target: 'title', prop: 'text' }, value } as FilmCommand)
      both.cut({ op: 'set_layer', layer: 'title', name: '밤' } as FilmCommand)
    }
    write()
    both.draw({ op: 'set', ids: ['title'], props: { text: '새벽' } })
    expect(both.send().conflicts.map(({ key }) => key)).toEqual(['title/text'])
    expect(both.layer('title').name).toBe('밤')
    both.send({ 'title/text': 'design' })
    expect(both.layer('title').name).toBe('새벽')
    write()
    both.draw({ op: 'set', ids: ['title'], props: { text: '새벽\n첫차' } }) // has the same name
    both.send({ 'title/text': 'design' })
    expect(both.layer('title').name).toBe('새벽')
  })

  it('leaves a text where it is if the film keeps its place, however wide the design made it', () => {
    const both = sent()
    const left = () => {
      const props = both.layer('title').props as Record<string, number>
      return props['position.x']! - props['anchor.x']!
    }
    const path = { target: 'title', prop: 'position.x' }
    both.cut({ op: 'set_prop', path, value: 500 } as FilmCommand)
    const place = left()
    both.draw({ op: 'set', ids: ['title'], props: { w: 560 } })
    expect(both.send().conflicts.map(({ key }) => key)).toEqual(['title/position.x'])
    expect(left()).toBe(place)
    const film = both.film
    both.send({ 'title/position.x': 'stage' })
    expect(both.send()).toMatchObject(nothing)
    expect(left()).toBe(place)
    both.film = film
    both.send({ 'title/position.x': 'design' })
    expect(left()).toBe(32)
  })

  it('agrees without asking where both have made the same change', () => {
    const both = sent()
    both.cut(colored('#ff0000ff'))
    both.draw(color('#ff0000ff'))
    expect(both.send()).toMatchObject({ change: [], conflicts: [] })
    both.draw(color('#00ff00ff'))
    expect(both.send()).toMatchObject({ change: [{ key: 'grass/fill-1.color' }], conflicts: [] })
  })

  it('moves only letters that the film has, if it keeps a shorter text', () => {
    const both = sent()
    both.cut({
      op: 'set_prop',
      path: { target: 'title', prop: 'text' },
      value: { text: '밤' },
    } as FilmCommand)
    both.draw({ op: 'set', ids: ['title'], props: { text: '여름밤 숲속', opacity: 0.5 } })
    const { conflicts } = both.send({ 'title/text': 'stage', 'title/letters': 'design', 'title/styles': 'design' })
    expect(conflicts).toEqual([])
    const { text_styles = [], char_channels } = both.layer('title') as FilmLayer
    expect([text_styles, new Set(char_channels!.map(({ end }) => end))]).toEqual([[], new Set([1])])
    expect(both.send()).toMatchObject(nothing)
  })

  it('leaves out what the film has deleted, and brings what is new in its place', () => {
    const both = sent()
    both.cut({ op: 'remove_layer', layer: 'hill' }, { op: 'remove_part', part: 'moon-line-1' })
    both.draw({ op: 'add', node: { id: 'star', kind: 'shape', shape: 'star' }, parent: 'forest', index: 1 })
    expect(both.send()).toMatchObject({ add: [{ node: 'star' }], conflicts: [], kept: { removed: 2 } })
    expect(both.layers.map(layer => layer.id)).toEqual(['forest', 'forest-ground', 'moon', 'star', 'title'])
    expect(both.send(undefined, ['hill'])).toMatchObject({
      add: [{ node: 'hill' }, { node: 'edge' }, { node: 'grass' }],
    })
  })

  it('removes what the design has deleted, but asks when the film has worked on it', () => {
    const both = sent()
    both.cut(colored('#0000ffff'))
    both.draw({ op: 'remove', ids: ['moon', 'hill'] })
    expect(both.send()).toMatchObject({
      change: [],
      remove: [{ key: 'moon' }],
      conflicts: [{ key: 'hill', design: null }],
    })
    expect(both.layers.map(layer => layer.id)).toEqual(['forest', 'forest-ground', 'hill', 'edge', 'grass', 'title'])
  })

  it('brings again what the design had deleted for a while', () => {
    const both = sent()
    const { design } = both
    both.draw({ op: 'remove', ids: ['moon'] })
    both.send()
    both.design = design
    expect(both.send()).toMatchObject({ add: [{ node: 'moon' }], conflicts: [], kept: { removed: 0 } })
    expect(both.send()).toMatchObject(nothing)
  })

  it('follows a new order and new parents', () => {
    const both = sent()
    both.draw({ op: 'move', ids: ['title'], parent: 'forest', index: 0 }, { op: 'move', ids: ['moon'], parent: 'hill' })
    expect(both.send().conflicts).toEqual([])
    expect(both.layers.map(({ id, parent }) => `${parent}/${id}`).slice(1)).toEqual([
      'forest/forest-ground',
      'forest/title',
      'forest/hill',
      'hill/edge',
      'hill/grass',
      'hill/moon',
    ])
    expect(both.send()).toMatchObject(nothing)
  })

  it('leaves alone what the film has locked, until it is open again', () => {
    const both = sent()
    both.cut({ op: 'set_locked', layer: 'hill', locked: true })
    both.draw(
      color('#ff0000ff'),
      { op: 'add', node: { id: 'bush', kind: 'group', nodes: [{ id: 'leaf', kind: 'shape' }] }, parent: 'hill' },
      { op: 'remove', ids: ['edge'] },
    )
    expect(both.send()).toMatchObject({ commands: [], kept: { locked: 3 } })
    both.cut({ op: 'set_locked', layer: 'hill', locked: false })
    expect(both.send()).toMatchObject({ add: [{ node: 'bush' }, { node: 'leaf' }], conflicts: [], kept: { locked: 0 } })
    expect(both.layers.some(layer => layer.id === 'edge')).toBe(false)
  })

  it('makes another layer where the kind has changed', () => {
    const both = sent()
    // Letters with a stroke can only be sent as outlines.
    both.draw({ op: 'set', ids: ['title'], props: { strokes: [{ kind: 'solid' }] } })
    both.send()
    expect(both.layers.filter(({ id }) => id.startsWith('title')).map(layer => layer.kind.type)).toEqual(['shape'])
    expect(both.send()).toMatchObject(nothing)
  })

  it('finds free IDs beside those of the film', () => {
    const both = new Both()
    both.cut({
      op: 'add_layer',
      id: 'moon',
      artboard: 'main',
      name: '다른 달',
      kind: { type: 'solid' },
      range: { start: 0, end: 4 },
    })
    both.draw({ op: 'add', node: { id: 'layer-3', kind: 'group' }, parent: 'forest' })
    both.send()
    expect(both.layers.map(layer => layer.id)).toEqual([
      'moon',
      'forest',
      'forest-ground',
      'moon-2',
      'hill',
      'edge',
      'grass',
      'title',
      'design-layer-3',
    ])
  })
})
