/*
 * Shrinks a source by one factor for both sides, so its shape holds, to fit 960 × 540 either way
 * up.
 */
import type { Size } from '@/base/geometry'

const LONG_SIDE = 960
const SHORT_SIDE = 540

/** Never larger than the source; encoders want even sides. */
export function proxySizeOf({ width, height }: Size): Size {
  const long = Math.max(width, height, 1)
  const short = Math.max(Math.min(width, height), 1)
  const scale = Math.min(LONG_SIDE / long, SHORT_SIDE / short, 1)
  const even = (side: number) => {
    const nearest = 2 * Math.round((side * scale) / 2)
    // 641 rounds to 642, which the cap brings back to 640.
    return Math.max(2, Math.min(nearest, 2 * Math.floor(side / 2)))
  }
  return { width: even(width), height: even(height) }
}
