// When another window takes the focus from a syllable that isn't finished yet, GNOME's input method removes it from the
// field, and that of ibus writes it twice. Both do so just before the field is left, which enters its text.
export function keepUnfinished() {
  const soon = 100 // ms
  let [unfinished, removed] = ['', -Infinity]
  let [finished, written] = ['', -Infinity]
  addEventListener('compositionstart', () => (written = -Infinity), true)
  addEventListener('compositionupdate', ({ data }) => data && (unfinished = data), true)
  addEventListener(
    'compositionend',
    ({ data, timeStamp }) => {
      if (data) [finished, written] = [data, timeStamp]
      else removed = timeStamp
    },
    true,
  )
  addEventListener(
    'beforeinput',
    event => {
      if (event.data === finished && event.timeStamp - written < soon) event.preventDefault()
    },
    true,
  )
  addEventListener('input', () => (removed = -Infinity), true) // what was only removed to be written as finished
  addEventListener(
    'blur',
    ({ target, timeStamp }) => {
      if (target !== window && !document.hasFocus() && timeStamp - removed < soon)
        document.execCommand('insertText', false, unfinished)
    },
    true,
  )
}
