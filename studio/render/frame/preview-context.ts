/*
 * Builds the part of a render context that a preview lays over the common one. Frames decoded
 * ahead are looked up through the functions passed on here, and the choice of a video's source is
 * widened to the item's own address and its proxy. Edits in progress reach the renderer through
 * the override getters, which come straight from the options.
 */
import { sourceUrlOfItem } from '@/media/frames/item-sources'
import {
  getCachedActivePreviewFallbackBitmap,
  getCachedPredecodedBitmap,
  isActivePreviewFrameCurrent,
  isActivePreviewFrameSuperseded,
  isActivePreviewSourceTarget,
  isActivePreviewTargetSuperseded,
  waitForInflightPredecodedBitmap,
} from '@/media/frames/predecoded-frames'
import { chooseVideoSourceCandidate } from '@/media/frames/video-layer-frame'
import type { RenderContext } from '../records'
import type { ScrubbingCache } from './frame-caches'
import type { RenderOptions } from './orchestrator'

/** What only a preview draws with: frames that others decode ahead, and whatever is being edited. */
export function previewKeys(
  { canvasSettings, getResolvedVideoSource }: RenderContext,
  options: RenderOptions,
  scrubbingCache: ScrubbingCache,
): Partial<RenderContext> {
  // Both overrides go out twice: under their own names, and in canvasSettings as
  // getPreviewTransform and getPreview3D.
  const { getPreviewTransformOverride, getPreview3DOverride, useProxyMedia = false } = options
  return {
    scrubbingCache,
    // The call inside reaches the function of the context passed in, not this method, since a
    // method's shorthand name isn't in scope in its own body.
    getResolvedVideoSource(item, sourceTime, toleranceSeconds) {
      const registered = getResolvedVideoSource(item, sourceTime, toleranceSeconds)
      const proxy = sourceUrlOfItem(item, { useProxy: useProxyMedia })
      // The fallback bitmaps are offered only when proxies are in use; otherwise the key is
      // absent.
      const chosen = chooseVideoSourceCandidate({
        candidates: [item.src, proxy, registered],
        sourceTime,
        toleranceSeconds,
        getCachedPredecodedBitmap,
        ...(useProxyMedia && { getCachedActivePreviewFallbackBitmap }),
        isActivePreviewSourceTarget,
      })
      // With no candidate chosen, the answer is the same as without a preview.
      return chosen ?? registered
    },
    isActivePreviewFrameCurrent,
    isActivePreviewFrameSuperseded,
    isActivePreviewSourceTarget,
    isActivePreviewTargetSuperseded,
    getCachedPredecodedBitmap,
    getCachedActivePreviewFallbackBitmap,
    waitForInflightPredecodedBitmap,
    markActivePreviewFramePending: options.markActivePreviewFramePending,
    markActivePreviewFallbackUsed: options.markActivePreviewFallbackUsed,
    // Looks the getter up in the options at each call, and gives undefined where there is none.
    getCurrentKeyframes: (itemId) => options.getLiveKeyframes?.(itemId),
    getPreviewTransformOverride,
    getPreview3DOverride,
    getPreviewEffectsOverride: options.getPreviewEffectsOverride,
    getPreviewCornerPinOverride: options.getPreviewCornerPinOverride,
    getPreviewPathVerticesOverride: options.getPreviewPathVerticesOverride,
    canvasSettings: {
      ...canvasSettings,
      getPreviewTransform: getPreviewTransformOverride,
      getPreview3D: getPreview3DOverride,
    },
  }
}
