/*
 * Draws a stretch of sound as rows of text with marks below, from either an asset or the mixed
 * timeline. Both readers deliver the same shape: samples, bounds in seconds and an analysis whose
 * times run on the same clock as those bounds. Asset times already fit, whereas the mix is
 * analysed from zero and its moments are then shifted to the edit clock. The marks are chosen by
 * mode, drawn under the wave and also returned as a sorted list.
 */
import type { AgentScope } from '@quobrix/agent-core/records'
import type { ToolArgs, ToolCall } from '@quobrix/agent-core/tools/catalogue'
import { measureClipping } from '@/audio/analysis/clipping'
import { analyzeTrack } from '@/audio/analysis/track-analysis'
import { decodeMediaStretch } from '@/audio/decode/decoded-media'
import { LOUDNESS_TARGETS } from '@/audio/loudness/targets'
import { renderSequenceMix } from '@/audio/mixdown/sequence-mix'
import type { AudioCue, TrackAnalysisSummary } from '@/audio/records'
import { firstOf } from '@/base/known-entries'
import { toHundredths } from '@/base/rounding'
import { itemEnd } from '@/document/core/item-rules'
import { contentEndFrame } from '@/document/core/open-timeline'
import { PlaybackStore } from '@/document/core/playback-store'
import { CurrentProjectStore } from '@/document/core/project-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import { refuseInvalid } from '@/executor/core/errors'
import { checkSoundAsset, openAssetReadSet } from '@/executor/media/asset-read-set'
import { openReviewTimeline } from '@/executor/perception/open-view'
import type { HandlerContext, ToolResult } from '@/executor/records'
import { readAnalysis, shownName } from './analyze-audio'
import { type MarkRow, renderWaveformText, type SoundStretch, type WaveformMark } from './waveform-text'

/**
 * Just the parts that marks are made from, so that both a stored analysis and a shifted one fit.
 */
type Marks = Pick<TrackAnalysisSummary, 'beats' | 'downbeats' | 'onsets' | 'cues' | 'speech'>

interface ReadStretch extends SoundStretch {
  title: string
  analysis: Marks
  joins?: MarkRow
}

const MAX_ASSET_MINUTES = 10
const MAX_TIMELINE_SECONDS = 120
const MAX_MARKS = 200
const ANTI_PHASE_DB = 12
/**
 * Partial on purpose: a cue whose kind has no sign here is left out of the row.
 */
const CUE_CHARS: Partial<Record<AudioCue['kind'], string>> = {
  build: 'u',
  drop: 'D',
  quiet: 'q',
  silence: '_',
  tempo: 'T',
  end: 'E',
}
const LEGENDS = {
  music: "b: | downbeat, ' beat. e: ^ onset, u build, D drop, q quiet, _ silence, T tempo, E end.",
  speech: 's: = speech, p plosive, ! clipped.',
}

/** A stretch of sound as text. */
export async function readWaveform(
  { args: { target, mode, columns }, scope }: ToolCall<'read_waveform'>,
  context: HandlerContext,
): Promise<ToolResult> {
  const stretch =
    target.type === 'asset'
      ? await readAssetStretch(target, scope, context.signal)
      : await readTimelineStretch(target, context.signal)
  // Reading, decoding or mixing can take long, so the context is checked before anything is
  // reported.
  context.assertCurrent()
  const { title, start, end, joins } = stretch
  // Clip joins come first and in both modes; assets have none.
  const markRows = [...(joins ? [joins] : []), ...waveformMarkRows(stretch, mode, columns)]
  const { rows, columnSeconds, envelope, monoLossDb } = renderWaveformText(stretch, columns, markRows)
  // Collects the signs of all rows in order of time. A speech range is listed by its start alone,
  // since its end is not carried over.
  const marks = markRows
    .flatMap((row) => row.marks.map(({ char, time }) => ({ row: row.row, char, time: toHundredths(time) })))
    .sort((a, b) => a.time - b.time)
  // Null means mono or silence, where there is nothing to cancel.
  const isCancelling = monoLossDb !== null && monoLossDb >= ANTI_PHASE_DB
  return {
    summary: [
      `Waveform of ${title}, ${toHundredths(start)}–${toHundredths(end)} s in ${columns} columns of ${columnSeconds.toFixed(3)} s; each column's peak on a square-root scale, · under −60 dBFS.`,
      ...(joins ? ['c: | a clip starts or ends.'] : []),
      LEGENDS[mode],
      ...(isCancelling
        ? [`The channels cancel in mono (the M row is ${monoLossDb} dB under them): they are out of phase.`]
        : []),
    ].join(' '),
    data: {
      rows,
      columnSeconds: Math.round(columnSeconds * 10_000) / 10_000,
      envelope,
      marks: marks.slice(0, MAX_MARKS),
      ...(marks.length > MAX_MARKS && { moreMarks: marks.length - MAX_MARKS }),
      monoLossDb,
    },
  }
}

