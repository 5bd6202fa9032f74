/*
 * Turns a timeline item into the request that the drawing code works from. The item is first
 * evaluated at the frame from its keys and expressions, then overlaid with whatever is being
 * edited in the preview, and last stripped of its layer styles when only coverage is wanted. The
 * transform is passed on as given, so the caller must have resolved it for the same frame.
 */
import type { CanvasSettings, RenderSpan } from '@/animation/records'
import { evaluateItemAtFrame } from '@/animation/values/evaluate-item'
import { expressionContextForFrame } from '@/animation/values/expression-context'
import { patchItem } from '@/document/core/item-patch'
import type { ItemTransform, TimelineItem } from '@/document/records'
import { withMarkerEmphasis } from '@/text/captions/pages'
import { evaluateTextStyleAtFrame } from '@/text/layout/item-text'
import type { DrawOptions, LayerDrawRequest, RenderContext, ShapeMaskRecord } from '../records'
import { authoredCanvas } from './layer-values'

/** The layer with everything that moves it at its value. */
export function buildItemDrawRequest(
  item: TimelineItem,
  transform: ItemTransform,
  frame: number,
  rctx: RenderContext,
  {
    sourceFrameOffset = 0,
    renderSpan,
    masksAbove = [],
    options = {},
  }: {
    sourceFrameOffset?: number
    renderSpan?: RenderSpan
    masksAbove?: readonly ShapeMaskRecord[]
    options?: DrawOptions
  } = {},
): LayerDrawRequest {
  // Passes that only ask where the layer covers go without its styles; the patch is made only
  // where there are styles to drop.
  const isCoverage = options.coverageOnly || options.deepKnockoutOnly
  const shown = itemAtFrame(item, frame, rctx)
  return {
    item: isCoverage && shown.layerStyles ? patchItem(shown, { layerStyles: undefined }) : shown,
    transform,
    frame,
    rctx,
    masksAbove,
    sourceFrameOffset,
    renderSpan,
    options,
  }
}

/** The layer as its keys leave it at a frame of the timeline, and as it is being edited. */
export function itemAtFrame(item: TimelineItem, frame: number, rctx: RenderContext): TimelineItem {
  const { canvasSettings: canvas } = rctx
  const { fps } = canvas
  const keyframes = rctx.getCurrentKeyframes(item.id)
  const expression = expressionContextForFrame(canvas, frame)
  // Keys count from the item's start: with `from` at 30, frame 40 reads them at 10.
  const relativeFrame = frame - item.from
  const shown =
    item.type === 'text'
      ? evaluateTextStyleAtFrame(item, keyframes, relativeFrame, {
          fps,
          canvas: authoredCanvas(canvas),
          expression,
        })
      : withEmphasis(evaluateItemAtFrame(item, keyframes, relativeFrame, fps, expression), canvas)
  // `undefined` means no override, while null overrides with no pin at all, which the patch below
  // turns into `undefined`. The two must not be merged.
  const cornerPin = rctx.getPreviewCornerPinOverride?.(item.id)
  const pathVertices = item.type === 'shape' ? rctx.getPreviewPathVerticesOverride?.(item.id) : undefined
  if (cornerPin === undefined && !pathVertices) return shown
  return patchItem(shown, {
    ...(cornerPin !== undefined && { cornerPin: cornerPin ?? undefined }),
    ...(pathVertices && { pathVertices }),
  })
}

function withEmphasis(item: TimelineItem, { expressionMarkers, fps }: CanvasSettings): TimelineItem {
  // Other items, and subtitles without markers, come back as the same object.
  return item.type === 'subtitle' && expressionMarkers
    ? withMarkerEmphasis(item, expressionMarkers, fps)
    : item
}
