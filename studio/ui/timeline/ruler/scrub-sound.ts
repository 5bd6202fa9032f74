import { getDecodedAudioWindow } from '@/audio/decode/preview-audio'
import { volumeGain } from '@/audio/gains'
import { createScrubPlayer, pickScrubSource, type ScrubPlayer } from '@/audio/playback/scrub-player'
import { createLogger } from '@/base/logger'
import { CompositionsStore } from '@/document/core/compositions-store'
import { ItemsStore } from '@/document/core/items-store'
import { PlaybackStore } from '@/document/core/playback-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import { getMediaMetadataById } from '@/storage/library/media-lookup'
import { resolveMediaUrl } from '@/storage/library/media-urls'

const log = createLogger('ScrubSound')

/** Made once: an audio context is slow to start. */
let player: ScrubPlayer | null = null
let latestFrame: number | null = null

/** A short grain of what sounds at the frame; one that comes late is dropped. */
export function hearFrame(frame: number): void {
  latestFrame = frame
  if (!PlaybackStore.getState().muted) {
    playGrain(frame).catch((error) => log.debug('No sound for the scrubbed frame', error))
  }
}

export function endScrubSound(): void {
  latestFrame = null
  player?.stop()
}

async function playGrain(frame: number): Promise<void> {
  const { items, tracks } = ItemsStore.getState()
  const source = pickScrubSource(
    frame,
    items,
    tracks,
    useTimelineStore.getState().fps,
    ({ mediaId }) => getMediaMetadataById(mediaId)?.duration ?? 0,
    CompositionsStore.getState().getComposition,
  )
  const mediaId = source?.item.mediaId
  const url = mediaId && (await resolveMediaUrl(mediaId))
  if (!source || !mediaId || !url) return
  const { timeSeconds, gain } = source
  const { buffer, startTime } = await getDecodedAudioWindow(mediaId, url, { targetTimeSeconds: timeSeconds })
  if (latestFrame !== frame) return
  player ??= createScrubPlayer()
  await player.scrub({
    buffer,
    sliceStartTimeSeconds: startTime,
    timeSeconds,
    gain: gain * volumeGain(PlaybackStore.getState().masterBusDb),
  })
}
