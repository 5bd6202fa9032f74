import type { BlendMode } from '@/document/records'

/** Red, green and blue of the light below, then of a layer over it, each from 0 to 1. */
type LightPair = Float64Array

export interface ColorBlend {
  /** What they come to takes the place of the light below. */
  blend(lights: LightPair): void
}

const [RED_LUMA, GREEN_LUMA, BLUE_LUMA] = [0.3, 0.59, 0.11]

/** The blend modes of the shaders that take all channels together, for light up to white over opaque pixels. */
export const COLOR_BLENDS: Partial<Record<BlendMode, ColorBlend>> = {
  hue: {
    blend(lights) {
      const luma = lumaAt(lights, 0)
      const saturation = saturationAt(lights, 0)
      lights.copyWithin(0, 3)
      setSaturation(lights, saturation)
      setLuma(lights, luma)
    },
  },
  saturation: {
    blend(lights) {
      const luma = lumaAt(lights, 0)
      setSaturation(lights, saturationAt(lights, 3))
      setLuma(lights, luma)
    },
  },
  color: {
    blend(lights) {
      const luma = lumaAt(lights, 0)
      lights.copyWithin(0, 3)
      setLuma(lights, luma)
    },
  },
  luminosity: {
    blend: (lights) => setLuma(lights, lumaAt(lights, 3)),
  },
}

function lumaAt(lights: LightPair, at: number): number {
  return RED_LUMA * lights[at]! + GREEN_LUMA * lights[at + 1]! + BLUE_LUMA * lights[at + 2]!
}

function saturationAt(lights: LightPair, at: number): number {
  const [red, green, blue] = [lights[at]!, lights[at + 1]!, lights[at + 2]!]
  return Math.max(red, green, blue) - Math.min(red, green, blue)
}

function setSaturation(lights: LightPair, saturation: number): void {
  const low = Math.min(lights[0]!, lights[1]!, lights[2]!)
  const range = Math.max(lights[0]!, lights[1]!, lights[2]!) - low
  const factor = range > 0 ? saturation / range : 0
  for (let channel = 0; channel < 3; channel++) lights[channel] = (lights[channel]! - low) * factor
}

/** Colours beyond black or white move towards grey. */
function setLuma(lights: LightPair, luma: number): void {
  const change = luma - lumaAt(lights, 0)
  const low = Math.min(lights[0]!, lights[1]!, lights[2]!) + change
  const high = Math.max(lights[0]!, lights[1]!, lights[2]!) + change
  const factor = (low < 0 ? luma / (luma - low) : 1) * (high > 1 ? (1 - luma) / (high - luma) : 1)
  for (let channel = 0; channel < 3; channel++) {
    lights[channel] = luma + (lights[channel]! + change - luma) * factor
  }
}
