import { useTimelineStore } from '@/document/core/timeline-store'
import type { TimelineItem } from '@/document/records'
import { playedSource } from '@/editing/clips/time-lanes'
import type { SourceRange } from '@/storage/records'
import { isSpeechClip } from '@/text/captions/caption-items'
import { analyzeSilenceForItems, DEFAULT_SILENCE_REMOVAL_SETTINGS } from '@/text/speech/silence'

/** Source seconds in which a clip's voice is heard; undefined where its sound cannot be read. */
export async function measureVoicedRanges(
  clip: TimelineItem,
  signal: AbortSignal,
): Promise<SourceRange[] | undefined> {
  if (!isSpeechClip(clip)) return undefined
  const { fps } = useTimelineStore.getState()
  const { rangesByMediaId, failedMediaIds } = await analyzeSilenceForItems(
    [clip.id],
    DEFAULT_SILENCE_REMOVAL_SETTINGS,
    { signal },
  )
  if (failedMediaIds.length > 0) return undefined
  const played = playedSource(clip, fps)
  const sourceFps = clip.sourceFps ?? fps
  const voiced: SourceRange[] = []
  let start = played.start / sourceFps
  const quiet = (rangesByMediaId[clip.mediaId] ?? []).toSorted((a, b) => a.start - b.start)
  for (const pause of quiet) {
    if (pause.start > start) voiced.push({ start, end: pause.start })
    start = Math.max(start, pause.end)
  }
  const end = played.end / sourceFps
  return end > start ? [...voiced, { start, end }] : voiced
}
