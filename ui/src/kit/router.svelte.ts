// Where the page is. Addresses change without loading anything anew; what one names behind "?" and "#" is for its page.
import { floating } from './floating/floating.svelte'

class Router {
  address = $state.raw(new URL(location.href))
  path = $derived(this.address.pathname.replace(/(.)\/$/, '$1'))
  query = $derived(this.address.searchParams)
  // The named section of a page. Asking for it again counts anew.
  section = $derived({ id: this.address.hash.slice(1) })

  constructor() {
    addEventListener('popstate', () => this.#show(new URL(location.href)))
  }
  go(to: string) {
    const address = new URL(to, location.href)
    if (address.href !== this.address.href) history.pushState(null, '', to)
    this.#show(address)
  }
  // What went wrong on one page says nothing on the next.
  #show(address: URL) {
    if (address.pathname !== this.address.pathname) floating.toasts = floating.toasts.filter(toast => !toast.bad)
    this.address = address
  }
}
export const router = new Router()
