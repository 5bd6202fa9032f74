/*
 * Translates the settings of a drawing pass into the context that property evaluation reads, with
 * the logical size as the canvas size. The look-ups and the session are handed on as they are, so
 * layers drawn with the same session share its caches.
 */
import type { CanvasSettings, ExpressionContext } from '../records'

/** What keys, links and expressions of a drawn layer read; undefined when the settings carry no look-ups. */
export function expressionContextForFrame(
  canvas: CanvasSettings,
  timelineFrame: number,
): ExpressionContext | undefined {
  const { getExpressionItem, getExpressionKeyframes, logicalWidth, logicalHeight } = canvas
  // Both look-ups are required, as either one alone could not resolve a link.
  if (!getExpressionItem || !getExpressionKeyframes) return undefined
  return {
    globalFrame: timelineFrame,
    canvas: {
      width: logicalWidth,
      height: logicalHeight,
      fps: canvas.fps,
      textParentScale: canvas.textParentScale,
      startFrame: canvas.startFrame,
      textFitHeights: canvas.textFitHeights,
    },
    getItem: getExpressionItem,
    getItems: canvas.getExpressionItems,
    activeCameraAt: canvas.expressionCameraAt,
    getKeyframes: getExpressionKeyframes,
    getPreviewTransform: canvas.getPreviewTransform,
    getPreview3D: canvas.getPreview3D,
    markers: canvas.expressionMarkers,
    compositions: canvas.expressionCompositions,
    session: canvas.evaluationSession,
    springs: canvas.springs,
    scene3dFor: canvas.expressionScene3d,
  }
}
