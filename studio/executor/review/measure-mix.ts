import { cutText } from '@quobrix/agent-core/plan/cut-text'
import type { ToolCall } from '@quobrix/agent-core/tools/catalogue'
import { measureMediaHit } from '@/audio/analysis/heard-sound'
import { playedSamples } from '@/audio/decode/decoded-media'
import { LOUDNESS_TARGETS } from '@/audio/loudness/targets'
import { renderSequenceMix } from '@/audio/mixdown/sequence-mix'
import type { EditGuard } from '@/base/abort-guard'
import { createLogger } from '@/base/logger'
import { itemEnd } from '@/document/core/item-rules'
import { PlaybackStore } from '@/document/core/playback-store'
import { CurrentProjectStore } from '@/document/core/project-store'
import type { ProjectMetadata } from '@/document/records'
import { refuseInvalid } from '../core/errors'
import { openReviewTimeline } from '../perception/open-view'
import type { ReviewTimeline, ToolResult } from '../records'
import { findLayerLanding, timelineLandings } from './landings'
import { type MixReview, reviewMix } from './mix'
import { mixSummary } from './mix/mix-findings'
import type { NamedTarget, RenderedMix } from './mix/mix-report'

export type LoudnessChoice = NonNullable<ProjectMetadata['loudness']>

interface FrameRange {
  fromFrame: number
  toFrame: number
}

interface MixRequest extends Partial<FrameRange> {
  /** The project's own setting when absent. */
  target?: LoudnessChoice
}

const MAX_SECONDS = 1200
const LISTED_FINDINGS = 8
const SUMMARY_LENGTH = 1990
const SHORT_TERM_VALUES_MAX = 240

const log = createLogger('MixReview')

export async function measureMix({ args }: ToolCall<'measure_mix'>, context: EditGuard): Promise<ToolResult> {
  const { range, target } = args
  const { report, findings, fromFrame, toFrame } = await analyseTimelineMix(
    { ...range, target },
    context.signal,
  )
  context.assertCurrent()
  if (!report) {
    const summary = `Frames ${fromFrame}–${toFrame} are silent: nothing on the timeline makes sound there.`
    return { summary, data: { findings } }
  }
  const listed = findings
    .slice(0, LISTED_FINDINGS)
    .map(({ severity, message }) => `${severity === 'fail' ? 'Fail' : 'Warn'}: ${message}`)
  return {
    summary: cutText([mixSummary(report, findings), ...listed].join(' '), SUMMARY_LENGTH),
    data: {
      report: { ...report, shortTermLufs: report.shortTermLufs.slice(0, SHORT_TERM_VALUES_MAX) },
      findings,
    },
  }
}

/** The mix of the open timeline, judged. */
export async function analyseTimelineMix(
  request: MixRequest,
  signal: AbortSignal,
): Promise<MixReview & FrameRange> {
  const { view, mix, target, ...range } = await measureTimelineMix(request, signal)
  return { ...(await reviewTimelineMix(view, mix, target, range, signal)), ...range }
}

/** Mixes a range of the open timeline as its export would sound. */
async function measureTimelineMix(
  { fromFrame = 0, toFrame, target: choice }: MixRequest,
  signal: AbortSignal,
): Promise<FrameRange & { view: ReviewTimeline; mix: RenderedMix | null; target: NamedTarget | null }> {
  const { currentProject } = CurrentProjectStore.getState()
  if (!currentProject) return refuseInvalid('Open a project first.')
  const view = openReviewTimeline()
  const end = Math.max(0, ...view.items.map(itemEnd))
  const range = { fromFrame, toFrame: Math.min(end, toFrame ?? end) }
  const seconds = (range.toFrame - fromFrame) / view.fps
  if (seconds <= 0) refuseInvalid('The range holds nothing to measure; choose frames inside the timeline.')
  if (seconds > MAX_SECONDS) {
    refuseInvalid(`Read at most ${MAX_SECONDS / 60} minutes at a time; give a range.`)
  }
  const target = namedTarget(choice ?? currentProject.metadata.loudness)
  const { busAudioEq, masterBusDb } = PlaybackStore.getState()
  const mixed = { ...view, busAudioEq, masterBusDb }
  const mix = await renderSequenceMix(mixed, { ...range, loudness: target, signal })
  signal.throwIfAborted()
  return { view, mix, target, ...range }
}

/** Judges a mix that is there against the picture of its timeline. */
export function reviewTimelineMix(
  view: ReviewTimeline,
  mix: RenderedMix | null,
  target: NamedTarget | null,
  range: FrameRange,
  signal: AbortSignal,
): Promise<MixReview> {
  return reviewMix({
    mix,
    target,
    ...range,
    signal,
    items: view.items,
    tracks: view.tracks,
    fps: view.fps,
    roleOf: ({ soundRole }) => soundRole,
    landings: {
      all: timelineLandings(view),
      alignedFrame({ itemId, event, offsetFrames }) {
        const landed = findLayerLanding(view, itemId, event)?.frame ?? null
        return landed === null ? undefined : landed + offsetFrames
      },
    },
    measureHit: (mediaId, stretch) =>
      measureMediaHit(mediaId, stretch, signal).catch((error) => {
        signal.throwIfAborted()
        log.warn('A sound could not be read for the mix review', { mediaId, error })
        return null
      }),
    played: playedSamples,
  })
}

export function namedTarget(choice: LoudnessChoice = 'social'): NamedTarget | null {
  return choice === 'off' ? null : { name: choice, ...LOUDNESS_TARGETS[choice] }
}
