import { type FrameRenders, inspectFrameLayers } from '@/executor/perception/frame-layers'
import { withoutLayers, withoutTextLayers } from '@/executor/perception/solo-layers'
import type { ReviewTimeline } from '@/executor/records'
import { withOffscreenRenderer } from '@/render/frame/stills'
import type { HarnessApi } from '../records'
import { chosenFrame, type PreparedPicture, preparePicture } from './picture'
import { compositionOf } from './render-data'
import { reviewTimelineOf } from './review-timeline'

/** px, of the longer side. */
const BACKDROP_EDGE = 480
const VISIBILITY_EDGE = 960

/** What the agent reads of a frame's layout. */
export const layoutReport: HarnessApi['layoutReport'] = async (input) => {
  const { safeArea, contrast = true, probes = true } = input
  const picture = await preparePicture(input)
  const frame = chosenFrame(input, picture.composition)
  const view = reviewTimelineOf(picture.view)
  const { withoutText, without } = frameRenders(picture, view, frame)
  const inspection = await inspectFrameLayers(
    { view },
    {
      ...{ frame, safeArea, allItemIds: view.items.map((item) => item.id) },
      renders: { ...(contrast && { withoutText }), ...(probes && { without }) },
    },
  )
  return { frame, ...inspection, warnings: picture.warnings }
}

/** Small pictures of a frame, and of what is left of it without some of its layers. */
export function frameRenders(
  { view, composition }: Pick<PreparedPicture, 'view' | 'composition'>,
  timeline: ReviewTimeline,
  frame: number,
): FrameRenders {
  const { width, height, durationInFrames } = composition
  const draw = ({ compositionById, ...shown }: ReviewTimeline, longEdge: number) => {
    const compositions = [...compositionById.values()]
    const part = { ...compositionOf({ ...view, ...shown, compositions }), durationInFrames }
    const renderScale = Math.min(1, longEdge / Math.max(width, height))
    return withOffscreenRenderer(
      part,
      'export',
      async (orchestrator, canvas, context) => {
        await orchestrator.renderFrame(frame)
        return context.getImageData(0, 0, canvas.width, canvas.height)
      },
      { renderScale },
    )
  }
  return {
    withoutText: () => draw(withoutTextLayers(timeline), BACKDROP_EDGE),
    without: (itemIds) => draw(withoutLayers(timeline, itemIds), VISIBILITY_EDGE),
  }
}
