import { useTimelineStore } from '@/document/core/timeline-store'
import type { TimelineItem } from '@/document/records'
import { wholeSource } from '@/editing/clips/time-lanes'
import type { SourceRange } from '@/storage/records'
import { isSpeechClip } from '@/text/captions/caption-items'
import { analyzeSilenceForItems, DEFAULT_SILENCE_REMOVAL_SETTINGS } from '@/text/speech/silence'

/** Seconds in which the whole source of a clip is voiced, as trims may bring more of it; undefined where it cannot be read. */
export async function measureVoicedRanges(
  clip: TimelineItem,
  signal: AbortSignal,
): Promise<SourceRange[] | undefined> {
  if (!isSpeechClip(clip)) return undefined
  const { fps } = useTimelineStore.getState()
  const { rangesByMediaId, failedMediaIds } = await analyzeSilenceForItems(
    [clip.id],
    DEFAULT_SILENCE_REMOVAL_SETTINGS,
    { signal, wholeSource: true },
  )
  if (failedMediaIds.length > 0) return undefined
  const whole = wholeSource(clip, fps)
  const sourceFps = clip.sourceFps ?? fps
  const voiced: SourceRange[] = []
  let start = whole.start / sourceFps
  const quiet = (rangesByMediaId[clip.mediaId] ?? []).toSorted((a, b) => a.start - b.start)
  for (const pause of quiet) {
    if (pause.start > start) voiced.push({ start, end: pause.start })
    start = Math.max(start, pause.end)
  }
  const end = whole.end / sourceFps
  return end > start ? [...voiced, { start, end }] : voiced
}
