import type { CanvasSettings } from '@/animation/records'
import { firstOf, lastOf } from '@/base/known-entries'
import { coversFrame, itemEnd } from '@/document/core/item-rules'
import { shownRunOf } from '@/document/core/piece-runs'
import type { TimelineItem } from '@/document/records'

type Span = Pick<TimelineItem, 'from' | 'durationInFrames'>

/** Where a layer is on screen, with the fades at its ends: over all cuts behind which it goes on. */
export function shownSpan(
  item: TimelineItem,
  canvas: CanvasSettings,
  /** Under a transition a clip also shows beyond its ends. */
  { from, durationInFrames }: Span = item,
): Span & Pick<TimelineItem, 'type' | 'fadeIn' | 'fadeOut'> {
  const run = runOf(item, canvas)
  const first = asShown(firstOf(run), item, canvas)
  const last = asShown(lastOf(run), item, canvas)
  const start = Math.min(from, first.from)
  const end = Math.max(from + durationInFrames, itemEnd(last))
  const { type } = item
  return { type, from: start, durationInFrames: end - start, fadeIn: first.fadeIn, fadeOut: last.fadeOut }
}

/** The piece of the layer that is on screen at another frame. */
export function pieceShownAt(
  item: TimelineItem,
  frame: number,
  canvas: CanvasSettings,
): TimelineItem | undefined {
  const stored = runOf(item, canvas).find((piece) => coversFrame(piece, frame))
  const shown = stored && asShown(stored, item, canvas)
  return shown && coversFrame(shown, frame) ? shown : undefined
}

function runOf(item: TimelineItem, canvas: CanvasSettings): readonly TimelineItem[] {
  const items = canvas.getExpressionItems?.()
  return (items && shownRunOf(item, items, canvas.fps)) ?? [item]
}

/** What is dragged looks other than it is stored. */
function asShown(piece: TimelineItem, item: TimelineItem, canvas: CanvasSettings): TimelineItem {
  return piece.id === item.id ? item : (canvas.getExpressionItem?.(piece.id) ?? piece)
}
