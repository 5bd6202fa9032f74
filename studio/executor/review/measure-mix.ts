/*
 * Measures how the open timeline sounds and turns that into findings. A mix of up to 20 minutes is
 * rendered whole by measureTimelineMix and judged by reviewTimelineMix; reviewOpenMix sends longer
 * ones to reviewLongMix, which meters loudness and follows the music but leaves out clicks and
 * effect hits. Both ways describe the timeline to the judging code through timelineSounds. The
 * abort signal runs through all of it, and cancelling must surface as an error, not as a finding.
 */
import { cutText } from '@quobrix/agent-core/plan/cut-text'
import type { ToolCall } from '@quobrix/agent-core/tools/catalogue'
import { measureMediaHit } from '@/audio/analysis/heard-sound'
import { playedSamples } from '@/audio/decode/decoded-media'
import { LOUDNESS_TARGETS } from '@/audio/loudness/targets'
import { hearLoudness } from '@/audio/mixdown/heard-mix'
import { meterSequence, renderSequenceMix } from '@/audio/mixdown/sequence-mix'
import type { SoundSpan } from '@/audio/records'
import type { EditGuard } from '@/base/abort-guard'
import { createLogger } from '@/base/logger'
import { itemEnd } from '@/document/core/item-rules'
import { PlaybackStore } from '@/document/core/playback-store'
import { CurrentProjectStore } from '@/document/core/project-store'
import type { ProjectMetadata } from '@/document/records'
import { convertTimelineToComposition } from '@/media/export/export-composition'
import type { ExportComposition } from '@/media/records'
import { refuseInvalid } from '../core/errors'
import { openReviewTimeline } from '../perception/open-view'
import type { ReviewFinding, ReviewTimeline, ToolResult } from '../records'
import { findLayerLanding, timelineLandings } from './landings'
import { type MixReview, reviewMix } from './mix'
import { dropoutFindings, mixLoudnessFindings, mixSummary, silentMix, TOLERANCE_LU } from './mix/mix-findings'
import type { NamedTarget, RenderedMix } from './mix/mix-report'
import { followMusic } from './mix/music-gaps'
import type { MixedSounds } from './mix/placed-effects'

export type LoudnessChoice = NonNullable<ProjectMetadata['loudness']>

interface FrameRange {
  fromFrame: number
  toFrame: number
}

interface MixRequest extends Partial<FrameRange> {
  /** The project's own setting when absent. */
  target?: LoudnessChoice
}

/** Findings, and what nobody listened for. */
export interface HeardMix {
  findings: readonly ReviewFinding[]
  unheard?: string
}

/** A longer mix is measured in windows, as its samples would fill the memory. */
export const MAX_SECONDS = 1200
/**
 * These limits bound the answer of the tool. The summary names the first eight findings and is cut
 * to length, while the data keeps every finding but only the first 240 short-term values.
 */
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
  // No report means that nothing sounded in the range, which is an answer and not an error.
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

/** What is heard wrong in the whole open timeline. */
export async function reviewOpenMix(
  target: LoudnessChoice | undefined,
  signal: AbortSignal,
): Promise<HeardMix> {
  const view = openReviewTimeline()
  // The 0 keeps an empty timeline from giving -Infinity. Its length of 0 then goes down the short
  // way, where it is refused as holding nothing to measure.
  const end = Math.max(0, ...view.items.map(itemEnd))
  if (end / view.fps <= MAX_SECONDS) return analyseTimelineMix({ target }, signal)
  const { busAudioEq, masterBusDb } = PlaybackStore.getState()
  const compositions = [...view.compositionById.values()]
  const composition = convertTimelineToComposition({ ...view, busAudioEq, masterBusDb, compositions })
  return reviewLongMix(composition, view, namedTarget(target), signal)
}

/** Of a timeline whose samples would fill the memory. */
export async function reviewLongMix(
  composition: ExportComposition,
  view: ReviewTimeline,
  target: NamedTarget | null,
  signal: AbortSignal,
): Promise<HeardMix> {
  // Switched-off loudness is null here but must be absent in the composition. The target replaces
  // whatever loudness the composition had.
  const mastered = { ...composition, loudness: target ?? undefined }
  const metering = { strictMedia: true, truePeak: true, toleranceLu: TOLERANCE_LU }
  const heard = await hearLoudness(mastered, metering, signal)
  // Silence ends the review with a single finding, before the music is followed.
  if (!heard) return { findings: [silentMix] }
  const loudness = mixLoudnessFindings({ ...heard, target })
  // Music is followed from frame 0 to the end of the composition, so a gap anywhere in the film
  // can be found.
  const music = await findMusicGaps(view, composition.durationInFrames, signal)
  return {
    findings: [...loudness, ...music.findings],
    unheard: `clicks and the hits of effects are heard in films of up to ${MAX_SECONDS / 60} minutes`,
  }
}

