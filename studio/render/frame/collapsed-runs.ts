import { actsOnAllBelow } from '@/document/core/item-rules'
import { hasOnly, type PictureTrait } from '@/document/core/picture-traits'
import type { BlendMode, TimelineItem } from '@/document/records'
import { itemAtFrame } from '../layers/draw-request'
import { layerTraits } from '../layers/layer-traits'
import type { RenderContext } from '../records'
import { openCompositionStack } from './layer-stack'
import { compositionFrameAt, subCompositionRenderData } from './nested-compositions'

/** Neighbouring layers of a composition that reach what lies below its clip together. */
export interface BlendRun {
  layerIds: Set<string>
  blendMode: BlendMode
}

/** A clip that only places what its layers draw, and when. */
export const ADDS_NOTHING: readonly PictureTrait[] = ['places', 'retimes']

/** How the layers of a collapsed compound clip blend with what lies below the clip; null when it draws as one picture. */
export function collapsedBlendRuns(
  item: TimelineItem,
  frame: number,
  rctx: RenderContext,
): BlendRun[] | null {
  if (item.type !== 'composition' || !item.collapseTransformations) return null
  const traits = layerTraits(itemAtFrame(item, frame, rctx), rctx)
  if (!hasOnly(traits, ADDS_NOTHING)) return null
  const data = subCompositionRenderData(item, rctx)
  const innerFrame = data && compositionFrameAt(item, frame, data, rctx)
  if (!data || innerFrame === null || rctx.compositionStack.has(item.compositionId)) return null
  if ([...data.itemsById.values()].some(needsWholePicture)) return null

  const { plan, activeTransitions, isLayer } = openCompositionStack(
    data,
    innerFrame,
    rctx.canvasSettings,
    rctx,
  )
  if (activeTransitions.length > 0) return null
  const runs: BlendRun[] = []
  for (const { id, blendMode = 'normal' } of plan.trackRenderState.visibleTracksByOrderDesc
    .flatMap((track) => track.items)
    .filter(isLayer)) {
    const last = runs.at(-1)
    if (blendMode === 'normal' && last?.blendMode === 'normal') last.layerIds.add(id)
    else runs.push({ layerIds: new Set([id]), blendMode })
  }
  return runs.some((run) => run.blendMode !== 'normal') ? runs : null
}

function needsWholePicture(item: TimelineItem): boolean {
  return actsOnAllBelow(item) || item.threeD === true
}
