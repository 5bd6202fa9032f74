/*
 * Tells whether a stroke changes width towards its ends, and by what factor at a given share of
 * its length; the settings are percentages, the factors are not.
 */
import type { ShapeItem } from '@/document/records'

type TaperFields = Pick<
  ShapeItem,
  'taperStartLength' | 'taperEndLength' | 'taperStartWidth' | 'taperEndWidth'
>

export function hasTaper(stroke: TaperFields): boolean {
  const { taperStartLength = 0, taperEndLength = 0, taperStartWidth = 100, taperEndWidth = 100 } = stroke
  return (taperStartLength > 0 && taperStartWidth !== 100) || (taperEndLength > 0 && taperEndWidth !== 100)
}

/** The width of the stroke over its full one, at a share of what shows of it. */
export function taperScaleAt(progress: number, stroke: TaperFields): number {
  const { taperStartLength = 0, taperEndLength = 0, taperStartWidth = 100, taperEndWidth = 100 } = stroke
  const atStart = ramp(progress, taperStartLength / 100, taperStartWidth / 100)
  const atEnd = ramp(1 - progress, taperEndLength / 100, taperEndWidth / 100)
  return Math.max(0, atStart * atEnd)
}

function ramp(distance: number, length: number, width: number): number {
  // Written as a negation so that NaN ends here too, and zero never reaches the division.
  if (!(length > 0) || distance >= length) return 1
  // With width 0.2 and length 0.5, a distance of 0.25 gives 0.2 + 0.8 × 0.5 = 0.6.
  return width + (1 - width) * Math.max(0, distance / length)
}
