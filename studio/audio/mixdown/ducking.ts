import { isSameData } from '@quobrix/agent-core/plain-data'
import { firstPlace } from '@/base/binary-search'
import { firstOf, lastOf } from '@/base/known-entries'
import type { SourceRange } from '@/storage/records'
import { decibelsToGain } from '../gains'
import type { DuckingSpan } from '../records'
import { frameOfSource, sourceSecondAt } from './segment-time'
import type { AudioSegment, DuckingVoice, SoundPath } from './sound-plan'

const DEFAULT_ATTACK_SECONDS = 0.08
const DEFAULT_RELEASE_SECONDS = 0.25
/** Ranges this close are one, so that nothing rises at a cut in a voice. */
const TOUCHING_FRAMES = 1e-3

type Range = [start: number, end: number]

/** What sounds and lowers others while it does; the pieces of a voice are one. */
export function duckingSpansFor(segments: readonly AudioSegment[], fps: number): DuckingVoice[] {
  const voices: DuckingVoice[] = []
  const latest = new Map<string, DuckingVoice>()
  const speaking = segments.filter(({ stages }) => (firstOf(stages).item.audioDucking?.duckOthersDb ?? 0) < 0)
  for (const segment of speaking.toSorted((a, b) => a.startFrame - b.startFrame)) {
    const { path } = segment
    const span = duckingSpan(segment, fps)
    const line = path.map(({ originId, trackId }) => `${trackId}/${originId}`).join()
    const before = latest.get(line)
    if (before && continues(span, before.span)) {
      joinRanges(before.span.spans, span.spans)
      before.span.endFrame = Math.max(before.span.endFrame, span.endFrame)
    } else {
      const voice = { path, span }
      latest.set(line, voice)
      voices.push(voice)
    }
  }
  return voices
}

/** How far one voice lowers the others at a frame, in dB. The ramps begin where a range starts and ends. */
export function duckingDbAt(
  { spans, attackFrames, releaseFrames, duckDb }: DuckingSpan,
  frame: number,
): number {
  let depth = 0
  for (let at = firstPlace(spans.length, (place) => spans[place]![0] >= frame) - 1; at >= 0; at--) {
    const [start, end] = spans[at]!
    if (frame >= end + releaseFrames) break
    const reached = Math.min(1, (Math.min(frame, end) - start) / attackFrames)
    const released = frame > end ? (frame - end) / releaseFrames : 0
    depth = Math.max(depth, reached - released)
  }
  return depth * duckDb
}

/** What all these voices together leave of a sound. */
export function duckingGainAt(voices: readonly DuckingVoice[], frame: number): number {
  return decibelsToGain(Math.min(0, ...voices.map(({ span }) => duckingDbAt(span, frame))))
}

/** The voices that lower a segment. */
export function voicesFor({ path }: AudioSegment, voices: readonly DuckingVoice[]): DuckingVoice[] {
  const trackIds = path.map(({ trackId }) => trackId)
  return voices.filter((voice) => {
    const isTarget = voice.span.targetTrackIds?.some((id) => trackIds.includes(id)) ?? true
    return isTarget && !areOnOneLine(voice.path, path)
  })
}

function duckingSpan(segment: AudioSegment, fps: number): DuckingSpan {
  const { itemId, startFrame, endFrame, stages, path } = segment
  const {
    duckOthersDb = 0,
    attackSec,
    releaseSec,
    targetTrackIds,
    voicedRanges,
  } = firstOf(stages).item.audioDucking ?? {}
  return {
    itemId,
    trackId: firstOf(path).trackId,
    startFrame,
    endFrame,
    duckDb: duckOthersDb,
    attackFrames: (attackSec ?? DEFAULT_ATTACK_SECONDS) * fps,
    releaseFrames: (releaseSec ?? DEFAULT_RELEASE_SECONDS) * fps,
    ...(targetTrackIds && { targetTrackIds }),
    spans: voicedRanges?.length ? voicedFrames(segment, voicedRanges, fps) : [[startFrame, endFrame]],
  }
}

function voicedFrames(segment: AudioSegment, voicedRanges: readonly SourceRange[], fps: number): Range[] {
  const { startFrame, endFrame } = segment
  const played = [startFrame, endFrame].map((frame) => sourceSecondAt(segment, frame, fps))
  const [first, last] = [Math.min(...played), Math.max(...played)]
  return voicedRanges
    .filter(({ start, end }) => start < last && end > first)
    .map(({ start, end }): Range => {
      const frames = [frameOfSource(segment, start, fps), frameOfSource(segment, end, fps)]
      return [Math.max(startFrame, Math.min(...frames)), Math.min(endFrame, Math.max(...frames))]
    })
    .filter(([from, to]) => from < to)
    .sort(([a], [b]) => a - b)
}

function continues(span: DuckingSpan, before: DuckingSpan): boolean {
  return (
    span.startFrame <= before.endFrame + TOUCHING_FRAMES &&
    span.duckDb === before.duckDb &&
    span.attackFrames === before.attackFrames &&
    span.releaseFrames === before.releaseFrames &&
    isSameData(span.targetTrackIds, before.targetTrackIds)
  )
}

/** Both are in order, and the added ones begin no earlier than the last. */
function joinRanges(ranges: Range[], added: readonly Range[]): void {
  for (const range of added) {
    const last = ranges.length > 0 ? lastOf(ranges) : undefined
    if (last && range[0] <= last[1] + TOUCHING_FRAMES) last[1] = Math.max(last[1], range[1])
    else ranges.push(range)
  }
}

/** Clips of one track follow each other: a voice must not dip the next piece of itself. */
function areOnOneLine(first: SoundPath, second: SoundPath): boolean {
  const parting = first.findIndex(({ originId }, depth) => originId !== second[depth]?.originId)
  return parting < 0 || first[parting]!.trackId === second[parting]?.trackId
}
