// Hides a picture while it can't be loaded, since the web view would show a sign in its place.
export function hiddenIfBroken(image: HTMLImageElement) {
  const show = (isThere: boolean) => () => (image.style.visibility = isThere ? '' : 'hidden')
  const [load, error] = [show(true), show(false)]
  image.addEventListener('load', load)
  image.addEventListener('error', error)
  return () => {
    image.removeEventListener('load', load)
    image.removeEventListener('error', error)
  }
}
