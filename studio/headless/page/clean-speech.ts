/*
 * Loads a project into the shared stores, cuts filler words, pauses or both out of the chosen
 * clips, and answers the edited project with what was removed. Loading has to come first, because
 * the clips, the frame rate and the content end are then read from those stores. Fillers are cut
 * from the transcript's words, pauses from an analysis of the sound. The pause step works on the
 * pieces the filler step left, so the order of the two matters.
 */
import { ItemsStore } from '@/document/core/items-store'
import { contentEndFrame } from '@/document/core/open-timeline'
import { useTimelineStore } from '@/document/core/timeline-store'
import type { TimelineItem } from '@/document/records'
import type { SourceRange } from '@/storage/records'
import { computeClipSourceRanges } from '@/storage/workspace/transcripts'
import type { SpeechClip } from '@/text/captions/caption-items'
import { withCorrections } from '@/text/speech/corrections'
import { fillerSettings, findFillerRanges } from '@/text/speech/fillers'
import { removeFillerWordsFromItems, removeSilenceFromItems } from '@/text/speech/removal'
import { analyzeSilenceForItems } from '@/text/speech/silence'
import type { HarnessApi, MediaEntry } from '../records'
import { editedProject, loadHarnessProject } from './load-project'
import { RequestError } from './request-error'
import { requireCoveringTranscript, speechClips, transcriptOf } from './speech-clips'

/**
 * 1800 s are the 30 minutes that the refusal names; a sum of exactly 1800 still passes.
 */
const MOST_ANALYZED_SECONDS = 1800

/** Cuts pauses and filler words out of clips, as the editor does. */
export const cleanSpeech: HarnessApi['cleanSpeech'] = async ({ itemIds, pauses, fillers, ...input }) => {
  if (!pauses && !fillers) throw new RequestError('Ask for pauses, fillers or both.')
  const { project } = await loadHarnessProject(input)
  const clips = speechClips(itemIds)
  const { fps } = useTimelineStore.getState()
  // Taken before the first cut, as the store holds only the new length afterwards.
  const before = contentEndFrame()
  const removed = { fillers: 0, pauses: 0 }
  // The ids from before any cut tell pieces made by this call from clips that were already there.
  const earlierIds = new Set(ItemsStore.getState().items.map(({ id }) => id))
  if (fillers) {
    const ranges = fillerRangesByMedia(clips, input.media ?? [], fillers)
    // The removal changes the store itself; countOf throws when it was refused, so the pause step
    // doesn't start then.
    removed.fillers = countOf(removeFillerWordsFromItems(itemIds, ranges))
  }
  // The first cuts leave more pieces than the clips that were named.
  if (pauses) removed.pauses = await removePauses(piecesOf(clips, earlierIds), pauses, input.media ?? [])
  return {
    ok: true,
    project: editedProject(project),
    removed,
    seconds: { before: before / fps, after: contentEndFrame() / fps },
    itemIds: piecesOf(clips, earlierIds).map(({ id }) => id),
  }
}

function piecesOf(clips: readonly SpeechClip[], earlierIds: ReadonlySet<string>): TimelineItem[] {
  // A piece is a named clip itself or a new item of the same type and origin. If clip c1 has no
  // originId, a new item with originId c1 counts; if c2 already came from c1, its new pieces carry
  // c1 too, hence the fallback order. An older sibling from c1 is left out, because its id is
  // among the earlier ones.
  const isPiece = (item: TimelineItem) =>
    clips.some(
      (clip) =>
        item.id === clip.id ||
        (!earlierIds.has(item.id) && item.type === clip.type && item.originId === (clip.originId ?? clip.id)),
    )
  return ItemsStore.getState().items.filter(isPiece)
}

async function removePauses(
  clips: readonly TimelineItem[],
  { minSilenceMs, paddingMs }: { minSilenceMs: number; paddingMs: number },
  media: readonly MediaEntry[],
): Promise<number> {
  const { fps } = useTimelineStore.getState()
  // Each clip is measured by itself, so source seconds that two clips both play count twice
  // towards the limit.
  const seconds = clips
    .flatMap((clip) => computeClipSourceRanges([clip], fps))
    .reduce((sum, { start, end }) => sum + end - start, 0)
  if (seconds > MOST_ANALYZED_SECONDS) {
    throw new RequestError('Analyze less than 30 minutes of selected source audio at a time.')
  }
  const itemIds = clips.map(({ id }) => id)
  const { rangesByMediaId, failedMediaIds } = await analyzeSilenceForItems(
    itemIds,
    { minSilenceMs, paddingMs },
    {
      // Words are optional here: a medium without a transcript, or a segment without words, gives
      // an empty list and the analysis still runs.
      words: async (mediaId) =>
        transcriptOf(mediaId, media)?.segments.flatMap((segment) => segment.words ?? []) ?? [],
    },
  )
  // One medium that fails stops the pause cut for the others as well, before
  // removeSilenceFromItems is called.
  if (failedMediaIds.length > 0) {
    throw new RequestError(
      'Some selected audio could not be analyzed. Relink or check those clips before retrying; no clips were changed.',
    )
  }
  return countOf(removeSilenceFromItems(itemIds, rangesByMediaId))
}

/**
 * Turns a removal's answer into its number of cut ranges. A refusal with a track is about a lock;
 * one without is about linked sound that has no room.
 */
function countOf(removal: ReturnType<typeof removeSilenceFromItems>): number {
  if (removal.ok) return removal.removedRangeCount
  throw new RequestError(
    removal.track === undefined
      ? 'Other clips are in the way of sound that is linked with these clips.'
      : `Unlock track "${removal.track}" first: it holds clips that this edit would change.`,
  )
}

function fillerRangesByMedia(
  clips: readonly SpeechClip[],
  media: readonly MediaEntry[],
  preset: string,
): Record<string, SourceRange[]> {
  const settings = fillerSettings(preset)
  const mediaIds = [...new Set(clips.map((clip) => clip.mediaId))]
  return Object.fromEntries(
    mediaIds.map((mediaId) => {
      // The transcript has to cover all chosen clips of this medium, so they are handed over
      // together.
      const transcript = requireCoveringTranscript(
        mediaId,
        clips.filter((clip) => clip.mediaId === mediaId),
        media,
      )
      // A transcript without a language is let through. The prefix test accepts “en” as well as
      // “en-US”.
      if (transcript.language && !transcript.language.toLowerCase().startsWith('en')) {
        throw new RequestError('The filler vocabulary is English-only; cut other languages from their words.')
      }
      // Corrections go in before the search, so fillers are sought in the corrected words.
      return [mediaId, findFillerRanges(withCorrections(transcript), settings)]
    }),
  )
}
