/*
 * Moves transcript captions out of the video and audio clips that carry them and into subtitle
 * items of their own. For each timeline, the clips are taken in order of their starts, a caption
 * item is built from each, and the items are laid on new tracks where they do not overlap. The old
 * field is then taken off the clips. Clips that a subtitle item already names as its source get no
 * second one.
 */
import { isRecord } from '@quobrix/agent-core/plain-data'
import { captionTimingFields } from '../core/caption-timing'
import { type ItemPatch, patchItem } from '../core/item-patch'
import { itemEnd } from '../core/item-rules'
import { createTrack } from '../core/tracks'
import type {
  Canvas,
  CaptionItem,
  CaptionTranscriptRecord,
  ItemTransform,
  Project,
  TimelineItem,
  Track,
} from '../records'
import { defaultCaptionStyle } from '../values/caption-box'
import { type Fields, isNumber } from '../values/stored-fields'
import { changeTimelines } from './stored-timelines'

/** Clips once carried their captions themselves. */
interface ClipCaptions extends CaptionTranscriptRecord {
  type?: string
  mediaId?: string
  enabled?: boolean
  style?: Partial<CaptionItem>
  presentation?: CaptionItem['captionPresentation']
}

/** What every caption box had before its plate became a choice. */
const OLD_CAPTION_BOX: Fields = {
  backgroundColor: 'rgba(0, 0, 0, 0.6)',
  backgroundRadius: 8,
  textPadding: 12,
}

const CAPTION_TRACK_HEIGHT = 48

/** The captions that clips carry become caption items on tracks above all others. */
export function convertClipCaptions(project: Project): Project {
  return changeTimelines(project, ({ items, tracks }, canvas) => {
    // Tests for the field and not its content, so a clip with unusable captions is still rid of
    // them.
    if (!items.some((item) => 'transcriptCaptions' in item)) return {}
    const captioned = new Set(items.flatMap((item) => (item.type === 'subtitle' ? item.source?.clipId : [])))
    // placeOnCaptionTracks remembers only where each track ends, so captions must come to it in
    // order of their starts. The sorted copy leaves the order of the items alone.
    const captions = items
      .toSorted((a, b) => a.from - b.from)
      .flatMap((clip) => {
        const stored = captioned.has(clip.id) ? undefined : captionsOf(clip)
        return stored ? [captionItemOf(clip, stored, canvas)] : []
      })
    const placed = placeOnCaptionTracks(captions, tracks)
    return {
      items: [...items.map(withoutClipCaptions), ...placed.items],
      ...(placed.tracks.length > 0 && { tracks: [...tracks, ...placed.tracks] }),
    }
  })
}

function captionsOf(item: TimelineItem): ClipCaptions | undefined {
  if (item.type !== 'video' && item.type !== 'audio') return undefined
  const { transcriptCaptions: captions } = item as { transcriptCaptions?: ClipCaptions }
  if (!isRecord(captions) || captions.type !== 'transcript') return undefined
  return Array.isArray(captions.cues) && captions.cues.length > 0 ? captions : undefined
}

function captionItemOf(clip: TimelineItem, captions: ClipCaptions, canvas: Canvas): CaptionItem {
  const { cues, updatedAt, sourceTranscriptUpdatedAt, timingVersion, presentation } = captions
  // The transform is taken out of the style, so that it is merged field by field and does not
  // replace the default one whole.
  const { transform, ...style } = withoutOldBox(isRecord(captions.style) ? captions.style : {})
  const defaults = defaultCaptionStyle(canvas.width, canvas.height)
  // Later fields win: the style covers the defaults, and identity, place and source cover the
  // style. The cues lie in the transcript, and the empty trackId is filled in by
  // placeOnCaptionTracks.
  const caption = {
    ...defaults,
    ...style,
    transform: { ...defaults.transform, ...fitTransform(transform, canvas) },
    id: `captions-${clip.id}`,
    type: 'subtitle',
    trackId: '',
    from: clip.from,
    durationInFrames: clip.durationInFrames,
    label: 'Captions',
    ...(clip.mediaId && { mediaId: clip.mediaId }),
    source: { type: 'transcript', mediaId: captions.mediaId ?? clip.mediaId, clipId: clip.id },
    cues: [],
    transcript: {
      cues,
      updatedAt,
      ...(sourceTranscriptUpdatedAt !== undefined && { sourceTranscriptUpdatedAt }),
      ...(timingVersion !== undefined && { timingVersion }),
    },
    ...(presentation && { captionPresentation: presentation }),
    ...(captions.enabled === false && { hidden: true }),
  } as CaptionItem
  // Worked out from the finished caption and spread last, so these fields replace the ones set
  // above.
  return { ...caption, ...captionTimingFields(caption, clip, canvas.fps) }
}

/** Each on the first caption track with room; later tracks lie above the earlier ones. */
function placeOnCaptionTracks(
  captions: readonly CaptionItem[],
  tracks: readonly Track[],
): { items: CaptionItem[]; tracks: Track[] } {
  const made: { track: Track; end: number }[] = []
  // A lower order lies higher. With tracks of order 1 and 2, the first caption track gets 0 and
  // the second -1; without tracks, the count also starts from 1.
  const top = tracks.length > 0 ? Math.min(...tracks.map((track) => track.order)) : 1
  const items = captions.map((caption) => {
    // A caption may begin on the very frame where another ends. Captions over 0–100, 50–150 and
    // 100–200 go to tracks 1, 2 and 1.
    let place = made.find(({ end }) => end <= caption.from)
    if (!place) {
      const number = made.length + 1
      const track = createTrack({
        tracks: [],
        kind: 'video',
        order: top - number,
        height: CAPTION_TRACK_HEIGHT,
        name: number === 1 ? 'Captions' : `Captions ${number}`,
      })
      // The id comes from the number and not from createTrack, so the same project gives the same
      // track ids at each conversion.
      place = { track: { ...track, id: `track-captions-${number}` }, end: 0 }
      made.push(place)
    }
    place.end = itemEnd(caption)
    return { ...caption, trackId: place.track.id }
  })
  return { items, tracks: made.map(({ track }) => track) }
}

function withoutOldBox(style: Partial<CaptionItem>): Partial<CaptionItem> {
  const fields = style as Fields
  // The box counts as the old default only if all three values match. With a radius of 4 instead
  // of 8, the style is kept whole, its colour and padding included.
  if (Object.keys(OLD_CAPTION_BOX).some((field) => fields[field] !== OLD_CAPTION_BOX[field])) return style
  return Object.fromEntries(Object.entries(fields).filter(([field]) => !(field in OLD_CAPTION_BOX)))
}

/** The box as it was, no larger than the canvas. */
function fitTransform(transform: unknown, canvas: Canvas): Partial<ItemTransform> {
  if (!isRecord(transform)) return {}
  // Values that are not numbers drop out, so the default transform shows through for them.
  const numbers = Object.fromEntries(Object.entries(transform).filter(([, value]) => isNumber(value)))
  const { width, height } = numbers as Partial<ItemTransform>
  // A width of 2400 on a canvas 1920 wide becomes 1920; position and other numbers stay as stored.
  return {
    ...numbers,
    ...(width !== undefined && { width: Math.min(width, canvas.width) }),
    ...(height !== undefined && { height: Math.min(height, canvas.height) }),
  }
}

function withoutClipCaptions(item: TimelineItem): TimelineItem {
  return patchItem(item, { transcriptCaptions: undefined } as ItemPatch)
}
