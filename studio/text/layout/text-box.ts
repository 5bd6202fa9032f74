import type { ItemTransform, TextItem } from '@/document/records'
import { fontLoadGeneration } from '../fonts/load-notices'
import type { TextLayoutResult, TextMeasurer } from '../records'
import { layoutText } from './text-layout'
import { resolveTextLayoutStyle } from './text-style'

/** By text, its latest answer and what it was for: one that only moves is laid out once. */
const latestExtents = new WeakMap<TextItem, { asked: readonly unknown[]; extent: number | null }>()

/** The extent across its lines that a text needs with its padding; null where the box doesn't follow it. */
export function neededBoxExtent(
  item: TextItem,
  boxWidth: number,
  boxHeight: number,
  measurer: TextMeasurer,
): number | null {
  const asked = [boxWidth, boxHeight, measurer, fontLoadGeneration()]
  const latest = latestExtents.get(item)
  if (latest && asked.every((value, at) => value === latest.asked[at])) return latest.extent
  const extent = measureBoxExtent(item, boxWidth, boxHeight, measurer)
  latestExtents.set(item, { asked, extent })
  return extent
}

function measureBoxExtent(
  item: TextItem,
  boxWidth: number,
  boxHeight: number,
  measurer: TextMeasurer,
): number | null {
  const { textFit, textPadding } = resolveTextLayoutStyle(item)
  const isPreset = item.textPath && item.textPath.shape !== 'custom'
  if (item.textPath ? !isPreset : textFit !== 'grow') return null
  const layout: TextLayoutResult = layoutText(item, boxWidth, boxHeight, measurer)
  return layout.totalHeight + 2 * textPadding
}

/** The box grown to this extent. The text stays where it is, and so does the point about which the layer turns. */
export function growBox(item: TextItem, transform: ItemTransform, extent: number): ItemTransform {
  const { writingMode, verticalAlign } = resolveTextLayoutStyle(item)
  const isVertical = writingMode !== 'horizontal-tb' && !item.textPath
  const { width, height, anchorX = width / 2, anchorY = height / 2 } = transform
  const growth = extent - (isVertical ? width : height)
  if (growth <= 0 || width <= 0 || height <= 0) return transform
  // The share of the growth on the side where the lines begin: the first line stays where it is.
  const leading = verticalAlign === 'top' ? 0 : verticalAlign === 'bottom' ? 1 : 0.5
  const before = growth * (isVertical && writingMode === 'vertical-rl' ? 1 - leading : leading)
  const shift = growth / 2 - before
  return isVertical
    ? { ...transform, x: transform.x + shift, width: width + growth, anchorX: anchorX + before, anchorY }
    : { ...transform, y: transform.y + shift, height: height + growth, anchorX, anchorY: anchorY + before }
}
