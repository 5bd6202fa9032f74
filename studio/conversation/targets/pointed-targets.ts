/*
 * Keeps what the person points at for the next message and describes it for two readers. The store
 * holds pinned targets as plain ids, frames and offsets, not as copies of timeline items.
 * describePointedTarget looks these up in the timeline it is given and picks a describer by kind.
 * Each describer returns a short label for the chip, a line for the agent and structured data.
 * Since nothing is resolved earlier, a target may have vanished by then, and the describers answer
 * with a description that says so instead of throwing.
 */
import { createStore } from '@/base/store'
import { type TextIn, type TextValues, translate } from '@/base/translate'
import { captionFramesOf } from '@/document/core/caption-timing'
import { itemEnd } from '@/document/core/item-rules'
import type { CaptionItem, TimelineItem } from '@/document/records'
import { formatFrameDuration } from '@/document/values/timecode'
import { summarizeClip } from '@/executor/core/edit-transaction'

/** What the person points at: frames of the timeline, px of the project from its top left corner. */
export type PointedTargetInput =
  | { kind: 'clips'; itemIds: string[] }
  | { kind: 'caption'; itemId: string; cueId: string; wordId?: string }
  /** Characters of a title, the end exclusive. */
  | { kind: 'text'; itemId: string; start: number; end: number }
  | { kind: 'region'; frame: number; x: number; y: number; width: number; height: number }
  /** Seconds of the clip's medium. */
  | { kind: 'phrase'; clipId: string; text: string; startSeconds: number; endSeconds: number }
  | { kind: 'span'; startFrame: number; endFrame: number }

/**
 * The prompt of a run takes only the line; readPointedTargets returns the data as well.
 */
export interface PointedTarget {
  kind: PointedTargetInput['kind']
  /** For its chip. */
  label: string
  /** For the agent. */
  line: string
  data: { kind: PointedTargetInput['kind'] } & Record<string, unknown>
}

/**
 * One state of the timeline. Items, canvas and fps must belong to the same composition, as frames
 * and positions are worked out from them together.
 */
export interface TargetContext {
  items: readonly TimelineItem[]
  canvas: { width: number; height: number }
  fps: number
}

interface PointedTargetState {
  /** Pinned for the next message. */
  targets: PointedTargetInput[]
  /** The line, word or letters that are selected inside a clip. */
  selectedPart: PointedTargetInput | null
  /** The selection that the person left out of it. */
  dismissedSelection: PointedTargetInput | null
  point(target: PointedTargetInput): void
  /** Leaves a pinned target or the selection out of the next message. */
  remove(target: PointedTargetInput): void
}

/**
 * The methods here only pin and leave out. takePointedTargets empties targets and
 * dismissedSelection once a message takes them, and selectedPart is set from outside.
 */
export const PointedTargetStore = createStore<PointedTargetState>((set, get) => ({
  targets: [],
  selectedPart: null,
  dismissedSelection: null,
  point(target) {
    // Pointing at the same thing again keeps one pin in its first place.
    if (!get().targets.some((known) => isSameTarget(known, target)))
      set({ targets: [...get().targets, target] })
  },
  remove(target) {
    const { targets } = get()
    const left = targets.filter((known) => !isSameTarget(known, target))
    // If no pin matched, the target must be the selection. It is stored as a value, not a flag, so
    // a different selection made later is offered again.
    set(left.length < targets.length ? { targets: left } : { dismissedSelection: target })
  },
}))

/**
 * Compares by serialised form, so the order of keys and of itemIds counts: clips a, b differ from
 * b, a. A wordId of undefined equals a missing one, and two nulls are the same.
 */
export function isSameTarget(one: PointedTargetInput | null, other: PointedTargetInput | null): boolean {
  return JSON.stringify(one) === JSON.stringify(other)
}

/**
 * Limit for lists in data, which may be longer than those in the line.
 */
const MAX_LISTED = 40
/** Clips and cues that a line names. */
const MAX_NAMED = 8
const MAX_DATA_TEXT = 300
const MAX_PHRASE = 1000
const QUOTE_LENGTH = 60

