import type { ModelSummary } from '@/assets/records'
import type { TimelineItem } from '@/document/records'
import { getMediaMetadataById } from '@/storage/library/media-lookup'
import { modelMediaIdOf } from './layer-lookups'

/** Of the model that the layer shows, out of the library; it stands apart, as workers have no library. */
export function modelSummaryOf(item: TimelineItem): ModelSummary | undefined {
  return getMediaMetadataById(modelMediaIdOf(item))?.model
}
