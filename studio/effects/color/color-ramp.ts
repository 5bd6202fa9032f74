/*
 * Turns a list of colour stops into a 256 by 1 RGBA image by linear blending between neighbours.
 */
import type { RgbUnit } from '@/base/color'
import type { DataTextureImage } from '@/document/records'

const ENTRIES = 256

/** Blends evenly spaced stops, at least two, into a row of opaque texels. */
export function buildColorRamp(stops: readonly RgbUnit[]): DataTextureImage {
  const data = new Uint8Array(ENTRIES * 4).fill(255)
  const segments = stops.length - 1
  for (let entry = 0; entry < ENTRIES; entry++) {
    const place = (entry / (ENTRIES - 1)) * segments
    // The last entry lands on the final stop, where no next one exists. With three stops its place
    // is 2, so index 1 with fraction 1 gives that stop exactly.
    const index = Math.min(Math.floor(place), segments - 1)
    const [lower, upper] = [stops[index]!, stops[index + 1]!]
    for (let channel = 0; channel < 3; channel++) {
      const value = lower[channel]! + (upper[channel]! - lower[channel]!) * (place - index)
      data[entry * 4 + channel] = Math.round(value * 255)
    }
  }
  return { width: ENTRIES, height: 1, depth: 1, data }
}