/** Resolved against the timeline as it is now. A target that is gone says so. */
export function describePointedTarget(target: PointedTargetInput, context: TargetContext): PointedTarget {
  // Without a default, a new kind of target needs its own case and describer here.
  switch (target.kind) {
    case 'clips':
      return describeClips(target, context)
    case 'caption':
      return describeCaption(target, context)
    case 'text':
      return describeText(target, context)
    case 'region':
      return describeRegion(target, context)
    case 'phrase':
      return describePhrase(target, context)
    case 'span':
      return describeSpan(target, context)
  }
}

/**
 * Picks the member of the union with this kind, so each describer gets exactly its own fields.
 */
type TargetOf<Kind extends PointedTargetInput['kind']> = Extract<PointedTargetInput, { kind: Kind }>

function describeClips({ itemIds }: TargetOf<'clips'>, { items }: TargetContext): PointedTarget {
  // Keeps the order in which the clips were pointed at and drops ids that are no longer in the
  // timeline.
  const clips = itemIds.flatMap((id) => items.find((item) => item.id === id) ?? [])
  const [first] = clips
  // Gone only when no clip is left; the label then counts the clips pointed at. If some remain,
  // they are described and the missing ones counted, so one of two gives a goneCount of 1.
  if (!first) return describeGone('clips', countedClips(itemIds.length), 'clips')
  const gone = itemIds.length - clips.length
  // With 11 clips the line names 8 and adds "and 3 more"; with 8 or fewer this is not above 0 and
  // nothing is added.
  const more = clips.length - MAX_NAMED
  const pieces = clips
    .slice(0, MAX_NAMED)
    .map((clip) => `${nameClip(clip)} ${frames(clip.from, itemEnd(clip))}`)
  return {
    kind: 'clips',
    label: clips.length === 1 ? cut(first.label || first.type, 28) : countedClips(clips.length),
    line: `clips: ${pieces.join('; ')}${more > 0 ? `; and ${more} more` : ''}${gone > 0 ? ` (${gone} gone since)` : ''}`,
    data: {
      kind: 'clips',
      itemIds: clips.map(({ id }) => id),
      clips: clips.slice(0, MAX_LISTED).map(summarizeClip),
      ...(gone > 0 && { goneCount: gone }),
    },
  }
}

/**
 * Describes a whole caption line, or one word of it when wordId is given.
 */
function describeCaption(
  { itemId, cueId, wordId }: TargetOf<'caption'>,
  { items, fps }: TargetContext,
): PointedTarget {
  const caption = items.find((item): item is CaptionItem => item.id === itemId && item.type === 'subtitle')
  // The transcript's cues have the times of the source, the item's those of the timeline.
  const cues = caption?.transcript?.cues ?? caption?.cues ?? []
  // An unknown cue gives −1, which makes cue undefined and leads to the gone answer below.
  const index = cues.findIndex((cue) => cue.id === cueId)
  const cue = cues[index]
  const word = cue?.words?.find((entry) => entry.id === wordId)
  // A word that was asked for but is missing counts as gone, rather than silently widening the
  // target to its line.
  if (!caption || !cue || (wordId !== undefined && !word)) {
    return describeGone('caption', shownAs('captionLine', { number: '' }), 'caption line')
  }
  const { clipId } = caption.source
  const clip = items.find((item) => item.id === clipId)
  const { startSeconds, endSeconds } = word ?? cue
  // Maps seconds of the source to timeline frames through the clip that the caption follows. If
  // that clip is missing or does not show this part, the frames are left out of line and data, but
  // the caption is still described.
  const shown = clip && captionFramesOf(clip, startSeconds, endSeconds, fps)
  const place = shown ? ` ${frames(shown.from, shown.to)}` : ''
  const told = word ? `, word ${word.id} ${quote(word.text, 20)}` : ''
  // Lines count from 1 for people and the agent, while index counts from 0.
  const line = index + 1
  return {
    kind: 'caption',
    label: word
      ? shownAs('captionWord', { text: cut(word.text, 20) })
      : shownAs('captionLine', { number: line }),
    line: `caption ${caption.id} (follows clip ${clipId}) line ${line}: cue ${cue.id} ${quote(cue.text)}${told}${place}`,
    data: {
      kind: 'caption',
      captionId: caption.id,
      clipId,
      cueId,
      line,
      text: cut(cue.text, MAX_DATA_TEXT),
      ...(word && { wordId: word.id, word: word.text }),
      ...(shown && { startFrame: shown.from, endFrame: shown.to }),
    },
  }
}

