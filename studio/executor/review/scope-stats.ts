/*
 * Turns RGBA bytes into the readings of a waveform and a vectorscope. One pass fills two
 * histograms and a set of sums; percentiles are then read from the histograms, means and shares
 * from the sums and counters. Alpha is ignored, so a transparent pixel weighs as much as an opaque
 * one. The cast is taken from the mean chroma, in which opposite colours cancel out, although both
 * still raise the mean saturation.
 */
import { toTenths } from '@/base/rounding'

/** Levels in percent of full scale. */
export interface ScopeStats {
  luma: Record<'min' | 'p2' | 'p25' | 'median' | 'p75' | 'p98' | 'max', number>
  /** Shares of the pixels. */
  crushed: number
  clipped: number
  channels: { red: number; green: number; blue: number }
  saturation: { mean: number; p95: number }
  /** Null for a neutral picture. */
  cast: { toward: string; strength: number } | null
}

const LUMA_SHARES = { min: 0, p2: 0.02, p25: 0.25, median: 0.5, p75: 0.75, p98: 0.98, max: 1 }
const CRUSHED_PERCENT = 0.5
const CLIPPED_LEVEL = 254
/** Puts the outer ring of the vectorscope at 100. */
const CHROMA_SCALE = 200
const CAST_MIN = 2

/** The colour bars, which a vectorscope marks. */
const TARGETS = {
  red: [1, 0, 0],
  yellow: [1, 1, 0],
  green: [0, 1, 0],
  cyan: [0, 1, 1],
  blue: [0, 0, 1],
  magenta: [1, 0, 1],
} as const

/** What the scopes would show of RGBA pixels. */
export function scopeStats(pixels: Uint8ClampedArray): ScopeStats {
  // At least 1, so that the divisions below never divide by zero.
  const count = Math.max(1, pixels.length / 4)
  const lumas = new Uint32Array(256)
  const saturations = new Uint32Array(256)
  const sums = { red: 0, green: 0, blue: 0, cb: 0, cr: 0, chroma: 0 }
  let crushed = 0
  let clipped = 0
  for (let at = 0; at < pixels.length; at += 4) {
    const [red, green, blue] = [pixels[at]!, pixels[at + 1]!, pixels[at + 2]!]
    const { y, cb, cr } = toYcc(red / 255, green / 255, blue / 255)
    const chroma = Math.hypot(cb, cr) * CHROMA_SCALE
    lumas[Math.round(y * 255)]!++
    // One bin per unit of chroma, so p95 needs no scaling back; pure red, at about 102.6, stays
    // far below the last bin.
    saturations[Math.min(255, Math.round(chroma))]!++
    sums.red += red
    sums.green += green
    sums.blue += blue
    sums.cb += cb
    sums.cr += cr
    sums.chroma += chroma
    // Grey 1 of 255 is 0.39 percent and counts, grey 2 is 0.78 and doesn't.
    if (y * 100 <= CRUSHED_PERCENT) crushed++
    // A single channel at the limit is enough: pure blue is clipped, however dark its luma.
    if (Math.max(red, green, blue) >= CLIPPED_LEVEL) clipped++
  }
  const level = (sum: number) => toTenths((sum / count / 255) * 100)
  const lumaAt = (share: number) => toTenths((quantile(lumas, share, count) / 255) * 100)
  return {
    luma: Object.fromEntries(
      Object.entries(LUMA_SHARES).map(([name, share]) => [name, lumaAt(share)]),
    ) as ScopeStats['luma'],
    crushed: toTenths((100 * crushed) / count),
    clipped: toTenths((100 * clipped) / count),
    channels: { red: level(sums.red), green: level(sums.green), blue: level(sums.blue) },
    saturation: { mean: toTenths(sums.chroma / count), p95: quantile(saturations, 0.95, count) },
    cast: castOf(sums.cb / count, sums.cr / count),
  }
}

function castOf(cb: number, cr: number): ScopeStats['cast'] {
  const strength = Math.hypot(cb, cr) * CHROMA_SCALE
  if (strength < CAST_MIN) return null
  // The negated projection on the target's direction, so the smallest value is the best match;
  // dividing by the length keeps a strong target from winning by its size.
  const distanceTo = ([red, green, blue]: readonly [number, number, number]) => {
    const target = toYcc(red, green, blue)
    return -(target.cb * cb + target.cr * cr) / Math.hypot(target.cb, target.cr)
  }
  const [toward] = Object.entries(TARGETS).reduce((best, entry) =>
    distanceTo(entry[1]) < distanceTo(best[1]) ? entry : best,
  )
  return { toward, strength: toTenths(strength) }
}

/** BT.709, the chroma centred on 0. */
function toYcc(red: number, green: number, blue: number): { y: number; cb: number; cr: number } {
  const y = 0.2126 * red + 0.7152 * green + 0.0722 * blue
  return { y, cb: (blue - y) / 1.8556, cr: (red - y) / 1.5748 }
}

/** The first bin at which that share of all entries is reached. */
function quantile(bins: Uint32Array, share: number, count: number): number {
  // At least one entry, so share 0 finds the lowest filled bin and not simply bin 0.
  const wanted = Math.max(1, Math.ceil(share * count))
  let seen = 0
  for (const [bin, size] of bins.entries()) {
    seen += size
    if (seen >= wanted) return bin
  }
  return bins.length - 1
}
