/*
 * Declares the calls that media import and clean-up make into other parts of the program, and
 * holds them in one shared object whose functions can be replaced. Apart from the two entries made
 * by `missingPort`, the defaults let callers carry on without the feature behind them. Callers
 * should read a port from the object when they call it, since a reference taken earlier stays with
 * the default.
 */
import type { Reason } from '@quobrix/desktop-bridge/reason'
import type { ModelSummary } from '@/assets/records'
import { missingPort } from '@/base/missing-port'
import type { ImportedFontRecord } from '@/document/records'
import type { AlphaInterpretation, MediaMetadata, SourceColor } from './records'

/** What import reads of a probed file. */
export interface ProbedMedia {
  /**
   * Only `type` is certain. Duration, size, fps, codec and bitrate may be absent here, while
   * `MediaMetadata` requires them, so whoever builds a record from this has to fill the gaps.
   */
  type: 'video' | 'audio' | 'image'
  duration?: number
  width?: number
  height?: number
  fps?: number
  codec?: string
  bitrate?: number
  audioCodec?: string
  audioCodecSupported?: boolean
  videoCodecSupported?: boolean
  sourceColor?: SourceColor | null
  alphaInterpretation?: AlphaInterpretation
  alphaMatteColor?: string
  keyframeTimestamps?: number[]
  gopInterval?: number
}

/** What a font file tells of its face. */
export type ReadFont = Omit<ImportedFontRecord, 'sha256' | 'size' | 'fileName' | 'importedAt'>

/**
 * Check `ok` first: `face` exists only on success, `code` and the reason only on failure. An
 * unusable font is thus an ordinary answer, not a rejection.
 */
export type FontReading =
  | { ok: true; face: ReadFont }
  | ({ ok: false; code: 'not_a_font' | 'collection' | 'malformed' | 'restricted' } & Reason)

interface LibraryPorts {
  /** As the open project's library holds it, which itself rests on the addresses of media. */
  listedMedia(mediaId: string): MediaMetadata | undefined
  processMedia(
    file: Blob,
    mimeType: string,
    options?: {
      generateThumbnail?: boolean
      fastMetadata?: boolean
      thumbnailMaxSize?: number
      thumbnailQuality?: number
      thumbnailTimestamp?: number
    },
  ): Promise<{ metadata: ProbedMedia; thumbnail?: Blob }>
  generateThumbnail(
    file: File,
    options?: { maxSize?: number; quality?: number; atSeconds?: number },
  ): Promise<Blob | null>
  renderLottieThumbnail(src: string, width: number, height: number): Promise<Blob | null>
  proxyService: {
    canGenerateProxy(mimeType: string): boolean
    setProxyKey(mediaId: string, key: string): void
    clearProxyKey(mediaId: string): void
    loadExistingProxies(mediaIds: string[]): Promise<void>
    /**
     * Returns nothing to await, so a caller learns neither the end nor a failure from it. The
     * source may be a function, which lets the file be fetched later and may yield null.
     */
    generateProxy(
      mediaId: string,
      source: { kind: 'opfs'; path: string; mimeType: string } | (() => Promise<File | null>),
      width: number,
      height: number,
      key: string,
      options?: { priority: 'user' | 'background' },
    ): void
    beginTogether(begin: () => void): void
    deleteProxy(mediaId: string, key?: string): Promise<void>
  }
  cancelMediaJobs(): void
  loadDecodedPreviewAudio(mediaId: string, source: Blob | string): Promise<unknown>
  startBackgroundAudioConform(mediaId: string, source: Blob | string): Promise<void>
  deleteDerivedMedia(media: MediaMetadata, options?: { clearMetadata?: boolean }): Promise<void>
  readFontFile(bytes: ArrayBuffer): Promise<FontReading>
  registerFontFace(font: ImportedFontRecord, bytes: ArrayBuffer): Promise<void>
  renderModelThumbnail(glb: Uint8Array, bounds: ModelSummary['bounds']): Promise<Blob | null>
}

/** What import and clean-up need of later folders; filled at the page's start. */
export const libraryPorts: LibraryPorts = {
  listedMedia: () => undefined,
  processMedia: missingPort('processMedia'),
  generateThumbnail: async () => null,
  renderLottieThumbnail: async () => null,
  proxyService: {
    canGenerateProxy: () => false,
    setProxyKey: () => {},
    clearProxyKey: () => {},
    loadExistingProxies: async () => {},
    generateProxy: () => {},
    // Must still call back, or whatever the caller begins inside would be lost.
    beginTogether: (begin) => begin(),
    deleteProxy: async () => {},
  },
  cancelMediaJobs: () => {},
  loadDecodedPreviewAudio: async () => null,
  startBackgroundAudioConform: async () => {},
  deleteDerivedMedia: async () => {},
  readFontFile: missingPort('readFontFile'),
  registerFontFace: async () => {},
  renderModelThumbnail: async () => null,
}
