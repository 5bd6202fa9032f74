import type { Rect } from '@/base/geometry'
import type { TextItem } from '@/document/records'
import { loadFonts } from '@/text/fonts/loading'
import { setTextMetricsMode } from '@/text/layout/text-layout'
import { resolveTextSpans } from '@/text/layout/text-style'
import type { InkedLine } from './letters'

export interface FittedLine extends InkedLine {
  fontSize: number
  /** Of the text layer. */
  layer: Rect
}

export const TRACED_FONT = 'Inter'
export const LINE_HEIGHT = 1.2

const MEASURED_SIZE = 100
/** By which the sizes from width and height may differ before the height decides. */
const SAME_SIZE = 0.15
const WEIGHTS = [400, 500, 600, 700]

/** Text layers whose letters lie where the picture had them. Where nothing can be measured, the ink alone decides. */
export async function fitTextLines(lines: readonly InkedLine[]): Promise<FittedLine[]> {
  if (lines.length === 0) return []
  await loadFonts([TRACED_FONT], WEIGHTS, lines.map(({ text }) => text).join(''))
  const context = new OffscreenCanvas(1, 1).getContext('2d')
  if (context) setTextMetricsMode(context)
  return lines.map((line) => {
    const { text, fontWeight, ink } = line
    const measured = context && measure(context, { text, fontWeight })
    const unfitted = { ...line, fontSize: Math.round(ink.height * 10) / 10, layer: ink }
    return measured && measured.width > 0 && measured.height > 0 ? fitLine(line, measured) : unfitted
  })
}

interface MeasuredLine {
  width: number
  height: number
  /** From the middle of the font's line down to that of the ink. */
  inkBelow: number
  /** From the middle of the advance to that of the ink. */
  inkRight: number
}

function fitLine(line: InkedLine, measured: MeasuredLine): FittedLine {
  const { ink } = line
  const fromHeight = (MEASURED_SIZE * ink.height) / measured.height
  const fromWidth = (MEASURED_SIZE * ink.width) / measured.width
  const size = Math.abs(fromWidth / fromHeight - 1) <= SAME_SIZE ? fromWidth : fromHeight
  const scale = size / MEASURED_SIZE
  const width = 1.3 * ink.width + size
  const height = LINE_HEIGHT * size
  const middle = {
    x: ink.x + ink.width / 2 - measured.inkRight * scale,
    y: ink.y + ink.height / 2 - measured.inkBelow * scale,
  }
  return {
    ...line,
    fontSize: Math.round(size * 10) / 10,
    layer: { x: middle.x - width / 2, y: middle.y - height / 2, width, height },
  }
}

function measure(
  context: OffscreenCanvasRenderingContext2D,
  { text, fontWeight }: Pick<InkedLine, 'text' | 'fontWeight'>,
): MeasuredLine {
  const style = {
    type: 'text',
    text,
    fontFamily: TRACED_FONT,
    fontWeight,
    fontSize: MEASURED_SIZE,
  } as TextItem
  context.font = resolveTextSpans(style)[0]!.cssFont
  const metrics = context.measureText(text)
  const { actualBoundingBoxLeft: left, actualBoundingBoxRight: right, width } = metrics
  const { actualBoundingBoxAscent: ascent, actualBoundingBoxDescent: descent } = metrics
  const { fontBoundingBoxAscent, fontBoundingBoxDescent } = metrics
  return {
    width: left + right,
    height: ascent + descent,
    inkBelow: (fontBoundingBoxAscent - fontBoundingBoxDescent) / 2 - (ascent - descent) / 2,
    inkRight: (right - left - width) / 2,
  }
}
