/*
 * Splits voice clips at the middle of their pauses without moving anything. Pauses come from
 * transcript words that end a sentence, or from measured silence for clips without words or when
 * pauses are asked for. They are source times in seconds, which are turned into timeline frames
 * and filtered down to places where the clip and its linked clips can be cut. The frames are fixed
 * at planning; commit makes the cuts and refuses if they no longer fit.
 */
import type { ToolCall } from '@quobrix/agent-core/tools/catalogue'
import { counted } from '@quobrix/agent-core/wording/counted'
import { captionFramesOf } from '@/document/core/caption-timing'
import { itemEnd } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import { frameInTransition } from '@/document/core/transition-rules'
import { TransitionsStore } from '@/document/core/transitions-store'
import type { TimelineItem } from '@/document/records'
import { runsAcross } from '@/editing/clips/cuts'
import { collectLinkedTargets } from '@/editing/clips/edit-limits'
import { splitItemMulti } from '@/editing/clips/split'
import type { SourceRange } from '@/storage/records'
import { isSpeechClip, type SpeechClip } from '@/text/captions/caption-items'
import { keyedPositionOfSource } from '@/text/captions/keyed-clip-times'
import { getCorrectedTranscript } from '@/text/speech/corrections'
import { analyzeSilenceForItems } from '@/text/speech/silence'
import { findClips, findEditableClips, runAgentEdit } from '../../core/edit-transaction'
import { refuseInvalid } from '../../core/errors'
import { explainUnreadSound } from '../../media/asset-read-set'
import type { HandlerContext, ToolPlan } from '../../records'
import { clipName } from '../edit-targets'

interface VoiceCuts {
  clip: TimelineItem
  /** Frames of the timeline, in order. */
  frames: number[]
  /** It has no words, so its pauses were taken. */
  isUntranscribed: boolean
}

/**
 * The total over all clips in one call. The refusal text below repeats the number.
 */
const MAX_CUTS = 400
/**
 * Closing brackets and quotes may follow the mark, so “buy!”” ends a sentence as “here.” does.
 */
