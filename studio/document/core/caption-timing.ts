import type { CaptionCue, CaptionItem, CaptionWord, TimelineItem } from '../records'
import { itemEnd } from './item-rules'
import { timelineFrameOfSource } from './source-window'

/** Where a clip shows a moment of its source. */
export type FrameOfSource = (clip: TimelineItem, seconds: number, fps: number) => number

const MAX_TIMING_OFFSET_SECONDS = 5

/**
 * The timeline frames of a cue's or word's media times, at least one; null when trimmed off. Clips with speed keys
 * or a time remap need a `frameOf` of their own.
 */
export function captionFramesOf(
  clip: TimelineItem,
  startSeconds: number,
  endSeconds: number,
  fps: number,
  frameOf: FrameOfSource = timelineFrameOfSource,
): { from: number; to: number } | null {
  const ends = [frameOf(clip, startSeconds, fps), frameOf(clip, endSeconds, fps)]
  const start = Math.min(...ends)
  const from = Math.max(start, clip.from)
  const to = Math.min(Math.max(...ends, start + 1), itemEnd(clip))
  return from < to ? { from, to } : null
}

/** What keeps a caption in step with its clip; cues without a transcript stay as they are. */
export function captionTimingFields(
  caption: CaptionItem,
  clip: TimelineItem,
  fps: number,
  frameOf: FrameOfSource = timelineFrameOfSource,
): Pick<CaptionItem, 'from' | 'durationInFrames' | 'cues'> {
  const { from, durationInFrames } = clip
  if (!caption.transcript) return { from, durationInFrames, cues: caption.cues }
  const wanted = caption.captionPresentation?.timingOffsetSeconds ?? 0
  const offset = Math.min(MAX_TIMING_OFFSET_SECONDS, Math.max(-MAX_TIMING_OFFSET_SECONDS, wanted))
  const shifted: FrameOfSource = (...moment) => frameOf(...moment) + Math.round(offset * fps)
  const toSeconds = ({ from: start, to }: { from: number; to: number }) => ({
    startSeconds: (start - from) / fps,
    endSeconds: (to - from) / fps,
  })
  const cues = caption.transcript.cues.flatMap((cue): CaptionCue[] => {
    const shown = captionFramesOf(clip, cue.startSeconds, cue.endSeconds, fps, shifted)
    if (!shown) return []
    const words = cue.words?.filter((word) => showsMiddle(word, clip, fps, frameOf))
    if (!cue.words || !words) return [{ ...cue, ...toSeconds(shown) }]
    const placed = words.flatMap((word): CaptionWord[] => {
      const frames = captionFramesOf(clip, word.startSeconds, word.endSeconds, fps, shifted)
      return frames ? [{ ...word, ...toSeconds(frames) }] : []
    })
    if (placed.length === 0 && cue.words.length > 0) return []
    const text = textOfWords(cue, words)
    return [{ ...cue, ...toSeconds(shown), text, words: placed.sort(byStart) }]
  })
  return { from, durationInFrames, cues: cues.sort(byStart) }
}

/** A word belongs to the piece of a cut clip that holds its middle. */
function showsMiddle(word: CaptionWord, clip: TimelineItem, fps: number, frameOf: FrameOfSource): boolean {
  const frame = frameOf(clip, (word.startSeconds + word.endSeconds) / 2, fps)
  return frame >= clip.from && frame < itemEnd(clip)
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

function byStart(a: { startSeconds: number }, b: { startSeconds: number }): number {
  return a.startSeconds - b.startSeconds
}
