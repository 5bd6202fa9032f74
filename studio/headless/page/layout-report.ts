/*
 * Inspects the layout of one frame and supplies the small renderings that this inspection asks
 * for. The prepared picture is wrapped twice: framesRenderer draws many frames of a chosen set of
 * layers, and frameRenderer narrows that to a single frame. Contrast and probes are on by default,
 * and both use the same renderer.
 */
import { lastOf } from '@/base/known-entries'
import type { Picture, RenderFrame, RenderFrames } from '@/executor/perception/backdrops'
import { inspectFrameLayers } from '@/executor/review/frame-layers'
import type { HarnessApi } from '../records'
import { chosenFrame, drawFrames, type PreparedPicture, preparePicture } from './picture'
import { compositionOf } from './render-data'
import { reviewTimelineOf } from './review-timeline'

/** What the agent reads of a frame's layout. */
export const layoutReport: HarnessApi['layoutReport'] = async (input) => {
  const { safeArea, contrast = true, probes = true } = input
  const picture = await preparePicture(input)
  const frame = chosenFrame(input, picture.composition)
  const view = reviewTimelineOf(picture.view)
  const renderFrame = frameRenderer(framesRenderer(picture))
  const inspection = await inspectFrameLayers(
    { view },
    {
      frame,
      safeArea,
      allItemIds: view.items.map((item) => item.id),
      ...(contrast && { contrast: renderFrame }),
      ...(probes && { probes: renderFrame }),
    },
  )
  return { frame, ...inspection, warnings: picture.warnings }
}

/** Small pictures of the project, and of what is left of it without some of its layers. */
export function frameRenderer(renderFrames: RenderFrames): RenderFrame {
  return async (frame, longEdge, shown) => {
    const drawn: Picture[] = []
    await renderFrames([frame], longEdge, shown, (_, pixels) => drawn.push(pixels))
    // Should the frame be visited more than once, the last picture counts.
    return lastOf(drawn)
  }
}

/** The same of many frames, which share the work of the first. */
export function framesRenderer({ view, composition, warnings }: PreparedPicture): RenderFrames {
  const { width, height, durationInFrames } = composition
  return (frames, longEdge, { compositionById, ...shown }, visit) => {
    const compositions = [...compositionById.values()]
    // The composition is built from the shown layers alone, but keeps the length of the whole
    // project. Otherwise leaving out the last layer could shorten it.
    const part = { ...compositionOf({ ...view, ...shown, compositions }), durationInFrames }
    // Pictures are only ever scaled down. For 1920x1080 a longEdge of 480 gives 0.25, and one of
    // 4000 gives 1.
    const renderScale = Math.min(1, longEdge / Math.max(width, height))
    return drawFrames(
      { composition: part, warnings },
      async (orchestrator, canvas, context) => {
        for (const frame of frames) {
          await orchestrator.renderFrame(frame)
          visit(frame, context.getImageData(0, 0, canvas.width, canvas.height))
        }
      },
      { renderScale, frames },
    )
  }
}