const SENTENCE_END = /[.!?…。！？][\p{Pe}\p{Pf}"']*$/u

/** Cuts voices in the middle of their pauses; nothing moves. */
export async function splitVoiceover(
  { callId, args: { itemIds, at, minPauseMs } }: ToolCall<'split_voiceover'>,
  { signal, assertCurrent, onProgress }: HandlerContext,
): Promise<ToolPlan> {
  const clips = voiceClips(itemIds)
  const sentences = new Map<TimelineItem, SourceRange[]>()
  if (at === 'sentences') {
    for (const clip of clips) {
      const pauses = await pausesAfterSentences(clip.mediaId, signal)
      // An empty list is truthy and is kept: a clip with words but no finished sentence gets no
      // cuts, rather than falling back to silence.
      if (pauses) sentences.set(clip, pauses)
    }
  }
  // When pauses are asked for, the map is still empty, so every clip is listened to.
  const unread = clips.filter((clip) => !sentences.has(clip))
  if (unread.length > 0) onProgress('Listening for pauses')
  const quiet = await quietPauses(unread, minPauseMs, signal)
  // Comes after the last await, so that the frames below are worked out on a timeline that is
  // still current.
  assertCurrent()
  const cuts = clips.map((clip): VoiceCuts => {
    // Silence is keyed by medium, so two clips of one recording share the same ranges; cutFrames
    // picks those that fall within each clip.
    const pauses = sentences.get(clip) ?? quiet[clip.mediaId] ?? []
    const isUntranscribed = at === 'sentences' && !sentences.has(clip)
    return { clip, frames: cutFrames(clip, pauses), isUntranscribed }
  })
  const count = cuts.reduce((sum, { frames }) => sum + frames.length, 0)
  if (count > MAX_CUTS) refuseInvalid('More than 400 cuts were found. Name fewer clips or longer pauses.')

  const notes = cuts
    .filter(({ isUntranscribed }) => isUntranscribed)
    .map(({ clip }) => `${clipName(clip.id)} has no transcript, so it is cut at its pauses.`)
  const cutting = cuts.filter(({ frames }) => frames.length > 0)
  // Each clip yields one piece more than it has cuts: two cuts in one clip make 2 + 1 = 3 pieces.
  const summary = `Split ${counted(cutting.length, 'voice clip')} into ${count + cutting.length} pieces`
  return {
    summary,
    details: [
      ...cutting.map(({ clip, frames }) => `Cut ${clipName(clip.id)} at frames ${frames.join(', ')}`),
      ...notes,
      'Every piece stays where it plays, and linked clips are cut along. One Undo step; no uploads or paid work.',
    ],
    ...(count === 0 && {
      noOp: { changed: false, summary: ['No pause to cut in was found.', ...notes].join(' ') },
    }),
    commit: () =>
      runAgentEdit(
        callId,
        summary,
        () => ({
          split: cutting.map(({ clip, frames }) => ({ itemId: clip.id, pieces: cutClip(clip, frames) })),
        }),
        () => [`${summary}.`, ...notes].join(' '),
      ),
  }
}

/** A video and its linked sound are cut together, so one of them is enough. */
function voiceClips(itemIds: readonly string[]): SpeechClip[] {
  const named = findClips(itemIds)
  // The result is dropped; the call is there for its checks, which take linked clips into account.
  findEditableClips(itemIds, { linked: true })
  const isVoice = (clip: TimelineItem): clip is SpeechClip => isSpeechClip(clip) && !clip.isReversed
  if (!named.every(isVoice)) refuseInvalid('Only audio and video clips that play forward can be split.')
  // With linked selection off, clips are not merged by group, and each named one is treated on its
  // own.
  if (!useTimelineStore.getState().linkedSelectionEnabled) return named
  const groupOf = ({ id, linkedGroupId }: TimelineItem) => linkedGroupId ?? id
  // The map keeps one clip per link group, the one named last: for voice and sound of one pair,
  // that is the sound. An unlinked clip is keyed by its own id.
  return [...new Map(named.map((clip) => [groupOf(clip), clip])).values()]
}

/** Undefined where no words are known. */
async function pausesAfterSentences(
  mediaId: string,
  signal: AbortSignal,
): Promise<SourceRange[] | undefined> {
  const transcript = await getCorrectedTranscript(mediaId, signal)
  // Words of all segments are joined into one list, so a pause between two segments is found as
  // well.
  const words = transcript?.segments.flatMap((segment) => segment.words ?? []) ?? []
  if (words.length === 0) return undefined
  // The slice shifts positions by one, so index points to the word before next. The final word has
  // no successor and gets no cut.
  return words.slice(1).flatMap((next, index) => {
    const last = words[index]!
    if (!SENTENCE_END.test(last.text.trim())) return []
    // Words can overlap: with an end of 2.2 and a next start of 2, the range becomes 2 to 2 and
    // not a backwards one.
    return [{ start: Math.min(last.end, next.start), end: next.start }]
  })
}

async function quietPauses(
  clips: readonly TimelineItem[],
  minSilenceMs: number,
  signal: AbortSignal,
): Promise<Readonly<Record<string, readonly SourceRange[]>>> {
  if (clips.length === 0) return {}
  const { rangesByMediaId, failedMediaIds } = await analyzeSilenceForItems(
    clips.map(({ id }) => id),
    { minSilenceMs, paddingMs: 0 },
    { signal },
  )
  // One unreadable medium refuses the whole call, even if the others were read.
  if (failedMediaIds.length === 0) return rangesByMediaId
  explainUnreadSound(failedMediaIds)
  return refuseInvalid('The sound of some clips could not be read. Relink them first; no clip was cut.')
}

/** In the middle of each pause, where the clip can be cut. */
function cutFrames(clip: TimelineItem, pauses: readonly SourceRange[]): number[] {
  const { fps } = useTimelineStore.getState()
  const { transitions } = TransitionsStore.getState()
  const cutAlong = collectLinkedTargets(ItemsStore.getState().items, clip.id)
  // Every clip cut along has to accept the frame, or a linked pair would come apart. The
  // transition test wants a frame counted from the item's own start, hence the subtraction.
  const isCuttable = (frame: number) =>
    cutAlong.every(
      (item) => runsAcross(item, frame) && !frameInTransition(frame - item.from, item, transitions),
    )
  const frameOf = keyedPositionOfSource(KeyframesStore.getState().getKeyframesForItem(clip.id))
  const frames = pauses.flatMap(({ start, end }) => {
    const middle = (start + end) / 2
    // The mapping takes a span, so one frame's length from the middle is passed and only its start
    // is used. A pause with no place in the clip gives undefined and is dropped.
    const frame = captionFramesOf(clip, middle, middle + 1 / fps, fps, frameOf)?.from
    return frame !== undefined && isCuttable(frame) ? frame : []
  })
  // Two short pauses can round to the same frame, so doubles go. The comparison is numeric because
  // the default sort would put 111 before 69.
  return [...new Set(frames)].sort((a, b) => a - b)
}

function cutClip(
  clip: TimelineItem,
  frames: readonly number[],
): { itemId: string; fromFrame: number; toFrame: number }[] {
  // A lower count means the timeline changed after planning; stopping here avoids reporting pieces
  // that were not made.
  if (splitItemMulti(clip.id, frames) < frames.length) {
    refuseInvalid(`${clipName(clip.id)} cannot be cut at all of these pauses any more.`)
  }
  const { id, originId = id, trackId, from } = clip
  const onTrack = ItemsStore.getState().itemsByTrackId.get(trackId) ?? []
  // Pieces share an origin, but so can pieces from an earlier split elsewhere on the track. The
  // bounds of the clip as planned keep those out of the receipt.
  return onTrack
    .filter((piece) => piece.id === id || piece.originId === originId)
    .filter((piece) => piece.from >= from && itemEnd(piece) <= itemEnd(clip))
    .sort((one, other) => one.from - other.from)
    .map((piece) => ({ itemId: piece.id, fromFrame: piece.from, toFrame: itemEnd(piece) }))
}
