// The current page. Changing the address loads nothing; the parts after "?" and "#" are for the page itself.
import { enterTyped } from './fields/typed'
import { floating } from './floating/floating.svelte'

class Router {
  address = $state.raw(new URL(location.href))
  path = $derived(this.address.pathname.replace(/(.)\/$/, '$1'))
  query = $derived(this.address.searchParams)
  // The section of the page named in the address. Navigating to the same one again also triggers an update.
  section = $derived({ id: this.address.hash.slice(1) })
  editor = $state('/editor') // where the user last worked on a film: the open one, or a cut film that "?" names

  constructor() {
    addEventListener('popstate', () => this.#show(new URL(location.href)))
  }
  go(to: string) {
    const address = new URL(to, location.href)
    if (address.href !== this.address.href) history.pushState(null, '', to)
    this.#show(address)
  }
  // Errors of the previous page don't matter on the next.
  #show(address: URL) {
    if (address.pathname + address.search !== this.address.pathname + this.address.search) {
      enterTyped()
      floating.leaveDialogs()
    }
    if (address.pathname !== this.address.pathname) floating.toasts = floating.toasts.filter(toast => !toast.bad)
    this.address = address
    if (this.path === '/editor') this.editor = address.pathname + address.search
  }
}
export const router = new Router()
