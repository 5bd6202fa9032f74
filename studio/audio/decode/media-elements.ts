/*
 * Decodes ahead the places where newly dropped clips start. prewarmDroppedAudio picks the distinct
 * places and starts one background task for each, without waiting for them. Media whose codec
 * needs a custom decoder also get a conformed copy afterwards.
 */
import { createLogger } from '@/base/logger'
import type { TimelineItem } from '@/document/records'
import { needsCustomAudioDecoder } from '@/storage/library/audio-codecs'
import { getMediaIdByUrl } from '@/storage/library/media-urls'
import { audioCodecOf } from '@/storage/library/post-import'
import type { MediaMetadata } from '@/storage/records'
import { getDecodedAudioWindow, startBackgroundAudioConform } from './preview-audio'

const READY_SECONDS = 2
const LONGEST_WAIT_MS = 10_000
const DEFAULT_FPS = 30
/** Thousands at once would keep waiting the sound that is played first. */
const MOST_WARMED = 16

const log = createLogger('DroppedAudio')

/** Makes the sound of an address ready to start at a time. */
async function warmMediaElementAt(source: string, seconds: number): Promise<void> {
  // An address that belongs to no known medium serves as its own id.
  await getDecodedAudioWindow(getMediaIdByUrl(source) ?? source, source, {
    targetTimeSeconds: seconds,
    minReadySeconds: READY_SECONDS,
    waitTimeoutMs: LONGEST_WAIT_MS,
  })
}

/** The sound of clips that were just dropped is ready when they are played. */
export function prewarmDroppedAudio(media: readonly MediaMetadata[], items: readonly TimelineItem[]): void {
  const mediaById = new Map(media.map((entry) => [entry.id, entry]))
  const warmed = new Set<string>()
  for (const item of items) {
    const source = item.type === 'video' || item.type === 'audio' ? item.src : undefined
    const entry = item.mediaId && mediaById.get(item.mediaId)
    if (!source || !entry || !audioCodecOf(entry)) continue
    const seconds = startSeconds(item, entry)
    // Clips of one source that start within the same rounded millisecond share one warming: 1.0001
    // and 1.0004 both give 1.000.
    const key = `${entry.id}|${source}|${seconds.toFixed(3)}`
    if (warmed.has(key)) continue
    // Repeats do not count towards the limit; the 17th distinct place ends the loop.
    if (warmed.size === MOST_WARMED) return
    warmed.add(key)
    void warmDropped(entry, source, seconds)
  }
}

async function warmDropped(media: MediaMetadata, source: string, seconds: number): Promise<void> {
  const { id: mediaId } = media
  try {
    await warmMediaElementAt(source, seconds)
  } catch (error) {
    log.warn('Failed to prewarm dropped audio', { mediaId, error })
  }
  // Reached even when the warming failed, since the copy does not depend on it.
  if (!needsCustomAudioDecoder(audioCodecOf(media))) return
  try {
    await startBackgroundAudioConform(mediaId, source)
  } catch (error) {
    log.warn('Failed to start background conform for dropped custom audio', { mediaId, error })
  }
}

function startSeconds(item: TimelineItem, media: MediaMetadata): number {
  // A missing item rate falls back to that of the medium, and a missing or zero one there to 30.
  // The floor of 1 prevents a division by zero.
  const fps = Math.max(1, item.sourceFps ?? (media.fps || DEFAULT_FPS))
  // Frames of the source become seconds: 45 frames at 30 fps give 1.5.
  return Math.max(0, (item.sourceStart ?? item.trimStart ?? 0) / fps)
}
