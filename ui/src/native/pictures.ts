// The address of a picture in the program's library of analysed videos, which tells of them by their paths. Files outside
// its folder aren't served. In a browser the server of the pages stands in for the scheme.
export function pictureAddress(path: string): string {
  const host = location.protocol === 'app:' ? 'asset://localhost' : '/asset'
  return host + path.split('/').map(encodeURIComponent).join('/')
}
