import type { RenderSpan } from '@/animation/records'
import { evaluateItemAtFrame } from '@/animation/values/evaluate-item'
import { expressionContextForFrame } from '@/animation/values/expression-context'
import { patchItem } from '@/document/core/item-patch'
import type { ItemTransform, TimelineItem } from '@/document/records'
import { evaluateTextStyleAtFrame } from '@/text/layout/item-text'
import type { DrawOptions, ItemDrawRequest, RenderContext, ShapeMaskRecord } from '../records'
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
): ItemDrawRequest {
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

function itemAtFrame(item: TimelineItem, frame: number, rctx: RenderContext): TimelineItem {
  const { canvasSettings: canvas, renderMode } = rctx
  const { fps } = canvas
  const keyframes = rctx.getCurrentKeyframes(item.id)
  const expression = expressionContextForFrame(canvas, frame)
  const relativeFrame = frame - item.from
  if (item.type === 'text') {
    const context = { fps, canvas: authoredCanvas(canvas), expression }
    return evaluateTextStyleAtFrame(item, keyframes, relativeFrame, context)
  }
  const shown = evaluateItemAtFrame(item, keyframes, relativeFrame, fps, expression)
  const pathVertices =
    renderMode === 'preview' && item.type === 'shape'
      ? rctx.getPreviewPathVerticesOverride?.(item.id)
      : undefined
  return pathVertices ? patchItem(shown, { pathVertices }) : shown
}