function describeText({ itemId, start, end }: TargetOf<'text'>, { items }: TargetContext): PointedTarget {
  const item = items.find((entry) => entry.id === itemId)
  // The spans, where present, are joined so that start and end count through the whole title. An
  // item of another type gives an empty text and ends as gone.
  const text = item?.type === 'text' ? (item.textSpans?.map((span) => span.text).join('') ?? item.text) : ''
  // Characters 7–11 of "Summer sale" are "sale". If the title has since become "Sale", 11 is
  // beyond its length of 4 and the target counts as gone, as does an empty range.
  if (!item || end > text.length || start >= end)
    return describeGone('text', shownAs('titleText'), 'title characters')
  const selected = text.slice(start, end)
  return {
    kind: 'text',
    label: cut(selected, 24),
    line: `characters ${start}–${end} ${quote(selected)} of text ${itemId} ${quote(text)}`,
    data: { kind: 'text', itemId, start, end, text: cut(selected, MAX_DATA_TEXT) },
  }
}

function describeRegion(
  { frame, x, y, width, height }: TargetOf<'region'>,
  { items, canvas, fps }: TargetContext,
): PointedTarget {
  const [w, h] = [Math.round(width), Math.round(height)]
  // Turns a distance from the left edge into one from the canvas centre: x 1000 and width 200 on a
  // canvas of 1920 give 1100 − 960 = 140. Rounding comes last, so the rounded width adds no error
  // of its own.
  const centerX = Math.round(x + width / 2 - canvas.width / 2)
  const centerY = Math.round(y + height / 2 - canvas.height / 2)
  // A range of one frame finds what shows at that frame. Audio is left out because it has no place
  // in the picture.
  const layers = itemsWithin(items, frame, frame + 1).filter(({ type }) => type !== 'audio')
  const showing = layers.length > 0 ? `; layers showing then: ${listItems(layers)}` : ''
  return {
    kind: 'region',
    label: shownAs('region', {
      size: `${w}×${h}`,
      time: formatFrameDuration(frame, fps),
    }),
    line: `canvas box ${w}×${h} centred at ${centerX},${centerY} from the canvas centre (top left ${Math.round(x)},${Math.round(y)} of ${canvas.width}×${canvas.height}) at frame ${frame}${showing}`,
    data: {
      kind: 'region',
      frame,
      x: Math.round(x),
      y: Math.round(y),
      width: w,
      height: h,
      centerX,
      centerY,
      canvas: { width: canvas.width, height: canvas.height },
      layersAtFrame: layers.slice(0, MAX_LISTED).map(({ id }) => id),
    },
  }
}

/**
 * The phrase is tied to seconds of the source, so it can be found again after its clip has been
 * moved or trimmed.
 */
