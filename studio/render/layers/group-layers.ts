/*
 * Splits a composition by its drawing groups, so that each one can be composed as a small stack of
 * its own. The context it returns carries two callbacks: one composes the members of a group on a
 * pooled surface and draws the result on the target, the other draws just what deep knockouts
 * need. Both pick their members with the same filter, which also yields the outer stack of items
 * that lie in no group.
 */
import type { Canvas2D } from '@/base/canvas-pool'
import type { DrawingGroups } from '@/document/core/drawing-groups'
import type { TimelineItem } from '@/document/records'
import { composeFrameLayers } from '../frame/compose-frame'
import { planFrameSteps } from '../frame/frame-steps'
import type { CompositionStack } from '../frame/layer-stack'
import { isMaskShape } from '../frame/render-plan'
import type { DrawOptions, RenderContext } from '../records'
import { drawsAsOne } from './group-box'
import { renderStackLayer } from './stack-layer'

/**
 * The composition with groups that draw their layers. Masks and adjustment layers inside a group act there alone, and so
 * do blend modes.
 */
export function withGroupLayers(composition: CompositionStack): CompositionStack {
  const { groups, stack } = composition
  if (!groups) return composition
  const rctx: RenderContext = {
    ...stack.rctx,
    async drawGroupLayers(target, group, inner) {
      const { width, height } = inner.canvasSettings
      // Members blend and mask against this separate surface, so what already lies on the target
      // can't affect them. It goes back to the pool even if planning or composing throws.
      const surface = inner.canvasPool.acquire({ width, height })
      try {
        const members = stackInside(composition, groups, group.id, inner)
        const drawn = await composeFrameLayers(
          { stack: members.stack, steps: await planFrameSteps(members) },
          surface.ctx,
        )
        drawn?.release()
        target.drawImage(surface.canvas, 0, 0)
      } finally {
        inner.canvasPool.release(surface.canvas)
      }
    },
    drawGroupDeepLayers: (target, group, inner) =>
      drawDeepCoverage(target, stackInside(composition, groups, group.id, inner), groups, group.id),
  }
  return stackInside(composition, groups, undefined, rctx)
}

/** The layers straight inside a group, or those outside all groups. */
function stackInside(
  composition: CompositionStack,
  groups: DrawingGroups,
  groupId: string | undefined,
  rctx: RenderContext,
): CompositionStack {
  const { stack, activeTransitions } = composition
  // With an undefined `groupId` this matches items that have no group, which is how the outer
  // stack is picked.
  const isInside = (itemId: string) => groups.groupOf(itemId)?.id === groupId
  // Both clips of a running transition are kept out of a group's single layers. The transition
  // itself goes to the group that holds its left clip.
  const joined = new Set(activeTransitions.flatMap(({ leftClip, rightClip }) => [leftClip.id, rightClip.id]))
  return {
    ...composition,
    activeTransitions: activeTransitions.filter(({ leftClip }) => isInside(leftClip.id)),
    isLayer:
      groupId === undefined
        ? composition.isLayer
        : (item) => isInside(item.id) && !isMaskShape(item) && !joined.has(item.id),
    stack: {
      ...stack,
      rctx,
      activeMasks: stack.activeMasks.filter(({ itemId }) => isInside(itemId)),
      adjustmentLayers: stack.adjustmentLayers.filter(({ layer }) => isInside(layer.id)),
    },
  }
}

async function drawDeepCoverage(
  target: Canvas2D,
  { stack }: CompositionStack,
  groups: DrawingGroups,
  groupId: string,
): Promise<void> {
  // The pooled canvases are given back after the source has been drawn, since another user could
  // overwrite them once they are released.
  const draw = async (layer: TimelineItem, options: DrawOptions) => {
    const result = await renderStackLayer(layer, stack.getTrackOrder(layer.id), stack, options)
    if (result?.source) target.drawImage(result.source, 0, 0)
    for (const canvas of result?.poolCanvases ?? []) stack.rctx.canvasPool.release(canvas)
  }
  // A layer that knocks out deeply gives its coverage. A group that draws as one is instead asked
  // for the deep knockouts within it, unless it is such a layer itself. Other layers add nothing
  // here.
  for (const layer of groups.layersOf(groupId)) {
    if (layer.layerStyles?.knockout === 'deep') await draw(layer, { coverageOnly: true })
    else if (drawsAsOne(layer)) await draw(layer, { deepKnockoutOnly: true })
  }
}
