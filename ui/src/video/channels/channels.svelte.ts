// The channels that the user follows, and the selected one. Their lists are only fetched when the user asks for it.
import { SvelteMap, SvelteSet } from 'svelte/reactivity'
import { router } from '../../kit/router.svelte'
import type { ChannelDetail, ChannelSummary } from '../../native/commands'
import { refusal } from '../../native/errors'
import { call } from '../../native/native'

export const isReels = (id: string) => /instagram\.com\//i.test(id)
const addressOf = (id: string) => `/video?channels=${encodeURIComponent(id)}`

class Channels {
  list = $state.raw<ChannelSummary[] | null>(null)
  shown = $state.raw<ChannelDetail | null>(null)
  text = $state('') // the text for a new channel
  fault = $state('') // an error about this text
  renewFault = $state('') // an error while looking for new videos of the selected channel
  fetching = new SvelteMap<string, 'new' | 'known'>() // by the input for which they are fetched

  read = () =>
    call('video_channels').then(
      list => (this.list = list),
      failure => (this.fault = refusal(failure).message),
    )
  open = (id: string) => router.go(addressOf(id))

  // ---- Selected videos, which will be added. The selection is kept while the user looks at another video.
  chosen = new SvelteSet<string>()
  last = $state('') // the last one that was opened
  #from = ''
  chooseFrom(id: string) {
    if (id !== this.#from) {
      this.chosen.clear()
      this.renewFault = ''
    }
    this.#from = id
  }

  #turn = 0
  async load(id: string) {
    const turn = ++this.#turn
    const channel = await call('video_channel', { id }).catch(failure => {
      this.fault = refusal(failure).message
      return null
    })
    if (turn === this.#turn) this.shown = channel
  }

  // Fetches the channel's list of videos. For reels, the program opens a window and waits until the user has made a
  // selection there.
  async fetch(input: string) {
    if (this.fetching.has(input)) return
    const from = router.address.href
    const kind = this.list?.some(({ id }) => id === input) ? 'known' : 'new'
    this[kind === 'new' ? 'fault' : 'renewFault'] = ''
    this.fetching.set(input, kind)
    try {
      const channel = await call('video_channel_fetch', { input })
      if (this.text.trim() === input) this.text = ''
      if (this.shown?.id === channel.id) this.shown = channel
      await this.read()
      if (router.address.href === from) this.open(channel.id)
    } catch (failure) {
      const { message } = refusal(failure)
      // There is only one window for reels, so the next account replaces the last one.
      const replaced = isReels(input) && [...this.fetching.keys()].some(other => other !== input && isReels(other))
      if (!replaced) this[kind === 'new' ? 'fault' : 'renewFault'] = message
    }
    this.fetching.delete(input)
  }
  add() {
    const input = this.text.trim()
    if (input) this.fetch(input)
  }
}
export const channels = new Channels()
