/*
 * Plays a short sound for the frame under a scrubbing pointer. hearFrame notes the newest frame
 * and runs one loop at a time, which has playGrain find the source, decode a window of it and play
 * it. latestFrame links them: it gives the loop its next frame, tells playGrain that its own is
 * out of date, and is cleared by endScrubSound.
 */
import { getDecodedAudioWindow } from '@/audio/decode/preview-audio'
import { volumeGain } from '@/audio/gains'
import { createScrubPlayer, pickScrubSource, type ScrubPlayer } from '@/audio/playback/scrub-player'
import { createLogger } from '@/base/logger'
import { CompositionsStore } from '@/document/core/compositions-store'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { PlaybackStore } from '@/document/core/playback-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import { getMediaMetadataById } from '@/storage/library/media-lookup'
import { resolveMediaUrl } from '@/storage/library/media-urls'

const log = createLogger('ScrubSound')

/** Made once: an audio context is slow to start. */
let player: ScrubPlayer | null = null

let latestFrame: number | null = null
let isHearing = false

/** A short grain of what sounds at the frame. While one is read the newest frame waits, and one that comes late is dropped. */
export async function hearFrame(frame: number): Promise<void> {
  // Noted before the check below, so that a loop that is already running picks it up.
  latestFrame = frame
  if (isHearing) return
  isHearing = true
  let heard: number | null = null
  while (latestFrame !== null && latestFrame !== heard) {
    heard = latestFrame
    if (PlaybackStore.getState().muted) break
    // A failure is caught for each frame; otherwise isHearing would stay true and no later frame
    // would be heard.
    await playGrain(heard).catch((error) => log.debug('No sound for the scrubbed frame', error))
  }
  isHearing = false
}

export function endScrubSound(): void {
  // Ends the loop after the current read, and keeps a grain that is still being decoded from
  // playing.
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
    KeyframesStore.getState().keyframes,
  )
  const mediaId = source?.item.mediaId
  const url = mediaId && (await resolveMediaUrl(mediaId))
  // Silence is a normal outcome: nothing may sound at the frame, or its media may have no address.
  if (!source || !mediaId || !url) return
  const { timeSeconds, lengthSeconds, gain } = source
  // All frames of a second share one window.
  const targetTimeSeconds = Math.floor(timeSeconds)
  const { buffer, startTime } = await getDecodedAudioWindow(mediaId, url, { targetTimeSeconds })
  // The pointer may have moved on, or let go, while the window was read.
  if (latestFrame !== frame) return
  player ??= createScrubPlayer()
  await player.scrub({
    buffer,
    sliceStartTimeSeconds: startTime,
    timeSeconds,
    lengthSeconds,
    gain: gain * volumeGain(PlaybackStore.getState().masterBusDb),
  })
}
