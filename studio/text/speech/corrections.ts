import { firstPlace } from '@/base/binary-search'
import { groupBy } from '@/base/group-by'
import { ItemsStore } from '@/document/core/items-store'
import type { CaptionCue, CaptionWord } from '@/document/records'
import { coversMost } from '@/document/values/cue-times'
import type { SourceRange, Transcript, TranscriptSegment, TranscriptWord } from '@/storage/records'
import { getTranscript } from '@/storage/workspace/transcripts'
import { isTranscriptCaption } from '../captions/caption-items'
import { joinSpokenWords, plainWord } from '../captions/spoken-text'

/** So short a line may have been misheard altogether. */
const MOST_NEW_WORDS = 2
/** Share of the words of a longer one. */
const LEAST_KEPT = 1 / 3

/** With the lists of lines that were read for it. */
const correctedTranscripts = new WeakMap<
  Transcript,
  { lists: ReadonlySet<readonly CaptionCue[]>; corrected: Transcript }
>()

/** For whoever looks for words or cuts by them: what was heard, as the person corrected it in the captions. */
export async function getCorrectedTranscript(
  mediaId: string,
  signal?: AbortSignal,
): Promise<Transcript | null> {
  const transcript = await getTranscript(mediaId, { signal, readOnly: true })
  return transcript && withCorrections(transcript)
}

/** The same record until the transcript or the lines of its captions change. */
export function withCorrections(transcript: Transcript): Transcript {
  // Pieces of one clip share their lines.
  const lists = new Set(
    ItemsStore.getState()
      .items.filter(isTranscriptCaption)
      .filter(({ source }) => source.mediaId === transcript.mediaId)
      .map((caption) => caption.transcript.cues),
  )
  const known = correctedTranscripts.get(transcript)
  if (known?.lists.size === lists.size && [...lists].every((list) => known.lists.has(list))) {
    return known.corrected
  }
  const corrected = correctTranscript(transcript, [...lists].flat())
  correctedTranscripts.set(transcript, { lists, corrected })
  return corrected
}

/** The words of lines that were corrected stand in place of those that were heard there. */
function correctTranscript(transcript: Transcript, cues: readonly CaptionCue[]): Transcript {
  const { segments } = transcript
  const rewritten = latestRewritten(cues)
  const heard = groupBy(
    segments.flatMap(({ words = [] }) => words),
    (word) => lineAt(rewritten, word),
  )
  const lines = rewritten.filter((line) => isCorrection(line, heard.get(line)))
  if (lines.length === 0) return transcript
  const segmentOf = ({ start }: TranscriptWord) =>
    Math.max(0, firstPlace(segments.length, (at) => segments[at]!.start > start) - 1)
  const written = groupBy(
    lines.flatMap(({ words = [] }) => words.map(toTranscriptWord)),
    segmentOf,
  )
  const correct = (segment: TranscriptSegment, at: number): TranscriptSegment[] => {
    const added = written.get(at) ?? []
    if (!segment.words && added.length === 0) {
      return [{ ...segment, text: lineAt(lines, segment)?.text ?? segment.text }]
    }
    const kept = segment.words?.filter((word) => !lineAt(lines, word)) ?? []
    if (added.length === 0 && kept.length === segment.words?.length) return [segment]
    const words = [...kept, ...added].sort((a, b) => a.start - b.start)
    const [first] = words
    if (!first) return []
    const end = words.reduce((latest, word) => Math.max(latest, word.end), first.end)
    return [{ text: joinSpokenWords(words.map(({ text }) => text)), start: first.start, end, words }]
  }
  return { ...transcript, segments: segments.flatMap(correct) }
}

/** In order. Of captions that differ, as those of a locked track may, the line that was written last counts. */
function latestRewritten(cues: readonly CaptionCue[]): CaptionCue[] {
  const latest: CaptionCue[] = []
  const rewritten = cues.filter(({ textEditedAt }) => textEditedAt !== undefined)
  for (const cue of rewritten.sort((a, b) => a.startSeconds - b.startSeconds)) {
    const before = latest.at(-1)
    if (!before || !coversMost(before, cue)) latest.push(cue)
    else if (cue.textEditedAt! > before.textEditedAt!) latest[latest.length - 1] = cue
  }
  return latest
}

/** A translation or a summary has few of the words that were heard, and tells nothing of the sound. */
function isCorrection({ words = [] }: CaptionCue, heard: readonly TranscriptWord[] = []): boolean {
  const said = new Set(heard.map(({ text }) => plainWord(text)))
  const kept = words.filter(({ text }) => said.has(plainWord(text)))
  return words.length <= MOST_NEW_WORDS || kept.length >= words.length * LEAST_KEPT
}

function lineAt(lines: readonly CaptionCue[], { start, end }: SourceRange): CaptionCue | undefined {
  const middle = (start + end) / 2
  const line = lines[firstPlace(lines.length, (at) => lines[at]!.startSeconds > middle) - 1]
  return line && line.endSeconds > middle ? line : undefined
}

function toTranscriptWord({ text, startSeconds, endSeconds, confidence }: CaptionWord): TranscriptWord {
  return { text, start: startSeconds, end: endSeconds, ...(confidence !== undefined && { confidence }) }
}
