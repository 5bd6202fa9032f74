/*
 * Converts colours between red, green and blue channels and hue, saturation and value.
 */
import type { RgbUnit } from '@/base/color'

/** Hue in degrees, the others 0 to 1. */
export interface Hsv {
  hue: number
  saturation: number
  value: number
}

export function rgbToHsv([red, green, blue]: readonly [number, number, number, ...number[]]): Hsv {
  const value = Math.max(red, green, blue)
  const chroma = value - Math.min(red, green, blue)
  // Greys have no hue; leaving here also keeps black from dividing by zero below.
  if (chroma === 0) return { hue: 0, saturation: 0, value }
  const sixth =
    value === red
      ? (green - blue) / chroma
      : value === green
        ? (blue - red) / chroma + 2
        : (red - green) / chroma + 4
  // Adding 360 lifts negative hues: channels 1, 0, 0.5 give -0.5 sixths, so -30 becomes 330.
  return { hue: (sixth * 60 + 360) % 360, saturation: chroma / value, value }
}

export function hsvToRgb({ hue, saturation, value }: Hsv): RgbUnit {
  const channel = (offset: number) => {
    const place = (offset + hue / 60) % 6
    // For hue 120, offset 5 gives place 1 and takes the full share from red; offset 3 gives place
    // 5 and leaves green whole.
    return value - value * saturation * Math.max(0, Math.min(place, 4 - place, 1))
  }
  return [channel(5), channel(3), channel(1)]
}
