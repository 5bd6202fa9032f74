/*
 * Blends RGBA pixels in modes that 2D canvases do not offer, writing the result into the base
 * array. `isPixelBlend` tells whether a mode belongs here and should be asked first. Most modes
 * work on each colour channel alone, while darker and lighter colour choose between whole pixels
 * by their brightness.
 */
import type { BlendMode } from '@/document/records'

type BlendChannel = (base: number, source: number) => number

/** Keeps divisions finite. */
const LEAST = 1e-5

const burn: BlendChannel = (base, source) => 1 - Math.min(1, (1 - base) / Math.max(source, LEAST))
const dodge: BlendChannel = (base, source) => Math.min(1, base / Math.max(1 - source, LEAST))

/** Of the modes that 2D canvases lack; values from 0 to 1. */
const CHANNELS: Partial<Record<BlendMode, BlendChannel>> = {
  'linear-burn': (base, source) => Math.max(0, base + source - 1),
  'vivid-light': (base, source) => (source <= 0.5 ? burn(base, 2 * source) : dodge(base, 2 * source - 1)),
  'linear-light': (base, source) => Math.min(1, Math.max(0, base + 2 * source - 1)),
  'pin-light': (base, source) =>
    source <= 0.5 ? Math.min(base, 2 * source) : Math.max(base, 2 * source - 1),
  'hard-mix': (base, source) => (base + source >= 1 ? 1 : 0),
  subtract: (base, source) => Math.max(0, base - source),
  divide: (base, source) => Math.min(1, base / Math.max(source, LEAST)),
}

/** Whether 2D canvases lack the mode. */
export function isPixelBlend(mode: BlendMode): boolean {
  return CHANNELS[mode] !== undefined || mode === 'darker-color' || mode === 'lighter-color'
}

/** Lays pixels over others of the same size, in one of the modes that canvases lack. */
export function blendPixels(
  base: Uint8ClampedArray,
  source: Uint8ClampedArray,
  mode: BlendMode,
  opacity: number,
): void {
  const blend = CHANNELS[mode]
  const isDarker = mode === 'darker-color'
  for (let at = 0; at < base.length; at += 4) {
    const alpha = (source[at + 3]! / 255) * opacity
    // Besides saving work, this keeps `joined` above zero for the division below.
    if (alpha === 0) continue
    const below = base[at + 3]! / 255
    const joined = alpha + below * (1 - alpha)
    // The comparison runs before `!==`. At equal brightness, darker colour keeps the base and
    // lighter colour takes the source.
    const keepsBase = !blend && lumaAt(source, at) < lumaAt(base, at) !== isDarker
    for (let channel = at; channel < at + 3; channel++) {
      const under = base[channel]! / 255
      const over = source[channel]! / 255
      const blended = blend ? blend(under, over) : keepsBase ? under : over
      // The blend counts only as far as there is something below. Linear burn of 153 over an
      // opaque 204 gives 0.6 + 0.8 - 1 = 0.4; at half alpha that is 0.2 + 0.4 = 0.6, stored as
      // 153.
      const light = (over + (blended - over) * below) * alpha + under * below * (1 - alpha)
      base[channel] = (light / joined) * 255
    }
    base[at + 3] = joined * 255
  }
}

function lumaAt(pixels: Uint8ClampedArray, at: number): number {
  return 0.3 * pixels[at]! + 0.59 * pixels[at + 1]! + 0.11 * pixels[at + 2]!
}
