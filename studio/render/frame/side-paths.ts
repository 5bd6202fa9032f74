/*
 * Writes one debug entry for a clip in a transition, telling whether it arrived as a texture
 * straight from its source or was drawn on a canvas first. It changes nothing in the context or
 * the result.
 */
import { createLogger } from '@/base/logger'
import type { TimelineItem } from '@/document/records'
import type { LayerResult, RenderContext } from '../records'

const log = createLogger('TransitionSides')

/** For diagnostics: whether a clip went into its transition straight from its source, and why not. */
export function recordSidePath(item: TimelineItem, result: LayerResult, rctx: RenderContext): void {
  // A texture alone is not enough, as a rasterised layer may carry one too.
  const isDirect = result.gpuTexture !== undefined && !result.isRasterised
  const path = isDirect
    ? { path: 'gpu-direct' }
    : { path: 'canvas-rasterize', reason: rasterReason(item, rctx) }
  log.debug('Transition side', { itemId: item.id, ...path })
}

/**
 * Infers the reason afterwards from the item's type and the state of the context.
 */
function rasterReason(
  item: TimelineItem,
  { gpu, videoExtractors, extractorDisabledItems }: RenderContext,
): string {
  switch (item.type) {
    case 'text':
    case 'subtitle':
    case 'shape':
      return 'canvas-rasterizer'
    case 'composition':
      return 'sub-composition-rasterization'
    case 'image':
      return gpu.media ? 'image-direct-unavailable' : 'media-pipeline-unavailable'
    case 'video': {
      // Extractors are kept by lane; a clip without one uses its own id.
      const lane = item.sourceLaneId ?? item.id
      if (!gpu.media) return 'media-pipeline-unavailable'
      if (extractorDisabledItems.has(lane)) return 'video-frame-capture-disabled'
      return videoExtractors.has(lane) ? 'video-frame-capture-unavailable' : 'video-extractor-unavailable'
    }
    default:
      return 'unsupported-item-type'
  }
}
