// Where the page is. Addresses change without loading anything anew.

class Router {
  path = $state(location.pathname.replace(/(.)\/$/, '$1'))
  constructor() {
    addEventListener('popstate', () => (this.path = location.pathname))
  }
  go(path: string) {
    if (path === this.path) return
    history.pushState(null, '', path)
    this.path = path
  }
}
export const router = new Router()
