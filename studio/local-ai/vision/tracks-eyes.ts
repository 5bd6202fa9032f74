import { newReason, TextError } from '@/base/text-error'
import type { EyeContactRecord } from '@/document/records'
import { landmarkJob } from '@/document/values/landmarks'
import type { FindEyesRequest } from '@/executor/core/ports'
import { eyeSamplesFromFaces } from '@/render/layers/eye-samples'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { awaitAppleVisionResult } from './apple-vision'
import { rangeSeconds, shownRangeOf } from './tracks-range'

/** Where the eyes of the largest face are, in each frame that Apple Vision read. */
export async function findEyes({ clip, fps, settings, signal }: FindEyesRequest): Promise<EyeContactRecord> {
  const range = shownRangeOf(clip, fps)
  const { mediaId, sourceFps } = range
  const media = MediaLibraryStore.getState().mediaById[mediaId]
  if (!media?.width || !media.height) throw new TextError(newReason('errors.pictureSize'))
  const job = landmarkJob('faces', mediaId, rangeSeconds(range), sourceFps)
  const reading = await awaitAppleVisionResult(job, signal)
  const samples = eyeSamplesFromFaces(reading?.frames ?? [], media.width, media.height)
  if (!samples.some(({ eyes }) => eyes)) throw new TextError(newReason('errors.trackNoEyes'))
  return { sourceWidth: media.width, sourceHeight: media.height, samples, ...settings }
}
