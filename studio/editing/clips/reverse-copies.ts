import type { ItemPatch } from '@/document/core/item-patch'
import type { TimelineItem } from '@/document/records'

/** Takes away all that a reversed video knows of the copies made for it. */
export const NO_REVERSE_COPY = {
  reverseConformSrc: undefined,
  reverseConformPath: undefined,
  reverseConformKey: undefined,
  reverseConformPreviewSrc: undefined,
  reverseConformPreviewPath: undefined,
  reverseConformPreviewKey: undefined,
  reverseConformPreviewUsesProxy: undefined,
  reverseConformPreviewIsSourceLevel: undefined,
  reverseConformPreviewSourceDuration: undefined,
  reverseConformPreviewFps: undefined,
  reverseConformStatus: undefined,
  reverseConformLocalStart: undefined,
} satisfies ItemPatch

/** Once a clip plays other source, only a copy of the whole source still fits it. */
export function dropOutdatedReverseCopy(item: TimelineItem): ItemPatch {
  if (!item.reverseConformPreviewIsSourceLevel) return NO_REVERSE_COPY
  return {
    reverseConformSrc: undefined,
    reverseConformPath: undefined,
    reverseConformKey: undefined,
    reverseConformLocalStart: undefined,
  }
}
