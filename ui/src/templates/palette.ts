// The colours of a film by purpose, so that every template works with every brand. Text is only used on colours on
// which it is readable.
import { clearer, contrast, lightness, readableOn } from '../brand/contrast'
import type { KitColors } from '../brand/kit'
import { mix } from '../kit/color/color'

export interface Palette extends KitColors {
  onAccent: string
  onSecond: string
  mark: string // the accent for text on the background
  quiet: string // the second colour for text on the background
  card: string // for bubbles and cards, which can be on top of anything
  deep: string // a background behind the background
  paper: string // behind photos that may be transparent, for white text
}

export function paletteOf({ background, text: wanted, accent, second }: KitColors): Palette {
  const text = readableOn(background, [wanted])
  const on = (ground: string) => {
    const [first, other] = [background, text].sort((a, b) => contrast(b, ground) - contrast(a, ground))
    return readableOn(ground, [first!, other!])
  }
  const pale = lightness(background) > 0.4
  const shade = pale ? 0.07 : 0.38
  return {
    background,
    text,
    accent,
    second,
    onAccent: on(accent),
    onSecond: on(second),
    mark: readableOn(background, [...clearer(accent, background), text]),
    quiet: readableOn(background, [...clearer(second, background), text]),
    paper: readableOn('#FFFFFF', [background, text], 4.5),
    card: pale ? '#FFFFFF' : text,
    deep: mix(`${background}ff`, '#000000ff', shade).slice(0, 7).toUpperCase(),
  }
}
