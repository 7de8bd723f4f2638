// Returns the address of a picture in the library of analysed videos, which refers to them by path. Files outside its
// folder aren't served. In a browser, the pages' server replaces the scheme.
export function pictureAddress(path: string): string {
  const host = location.protocol === 'app:' ? 'asset://localhost' : '/asset'
  return host + path.split('/').map(encodeURIComponent).join('/')
}
