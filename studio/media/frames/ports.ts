import { missingPort } from '@/base/missing-port'
import type { MediaAlphaSettings } from '@/document/records'

/** What drawing media needs of the media library; filled when a page or an export's worker starts. */
export const framePorts: {
  /** Null unless the medium has one that is ready. */
  resolveProxyUrl(mediaId: string): string | null
  /** How its alpha is meant, where somebody said so. */
  mediaAlpha(mediaId: string): MediaAlphaSettings | undefined
} = { resolveProxyUrl: () => null, mediaAlpha: missingPort('mediaAlpha') }
