/*
 * Answers an analysis request for an asset or for a timeline clip by narrowing the analysis of the
 * whole recording to a range. The target is resolved to an asset, which is opened as a read set,
 * checked and analysed; the range is then the overlap of what the clip plays, what was asked for
 * and what the recording holds. Cues and the requested detail lists are filtered to that range,
 * with times staying in source seconds. The read set must be disposed of on every way out. The
 * helpers for shown names and for reading an analysis are exported for the waveform reader too.
 */
import type { ToolArgs, ToolCall } from '@quobrix/agent-core/tools/catalogue'
import { outsideText } from '@quobrix/agent-core/wording/outside-text'
import { readAudioAnalysis } from '@/audio/analysis/track-analysis'
import type { TrackAnalysisSummary } from '@/audio/records'
import { firstOf, lastOf } from '@/base/known-entries'
import { ItemsStore } from '@/document/core/items-store'
import { timelineFrameOfSource } from '@/document/core/source-window'
import { useTimelineStore } from '@/document/core/timeline-store'
import type { TimelineItem } from '@/document/records'
import { refuseInvalid } from '@/executor/core/errors'
import { resolveClipSourceTiming } from '@/executor/edits/speech/source-timing'
import { checkSoundAsset, openAssetReadSet } from '@/executor/media/asset-read-set'
import type { HandlerContext, ToolResult } from '@/executor/records'
import type { MediaMetadata } from '@/storage/records'

type Detail = ToolArgs<'analyze_audio'>['detail'][number]

interface Range {
  start: number
  end: number
}

const MAX_NAME = 80
/**
 * Caps on list lengths, applied after filtering to the range, so the earliest entries inside it
 * are the ones kept. Energy shifts have no cap.
 */
const MAX_ENTRIES = { beats: 400, downbeats: 200, onsets: 300, accents: 200, ranges: 200, plosives: 100 }
/** Seconds between the values that the agent gets of a series. */
const REPORT_STEP = 0.5

/** Tempo, loudness and the moments to cut to, of an asset or of what a clip plays of it. */
export async function analyzeAudio(
  { args: { target, sourceRange, detail }, scope }: ToolCall<'analyze_audio'>,
  { signal, assertCurrent }: HandlerContext,
): Promise<ToolResult> {
  const { assetId, clip } = soundOf(target)
  const sources = openAssetReadSet(scope, [assetId], signal)
  try {
    const asset = firstOf(sources.assets)
    checkSoundAsset(asset)
    const { fps } = useTimelineStore.getState()
    // Undefined for an asset target, in which case the clip sets no bounds on the range below.
    const played = clip && resolveClipSourceTiming(clip, asset, fps).range
    const analysis = await readAnalysis(asset, sources.signal)
    // Both the context and the read set may have gone stale while the analysis was awaited, so
    // each is checked before results are built.
    assertCurrent()
    sources.assertCurrent()
    // Overlap of all the bounds. A clip playing 4–10 s, a request for 6–20 s and a 15 s recording
    // give 6–10 s.
    const range = {
      start: Math.max(played?.start ?? 0, sourceRange?.startSeconds ?? 0),
      end: Math.min(
        played?.end ?? analysis.duration,
        sourceRange?.endSeconds ?? analysis.duration,
        analysis.duration,
      ),
    }
    // Bounds that do not overlap come out reversed or equal, for instance a request for 12–14 s on
    // a clip that plays 4–10 s.
    if (range.start >= range.end) refuseInvalid('Choose a source range inside the recording.')
    // Both ends are included. A frame is added only for a clip, because an asset alone has no
    // place on the timeline.
    const cues = analysis.cues
      .filter(({ time }) => time >= range.start && time <= range.end)
      .map((cue) => (clip ? { ...cue, frame: timelineFrameOfSource(clip, cue.time, fps) } : cue))
    // These values, like the bar count below, describe the whole recording and are not narrowed to
    // the range.
    const { duration, loudness, tempo, downbeats, clipping } = analysis
    return {
      summary: [
        `Analysed ${shownName(asset)} (${duration} s${clip && played ? `; ${outsideText(clip.label || clip.id)} plays ${played.start.toFixed(2)}–${played.end.toFixed(2)} s` : ''}).`,
        ...analysis.summary,
        `${cues.length} ${cues.length === 1 ? 'cue' : 'cues'}${clip ? ' with the timeline frame of each' : ''}.`,
      ].join(' '),
      data: {
        assetId,
        ...(clip && { itemId: clip.id }),
        duration,
        range: { startSeconds: range.start, endSeconds: range.end },
        loudness,
        tempo: { ...tempo, bars: downbeats.length },
        clipping,
        cues,
        ...analysisDetailLists(analysis, detail, range),
      },
    }
  } finally {
    // Runs after refusals and aborts as well, so the read set is released whatever happened.
    sources.dispose()
  }
}

