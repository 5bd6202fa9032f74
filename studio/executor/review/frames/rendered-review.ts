import type { VideoKind } from '@quobrix/agent-core/records'
import type { RenderFrames } from '../../perception/backdrops'
import type { ReviewFinding, ReviewTimeline } from '../../records'
import { pictureEnd } from '../frame-sampling'
import { timelineActivity } from '../motion/activity'
import { flickerPresetRanges } from '../motion/flicker-ranges'
import { type FrameMeasure, measurePictures } from './frame-measures'
import { backdropComposition, edgeFrames, emptyPosterFindings, handoffFindings } from './handoffs'
import { emptyRunFindings, flashFindings, greyCrossfadeFindings, stillRunFindings } from './picture-checks'

/** A longer video is looked at in steps, and in full around its layers' edges. */
const SAMPLED_FRAMES_MAX = 300
const EDGE_REACH = 3
const EDGE_FRAMES_MAX = 150

/** What a viewer would notice in the frames as they are drawn. */
export async function reviewRenderedFrames(
  view: ReviewTimeline,
  kind: VideoKind | undefined,
  renderFrames: RenderFrames,
): Promise<ReviewFinding[]> {
  const { fps } = view
  const end = pictureEnd(view)
  if (end === 0) return []
  const edges = edgeFrames(view, end, EDGE_REACH, EDGE_FRAMES_MAX)
  const step = Math.max(1, Math.ceil(end / SAMPLED_FRAMES_MAX))
  const steps = Array.from({ length: Math.ceil(end / step) }, (_, index) => index * step)
  const frames = [...new Set([...steps, ...edges, end - 1])].sort((a, b) => a - b)
  const measures = await measurePictures(frames, view, renderFrames)
  const still = { fps, lastFrame: end - 1, activity: timelineActivity(view), ...(kind && { kind }) }
  const empty = emptyRunFindings(measures, end - 1)
  const flickers = flickerPresetRanges(view.items, view.keyframes)
  const isMeant = ({ code, frame }: ReviewFinding) =>
    code === 'flash' &&
    frame !== undefined &&
    flickers.some(({ fromFrame, toFrame }) => frame >= fromFrame && frame <= toFrame)
  return [
    ...stillRunFindings(measures, still),
    ...empty,
    // Too many a second are too many, meant or not.
    ...flashFindings(measures, fps).filter((finding) => !isMeant(finding)),
    ...greyCrossfadeFindings(measures, fps),
    ...(await handoffReview(view, kind, measures, edges, empty, renderFrames)),
  ]
}

/** Only where no finding tells already that the frame is empty. */
async function handoffReview(
  view: ReviewTimeline,
  kind: VideoKind | undefined,
  measures: readonly FrameMeasure[],
  edges: readonly number[],
  known: readonly ReviewFinding[],
  renderFrames: RenderFrames,
): Promise<ReviewFinding[]> {
  const isKnown = (at: number) => known.some(({ frame = 0, toFrame = frame }) => at >= frame && at <= toFrame)
  const frames = [0, ...edges].filter((frame) => !isKnown(frame))
  const backdrops = await measurePictures(frames, backdropComposition(view), renderFrames)
  const backdropAt = new Map(backdrops.map((measure) => [measure.frame, measure]))
  return [
    ...emptyPosterFindings(measures[0], backdropAt.get(0), kind),
    ...handoffFindings(measures, backdropAt, kind),
  ]
}
