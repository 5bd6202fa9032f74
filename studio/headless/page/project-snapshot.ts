/*
 * Describes a project as text at one frame: the layers come from the review timeline, the length
 * from the composition.
 */
import { snapshotBounds } from '@/executor/perception/layer-geometry'
import { timelineSnapshotText } from '@/executor/perception/timeline-snapshot'
import type { HarnessApi } from '../records'
import { chosenFrame, preparePicture } from './picture'
import { reviewTimelineOf } from './review-timeline'

/** One line a layer; the fonts are there, so that text has its real size. */
export const projectSnapshot: HarnessApi['projectSnapshot'] = async (input) => {
  const { view, composition } = await preparePicture(input)
  // Kept inside the film: of 100 frames, a wish for 250 gives 99, and an empty film gives 0.
  const atFrame = chosenFrame(input, composition)
  const timeline = reviewTimelineOf(view)
  const { tracks, items, keyframes, fps, width, height } = timeline
  return timelineSnapshotText({
    revision: 0,
    canvas: { width, height, fps },
    durationFrames: composition.durationInFrames,
    atFrame,
    tracks,
    items,
    keyframes,
    offset: input.offset,
    limit: input.limit,
    // Measured at the same frame that the text names; the two must stay alike.
    boundsOf: (item) => snapshotBounds(item, atFrame, timeline),
  })
}
