/*
 * Finds spoken phrases, in two separate ways. The timeline search loads the corrected transcripts
 * of the speech clips, maps their segments to frames, scores the text and returns the best hits.
 * The transcript search works on a plain list of words and returns index spans, with a bounded
 * edit distance as a last resort. Both compare words through the same folding, so case and
 * punctuation are treated alike on either side.
 */
import { foldText } from '@/base/names'
import { captionFramesOf } from '@/document/core/caption-timing'
import { itemEnd } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { clipSourceSeconds } from '@/document/core/source-window'
import { useTimelineStore } from '@/document/core/timeline-store'
import type { Transcript } from '@/storage/records'
import { mapWithConcurrency } from '@/storage/workspace/map-with-concurrency'
import { isSpeechClip, type SpeechClip } from '../captions/caption-items'
import { keyedPositionOfSource } from '../captions/keyed-clip-times'
import { plainWord } from '../captions/spoken-text'
import { getCorrectedTranscript } from './corrections'

/** A phrase that is said on the timeline. */
export interface TranscriptHit {
  /**
   * Clip id and index of the segment, so one segment played by two clips gives two keys.
   */
  key: string
  itemId: string
  mediaId: string
  text: string
  /** Seconds of the source. */
  sourceStart: number
  sourceEnd: number
  startFrame: number
  endFrame: number
}

const MOST_LOADS = 4
/**
 * Shorter words are matched exactly or not at all, since one slip in three letters would fit far
 * too many words.
 */
const MIN_FUZZY_LETTERS = 4
/** One slip of the finger for so many letters. */
const LETTERS_A_SLIP = 4

/** In the transcripts that there are, best first. */
export async function searchTimelineTranscripts(
  query: string,
  limit = 8,
  signal?: AbortSignal,
): Promise<TranscriptHit[]> {
  signal?.throwIfAborted()
  const wanted = foldText(query.trim())
  const clips = ItemsStore.getState().items.filter(isSpeechClip)
  if (wanted === '' || clips.length === 0) return []
  const mediaIds = [...new Set(clips.map((clip) => clip.mediaId))]
  const loaded = await mapWithConcurrency(mediaIds, MOST_LOADS, (id) => getCorrectedTranscript(id, signal))
  // Checked again after loading, so that a search given up meanwhile throws instead of returning
  // late hits.
  signal?.throwIfAborted()
  // Pairs ids and transcripts by index, which relies on the results coming back in the order of
  // mediaIds.
  const transcripts = new Map(mediaIds.map((id, at) => [id, loaded[at]]))
  // Parts that have nothing left as a plain word are dropped. If none remain, only a match of the
  // whole query can score.
  const tokens = wanted.split(/\s+/).map(wordOf).filter(Boolean)
  return clipsOnce(clips)
    .flatMap((clip) => hitsOnClip(clip, transcripts.get(clip.mediaId)))
    .map((hit) => ({ hit, score: scoreText(hit.text, wanted, tokens) }))
    .filter(({ score }) => score > 0)
    .sort((a, b) => b.score - a.score || a.hit.startFrame - b.hit.startFrame)
    .filter(isFirstOfItsKind)
    .slice(0, limit)
    .map(({ hit }) => hit)
}

const wordOf = (text: string) => plainWord(foldText(text))

/** Places of the query among the words; a single misspelt word finds those that come near. */
export function searchTranscript(
  words: readonly string[],
  query: string,
): { spans: { start: number; end: number }[]; approximate: boolean } {
  const texts = words.map(wordOf)
  const tokens = query.trim().split(/\s+/).map(wordOf).filter(Boolean)
  const [token] = tokens
  // Spans are inclusive word indexes: a phrase of three words found at 5 is 5 to 7.
  const spansWhere = (holds: (text: string, at: number) => boolean, length = 1) =>
    texts.flatMap((text, at) => (holds(text, at) ? [{ start: at, end: at + length - 1 }] : []))
  if (token === undefined) return { spans: [], approximate: false }
  if (tokens.length > 1) {
    // The last word may still be being typed.
    const isPhrase = (_: string, at: number) =>
      tokens.every((part, offset) => {
        // Past the last word this is undefined. Both comparisons then fail, so a phrase cannot run
        // over the end.
        const text = texts[at + offset]
        return offset === tokens.length - 1 ? text?.startsWith(part) : text === part
      })
    return { spans: spansWhere(isPhrase, tokens.length), approximate: false }
  }
  // Matches inside a word too, and any such match keeps the fuzzy search from running.
  const exact = spansWhere((text) => text.includes(token))
  if (exact.length > 0 || token.length < MIN_FUZZY_LETTERS) return { spans: exact, approximate: false }
  // Four to seven letters allow one slip, eight to eleven allow two.
  const mostSlips = Math.floor(token.length / LETTERS_A_SLIP)
  // For "helo" the bound is 1, and "hello" is found with one letter inserted.
  const near = spansWhere((text) => editDistance(text, token, mostSlips) <= mostSlips)
  return { spans: near, approximate: near.length > 0 }
}

