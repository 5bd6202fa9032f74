import type { Rect, Size } from '@/base/geometry'
import type { TextItem } from '@/document/records'
import { textContentBounds } from '@/text/drawing/text-bounds'
import { fontLoadGeneration } from '@/text/fonts/load-notices'
import { layoutText, sharedTextMeasurer } from '@/text/layout/text-layout'

interface MeasuredInk extends Size {
  fonts: number
  ink: Rect
}

/** Records are replaced when they change. */
const measured = new WeakMap<TextItem, MeasuredInk>()

/** What the letters of a text at rest cover, px from the corner of its box, which may be far larger. */
export function textInk(item: TextItem, { width, height }: Size): Rect {
  const fonts = fontLoadGeneration()
  const known = measured.get(item)
  if (known && known.fonts === fonts && known.width === width && known.height === height) return known.ink
  const layout = layoutText(item, width, height, sharedTextMeasurer()!)
  const ink = textContentBounds(item, layout) ?? { x: 0, y: 0, width: 0, height: 0 }
  measured.set(item, { width, height, fonts, ink })
  return ink
}
