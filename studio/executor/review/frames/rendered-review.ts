/*
 * Draws the frames of a timeline that matter and gathers the findings of the picture checks about
 * them. A timeline of up to 120 frames is drawn in full; a longer one is drawn in steps, around
 * the edges of layers and where `planLongFilm` asks for it. The measures then go through the
 * checks, and last through a comparison with the backgrounds drawn alone, which leaves out frames
 * already told as empty.
 */
import type { VideoKind } from '@quobrix/agent-core/records'
import type { RenderFrames } from '../../perception/backdrops'
import type { FrameSpan } from '../../perception/layer-motion'
import type { ReviewFinding, ReviewTimeline } from '../../records'
import { pictureEnd } from '../frame-sampling'
import { timelineActivity } from '../motion/activity'
import { flickerPresetRanges } from '../motion/flicker-ranges'
import { type FrameMeasure, measurePictures } from './frame-measures'
import { backdropComposition, edgeFrames, emptyPosterFindings, handoffFindings } from './handoffs'
import { planLongFilm, type WatchFilm } from './long-film'
import { emptyRunFindings, flashFindings, greyCrossfadeFindings, stillRunFindings } from './picture-checks'

/** A film of more frames is drawn in as many steps, and in full only where something may be wrong. */
const STEPS = 120
const EDGE_REACH = 3
const EDGE_FRAMES_MAX = 150

/** What a viewer would notice in the frames as they are drawn. */
export async function reviewRenderedFrames(
  view: ReviewTimeline,
  kind: VideoKind | undefined,
  renderFrames: RenderFrames,
  watch: WatchFilm,
): Promise<{ findings: ReviewFinding[]; unseen: FrameSpan[] }> {
  const { fps } = view
  const end = pictureEnd(view)
  // Without this, the step would be 0 and the division by it meaningless.
  if (end === 0) return { findings: [], unseen: [] }
  const edges = edgeFrames(view, end, EDGE_REACH, EDGE_FRAMES_MAX)
  // 600 frames give a step of 5 and 120 give 1, which draws every frame and needs no plan.
  const step = Math.ceil(end / STEPS)
  const plan = step > 1 ? await planLongFilm(view, end, kind, watch) : undefined
  const steps = Array.from({ length: Math.ceil(end / step) }, (_, index) => index * step)
  // The checks read neighbours in the list as neighbours in time, so frames are sorted and free of
  // duplicates. The last frame is added since steps may miss it, and the ending is judged there.
  const frames = [...new Set([...steps, ...(plan?.frames ?? []), ...edges, end - 1])].sort((a, b) => a - b)
  const measures = await measurePictures(frames, view, renderFrames)
  const activity = [...timelineActivity(view), ...(plan?.moving ?? [])]
  const still = { fps, lastFrame: end - 1, activity, ...(kind && { kind }) }
  const empty = emptyRunFindings(measures, end - 1)
  const isMeant = meantFlashes(view)
  const findings = [
    ...stillRunFindings(measures, still),
    ...empty,
    // Too many a second are too many, meant or not.
    ...flashFindings(measures, fps).filter((finding) => !isMeant(finding)),
    ...greyCrossfadeFindings(measures, fps),
    ...(await handoffReview(view, kind, measures, edges, empty, renderFrames)),
  ]
  return { findings, unseen: plan?.unseen ?? [] }
}

/** Whether a finding is a flash that a preset makes on purpose. */
export function meantFlashes({
  items,
  keyframes,
}: Pick<ReviewTimeline, 'items' | 'keyframes'>): (finding: ReviewFinding) => boolean {
  const flickers = flickerPresetRanges(items, keyframes)
  // Both ends of a preset's range count as meant. `flashing` is another code, so a preset doesn't
  // silence it.
  return ({ code, frame }) =>
    code === 'flash' &&
    frame !== undefined &&
    flickers.some(({ fromFrame, toFrame }) => frame >= fromFrame && frame <= toFrame)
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
  // A finding without a frame counts as one at frame 0.
  const isKnown = (at: number) => known.some(({ frame = 0, toFrame = frame }) => at >= frame && at <= toFrame)
  const frames = [0, ...edges].filter((frame) => !isKnown(frame))
  const backdrops = await measurePictures(frames, backdropComposition(view), renderFrames)
  const backdropAt = new Map(backdrops.map((measure) => [measure.frame, measure]))
  // Steps begin at 0, so the first measure is the poster. If it is told as empty already, its
  // backdrop is undefined here.
  return [
    ...emptyPosterFindings(measures[0], backdropAt.get(0), kind),
    ...handoffFindings(measures, backdropAt, kind),
  ]
}
