/*
 * Writes picture descriptions to two places: the stored AI output of a medium first, then the
 * `aiCaptions` of its record. Older stored fields are read beforehand and merged, since the output
 * is saved as a whole. The guard is checked before the reading and again before the record is
 * changed.
 */
import { withoutGaps } from '@quobrix/agent-core/plain-data'
import type { EditGuard } from '@/base/abort-guard'
import { createLogger } from '@/base/logger'
import type { MediaCaption, MediaMetadata, VisualCaptions } from '../records'
import { isScopeError } from '../session'
import { readAiOutput } from '../workspace/ai-outputs'
import { updateMedia } from '../workspace/media-records'
import { saveCaptions } from '../workspace/visual-captions'

/** Who describes pictures, unless it is told otherwise. */
export const PICTURE_DESCRIBER = { service: 'lfm-captioning', model: 'lfm-2.5-vl' }

const log = createLogger('MediaLibraryService')

/** Saves the descriptions of a medium's pictures and mirrors them into its record; what is not given stays. */
export async function updateMediaCaptions(
  mediaId: string,
  captions: MediaCaption[],
  options: Partial<Omit<VisualCaptions, 'captions'>> & {
    service?: string
    model?: string
    guard?: EditGuard
  } = {},
): Promise<MediaMetadata> {
  const { service, model, guard, ...given } = options
  guard?.assertCurrent()
  // An output that cannot be read counts as none, but a scope error has to stop the work.
  const stored = await readAiOutput<VisualCaptions>(mediaId, 'captions').catch((error) => {
    if (isScopeError(error)) throw error
    return null
  })
  // Later spreads win: stored fields, then those given now, then the new captions.
  const data: VisualCaptions = {
    ...keptFields(stored?.data, given.analysisRevision !== undefined),
    ...withoutGaps(given),
    captions,
  }
  // The interval may stand only in the parameters of the stored output; it is taken from there
  // when neither source above has it.
  const storedInterval = stored?.params.sampleIntervalSec
  if (data.sampleIntervalSec === undefined && typeof storedInterval === 'number') {
    data.sampleIntervalSec = storedInterval
  }
  try {
    await saveCaptions(mediaId, data, {
      service: service ?? stored?.service ?? PICTURE_DESCRIBER.service,
      model: model ?? stored?.model ?? PICTURE_DESCRIBER.model,
      guard,
    })
  } catch (error) {
    // Under a guard any failure ends here and the record stays as it was. Without one, only a
    // scope error does.
    if (guard || isScopeError(error)) throw error
    log.warn(`Failed to persist captions for ${mediaId}; metadata mirror will still update`, error)
  }
  guard?.assertCurrent()
  return updateMedia(mediaId, { aiCaptions: captions }, guard)
}

/** A new analysis brings vectors of its own. */
function keptFields(
  stored: VisualCaptions | undefined,
  isNewAnalysis: boolean,
): Partial<Omit<VisualCaptions, 'captions'>> {
  if (!stored) return {}
  // With stored interval 2, a hash and vectors, a call without `analysisRevision` keeps all three;
  // a call with one keeps just the interval and the hash.
  const { captions: _, sampleIntervalSec, contentHash, ...ofAnalysis } = stored
  return withoutGaps({ sampleIntervalSec, contentHash, ...(!isNewAnalysis && ofAnalysis) })
}
