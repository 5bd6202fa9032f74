import { firstPlace } from '@/base/binary-search'
import { mapTuple } from '@/base/map-tuple'
import type { CaptionCue, CaptionItem, CaptionWord, TimelineItem } from '../records'
import { coversFrame, itemEnd } from './item-rules'
import {
  clipSourceSeconds,
  clipSourceTiming,
  timelinePositionOfSource,
  timelinePositionsOfSource,
} from './source-window'

/** Where a clip shows a moment of its source, in frames of the timeline and parts of them. */
export type PositionOfSource = (clip: TimelineItem, seconds: number, fps: number) => number

const MAX_TIMING_OFFSET_SECONDS = 5
/** Finer than any frame; what sums leave behind it would change with the place of the clip. */
const STEPS_PER_SECOND = 1e6

/**
 * The timeline frames of a cue's or word's media times, at least one; null when trimmed off. Clips with speed keys
 * or a time remap need a `positionOf` of their own.
 */
export function captionFramesOf(
  clip: TimelineItem,
  startSeconds: number,
  endSeconds: number,
  fps: number,
  positionOf: PositionOfSource = timelinePositionOfSource,
): { from: number; to: number } | null {
  const ends = [startSeconds, endSeconds].map((seconds) => Math.round(positionOf(clip, seconds, fps)))
  const start = Math.min(...ends)
  const from = Math.max(start, clip.from)
  const to = Math.min(Math.max(...ends, start + 1), itemEnd(clip))
  return from < to ? { from, to } : null
}

/**
 * Of the lines of a source those near what a clip of constant speed plays, within so many seconds of the timeline.
 * Most lie far away, and their exact frames cost more to tell.
 */
export function linesNearClip<Line extends object>(
  lines: readonly Line[],
  clip: TimelineItem,
  fps: number,
  secondsOf: (line: Line) => { start: number; end: number },
  leeway = 0,
): readonly Line[] {
  const played = clipSourceSeconds(clip, fps)
  const room = (leeway + 1) * clipSourceTiming(clip).speed
  const { starts, latestEnds } = spansOfLines(lines, secondsOf)
  const first = firstPlace(lines.length, (at) => latestEnds[at]! >= played.start - room)
  const end = firstPlace(lines.length, (at) => starts[at]! > played.end + room)
  return lines.slice(first, end)
}

interface LineSpans {
  /** No later line begins before it. */
  starts: Float64Array
  /** No earlier line ends after it. */
  latestEnds: Float64Array
}

/** Read once for all the pieces that a source is cut into. */
const spansByLines = new WeakMap<readonly object[], LineSpans>()

function spansOfLines<Line extends object>(
  lines: readonly Line[],
  secondsOf: (line: Line) => { start: number; end: number },
): LineSpans {
  const known = spansByLines.get(lines)
  if (known) return known
  const seconds = lines.map(secondsOf)
  const spans = { starts: new Float64Array(lines.length), latestEnds: new Float64Array(lines.length) }
  let latest = Number.NEGATIVE_INFINITY
  seconds.forEach(({ end }, at) => {
    latest = Math.max(latest, end)
    spans.latestEnds[at] = latest
  })
  let earliest = Number.POSITIVE_INFINITY
  for (let at = lines.length - 1; at >= 0; at--) {
    earliest = Math.min(earliest, seconds[at]!.start)
    spans.starts[at] = earliest
  }
  spansByLines.set(lines, spans)
  return spans
}

/** What keeps a caption in step with its clip; cues without a transcript stay as they are. */
export function captionTimingFields(
  caption: CaptionItem,
  clip: TimelineItem,
  fps: number,
  positionOf?: PositionOfSource,
): Pick<CaptionItem, 'from' | 'durationInFrames' | 'cues'> {
  const { from, durationInFrames } = clip
  if (!caption.transcript) return { from, durationInFrames, cues: caption.cues }
  const wanted = caption.captionPresentation?.timingOffsetSeconds ?? 0
  const offset = Math.min(MAX_TIMING_OFFSET_SECONDS, Math.max(-MAX_TIMING_OFFSET_SECONDS, wanted))
  const steadyPosition = timelinePositionsOfSource(clip, fps)
  const positionAt: PositionOfSource = positionOf ?? ((_clip, seconds) => steadyPosition(seconds))
  const shifted: PositionOfSource = (...moment) => positionAt(...moment) + offset * fps
  /** As exact as the source tells, from the clip's first frame; within the clip and `shortest` frames long. */
  const toClip = (timed: { startSeconds: number; endSeconds: number }, shortest = 0) => {
    const ends = [timed.startSeconds, timed.endSeconds].map((seconds) => shifted(clip, seconds, fps) - from)
    const start = Math.min(...ends)
    const [startSeconds, endSeconds] = mapTuple([start, Math.max(...ends, start + shortest)], (frames) => {
      const seconds = Math.min(durationInFrames, Math.max(0, frames)) / fps
      return Math.round(seconds * STEPS_PER_SECOND) / STEPS_PER_SECOND
    })
    return { startSeconds, endSeconds }
  }
  const isShown = ({ startSeconds, endSeconds }: CaptionCue | CaptionWord) =>
    captionFramesOf(clip, startSeconds, endSeconds, fps, shifted) !== null
  const heard = caption.transcript.cues
  const near = positionOf ? heard : linesNearClip(heard, clip, fps, secondsOfCue, Math.abs(offset))
  const cues = near.filter(isShown).flatMap((cue): CaptionCue[] => {
    const times = toClip(cue, 1)
    const words = cue.words?.filter((word) => showsMiddle(word, clip, fps, positionAt))
    if (!cue.words || !words) return [{ ...cue, ...times }]
    const placed = words.filter(isShown).map((word): CaptionWord => ({ ...word, ...toClip(word) }))
    if (placed.length === 0 && cue.words.length > 0) return []
    return [{ ...cue, ...times, text: textOfWords(cue, words), words: placed.sort(byStart) }]
  })
  return { from, durationInFrames, cues: cues.sort(byStart) }
}

/** Of a cut clip, a word belongs to the piece that holds its middle. */
export function showsMiddle(
  word: Pick<CaptionWord, 'startSeconds' | 'endSeconds'>,
  clip: TimelineItem,
  fps: number,
  positionOf: PositionOfSource = timelinePositionOfSource,
): boolean {
  const frame = Math.round(positionOf(clip, (word.startSeconds + word.endSeconds) / 2, fps))
  return coversFrame(clip, frame)
}

/** The stretch of the cue's text that the words stand in, with the marks and spaces between them. */
function textOfWords(cue: CaptionCue, words: readonly CaptionWord[]): string {
  if (words.length === cue.words?.length) return cue.text
  let start = -1
  let end = 0
  let from = 0
  for (const word of cue.words ?? []) {
    const at = cue.text.indexOf(word.text, from)
    if (at < 0) return words.map((kept) => kept.text).join(' ')
    from = at + word.text.length
    if (!words.includes(word)) continue
    if (start < 0) start = at
    end = from
  }
  return cue.text.slice(Math.max(0, start), end)
}

function secondsOfCue({ startSeconds: start, endSeconds: end }: CaptionCue): { start: number; end: number } {
  return { start, end }
}

function byStart(a: { startSeconds: number }, b: { startSeconds: number }): number {
  return a.startSeconds - b.startSeconds
}
