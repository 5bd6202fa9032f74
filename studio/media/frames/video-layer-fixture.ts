/*
 * Builds the two inputs that a video layer's draw needs in a test: a clip and a render context.
 * Both take their size from one constant, so a clip with its default transform covers the canvas
 * exactly. The context starts with no decoder open and fills its own maps when a draw asks for one
 * through the given pool.
 */
import { CanvasPool } from '@/base/canvas-pool'
import type { VideoItem } from '@/document/records'
import type { VideoLayerContext } from '../records'
import type { SharedExtractorPool } from './extractor-pool'

const SIZE = { width: 64, height: 36 }

/** For tests: a clip that fills the frame. */
export function makeClip(src: string, fields: Partial<VideoItem> = {}): VideoItem {
  return {
    id: 'clip',
    type: 'video',
    trackId: 'V1',
    label: 'clip',
    src,
    from: 0,
    durationInFrames: 1000,
    sourceStart: 0,
    transform: { x: 0, y: 0, ...SIZE, rotation: 0, opacity: 1 },
    ...fields,
  }
}

/** For tests: what a render of 64 × 36 px tells its video layers. */
export function makeVideoContext(
  pool: SharedExtractorPool,
  fields: Partial<VideoLayerContext> = {},
): VideoLayerContext {
  // Named, so that `ensureVideoItemReady` can reach the maps. `fields` comes last and wins, so
  // maps that a test passes are the ones in use.
  const context: VideoLayerContext = {
    renderMode: 'export',
    fps: 10,
    canvasSettings: {
      ...SIZE,
      fps: 10,
      logicalWidth: SIZE.width,
      logicalHeight: SIZE.height,
      colorSpace: 'srgb',
      colorBlending: 'srgb',
      hdrPeak: 1,
      strictEffects: false,
    },
    canvasPool: new CanvasPool(SIZE.width, SIZE.height, { initial: 0 }),
    getCurrentKeyframes: () => undefined,
    videoExtractors: new Map(),
    videoElements: new Map(),
    extractorReadyItems: new Set(),
    extractorDisabledItems: new Set(),
    extractorFailureCountByItem: new Map(),
    async ensureVideoItemReady(itemId, item) {
      const extractor =
        context.videoExtractors.get(itemId) ?? pool.getOrCreateItemExtractor(itemId, item.src!)
      // Stored before `init` has answered: a decoder that fails stays in the map but doesn't join
      // the ready items.
      context.videoExtractors.set(itemId, extractor)
      const isReady = await extractor.init()
      if (isReady) context.extractorReadyItems.add(itemId)
      return isReady
    },
    getResolvedVideoSource: (item) => item.src ?? '',
    videoFramePipeline: async () => null,
    opticalFlowPipeline: async () => null,
    ...fields,
  }
  return context
}
