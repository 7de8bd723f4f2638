// When another window takes the focus, GNOME's input method removes the syllable that isn't finished yet from the field.
// It does so just before the field is left, which would enter its text without that syllable, so it is written again.
export function keepUnfinished() {
  let [unfinished, removed] = ['', -Infinity]
  addEventListener('compositionupdate', ({ data }) => data && (unfinished = data), true)
  addEventListener('compositionend', ({ data, timeStamp }) => (removed = data ? -Infinity : timeStamp), true)
  addEventListener('input', () => (removed = -Infinity), true) // what the input method removes to write it as finished
  addEventListener(
    'blur',
    ({ target, timeStamp }) => {
      if (target === window || document.hasFocus() || timeStamp - removed > 100) return
      document.execCommand('insertText', false, unfinished)
    },
    true,
  )
}
