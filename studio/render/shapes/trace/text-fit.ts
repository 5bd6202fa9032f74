/*
 * Finds the font weight, size and place at which a traced line of text covers its ink in the
 * picture. Each line is drawn once per weight at a fixed size, and the weight whose share of ink
 * comes nearest wins. The measured box is then scaled to the ink found, and the layer is placed
 * around it. The fonts must be loaded before the first measurement, and one canvas serves all
 * measurements in turn.
 */
import type { Rect, Size } from '@/base/geometry'
import { firstOf } from '@/base/known-entries'
import type { TextItem } from '@/document/records'
import { fontWeights } from '@/document/values/text-spans'
import { loadFonts } from '@/text/fonts/loading'
import { setTextMetricsMode } from '@/text/layout/text-layout'
import { resolveTextSpans } from '@/text/layout/text-style'
import { INK_SHARE, type InkedLine } from './letters'

export interface FittedLine extends Omit<InkedLine, 'inkShare'> {
  fontWeight: FontWeight
  fontSize: number
  /** Of the text layer. */
  layer: Rect
}

type FontWeight = NonNullable<TextItem['fontWeight']>

export const TRACED_FONT = 'Inter'
export const LINE_HEIGHT = 1.2

/**
 * Large enough for a fine count of ink pixels; `fitLine` scales the results down or up from here.
 */
const MEASURED_SIZE = 100
/** By which the sizes from width and height may differ before the height decides. */
const SAME_SIZE = 0.15

/** Text layers whose letters lie where the picture had them. Where nothing can be measured, the ink alone decides. */
export async function fitTextLines(lines: readonly InkedLine[]): Promise<FittedLine[]> {
  if (lines.length === 0) return []
  await loadFonts([TRACED_FONT], Object.values(fontWeights), lines.map(({ text }) => text).join(''))
  const context = new OffscreenCanvas(1, 1).getContext('2d', { willReadFrequently: true })
  return lines.map(({ inkShare, ...line }) => {
    const { text, ink } = line
    // The answer without a canvas context or a measurable box: the ink's height stands in for the
    // font size, and its box for the layer.
    const unfitted = {
      ...line,
      fontWeight: 'normal',
      fontSize: Math.round(ink.height * 10) / 10,
      layer: ink,
    } as const
    if (!context) return unfitted
    const measured = Object.keys(fontWeights).map((weight) => measure(context, text, weight as FontWeight))
    const nearest = firstOf(
      measured.sort((a, b) => Math.abs(a.inkShare - inkShare) - Math.abs(b.inkShare - inkShare)),
    )
    // Text that draws nothing, such as spaces, has no width or height, and `fitLine` would divide
    // by it.
    return nearest.width > 0 && nearest.height > 0 ? fitLine(line, nearest) : unfitted
  })
}

/** At the measured size. */
interface MeasuredLine extends Size {
  fontWeight: FontWeight
  inkShare: number
  /** From the middle of the font's line down to that of the ink. */
  inkBelow: number
  /** From the middle of the advance to that of the ink. */
  inkRight: number
}

function fitLine(line: Omit<InkedLine, 'inkShare'>, measured: MeasuredLine): FittedLine {
  const { ink } = line
  const fromHeight = (MEASURED_SIZE * ink.height) / measured.height
  const fromWidth = (MEASURED_SIZE * ink.width) / measured.width
  // Say the height asks for 25. A width asking for 27.5 is 10% off and wins; one asking for 37.5
  // is 50% off, so 25 stays.
  const size = Math.abs(fromWidth / fromHeight - 1) <= SAME_SIZE ? fromWidth : fromHeight
  const scale = size / MEASURED_SIZE
  // Wider than the ink by 30% and one font size, shared evenly between both sides of the middle.
  const width = 1.3 * ink.width + size
  const height = LINE_HEIGHT * size
  const middle = {
    x: ink.x + ink.width / 2 - measured.inkRight * scale,
    y: ink.y + ink.height / 2 - measured.inkBelow * scale,
  }
  return {
    ...line,
    fontWeight: measured.fontWeight,
    fontSize: Math.round(size * 10) / 10,
    layer: { x: middle.x - width / 2, y: middle.y - height / 2, width, height },
  }
}

function measure(
  context: OffscreenCanvasRenderingContext2D,
  text: string,
  fontWeight: FontWeight,
): MeasuredLine {
  const style = {
    type: 'text',
    text,
    fontFamily: TRACED_FONT,
    fontWeight,
    fontSize: MEASURED_SIZE,
  } as TextItem
  const { cssFont } = resolveTextSpans(style)[0]!
  // Needed before measuring and again before drawing, because resizing the canvas resets its font.
  const prepare = () => {
    setTextMetricsMode(context)
    context.font = cssFont
  }
  prepare()
  const metrics = context.measureText(text)
  const { actualBoundingBoxLeft: left, actualBoundingBoxRight: right, width } = metrics
  const { actualBoundingBoxAscent: ascent, actualBoundingBoxDescent: descent } = metrics
  const { fontBoundingBoxAscent, fontBoundingBoxDescent } = metrics
  const { canvas } = context
  // A new size clears the canvas and its settings.
  canvas.width = Math.max(1, Math.ceil(left + right))
  canvas.height = Math.max(1, Math.ceil(ascent + descent))
  prepare()
  // Starting at `left` and `ascent` puts the top left of the ink at the canvas origin, so the
  // canvas is just its box.
  context.fillText(text, left, ascent)
  const { data } = context.getImageData(0, 0, canvas.width, canvas.height)
  let inked = 0
  // Uses the same threshold as the picture's ink, here on alpha from 102 up, so that the two
  // shares can be compared.
  for (let alpha = 3; alpha < data.length; alpha += 4) if (data[alpha]! >= 255 * INK_SHARE) inked++
  // Both offsets compare middles. With a font ascent of 90 and descent of 30, and ink from 70
  // above the baseline down to it, `inkBelow` is 30 - 35 = -5: the ink sits 5 higher.
  return {
    fontWeight,
    inkShare: inked / (canvas.width * canvas.height),
    width: left + right,
    height: ascent + descent,
    inkBelow: (fontBoundingBoxAscent - fontBoundingBoxDescent) / 2 - (ascent - descent) / 2,
    inkRight: (right - left - width) / 2,
  }
}
