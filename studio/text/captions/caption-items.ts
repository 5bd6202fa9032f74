import { newId } from '@/base/ids'
import { captionFramesOf, captionTimingFields, linesNearClip } from '@/document/core/caption-timing'
import { itemEnd } from '@/document/core/item-rules'
import { documentPorts } from '@/document/load/ports'
import type {
  CaptionCue,
  CaptionItem,
  CaptionPresentation,
  CaptionSource,
  CaptionTranscriptRecord,
  ItemTransform,
  TimelineItem,
} from '@/document/records'
import { defaultCaptionStyle } from '@/document/values/caption-box'
import { shiftCueTimes } from '@/document/values/cue-times'
import type { SourceRange } from '@/storage/records'

/** Frames; the times of cues are rounded far below one. */
export const ROUNDING_SLACK = 0.001

type CaptionStyle = Partial<CaptionItem>

/** What a clip gets from a transcript. */
export interface TranscriptCaptionAttachment {
  clipId: string
  transcript: CaptionTranscriptRecord
  presentation?: CaptionPresentation
  style?: CaptionStyle
}

/** A caption as a review reads it; times are seconds of the timeline. */
export interface CaptionEntry {
  itemId: string
  from: number
  source: { type: string; clipId?: string }
  captionPresentation?: CaptionPresentation
  words: { text: string; start: number; end: number }[]
}

/** It takes its time and its lines from a clip; imported subtitles belong to none. */
export type TranscriptCaption = CaptionItem & {
  source: { clipId: string }
  transcript: CaptionTranscriptRecord
}

export function isTranscriptCaption(item: TimelineItem | undefined): item is TranscriptCaption {
  return (
    item?.type === 'subtitle' &&
    item.source.type === 'transcript' &&
    item.source.clipId !== undefined &&
    item.transcript !== undefined
  )
}

/** Speech comes from these. */
export type SpeechClip = TimelineItem & { type: 'video' | 'audio'; mediaId: string }

export function isSpeechClip(item: TimelineItem | undefined): item is SpeechClip {
  return (item?.type === 'video' || item?.type === 'audio') && item.mediaId !== undefined
}

/** Those with sound to hear speech in. */
export function soundingSpeechClips(items: readonly TimelineItem[]): SpeechClip[] {
  return items.filter(isSpeechClip).filter(({ mediaId }) => !documentPorts.isSilentMedia(mediaId))
}

export function captionItemOf(items: readonly TimelineItem[], clipId: string): TranscriptCaption | null {
  const isOfClip = (item: TimelineItem): item is TranscriptCaption =>
    isTranscriptCaption(item) && item.source.clipId === clipId
  return items.find(isOfClip) ?? null
}

/** Captions over a clip from lines in media seconds; null when the clip plays none of them. */
export function createCaptionItem(request: {
  clip: TimelineItem
  cues: CaptionCue[]
  timelineFps: number
  canvasWidth: number
  canvasHeight: number
  trackId: string
  source: CaptionSource
  styleTemplate?: CaptionStyle
  captionPresentation?: CaptionPresentation
  label?: string
}): CaptionItem | null {
  const { clip, cues, timelineFps: fps, trackId, source, captionPresentation, label } = request
  const { mediaId, linkedGroupId } = clip
  const overClip = {
    id: newId(),
    type: 'subtitle',
    trackId,
    from: clip.from,
    durationInFrames: clip.durationInFrames,
    label: label || 'Captions',
    ...(mediaId && { mediaId }),
    ...(linkedGroupId && { linkedGroupId }),
    ...(label && { sourceLabel: label }),
    source,
    cues: [],
    ...(captionPresentation && { captionPresentation }),
    ...defaultCaptionStyle(request.canvasWidth, request.canvasHeight),
    ...request.styleTemplate,
  } as CaptionItem
  const timed = { ...overClip, transcript: { cues, updatedAt: 0 } }
  const shown = captionTimingFields(timed, clip, fps).cues
  if (shown.length === 0) return null
  const first = Math.floor(Math.min(...shown.map((cue) => cue.startSeconds)) * fps + ROUNDING_SLACK)
  const last = Math.ceil(Math.max(...shown.map((cue) => cue.endSeconds)) * fps - ROUNDING_SLACK)
  return {
    ...overClip,
    from: clip.from + first,
    durationInFrames: Math.max(1, last - first),
    cues: shown.map((cue) => shiftCueTimes(cue, -first / fps)),
  }
}

