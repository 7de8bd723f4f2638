// `fit`: makes the content of an element smaller if it is too long, down to half its size.

const smallest = 0.5

// Centred content can also overflow at the top, which scrollHeight doesn't include.
function overflows(element: HTMLElement): boolean {
  const { clientWidth, clientHeight, scrollWidth, scrollHeight } = element,
    { paddingTop, paddingBottom } = getComputedStyle(element),
    inside = [...element.children].filter(
      (child): child is HTMLElement => child instanceof HTMLElement && getComputedStyle(child).position !== 'absolute',
    ),
    height =
      Math.max(...inside.map(child => child.offsetTop + child.offsetHeight)) -
      Math.min(...inside.map(child => child.offsetTop))
  return (
    scrollWidth > clientWidth + 1 ||
    scrollHeight > clientHeight + 1 ||
    height > clientHeight - parseFloat(paddingTop) - parseFloat(paddingBottom) + 1
  )
}

// All sizes within the element depend on --u.
export function fit(element: HTMLElement, unit: number) {
  const fits = (part: number) => {
    element.style.setProperty('--u', `${unit * part}px`)
    return !overflows(element)
  }
  if (fits(1) || !fits(smallest)) return
  let [low, high] = [smallest, 1]
  for (let step = 0; step < 6; step++) {
    const middle = (low + high) / 2
    if (fits(middle)) low = middle
    else high = middle
  }
  fits(low)
}