async function readAssetStretch(
  { assetId, sourceRange }: Extract<ToolArgs<'read_waveform'>['target'], { type: 'asset' }>,
  scope: AgentScope,
  signal: AbortSignal,
): Promise<ReadStretch> {
  const sources = openAssetReadSet(scope, [assetId], signal)
  try {
    const asset = firstOf(sources.assets)
    checkSoundAsset(asset)
    // The analysis covers the whole recording and supplies its duration, which the bounds below
    // need. Only the chosen stretch is decoded afterwards.
    const analysis = await readAnalysis(asset, sources.signal)
    const { duration } = analysis
    const start = sourceRange?.startSeconds ?? 0
    const end = Math.min(sourceRange?.endSeconds ?? duration, duration)
    if (start >= end) refuseInvalid('Choose a source range inside the recording.')
    // Tested before decoding, so an overlong request costs no decoding. Exactly ten minutes still
    // passes.
    if (end - start > MAX_ASSET_MINUTES * 60) {
      refuseInvalid(`Read at most ${MAX_ASSET_MINUTES} minutes at a time; give a sourceRange.`)
    }
    const sound = await decodeMediaStretch(assetId, { start, end }, sources.signal)
    if (!sound) return refuseInvalid(`${shownName(asset)} could not be opened. Relink it and retry.`)
    sources.assertCurrent()
    // The bounds follow the spread so that the requested ones win over any that the decoded sound
    // may carry.
    return { ...sound, start, end, analysis, title: `${shownName(asset)} on its source clock` }
  } finally {
    sources.dispose()
  }
}

async function readTimelineStretch(
  { fromFrame, toFrame }: Extract<ToolArgs<'read_waveform'>['target'], { type: 'timeline' }>,
  signal: AbortSignal,
): Promise<ReadStretch> {
  const { fps } = useTimelineStore.getState()
  if (toFrame <= fromFrame) refuseInvalid('toFrame must come after fromFrame.')
  // At 30 fps, 3600 frames are exactly 120 s and pass; 3601 are refused.
  if ((toFrame - fromFrame) / fps > MAX_TIMELINE_SECONDS) {
    refuseInvalid('Read at most 2 minutes of the timeline at a time.')
  }
  const view = openReviewTimeline()
  const { masterBusDb, busAudioEq } = PlaybackStore.getState()
  // Without a project, metadata or a loudness choice this falls back to 'off', which becomes a
  // null target for the mix.
  const { loudness: choice = 'off' } = CurrentProjectStore.getState().currentProject?.metadata ?? {}
  const loudness = choice === 'off' ? null : LOUDNESS_TARGETS[choice]
  const mix = await renderSequenceMix(
    { ...view, masterBusDb, busAudioEq },
    { fromFrame, toFrame, loudness, signal },
  )
  if (!mix) {
    return refuseInvalid(
      `Frames ${fromFrame}–${toFrame} are silent: nothing on the timeline makes sound there.`,
    )
  }
  const start = fromFrame / fps
  // Nothing is shown past the end of the content: frames 0–300 with content ending at 240 give 8 s
  // at 30 fps. The samples are cut to the same length below, or the columns would drift from the
  // time axis.
  const end = Math.min(toFrame, contentEndFrame()) / fps
  const { samples, sampleRate } = mix
  const length = Math.round((end - start) * sampleRate)
  // Views on the mix, not copies.
  const channels = samples.map((channel) => channel.subarray(0, length))
  // The analysis gets copies, so nothing it does to its input can alter the samples that are drawn
  // afterwards.
  const measured = await analyzeTrack(
    channels.map((channel) => channel.slice()),
    sampleRate,
    signal,
  )
  const joins = view.items.flatMap((item) => [item.from, itemEnd(item)])
  // The set merges the end of one clip with the start of the next on the same frame. A join on
  // toFrame itself lies outside the stretch.
  const shown = [...new Set(joins)].filter((frame) => frame >= fromFrame && frame < toFrame)
  return {
    channels,
    sampleRate,
    start,
    end,
    analysis: movedBy(measured, start),
    title: `the timeline mix (as exported) on the edit clock, frames ${fromFrame}–${toFrame}`,
    joins: { row: 'c', marks: shown.map((frame) => ({ char: '|', time: frame / fps })) },
  }
}

