/*
 * Opens the layers inside a compound clip for one frame: it finds the clip's data, maps the frame
 * into it, sizes a surface and opens the stack there with a render context of its own.
 */
import type { RenderSpan } from '@/animation/records'
import type { Size } from '@/base/geometry'
import { MAX_NESTING_DEPTH } from '@/document/compositions/composition-rules'
import type { CompositionItem } from '@/document/records'
import { outputScale } from '@/document/values/output-scale'
import type { RenderContext } from '../records'
import { type CompositionStack, openCompositionStack } from './layer-stack'
import { compositionFrameAt, subCompositionRenderData } from './nested-compositions'

/** The layers inside a compound clip, on a surface of their own; null where the clip shows nothing. */
export function openNestedStack(
  item: CompositionItem,
  frame: number,
  rctx: RenderContext,
  renderSpan?: RenderSpan,
): { composition: CompositionStack; size: Size } | null {
  const { compositionStack, canvasSettings: canvas } = rctx
  const { compositionId } = item
  // The set holds the ids opened on the way down, so a composition that contains itself ends here.
  if (compositionStack.has(compositionId) || compositionStack.size >= MAX_NESTING_DEPTH) return null
  const data = subCompositionRenderData(item, rctx)
  const innerFrame = data && compositionFrameAt(item, frame, data, rctx, renderSpan)
  if (!data || innerFrame === null) return null
  // A magnification below 1 does not shrink the surface. At an output scale of 0.5, a width of 640
  // becomes 320, or 640 when magnified by 2.
  const scale = outputScale(canvas).uniform * Math.max(1, rctx.magnification ?? 1)
  const size = {
    width: Math.max(1, Math.round(data.width * scale)),
    height: Math.max(1, Math.round(data.height * scale)),
  }
  // A copy, so that neighbouring clips do not find this id in their own set.
  const inner = {
    ...rctx,
    compositionStack: new Set([...compositionStack, compositionId]),
    scene3dCapture: undefined,
    graphicBackground: undefined,
    graphicBackgroundPlacement: undefined,
    magnification: undefined,
    reportSlowTask: undefined,
  }
  return { size, composition: openCompositionStack(data, innerFrame, size, inner) }
}