/** Where the music of a whole timeline plays, and where it stops. */
export async function findMusicGaps(
  view: ReviewTimeline,
  toFrame: number,
  signal: AbortSignal,
): Promise<{ musicSpans: readonly SoundSpan[]; findings: ReviewFinding[] }> {
  const course = await followMusic(timelineSounds(view, { fromFrame: 0, toFrame }, signal))
  // The range begins at frame 0, hence the start of 0 seconds; another range would need its own
  // offset here.
  const findings = dropoutFindings({ ...course, rangeStartSeconds: 0, fps: view.fps })
  return { musicSpans: course.musicSpans, findings }
}

/** The mix of the open timeline, judged. */
async function analyseTimelineMix(request: MixRequest, signal: AbortSignal): Promise<MixReview & FrameRange> {
  // The rest pattern leaves fromFrame and toFrame as they were after clamping, so callers learn
  // which range was really measured.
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
  // An end past the last clip is pulled back, but the start isn't. Starting at 900 in a timeline
  // of 600 frames gives a negative length, which the next check refuses.
  const range = { fromFrame, toFrame: Math.min(end, toFrame ?? end) }
  const seconds = (range.toFrame - fromFrame) / view.fps
  if (seconds <= 0) refuseInvalid('The range holds nothing to measure; choose frames inside the timeline.')
  if (seconds > MAX_SECONDS) {
    refuseInvalid(`Read at most ${MAX_SECONDS / 60} minutes at a time; give a range.`)
  }
  // A target in the request goes before the setting of the project.
  const target = namedTarget(choice ?? currentProject.metadata.loudness)
  const { busAudioEq, masterBusDb } = PlaybackStore.getState()
  // Equaliser and master level of the bus live in the playback store, not in the view, and have to
  // be added for the mix to match the export.
  const mixed = { ...view, busAudioEq, masterBusDb }
  const mix = await renderSequenceMix(mixed, { ...range, loudness: target, signal })
  // Stops here if the call was cancelled during rendering, so that no such mix gets judged.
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
  return reviewMix({ mix, target, ...timelineSounds(view, range, signal) })
}

/**
 * Bundles what the judging code asks of a timeline. The functions in it are called later and hold
 * on to the view, range and signal given here.
 */
function timelineSounds(view: ReviewTimeline, range: FrameRange, signal: AbortSignal): MixedSounds {
  return {
    ...range,
    signal,
    items: view.items,
    tracks: view.tracks,
    fps: view.fps,
    roleOf: ({ soundRole }) => soundRole,
    landings: {
      all: timelineLandings(view),
      // The frame at which a sound should hit: a layer that lands at 40 with an offset of 3 gives
      // 43. The comparison with null matters, since a landing at frame 0 is valid.
      alignedFrame({ itemId, event, offsetFrames }) {
        const landed = findLayerLanding(view, itemId, event)?.frame ?? null
        return landed === null ? undefined : landed + offsetFrames
      },
    },
    measureHit: (mediaId, stretch) =>
      measureMediaHit(mediaId, stretch, signal).catch((error) => {
        // Cancelling must not pass for an unreadable sound, so it is thrown on. Any other failure
        // costs only this one hit: it is logged and gives null.
        signal.throwIfAborted()
        log.warn('A sound could not be read for the mix review', { mediaId, error })
        return null
      }),
    played: playedSamples,
    // Meters the given items alone over the same range, which lets the music be heard without the
    // rest of the mix.
    meterMusic: (items) =>
      meterSequence({ ...view, items: [...items] }, [...view.compositionById.values()], range, signal),
  }
}

/**
 * Without a choice the target is 'social'. Only 'off' gives null, which stands for no target at
 * all.
 */
export function namedTarget(choice: LoudnessChoice = 'social'): NamedTarget | null {
  return choice === 'off' ? null : { name: choice, ...LOUDNESS_TARGETS[choice] }
}
