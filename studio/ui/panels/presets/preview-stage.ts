/*
 * Builds a film of a single layer and renders one frame of it to a WebP blob, off screen.
 * drawStage joins stage and layer through createTileComposition and hands the result to the
 * offscreen renderer. The stage size is that of the composition, while renderSize is passed to the
 * renderer on its own, so the two can differ.
 */
import type { Size } from '@/base/geometry'
import { itemEnd } from '@/document/core/item-rules'
import { rebuildTracksFromItems } from '@/document/core/tracks'
import type { ItemKeyframes, TimelineItem } from '@/document/records'
import type { ExportComposition } from '@/media/records'
import { withOffscreenRenderer } from '@/render/frame/stills'

/** A small film of one layer, for a tile. */
export interface PreviewStage extends Size {
  fps: number
  /** `#rrggbb`, or `transparent`. */
  background: string
}

export interface StageLayer {
  item: TimelineItem
  keyframes?: ItemKeyframes
}

/** Twice the width of a tile, for dense screens. */
export const TILE_PICTURE: Size = { width: 256, height: 144 }

export function createTileComposition(
  { item, keyframes }: StageLayer,
  { width, height, fps, background }: PreviewStage,
): ExportComposition {
  // The film lasts until its item ends, and the only keyframes in it are those of the layer.
  return {
    width,
    height,
    fps,
    durationInFrames: itemEnd(item),
    textParentScale: 'scale',
    tracks: rebuildTracksFromItems([item], []),
    transitions: [],
    keyframes: keyframes ? [keyframes] : [],
    compositionById: new Map(),
    backgroundColor: background,
  }
}

export function drawStage(
  stage: PreviewStage,
  layer: StageLayer,
  frame: number,
  renderSize: Size,
): Promise<Blob> {
  return withOffscreenRenderer(
    createTileComposition(layer, stage),
    'preview',
    async (orchestrator, canvas) => {
      // The canvas may be read only after the frame is finished, hence the await.
      await orchestrator.renderFrame(frame)
      return canvas.convertToBlob({ type: 'image/webp', quality: 0.9 })
    },
    { renderSize, quietFonts: true },
  )
}
