/*
 * Draws a loaded scene at one moment and returns it as a bitmap. Scene time, animations and the
 * motion library are moved to that moment first, then the scene's own frame function runs and its
 * pictures are awaited. Only then come changes that serve the capture alone, all recorded in one
 * undo list that is run before the function ends.
 */
import type { GraphicBackgroundFrame } from '@quobrix/agent-core/graphics/frame-inputs'
import type { PartBox } from '@/render/records'
import type { GraphicMotion } from '../graphic-motion'
import type { PageFrameRequest } from '../page-messages'
import { emulateBackdropFilters } from './backdrop-filters'
import { orderPlanesByDepth } from './depth-order'
import { FrameUndo } from './frame-undo'
import { awaitSceneImages, type LoadedScene } from './load-scene'
import { applyPartOverrides } from './part-overrides'
import { drawVideoFrames, settleVideos } from './video-frames'

declare global {
  interface Window {
    readonly quobrixMotion: GraphicMotion
    /** Defined by the scene's own script; called for each frame. */
    renderGraphicFrame?(frame: SceneFrame): unknown
  }
}

interface SceneFrame extends Omit<PageFrameRequest, 'background' | 'inputs' | 'parts'> {
  background: ImageData | null
  inputs: {
    matte: ImageData | null
    track: NonNullable<PageFrameRequest['inputs']>['track'] | null
    words: NonNullable<PageFrameRequest['inputs']>['words'] | null
    beats: NonNullable<PageFrameRequest['inputs']>['beats'] | null
  }
}

export async function drawSceneFrame(
  scene: LoadedScene,
  { background, inputs, parts, ...frame }: PageFrameRequest,
): Promise<{ image: ImageBitmap; boxes?: PartBox[] }> {
  const { root, clock, capture, errors } = scene
  const milliseconds = frame.time * 1000
  // Set before anything else, as the clock reads it as the start of animations that scripts create
  // from here on.
  scene.time.milliseconds = milliseconds
  clock.sync(milliseconds)
  scene.motion.seek(frame.time)
  await window.renderGraphicFrame?.({
    ...frame,
    background: background ? pictureOf(background) : null,
    inputs: {
      matte: inputs?.matte ? pictureOf(inputs.matte) : null,
      track: inputs?.track ?? null,
      words: inputs?.words ?? null,
      beats: inputs?.beats ?? null,
    },
  })
  // The frame function may have started animations; these are stopped and placed too, before the
  // capture.
  clock.sync(milliseconds, true)
  await settleVideos(scene, frame.time)
  await awaitSceneImages(scene.resources)
  errors.throwAny()

  const undo = new FrameUndo()
  try {
    // The order matters: depth and backdrops have to work with the parts as the person changed
    // them, and the backdrop passes draw the root with all earlier steps in place.
    const boxes = parts && applyPartOverrides(root, parts, undo)
    drawVideoFrames(root, undo)
    if (scene.uses3D) orderPlanesByDepth(root, undo)
    if (scene.usesBackdrops) await emulateBackdropFilters(root, capture, scene.background, undo)
    const image = await capture.frame(scene.background)
    return { image, ...(boxes && { boxes }) }
  } finally {
    // Runs after a failure as well, so that no frame inherits the changes of another.
    undo.run()
  }
}

function pictureOf({ width, height, data }: GraphicBackgroundFrame): ImageData {
  return new ImageData(new Uint8ClampedArray(data), width, height)
}