/** The last part of its path. */
export function shownName({ fileName }: Pick<MediaMetadata, 'fileName'>): string {
  // 'music/takes/song.wav' is shown as song.wav. The name comes from outside, so it goes through
  // outsideText with a length limit before it enters a message.
  return outsideText(lastOf(fileName.split('/')), MAX_NAME)
}

export async function readAnalysis(media: MediaMetadata, signal: AbortSignal): Promise<TrackAnalysisSummary> {
  try {
    return await readAudioAnalysis(media.id, signal)
  } catch (error) {
    // A cancelled read is passed on as it is; otherwise stopping would be reported as a file that
    // needs relinking.
    if (signal.aborted) throw error
    return refuseInvalid(`${shownName(media)} could not be opened. Relink it and retry.`)
  }
}

function soundOf(target: ToolArgs<'analyze_audio'>['target']): { assetId: string; clip?: TimelineItem } {
  if (target.type === 'asset') return target
  const { itemId } = target
  const clip = ItemsStore.getState().itemById.get(itemId)
  if (!clip) return refuseInvalid(`No clip ${itemId} on this timeline. Read the project for its clips.`)
  // A clip without a mediaId has no recording behind it, so even an audio or video clip falls
  // through to the refusal.
  if ((clip.type === 'audio' || clip.type === 'video') && clip.mediaId) return { assetId: clip.mediaId, clip }
  return refuseInvalid(`${outsideText(clip.label || clip.id)} plays no sound to analyse.`)
}

/** The lists that were asked for, each with its first entries inside the range. */
function analysisDetailLists(
  analysis: TrackAnalysisSummary,
  detail: readonly Detail[],
  range: Range,
): object {
  const { beats, downbeats, onsets, accents, shifts, speech, shortTerm, bands, step } = analysis
  const isInside = (time: number) => time >= range.start && time <= range.end
  const within = <Entry extends { time: number }>(entries: readonly Entry[]) => {
    return entries.filter(({ time }) => isInside(time))
  }
  const seriesOf = (values: readonly (number | null)[]) => cutSeries(values, step, range)
  // Functions rather than finished lists, so only the details that were asked for are computed.
  const lists: Record<Detail, () => object> = {
    beats: () => ({
      beats: beats.filter(isInside).slice(0, MAX_ENTRIES.beats),
      downbeats: downbeats.filter(isInside).slice(0, MAX_ENTRIES.downbeats),
    }),
    onsets: () => ({
      onsets: within(onsets).slice(0, MAX_ENTRIES.onsets),
      accents: within(accents).slice(0, MAX_ENTRIES.accents),
      energyShifts: within(shifts),
    }),
    // Speech ranges are kept whole when they overlap: for 5–10 s, speech from 3 to 6 stays as 3–6,
    // while speech ending exactly at 5 is left out. The other fields of speech pass through
    // unfiltered.
    speech: () => ({
      speech: {
        ...speech,
        ranges: speech.ranges
          .filter(([start, end]) => end > range.start && start < range.end)
          .slice(0, MAX_ENTRIES.ranges),
        plosives: speech.plosives.filter(isInside).slice(0, MAX_ENTRIES.plosives),
      },
    }),
    loudness: () => ({ shortTermLufs: seriesOf(shortTerm) }),
    bands: () => ({
      bandsDb: Object.fromEntries(Object.entries(bands).map(([name, values]) => [name, seriesOf(values)])),
    }),
  }
  // No details give an empty object, and a repeated one overwrites its own keys with the same
  // lists.
  return Object.assign({}, ...detail.map((name) => lists[name]()))
}

/**
 * Thins a series to one value each half second and cuts it to the range. With a step of 0.1 s the
 * stride is 5; a range of 1.2–3.0 s gives first 3 and last 6, so the values at 1.5, 2.0, 2.5 and
 * 3.0 s remain and fromSeconds is 1.5. The times are exact only if the step divides half a second
 * evenly.
 */
function cutSeries(values: readonly (number | null)[], step: number, { start, end }: Range) {
  const stride = Math.round(REPORT_STEP / step)
  // Rounding inward keeps reported points inside the range. One without a half-second mark, such
  // as 1.1–1.4 s, gives 3 and 2 and so an empty list.
  const first = Math.ceil(start / REPORT_STEP)
  const last = Math.floor(end / REPORT_STEP)
  const kept = values.filter((_, index) => index % stride === 0).slice(first, last + 1)
  return { fromSeconds: first * REPORT_STEP, stepSeconds: REPORT_STEP, values: kept }
}