function describePhrase(
  { clipId, text, startSeconds, endSeconds }: TargetOf<'phrase'>,
  { items, fps }: TargetContext,
): PointedTarget {
  const label = cut(text, 28)
  const clip = items.find((item) => item.id === clipId)
  if (!clip) return describeGone('phrase', label, `phrase ${quote(text)}`)
  const shown = captionFramesOf(clip, startSeconds, endSeconds, fps)
  // Takes the first caption item that follows this clip; others for the same clip are not named.
  const caption = items.find(
    (item): item is CaptionItem => item.type === 'subtitle' && item.source.clipId === clipId,
  )
  // Only transcript cues are compared, as they share the phrase's source times. Cues that merely
  // touch do not count: a cue of 1–2 s is not part of a phrase of 2–3 s.
  const cueIds = (caption?.transcript?.cues ?? []).flatMap((cue) =>
    cue.startSeconds < endSeconds && cue.endSeconds > startSeconds ? cue.id : [],
  )
  const isCovered = caption && cueIds.length > 0
  // A phrase trimmed off is not gone: its clip exists, so text and source times are still told,
  // with trimmedOff in place of frames.
  const place = shown ? frames(shown.from, shown.to) : 'trimmed off the timeline now'
  const cover = isCovered ? `; caption ${caption.id} cues ${cueIds.slice(0, MAX_NAMED).join(', ')}` : ''
  return {
    kind: 'phrase',
    label,
    line: `phrase ${quote(text, 80)} in clip ${clipId}: source ${startSeconds.toFixed(2)}–${endSeconds.toFixed(2)} s, ${place}${cover}`,
    data: {
      kind: 'phrase',
      clipId,
      text: cut(text, MAX_PHRASE),
      startSeconds,
      endSeconds,
      ...(shown ? { startFrame: shown.from, endFrame: shown.to } : { trimmedOff: true }),
      ...(isCovered && { captionId: caption.id, cueIds: cueIds.slice(0, MAX_LISTED) }),
    },
  }
}

/**
 * A span consists of frames only and so cannot be gone; with no clips in it, the list is simply
 * left out.
 */
function describeSpan(
  { startFrame, endFrame }: TargetOf<'span'>,
  { items, fps }: TargetContext,
): PointedTarget {
  const clips = itemsWithin(items, startFrame, endFrame)
  const label = `${formatFrameDuration(startFrame, fps)}–${formatFrameDuration(endFrame, fps)}`
  const held = clips.length > 0 ? `; clips in it: ${listItems(clips)}` : ''
  return {
    kind: 'span',
    label,
    line: `span ${frames(startFrame, endFrame)} (${label})${held}`,
    data: { kind: 'span', startFrame, endFrame, itemIds: clips.slice(0, MAX_LISTED).map(({ id }) => id) },
  }
}

/**
 * Keeps the usual shape, so chips and the agent need no special path. The data holds only the kind
 * and the gone mark, with no stale ids.
 */
function describeGone(kind: PointedTarget['kind'], label: string, noun: string): PointedTarget {
  const line = `${noun} that the person pointed at: gone from the timeline since`
  return { kind, label, line, data: { kind, gone: true } }
}

/**
 * Both ranges exclude their end: a clip of frames 0–60 is not within a span of 60–80, but is
 * within 59–80.
 */
function itemsWithin(items: readonly TimelineItem[], from: number, end: number): TimelineItem[] {
  return items.filter((item) => item.from < end && itemEnd(item) > from)
}

function listItems(items: readonly TimelineItem[]): string {
  const more = items.length - MAX_NAMED
  return items.slice(0, MAX_NAMED).map(nameClip).join('; ') + (more > 0 ? `; and ${more} more` : '')
}

function nameClip({ id, type, label }: TimelineItem): string {
  return `${type} ${id}${label ? ` ${quote(label, 28)}` : ''}`
}

/**
 * The end is exclusive, so f45–60 means 15 frames, the last being 59.
 */
function frames(from: number, end: number): string {
  return `f${from}–${end}`
}

function countedClips(count: number): string {
  return translate('agentPanel.targets.clips', { count })
}

/** In the person’s language, as the agent reads the line instead. */
function shownAs(key: TextIn<'agentPanel.targets'>, values?: TextValues): string {
  return translate(`agentPanel.targets.${key}`, values).trim()
}

/**
 * JSON quoting escapes quotes and line breaks, which keeps a title of several lines on one line.
 * Cutting comes first, so the closing quote stays and no escape is split.
 */
function quote(text: string, length = QUOTE_LENGTH): string {
  return JSON.stringify(cut(text, length))
}

function cut(text: string, length: number): string {
  // The result has at most the given length, the ellipsis included: "Summer sale" cut to 8 is
  // "Summer …". If the cut falls inside a surrogate pair, such as an emoji, the half left at the
  // end is removed.
  return text.length > length ? `${text.slice(0, length - 1).replace(/[\uD800-\uDBFF]$/, '')}…` : text
}