/** Letters to insert, drop or change; one more than the bound as soon as that is passed. */
function editDistance(a: string, b: string, bound: number): number {
  if (a === b) return 0
  // Every letter of difference in length costs at least one insertion or removal, so the table
  // need not be built.
  if (Math.abs(a.length - b.length) > bound) return bound + 1
  // row[j] is the cost of turning the letters of a read so far into the first j letters of b.
  // Before the first letter that is j insertions.
  let row = Array.from({ length: b.length + 1 }, (_, at) => at)
  for (let i = 1; i <= a.length; i++) {
    const next = [i]
    for (let j = 1; j <= b.length; j++) {
      const changed = row[j - 1]! + (a[i - 1] === b[j - 1] ? 0 : 1)
      next.push(Math.min(changed, row[j]! + 1, next[j - 1]! + 1))
    }
    // Later rows cannot fall below the smallest value of this one, so the bound stays passed.
    if (Math.min(...next) > bound) return bound + 1
    row = next
  }
  return row[b.length]!
}

/** Linked companions say the same. */
function clipsOnce(clips: readonly SpeechClip[]): SpeechClip[] {
  const visited: SpeechClip[] = []
  // Videos go first, so that of a video and its sound the video gives the hit. The sort is stable
  // and keeps the order within each kind.
  const videosFirst = clips.toSorted((a, b) => Number(a.type === 'audio') - Number(b.type === 'audio'))
  for (const clip of videosFirst) {
    // Same medium and overlapping in time counts as a companion, whether linked or not. Clips that
    // merely touch, one ending at 90 and one starting at 90, both stay.
    const isCompanion = visited.some(
      (other) => other.mediaId === clip.mediaId && other.from < itemEnd(clip) && clip.from < itemEnd(other),
    )
    if (!isCompanion) visited.push(clip)
  }
  return visited
}

function hitsOnClip(clip: SpeechClip, transcript: Transcript | null | undefined): TranscriptHit[] {
  const { fps } = useTimelineStore.getState()
  const frameOf = keyedPositionOfSource(KeyframesStore.getState().getKeyframesForItem(clip.id))
  // Keys play another stretch of the source than its length tells.
  const window = frameOf ? { start: 0, end: Number.POSITIVE_INFINITY } : clipSourceSeconds(clip, fps)
  return (transcript?.segments ?? []).flatMap(({ text, start, end }, at) => {
    // A segment is trimmed to what the clip plays: 8 to 14 s in a window of 10 to 20 s gives 10 to
    // 14. The text stays whole.
    const sourceStart = Math.max(start, window.start)
    const sourceEnd = Math.min(end, window.end)
    const frames = sourceEnd > sourceStart && captionFramesOf(clip, sourceStart, sourceEnd, fps, frameOf)
    if (!frames) return []
    return [
      {
        key: `${clip.id}:${at}`,
        itemId: clip.id,
        mediaId: clip.mediaId,
        text: text.trim(),
        sourceStart,
        sourceEnd,
        startFrame: frames.from,
        endFrame: frames.to,
      },
    ]
  })
}

/** The whole query counts most, then the share of its words. */
function scoreText(text: string, wanted: string, tokens: readonly string[]): number {
  // Two outranks any share of words, which is 1 at most. Finding two of three words gives about
  // 0.67.
  if (foldText(text).includes(wanted)) return 2
  if (tokens.length === 0) return 0
  const words = text.split(/\s+/).map(wordOf)
  const found = tokens.filter((token) => words.some((word) => word.startsWith(token)))
  return found.length / tokens.length
}

function isFirstOfItsKind(
  { hit }: { hit: TranscriptHit },
  at: number,
  all: readonly { hit: TranscriptHit }[],
): boolean {
  // Keeps a hit only at the first index with the same frames and text. This runs before the limit,
  // so repeats do not use up places.
  return (
    at ===
    all.findIndex(
      ({ hit: other }) =>
        other.startFrame === hit.startFrame && other.endFrame === hit.endFrame && other.text === hit.text,
    )
  )
}
