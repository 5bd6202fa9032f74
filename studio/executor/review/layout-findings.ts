/*
 * Reviews the layout of a whole timeline at chosen frames and returns one list of findings. The
 * frames are sampled first, then topped up with frames for texts that the sample missed, and all
 * of them are measured before the first is judged. Each frame is then laid out with its
 * measurements, and its problems are filtered, graded and labelled with their group. A problem
 * that lasts over several frames is listed once for each of them, as nothing is merged here.
 */
import { yieldToBrowserEventLoop } from '@quobrix/agent-core/event-loop'
import type { SafeArea } from '@quobrix/agent-core/records'
import type { RenderFrame } from '../perception/backdrops'
import type { MergedFinding, ReviewFinding, ReviewTimeline } from '../records'
import { layoutFrameAt } from './frame-layers'
import { reviewLayout } from './frame-layout'
import { missedTextFrames, pickEvenly, type SampledFrame, sampleReviewFrames } from './frame-sampling'
import { isJudgedAt, type MeasuredFrames, measureFrames } from './measured-frames'

/** What a designer might leave as it is. */
const WARNING_CODES = new Set([
  ...['unbalanced', 'top_heavy', 'too_many_families', 'text_widow', 'text_paint_overflow', 'near_clipped'],
  ...['mark_on_text', 'small_panel', 'outside_container'],
])

/** Beside the frames that stand for the whole video. */
const TEXT_FRAMES_MAX = 24
/**
 * Caps the renders spent on visibility, while contrast may be measured at as many frames as are
 * reviewed.
 */
const VISIBILITY_RENDERS_MAX = 32

/** Layout and typography of the whole video, at each beat at rest, each move in mid-flight and each text. */
export async function findLayoutProblems(
  view: ReviewTimeline,
  safeArea: SafeArea | undefined,
  renderFrame: RenderFrame,
): Promise<{ findings: ReviewFinding[]; isMeasured: boolean; unseen: number[] }> {
  const sampled = sampleReviewFrames(view)
  const missed = missedTextFrames(view, sampled)
  const added = pickEvenly(missed, TEXT_FRAMES_MAX)
  const frames = [...sampled, ...added.map((frame): SampledFrame => ({ frame, why: 'rest' }))]
  const itemIds = [...view.items, ...[...view.compositionById.values()].flatMap(({ items }) => items)].map(
    (item) => item.id,
  )
  const measures: MeasuredFrames = await measureFrames(itemIds, frames, view, renderFrame, {
    contrastFrames: frames.length,
    visibilityRenders: VISIBILITY_RENDERS_MAX,
  })
  const groupOf = groupLabels(view)
  const findings: ReviewFinding[] = []
  for (const { frame, why } of frames) {
    // Hands control back before each frame, so that a long review doesn't freeze the page.
    await yieldToBrowserEventLoop()
    const layout = layoutFrameAt(view, frame, safeArea, measures.frames.get(frame))
    for (const { category, code, message, itemId } of reviewLayout(layout)) {
      // Some codes don't count at a frame taken for another reason, and a layer listed as shown
      // isn't called invisible for a single frame.
      if (!isJudgedAt(code, why) || (code === 'invisible' && measures.shown.has(itemId))) continue
      const group = groupOf(itemId)
      const severity = WARNING_CODES.has(code) ? 'warn' : 'fail'
      const finding: MergedFinding = {
        category,
        code,
        severity,
        message,
        frame,
        itemId,
        ...(group && { group }),
      }
      findings.push(finding)
    }
  }
  return {
    findings,
    isMeasured: Number.isFinite(measures.unmeasured),
    unseen: missed.filter((frame) => !added.includes(frame)),
  }
}

/** The controller that a layer hangs on, by its label. */
function groupLabels({ items }: ReviewTimeline): (itemId: string) => string | undefined {
  const itemById = new Map(items.map((item) => [item.id, item]))
  return (itemId) => {
    const parent = itemById.get(itemById.get(itemId)?.transformParent?.parentItemId ?? '')
    // A parent of another type, or a controller without a label, gives no group, and the finding
    // then has no such key.
    return parent?.type === 'controller' ? parent.label || undefined : undefined
  }
}
