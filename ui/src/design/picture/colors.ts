// Converts colours from "#rrggbbaa", as documents have them, to values from 0 to 1 with straight alpha, as the program
// takes them.
export type Color = readonly [number, number, number, number]

const share = (hex: string, at: number) => Math.round((parseInt(hex.slice(at, at + 2), 16) / 255) * 1e5) / 1e5
export const colorOf = (hex: string, opacity = 1): Color => [
  share(hex, 1),
  share(hex, 3),
  share(hex, 5),
  share(hex, 7) * opacity,
]
export const hexOf = (shares: readonly number[]) =>
  `#${shares
    .map(value =>
      Math.round(Math.min(1, Math.max(0, value)) * 255)
        .toString(16)
        .padStart(2, '0'),
    )
    .join('')}`
export const black: Color = [0, 0, 0, 1]

// Converts between a screen's values and linear light.
export const toLight = (value: number) => (value <= 0.04045 ? value / 12.92 : ((value + 0.055) / 1.055) ** 2.4)
export const fromLight = (value: number) => (value <= 0.0031308 ? value * 12.92 : 1.055 * value ** (1 / 2.4) - 0.055)