function waveformMarkRows(
  { channels, sampleRate, start, end, analysis }: ReadStretch,
  mode: ToolArgs<'read_waveform'>['mode'],
  columns: number,
): MarkRow[] {
  // The end is excluded here, so a moment on it belongs to the following stretch.
  const isInside = ({ time }: WaveformMark) => time >= start && time < end
  const { beats, downbeats, onsets, cues, speech } = analysis
  if (mode === 'music') {
    // Beats are matched to downbeats by exact number. That survives the shift to the edit clock
    // because both lists are moved and rounded in the same way.
    const bars = new Set(downbeats)
    // Cues follow onsets because a later sign overwrites an earlier one in the same column.
    const moments = [
      ...onsets.map(({ time }) => ({ char: '^', time })),
      ...cues.flatMap(({ kind, time }) => (CUE_CHARS[kind] ? { char: CUE_CHARS[kind], time } : [])),
    ]
    return [
      { row: 'b', marks: beats.map((time) => ({ char: bars.has(time) ? '|' : "'", time })).filter(isInside) },
      { row: 'e', marks: moments.filter(isInside) },
    ]
  }
  // Speech that crosses an edge is cut to the stretch, so its signs begin or stop there.
  const spoken = speech.ranges
    .filter(([from, to]) => to > start && from < end)
    .map(([from, to]) => ({ char: '=', time: Math.max(start, from), end: Math.min(end, to) }))
  // One candidate time a column, at its start. Ten seconds in 100 columns at 48,000 Hz make 4,800
  // samples to test for each, and one clipped channel is enough for a sign.
  const clipped = Array.from({ length: columns }, (_, column) => start + (column * (end - start)) / columns)
    .filter((time) => {
      const from = Math.floor((time - start) * sampleRate)
      const to = Math.floor(from + ((end - start) * sampleRate) / columns)
      return channels.some((samples) => measureClipping(samples.subarray(from, to)).events > 0)
    })
    .map((time) => ({ char: '!', time }))
  const plosives = speech.plosives.map((time) => ({ char: 'p', time })).filter(isInside)
  // The order sets what stays visible in a shared column: plosives cover speech, and clipping
  // covers both.
  return [{ row: 's', marks: [...spoken, ...plosives, ...clipped] }]
}

/** The same moments on a clock that began so many seconds earlier. */
function movedBy({ beats, downbeats, onsets, cues, speech }: Marks, seconds: number): Marks {
  // Rounded to milliseconds, so 0.5004 moved by 4 becomes 4.5.
  const move = (time: number) => Math.round((time + seconds) * 1000) / 1000
  return {
    beats: beats.map(move),
    downbeats: downbeats.map(move),
    onsets: onsets.map((onset) => ({ ...onset, time: move(onset.time) })),
    cues: cues.map((cue) => ({ ...cue, time: move(cue.time) })),
    speech: {
      ...speech,
      ranges: speech.ranges.map(([from, to]) => [move(from), move(to)]),
      plosives: speech.plosives.map(move),
    },
  }
}
