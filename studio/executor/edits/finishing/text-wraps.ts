/*
 * Compares the line counts of a text before and after a restyling and, if there are more, words a
 * note with the box width that avoids the wrapping.
 */
import { counted } from '@quobrix/agent-core/wording/counted'
import type { TextItem } from '@/document/records'
import { layoutText, sharedTextMeasurer } from '@/text/layout/text-layout'
import { resolveTextLayoutStyle } from '@/text/layout/text-style'
import { clipName } from '../edit-targets'

const UNLIMITED = 1e6

/** What to tell when a new look breaks a text into more lines: its box keeps its width. */
export function tellNewLines(before: TextItem, after: TextItem): string | undefined {
  const [earlier, later] = [linesOf(before), linesOf(after)]
  if (later <= earlier) return undefined
  // Rounded up, so that the box is not a fraction too narrow: 331.2 becomes 332.
  const width = Math.ceil(widthFor(after))
  return `${clipName(after.id)} breaks into ${counted(later, 'line')} now, not ${earlier}. It stays on one line in a box ${width} px wide (set_transform)`
}

function linesOf(text: TextItem, width = text.transform?.width ?? 0): number {
  const measurer = sharedTextMeasurer()
  // Zero stands for a text whose lines cannot be counted. Such a later look never exceeds the
  // earlier one, so widthFor runs only when a measurer exists.
  if (!measurer || width <= 0 || text.textPath) return 0
  return layoutText(text, width, UNLIMITED, measurer).lines.length
}

function widthFor(text: TextItem): number {
  // At this width nothing should wrap, so the widest line decides. A line of 300 without indent
  // and a padding of 16 give 332.
  const { lines } = layoutText(text, UNLIMITED, UNLIMITED, sharedTextMeasurer()!)
  return (
    Math.max(...lines.map((line) => line.width + line.indent)) + 2 * resolveTextLayoutStyle(text).textPadding
  )
}
