// Tells which colours are readable on each other. Contrast goes from 1 (equal) to 21 (black on white).
import { mix } from '../kit/color/color'

const linear = (value: number) => (value <= 0.04045 ? value / 12.92 : ((value + 0.055) / 1.055) ** 2.4)
export const lightness = (color: string): number => {
  const [red, green, blue] = [1, 3, 5].map(at => linear(parseInt(color.slice(at, at + 2), 16) / 255))
  return 0.2126 * red! + 0.7152 * green! + 0.0722 * blue!
}
export function contrast(a: string, b: string): number {
  const [dark, light] = [lightness(a), lightness(b)].sort((a, b) => a - b)
  return (light! + 0.05) / (dark! + 0.05)
}

// Text in films is large, so this much is enough.
export const readable = 3

const clearOn = (ground: string) => (contrast('#FFFFFF', ground) >= contrast('#16171A', ground) ? '#FFFFFF' : '#16171A')

// Returns the first colour that is readable on the background, or else white or black.
export const readableOn = (ground: string, wanted: readonly string[], least = readable): string =>
  wanted.find(color => contrast(color, ground) >= least) ?? clearOn(ground)

// Returns the colour itself, followed by clearer and clearer ones of the same hue.
export const clearer = (color: string, ground: string): string[] =>
  [0, 0.25, 0.45, 0.65].map(part =>
    part
      ? mix(`${color}ff`, `${clearOn(ground)}ff`, part)
          .slice(0, 7)
          .toUpperCase()
      : color,
  )
