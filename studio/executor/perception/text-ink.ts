/*
 * Finds the rectangles that the letters of laid-out text really paint, which can reach beyond the
 * advance widths used by the layout. A measurer built once on a canvas context gives each run's
 * extents, and measureInkBox sets them against the line's start and baseline.
 */
import type { Rect } from '@/base/geometry'
import { setTextMetricsMode } from '@/text/layout/text-layout'
import type { TextLine, TextRun } from '@/text/records'

/** How far the drawn letters reach from their origin, px. */
interface InkExtents {
  left: number
  right: number
  ascent: number
  descent: number
}

export type MeasureInk = (run: Pick<TextRun, 'text' | 'cssFont' | 'letterSpacing'>) => InkExtents | undefined

export function inkMeasurer(context: OffscreenCanvasRenderingContext2D): MeasureInk {
  setTextMetricsMode(context)
  return ({ text, cssFont, letterSpacing }) => {
    context.font = cssFont
    context.letterSpacing = `${letterSpacing}px`
    context.textAlign = 'left'
    context.textBaseline = 'alphabetic'
    const measured = context.measureText(text)
    const extents = {
      left: measured.actualBoundingBoxLeft,
      right: measured.actualBoundingBoxRight,
      ascent: measured.actualBoundingBoxAscent,
      descent: measured.actualBoundingBoxDescent,
    }
    // One extent that isn't finite would spoil any bounds built on it, so the whole reading is
    // dropped.
    return Object.values(extents).every(Number.isFinite) ? extents : undefined
  }
}

/** The letters of one run as they are painted, in px of the text's box; nothing for blank and upright runs. */
export function measureInkBox(line: TextLine, run: TextRun, measure: MeasureInk): Rect | undefined {
  if (run.vertical || !run.text.trim()) return undefined
  const extents = measure(run)
  if (!extents) return undefined
  const start = line.startX + run.offsetX
  const end = start + Math.max(0, run.width - run.letterSpacing)
  // A positive left extent reaches back before the start: a start of 10 and an extent of 2 give 8.
  const left = start - extents.left
  const right = start + extents.right
  const x = run.rtl ? Math.min(start, left) : left
  // Canvas y grows downwards, so a baseline at 40 with an ascent of 30 puts the top at 10.
  const y = line.baselineY - extents.ascent
  return {
    x,
    y,
    width: (run.rtl ? Math.max(end, right) : right) - x,
    height: extents.ascent + extents.descent,
  }
}