/** Captions that follow the clip, in the look of a neighbour on the track. The edit's follow-up fills in the lines. */
export function createTranscriptCaptionItem(
  clip: TimelineItem,
  { transcript, presentation, style }: TranscriptCaptionAttachment,
  trackId: string,
  neighbour: CaptionItem | undefined,
  canvas: { width: number; height: number },
): CaptionItem {
  const styles = [
    defaultCaptionStyle(canvas.width, canvas.height),
    neighbour ? captionStyleTemplate(neighbour) : {},
    style ?? {},
  ]
  const look = neighbour?.captionPresentation ?? presentation
  return {
    ...Object.assign({}, ...styles),
    transform: Object.assign({}, ...styles.map(({ transform }) => transform)) as ItemTransform,
    id: newId(),
    type: 'subtitle',
    trackId,
    from: clip.from,
    durationInFrames: clip.durationInFrames,
    label: 'Captions',
    mediaId: clip.mediaId,
    source: { type: 'transcript', mediaId: clip.mediaId, clipId: clip.id },
    cues: [],
    transcript,
    ...(look && { captionPresentation: look }),
  }
}

const STYLE_FIELDS = [
  ...(['fontSize', 'fontFamily', 'fontWeight', 'fontStyle', 'underline', 'color'] as const),
  ...(['backgroundColor', 'backgroundRadius', 'textPadding', 'textAlign', 'verticalAlign'] as const),
  ...(['lineHeight', 'letterSpacing', 'textShadow', 'stroke', 'transform'] as const),
]

/** The text style and box of a caption, for others that are to look like it. */
export function captionStyleTemplate(item: CaptionItem): CaptionStyle {
  const fields = STYLE_FIELDS.flatMap((field) => (item[field] === undefined ? [] : [[field, item[field]]]))
  return Object.fromEntries(fields)
}

/** The frames of the clip in which any of these stretches of its source plays; null when none does. */
export function captionSpanOnClip(
  clip: TimelineItem,
  segments: readonly SourceRange[],
  fps: number,
): { startFrame: number; endFrame: number } | null {
  const near = linesNearClip(segments, clip, fps, (segment) => segment)
  const spans = near.flatMap(({ start, end }) => captionFramesOf(clip, start, end, fps) ?? [])
  if (spans.length === 0) return null
  return {
    startFrame: spans.reduce((first, { from }) => Math.min(first, from), itemEnd(clip)),
    endFrame: spans.reduce((last, { to }) => Math.max(last, to), clip.from),
  }
}

/** The clips of a medium that may carry captions: of linked ones the picture alone. */
export function uniqueLinkedClips(items: readonly TimelineItem[], mediaId: string): TimelineItem[] {
  const clips = items
    .filter((item) => isSpeechClip(item) && item.mediaId === mediaId)
    .sort((a, b) => Number(a.type === 'audio') - Number(b.type === 'audio'))
  const groups = new Set<string>()
  return clips
    .filter(({ linkedGroupId }) => {
      if (linkedGroupId === undefined) return true
      const isFirst = !groups.has(linkedGroupId)
      groups.add(linkedGroupId)
      return isFirst
    })
    .sort((a, b) => a.from - b.from)
}

export function captionEntries(items: readonly TimelineItem[], timelineFps: number): CaptionEntry[] {
  return items.flatMap((item) => {
    if (item.type !== 'subtitle' || item.hidden) return []
    const offset = item.from / timelineFps
    const shown = item.cues.filter((cue) => !cue.hidden)
    const words = shown.flatMap((cue) => (cue.words?.length ? cue.words : [cue]))
    const { type, clipId } = item.source
    return [
      {
        itemId: item.id,
        from: item.from,
        source: { type, ...(clipId && { clipId }) },
        ...(item.captionPresentation && { captionPresentation: item.captionPresentation }),
        words: words.map(({ text, startSeconds, endSeconds }) => ({
          text,
          start: offset + startSeconds,
          end: offset + endSeconds,
        })),
      },
    ]
  })
}
