/*
 * Gathers what a review knows of the media that a timeline plays: words, shots, clipping and sound
 * levels. The clips are first reduced to the source ranges they play, by media id. Then the
 * sources are read one after the other, with the cancel signal checked between the waits. Sound
 * that is too long or can't be read doesn't fail the review; the result says why it went unheard.
 */
import { counted } from '@quobrix/agent-core/wording/counted'
import { isAbortError } from '@/base/failures'
import { createLogger } from '@/base/logger'
import { clipSourceSeconds } from '@/document/core/source-window'
import { resolveMediaUrl } from '@/storage/library/media-urls'
import type { SourceRange } from '@/storage/records'
import { mergeSourceRanges } from '@/storage/workspace/source-ranges'
import { getCorrectedTranscript } from '@/text/speech/corrections'
import { speechPorts } from '@/text/speech/ports'
import type { LevelTrack } from '@/text/speech/quiet-pauses'
import { readShotLog } from '../media/shot-log'
import type { ReviewTimeline, ShotRecord } from '../records'
import type { ReviewSource, SourceLookup } from './clip-sources'

/** What was found out about media before. */
export interface MediaKnowledge {
  wordsOf(mediaId: string): Promise<ReviewSource['words']>
  shotsOf(mediaId: string): Promise<readonly ShotRecord[] | undefined>
}

export interface ReviewSources {
  /**
   * Gives undefined for media that no video or audio clip of the timeline plays.
   */
  sourceOf: SourceLookup
  /** Why the sound of some sources is not judged. */
  unheard?: string
}

/** Of all sources together. */
const MAX_HEARD_SECONDS = 1200

const log = createLogger('ReviewSources')

/** Listens to what the clips of a timeline play, and joins it with what is known of their media. */
export async function readReviewSources(
  view: ReviewTimeline,
  { wordsOf, shotsOf }: MediaKnowledge,
  signal: AbortSignal,
): Promise<ReviewSources> {
  const sources = new Map<string, ReviewSource>()
  const spansById = playedSpans(view)
  // Sums the merged ranges of all sources. Exactly 1200 seconds are still heard.
  const seconds = [...spansById.values()].flat().reduce((sum, { start, end }) => sum + end - start, 0)
  const isTooLong = seconds > MAX_HEARD_SECONDS
  let unread = 0
  for (const [mediaId, spans] of spansById) {
    const [words, shots] = [await wordsOf(mediaId), await shotsOf(mediaId)]
    // The lookups need not heed the signal themselves, so a cancelled review stops here before it
    // reads sound.
    signal.throwIfAborted()
    const level = isTooLong ? undefined : await readLevel(mediaId, spans, signal)
    // Only null counts as unread. Undefined means that there is no sound, or that listening was
    // skipped as too long.
    if (level === null) unread++
    sources.set(mediaId, {
      words,
      ...(level && { level }),
      ...(shots && { shots, clipping: (start, end) => clippedShare(shots, start, end) }),
    })
  }
  // Being too long goes first, as nothing was read then. With neither reason this is false, and
  // the spread below leaves the key out.
  const unheard = isTooLong
    ? `the clips play over ${MAX_HEARD_SECONDS / 60} minutes of sources`
    : unread > 0 && `the sound of ${counted(unread, 'source')} could not be read`
  return { sourceOf: (mediaId) => sources.get(mediaId), ...(unheard && { unheard }) }
}

/** The transcripts and the shot log of the open project. */
export function storedKnowledge(projectId: string, signal: AbortSignal): MediaKnowledge {
  // Read once, at the call, and shared by the later shotsOf calls. A failed read shows only when
  // one of them awaits it.
  const shotLog = readShotLog(projectId)
  return {
    async wordsOf(mediaId) {
      const transcript = await getCorrectedTranscript(mediaId, signal)
      return transcript?.segments.flatMap((segment) => segment.words ?? []) ?? []
    },
    shotsOf: async (mediaId) => (await shotLog).assets[mediaId]?.shots,
  }
}

function playedSpans({ items, fps }: ReviewTimeline): Map<string, SourceRange[]> {
  const spans = new Map<string, SourceRange[]>()
  for (const item of items) {
    if ((item.type !== 'video' && item.type !== 'audio') || !item.mediaId) continue
    const played = clipSourceSeconds(item, fps)
    // Merged with what earlier clips of the same media play, so one source has one list of ranges.
    spans.set(item.mediaId, mergeSourceRanges([...(spans.get(item.mediaId) ?? []), played]))
  }
  return spans
}

/** Undefined without sound, null where it can't be read. */
async function readLevel(
  mediaId: string,
  spans: readonly SourceRange[],
  signal: AbortSignal,
): Promise<LevelTrack | undefined | null> {
  try {
    const url = await resolveMediaUrl(mediaId)
    if (!url) return null
    // No levels become undefined, which keeps null for failures alone.
    return (await speechPorts.soundLevels(url, spans, signal)) ?? undefined
  } catch (error) {
    // Cancelling must not be logged as an unreadable source. The signal goes first, so its own
    // reason is thrown; abort errors from elsewhere pass on after it.
    signal.throwIfAborted()
    if (isAbortError(error)) throw error
    log.warn('The sound of a source could not be read for the review', { mediaId, error })
    return null
  }
}

/** As far as the shots were measured. */
function clippedShare(shots: readonly ShotRecord[], start: number, end: number): number | undefined {
  // Weighs shots by the seconds they share with the range. Shots 0–4 at 0.1 and 4–10 at 0.4, asked
  // for 2–6, give 2 s each and 0.25. Shots without an audio value are left out of both sums.
  const measured = shots.flatMap((shot) => {
    const seconds = Math.min(end, shot.end) - Math.max(start, shot.start)
    return seconds > 0 && shot.clipped.audio !== null ? [{ seconds, share: shot.clipped.audio }] : []
  })
  const total = measured.reduce((sum, { seconds }) => sum + seconds, 0)
  // Undefined where no measured shot overlaps, which is not the same as a share of 0.
  return total > 0 ? measured.reduce((sum, part) => sum + part.share * part.seconds, 0) / total : undefined
}
