/*
 * Lets go of what was derived from media, at different depths. Leaving a project or resetting
 * clears what is held in memory, while deleteDerivedMedia also ends a running decode and removes
 * the stored results. Both ways for single media go through releaseMedium.
 */
import { filmstripService } from '@/media/filmstrip/filmstrip-service'
import { gifFrameCache } from '@/media/frames/animated-images'
import { releasePredecodedBitmaps } from '@/media/frames/predecoded-frames'
import { reverseConformService } from '@/media/reverse/reverse-conform-service'
import { waveformService } from '@/media/waveform/waveform-service'
import { mediaBlobUrls } from '@/storage/library/media-urls'
import type { MediaMetadata } from '@/storage/records'
import { deleteKeptMeasures } from '@/storage/workspace/kept-measures'
import { deleteDecodedPreviewAudio } from '@/storage/workspace/preview-audio-records'
import { releaseMediaHits } from '../analysis/heard-sound'
import { storedAudioEnvelopes } from '../analysis/stored-envelopes'
import { cancelSoundDecode } from './decoded-sound'
import { deletePreviewAudioConform, releasePreviewAudio, resetPreviewAudio } from './preview-audio'

/** Drops decoded sound and pictures of a project that is left. */
export function releaseMediaCaches(mediaIds: readonly string[]): void {
  gifFrameCache.release(mediaIds)
  for (const mediaId of mediaIds) releaseMedium(mediaId)
}

export function resetMediaCaches(): void {
  resetPreviewAudio()
  releasePredecodedBitmaps()
}

/** Removes what was made of a medium that goes or whose file is another one now. */
export async function deleteDerivedMedia(
  media: MediaMetadata,
  options: { clearMetadata?: boolean } = {},
): Promise<void> {
  const { id } = media
  releaseMedium(id)
  // The decode has to end before the removals start, or it could store new bins behind them.
  await cancelSoundDecode(id)
  // One failed removal does not keep the others from finishing; the first failure in list order is
  // thrown afterwards.
  const removals = await Promise.allSettled([
    deleteDecodedPreviewAudio(id),
    deletePreviewAudioConform(media, options),
    storedAudioEnvelopes.clear(id),
    deleteKeptMeasures(id),
    waveformService.clearMedia(id),
    filmstripService.clearMedia(id),
    gifFrameCache.clearMedia(id),
    reverseConformService.clearMedia(id),
  ])
  const failed = removals.find((removal) => removal.status === 'rejected')
  if (failed) throw failed.reason
}

function releaseMedium(mediaId: string): void {
  releasePreviewAudio(mediaId)
  releaseMediaHits(mediaId)
  // Bitmaps are released by address, so this must run while the medium's address is still
  // registered. Undefined must not get through: without an argument the same call serves
  // resetMediaCaches.
  const url = mediaBlobUrls.get(mediaId)
  if (url) releasePredecodedBitmaps(url)
}
