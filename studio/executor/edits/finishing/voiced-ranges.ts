import { useTimelineStore } from '@/document/core/timeline-store'
import type { AudioDucking, TimelineItem } from '@/document/records'
import { wholeSource } from '@/editing/clips/time-lanes'
import type { SourceRange } from '@/storage/records'
import { isSpeechClip } from '@/text/captions/caption-items'
import { analyzeSilence, DEFAULT_SILENCE_REMOVAL_SETTINGS } from '@/text/speech/silence'

type MeasuredVoice = Pick<AudioDucking, 'voicedRanges' | 'hearsWholeSource'>

/**
 * When somebody speaks in the media of clips, by media id. The whole source counts, as trims may bring more of it.
 * Media that cannot be read or hold no voice are missing.
 */
export async function measureVoices(
  clips: readonly TimelineItem[],
  signal: AbortSignal,
): Promise<ReadonlyMap<string, MeasuredVoice>> {
  const { fps } = useTimelineStore.getState()
  const lengths = new Map<string, number>()
  for (const clip of clips.filter(isSpeechClip)) {
    const seconds = wholeSource(clip, fps).end / (clip.sourceFps ?? fps)
    lengths.set(clip.mediaId, Math.max(seconds, lengths.get(clip.mediaId) ?? 0))
  }
  const { rangesByMediaId, analyzedMediaIds } = await analyzeSilence(
    Array.from(lengths, ([mediaId, end]) => ({ mediaId, spans: [{ start: 0, end }] })),
    { ...DEFAULT_SILENCE_REMOVAL_SETTINGS, paddingStartMs: 0, paddingEndMs: 0 },
    { signal },
  )
  const voices = analyzedMediaIds.map((mediaId): [string, MeasuredVoice] => {
    const voicedRanges = rangesBetween(rangesByMediaId[mediaId] ?? [], lengths.get(mediaId)!)
    return [mediaId, { voicedRanges, hearsWholeSource: true }]
  })
  return new Map(voices.filter(([, { voicedRanges }]) => voicedRanges!.length > 0))
}

/** Answers how clips whose voice is not yet measured follow it; null where there are none. */
export async function renewVoices(
  items: readonly TimelineItem[],
  signal: AbortSignal,
): Promise<((item: TimelineItem) => TimelineItem) | null> {
  const unmeasured = items.filter(isUnmeasuredVoice)
  if (unmeasured.length === 0) return null
  const voices = await measureVoices(unmeasured, signal)
  if (voices.size === 0) return null
  return (item) => {
    const voice = isUnmeasuredVoice(item) ? voices.get(item.mediaId ?? '') : undefined
    return voice ? ({ ...item, audioDucking: { ...item.audioDucking, ...voice } } as TimelineItem) : item
  }
}

/** Older projects know only what a clip played when it began to lower other sound; of a new medium nothing is known. */
export function isUnmeasuredVoice({ audioDucking }: TimelineItem): boolean {
  return audioDucking?.voicedRanges !== undefined && !audioDucking.hearsWholeSource
}

/** What lies between pauses from the start to an end, and a little of these beside it. */
function rangesBetween(pauses: readonly SourceRange[], end: number): SourceRange[] {
  const { minAudioMs, paddingStartMs, paddingEndMs } = DEFAULT_SILENCE_REMOVAL_SETTINGS
  const inOrder = [...pauses.toSorted((a, b) => a.start - b.start), { start: end, end }]
  return inOrder
    .map((pause, at) => ({ start: inOrder[at - 1]?.end ?? 0, end: pause.start }))
    .filter((voice) => voice.end - voice.start >= minAudioMs / 1000)
    .map((voice) => ({
      start: Math.max(0, voice.start - paddingEndMs / 1000),
      end: Math.min(end, voice.end + paddingStartMs / 1000),
    }))
}
