import { clampUnit } from '@/base/clamp'
import type { BevelStyle } from '@/document/records'
import { blurField, type PixelField } from './alpha-field'
import { bevelSteepness, type LightPlace, lightVector } from './style-values'

/** Each value from 0 to 1. */
export interface BevelPlanes {
  highlight: Float32Array
  shadow: Float32Array
}

/** Of the blur that rounds a chisel off, as a share of the bevel's size. */
export const BEVEL_ROUNDING: Record<BevelStyle['technique'], number> = {
  smooth: 0.35,
  'chisel-soft': 0.12,
  'chisel-hard': 0,
}
/** A flat place under high light still shows some relief. */
const LEAST_RANGE = 0.05

/** What the light does to the slopes of the layer; sizes are px of the field. */
export function bevelMaps(
  alpha: PixelField,
  distances: Float32Array,
  bevel: BevelStyle,
  light: LightPlace,
  { size, soften }: { size: number; soften: number },
): BevelPlanes {
  const { highlight, shadow } = bevelShading(bevelHeights(alpha, distances, bevel, size), alpha, light)
  return {
    highlight: blurField(highlight, alpha, soften / 2),
    shadow: blurField(shadow, alpha, soften / 2),
  }
}

/** The slopes as light and shade, each from 0 to 1. */
export function bevelShading(
  heights: Float32Array,
  { width, height }: Pick<PixelField, 'width' | 'height'>,
  place: LightPlace,
): BevelPlanes {
  const [lightX, lightY, lightZ] = lightVector(place)
  const range = Math.max(LEAST_RANGE, 1 - lightZ)
  const highlight = new Float32Array(heights.length)
  const shadow = new Float32Array(heights.length)
  for (let y = 0; y < height; y++) {
    const above = Math.max(0, y - 1) * width
    const below = Math.min(height - 1, y + 1) * width
    for (let x = 0; x < width; x++) {
      const at = y * width + x
      const gx =
        (heights[y * width + Math.min(width - 1, x + 1)]! - heights[y * width + Math.max(0, x - 1)]!) / 2
      const gy = (heights[below + x]! - heights[above + x]!) / 2
      if (gx === 0 && gy === 0) continue
      const gain = (lightZ - gx * lightX - gy * lightY) / Math.sqrt(gx * gx + gy * gy + 1) - lightZ
      if (gain > 0) highlight[at] = Math.min(1, gain / range)
      else shadow[at] = Math.min(1, -gain / range)
    }
  }
  return { highlight, shadow }
}

/** The relief in px; its slope rises over the size of the bevel. */
function bevelHeights(
  field: PixelField,
  distances: Float32Array,
  { style, technique, direction, depth }: BevelStyle,
  size: number,
): Float32Array {
  const steepness = bevelSteepness({ depth, direction })
  // Shares of the rise, from a distance to the edge that is below 0 inside.
  const rise: Record<BevelStyle['style'], (distance: number) => number> = {
    inner: (distance) => -distance / size,
    outer: (distance) => 1 - distance / size,
    emboss: (distance) => 0.5 - distance / size,
    pillow: (distance) => (2 * Math.abs(distance)) / size,
  }
  const shareAt = rise[style]
  const heights = distances.map((distance) => clampUnit(shareAt(distance)) * size * steepness)
  return blurField(heights, field, size * BEVEL_ROUNDING[technique])
}
