import { context2D } from '@/base/canvas-pool'
import type { TrackMatte } from '@/document/records'
import type { RenderContext } from '../records'
import { compositeCanvas } from './composite-canvas'
import { lumaToAlpha } from './luma-alpha'

/** Keeps of a drawn layer what its matte lets through; a matte that shows nothing at the frame counts as empty. */
export async function applyTrackMatte(
  layer: OffscreenCanvasRenderingContext2D,
  matte: OffscreenCanvas | null,
  mode: TrackMatte['mode'],
  rctx: Pick<RenderContext, 'gpu' | 'canvasSettings'>,
): Promise<void> {
  const isInverted = mode === 'alpha-inverted' || mode === 'luma-inverted'
  const readsLuma = mode === 'luma' || mode === 'luma-inverted'
  if (matte && readsLuma) await lumaToAlpha(context2D(matte), false, rctx)
  cutByMatte(layer, matte, isInverted ? 'destination-out' : 'destination-in')
}

/** Without a matte `destination-in` leaves nothing. */
export function cutByMatte(
  layer: OffscreenCanvasRenderingContext2D,
  matte: OffscreenCanvas | null,
  operation: 'destination-in' | 'destination-out',
): void {
  if (matte) compositeCanvas(layer, matte, operation)
  else if (operation === 'destination-in') layer.reset()
}
