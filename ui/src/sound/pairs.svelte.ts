// Which sound goes with which movement, according to the user's choices.
import { SvelteSet } from 'svelte/reactivity'
import { floating } from '../kit/floating/floating.svelte'
import type { SoundRecipe } from '../native/commands'
import { refusal } from '../native/errors'
import { call } from '../native/native'
import { beforeQuitting } from '../native/requests'
import { transitions } from '../timeline/scene/edits/transitions'
import { listModules } from '../timeline/scene/modules'

export type Pair = Required<SoundRecipe>
export const idOf = (pair: Pair) => `${pair.trigger_id} ${pair.sound_key}`

// Whatever isn't a module.
const others: [string, string][] = [
  ['movement', '움직임'],
  ['tap', '누르기'],
  ...Object.entries(transitions).map(([kind, { name }]): [string, string] => [kind, name]),
]

class Pairs {
  #all = $state.raw<Pair[]>([])
  #leaving = new SvelteSet<string>() // removed, but this can still be undone
  #names = $state.raw(new Map(others))
  known = $state(false)
  fault = $state('')
  current = $state('')
  // The most reliable first.
  list = $derived(
    this.#all.filter(pair => !this.#leaving.has(idOf(pair))).sort((a, b) => b.kept - b.removed - (a.kept - a.removed)),
  )
  chosen = $derived(this.list.find(pair => idOf(pair) === this.current))

  // What the movement is called in the editor of cut films.
  nameOf = ({ trigger_id: id }: Pair) => this.#names.get(id) ?? id

  read = () => {
    listModules().then(
      all => (this.#names = new Map([...others, ...all.map(({ id, title }): [string, string] => [id, title])])),
      () => {}, // then their ids are shown
    )
    return this.#readPairs()
  }
  #readPairs = () =>
    call('sound_recipes')
      .then(
        list => {
          this.#all = list as Pair[]
          this.fault = ''
        },
        failure => {
          this.fault = refusal(failure).message
        },
      )
      .finally(() => (this.known = true))

  // The program adds counts to the existing ones, so a changed value must not include any.
  async change(pair: Pair, part: Partial<Pair>) {
    const next = { ...pair, pinned: false, ...part, kept: 0, removed: 0 }
    try {
      await call('sound_learn', { items: [next] })
      if (next.sound_key !== pair.sound_key)
        await call('sound_forget', { triggerId: pair.trigger_id, soundKey: pair.sound_key })
    } catch (failure) {
      floating.complain(refusal(failure).message)
    }
    await this.read()
    this.current = idOf(next)
  }
  pin(pair: Pair) {
    if (pair.pinned) floating.say('다른 소리를 늘 쓰게 하거나 이 짝을 잊으면 풀립니다')
    else this.change(pair, { pinned: true })
  }
  forget(pair: Pair) {
    const id = idOf(pair)
    const stay = () => {
      clearTimeout(timer)
      off()
      this.#leaving.delete(id)
    }
    const finish = async () => {
      clearTimeout(timer)
      await call('sound_forget', { triggerId: pair.trigger_id, soundKey: pair.sound_key }).catch(failure =>
        floating.complain(refusal(failure).message),
      )
      await this.read()
      stay()
    }
    const timer = setTimeout(finish, 6000)
    const off = beforeQuitting(finish)
    this.#leaving.add(id)
    floating.say('짝을 잊었습니다', { name: '되돌리기', run: stay })
  }
}
export const pairs = new Pairs()
