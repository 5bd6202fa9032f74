import { groupBy } from '@/base/group-by'
import { itemEnd } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import type { CaptionCue, CaptionItem, CaptionWord, TimelineItem } from '@/document/records'
import { frameOfCueTime } from '@/document/values/cue-times'
import { isSpeechClip, isTranscriptCaption } from '@/text/captions/caption-items'
import { subtitlesOver } from '@/text/captions/commands'

/** A word with its times in the source and its frames on the timeline. */
export interface PhraseWord extends CaptionWord {
  startFrame: number
  endFrame: number
}

/** A line of captions as it plays on the timeline. */
export interface CaptionPhrase {
  key: string
  caption: CaptionItem
  /** As it is stored, with the times of the source; a cut may have divided it. */
  cue: CaptionCue
  /** What the clip says of it. */
  text: string
  /** Those that the clip plays. */
  words: PhraseWord[]
  startFrame: number
  endFrame: number
}

export interface PhraseBlock {
  key: string
  phrases: CaptionPhrase[]
  /** Where captions of another clip begin. */
  isClipStart: boolean
}

const PAUSE_SECONDS = 1.5
const FEWEST_IN_BLOCK = 2
const MOST_IN_BLOCK = 8
const SENTENCE_END = /[.!?…。！？]["'”’»)\]]*$/

/** The captions that a selection means: those selected, and those of selected clips. */
export function captionsOfSelection(
  items: readonly TimelineItem[],
  selectedIds: readonly string[],
): CaptionItem[] {
  const selected = new Set(selectedIds)
  const captions = items.filter((item) => item.type === 'subtitle')
  const transcripts = captions.filter(isTranscriptCaption)
  const followersOf = groupBy(transcripts, ({ source }) => source.clipId)
  const subtitlesOf = groupBy(captions, ({ mediaId }) => mediaId)
  const found = items.flatMap((item): CaptionItem[] => {
    if (!selected.has(item.id)) return []
    if (item.type === 'subtitle') return [item]
    const followers = followersOf.get(item.id)
    return followers ? followers.slice(0, 1) : subtitlesOver(item, subtitlesOf.get(item.mediaId) ?? [])
  })
  return inOrder([...new Set(found)])
}

export function allCaptions(items: readonly TimelineItem[]): CaptionItem[] {
  return inOrder(items.filter((item) => item.type === 'subtitle'))
}

/** The lines of the captions that their clip plays, in order. */
export function buildPhrases(caption: CaptionItem, fps: number): CaptionPhrase[] {
  const stored = new Map((caption.transcript?.cues ?? caption.cues).map((cue) => [cue.id, cue]))
  const frameOf = (seconds: number) => caption.from + frameOfCueTime(seconds, fps)
  return caption.cues.flatMap((shown) => {
    const cue = stored.get(shown.id)
    if (!cue) return []
    const sourceWords = new Map(cue.words?.map((word) => [word.id, word]))
    const words = (shown.words ?? []).flatMap((word): PhraseWord[] => {
      const source = sourceWords.get(word.id)
      const frames = { startFrame: frameOf(word.startSeconds), endFrame: frameOf(word.endSeconds) }
      return source ? [{ ...source, ...frames }] : []
    })
    const frames = { startFrame: frameOf(shown.startSeconds), endFrame: frameOf(shown.endSeconds) }
    return [{ key: `${caption.id}:${cue.id}`, caption, cue, text: shown.text, words, ...frames }]
  })
}

/** Paragraphs: a block ends at a pause, behind a sentence once it is long enough, or when it is full. */
export function groupPhrases(phrases: readonly CaptionPhrase[]): PhraseBlock[] {
  const blocks: PhraseBlock[] = []
  for (const [at, phrase] of phrases.entries()) {
    const previous = phrases[at - 1]
    const block = blocks.at(-1)
    const isClipStart = phrase.caption !== previous?.caption
    const isPause = previous && phrase.cue.startSeconds - previous.cue.endSeconds >= PAUSE_SECONDS
    const length = block?.phrases.length ?? 0
    const isSentenceOver = length >= FEWEST_IN_BLOCK && SENTENCE_END.test(previous?.text.trim() ?? '')
    if (!block || isClipStart || isPause || isSentenceOver || length >= MOST_IN_BLOCK) {
      blocks.push({ key: phrase.key, phrases: [phrase], isClipStart })
    } else block.phrases.push(phrase)
  }
  return blocks
}

/** How far a line may reach without touching its neighbours or leaving its captions; those of a file, their film. */
export function phraseBounds(
  phrases: readonly CaptionPhrase[],
  at: number,
): { minStartFrame: number; maxEndFrame: number } {
  const { caption } = phrases[at]!
  const neighbour = (index: number) => {
    const other = phrases[index]
    return other?.caption === caption ? other : undefined
  }
  const [before, after] = [neighbour(at - 1), neighbour(at + 1)]
  const room = before && after ? caption : roomOf(caption)
  return {
    minStartFrame: before?.endFrame ?? room.from,
    maxEndFrame: after?.startFrame ?? itemEnd(room),
  }
}

function roomOf(caption: CaptionItem): Pick<TimelineItem, 'from' | 'durationInFrames'> {
  if (isTranscriptCaption(caption)) return caption
  const { items, itemsByTrackId } = ItemsStore.getState()
  const film = items.find(
    (item) =>
      isSpeechClip(item) &&
      item.mediaId === caption.mediaId &&
      item.from <= caption.from &&
      itemEnd(item) >= itemEnd(caption),
  )
  const beside = itemsByTrackId.get(caption.trackId) ?? []
  const earlier = beside.filter((item) => item.from < caption.from).map(itemEnd)
  const later = beside.filter((item) => item.from > caption.from).map((item) => item.from)
  const from = Math.max(film?.from ?? caption.from, ...earlier)
  return { from, durationInFrames: Math.min(itemEnd(film ?? caption), ...later) - from }
}

/** Times of a clip that plays backward can't be set by those of the timeline. */
export function canRetime(
  { caption, words }: CaptionPhrase,
  clips: ReadonlyMap<string, TimelineItem>,
): boolean {
  if (!isTranscriptCaption(caption)) return true
  return words.length > 0 && !clips.get(caption.source.clipId)?.isReversed
}

function inOrder(captions: readonly CaptionItem[]): CaptionItem[] {
  return captions.toSorted((a, b) => a.from - b.from)
}
