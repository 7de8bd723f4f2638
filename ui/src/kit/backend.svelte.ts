// The product's own server: its address and the logged-in user. Most pages work without it.
import { refusal } from '../native/errors'
import { call, on } from '../native/native'

// Recognizes placeholder addresses, such as the program's default until the user enters one.
const leadsNowhere = (url: string) => /\.invalid$/i.test(url)
const isHere = /^http:\/\/(localhost|127\.0\.0\.1|\[::1\])(:\d+)?(\/|$)/i

class BackEnd {
  url = $state<string | null>(null) // null: not read yet
  #known = $state<string | null>(null) // the user known to the program, which isn't told when the server ends a login
  ended = $state(false)
  user = $derived(this.ended ? null : this.#known)
  busy = $state(false)
  addressFault = $state('')
  fault = $state('')

  there = $derived(this.url !== null && !leadsNowhere(this.url))
  open = $derived(this.there && !this.url!.startsWith('https:') && !isHere.test(this.url!)) // others could read along
  address = $derived(this.there ? this.url! : '')

  constructor() {
    on('login-ended', (message: string) => {
      this.ended = true
      this.fault = message
    })
  }

  read = async () => {
    const status = await call('video_api_status').catch(failure => {
      this.fault = refusal(failure).message
    })
    if (status) [this.url, this.#known] = [status.api_url, status.username]
  }
  // An empty address restores the program's default.
  async setAddress(url: string) {
    this.addressFault = this.fault = ''
    try {
      await call('video_set_api_url', { url })
      this.ended = false
      await this.read()
    } catch (failure) {
      this.addressFault = refusal(failure).message
    }
  }
  // Returns whether the login succeeded.
  async logIn(username: string, password: string): Promise<boolean> {
    return this.#try(async () => {
      this.#known = await call('video_api_login', { username, password })
      this.ended = false
    })
  }
  logOut = () =>
    this.#try(async () => {
      await call('video_api_logout')
      this.#known = null
    })
  async #try(work: () => Promise<void>): Promise<boolean> {
    this.busy = true
    this.fault = ''
    try {
      await work()
      return true
    } catch (failure) {
      this.fault = refusal(failure).message
      return false
    } finally {
      this.busy = false
    }
  }
}
export const backEnd = new BackEnd()
