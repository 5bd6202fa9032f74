/*
 * Describes what the media library holds for one project and what can be done with it. The data in
 * LibraryState and the calls in LibraryActions join with the open project's id and the loading
 * flag into MediaLibrary, which the store implements. EMPTY_LIBRARY gives a start value for each
 * data field, so spreading it into the store wipes one project's state in a single change. An
 * ImportRun travels beside the store: it carries what several import calls share until they are
 * reported together.
 */
import type { Reason } from '@quobrix/desktop-bridge/reason'
import type { Attribution } from '@quobrix/desktop-bridge/toolbelt'
import type { EditGuard } from '@/base/abort-guard'
import type { BrokenMediaRecord, ImportedMedia, MediaMetadata } from '../records'
import type { RecoveredFile } from './find-lost-files'
import type { ImportBatch, ImportOutcome } from './import-batch'
import type { MediaHealth } from './media-health'
import type { RelinkOptions } from './relink-media'

export type ProxyStatus = 'idle' | 'generating' | 'ready' | 'error'
export type TranscriptStatus = 'idle' | 'queued' | 'transcribing' | 'ready' | 'error'

/**
 * A clip together with the medium it has lost. The entry goes when the clip is relinked or
 * removed, or when a check finds the medium's file again.
 */
interface OrphanedClip {
  itemId: string
  mediaId: string
}

/**
 * Keyed by media id. A medium without an entry reads as undefined, and changes put a new object in
 * place of the old one.
 */
type ByMedia<Value> = Readonly<Record<string, Value>>

export interface LibraryState {
  /** Newest first. */
  mediaItems: MediaMetadata[]
  /** The same records. */
  mediaById: ByMedia<MediaMetadata>
  selectedMediaIds: string[]
  selectedCompositionIds: string[]
  /**
   * Why loading or deleting failed. Both clear it when they begin.
   */
  error: Reason | null

  proxyStatus: ByMedia<ProxyStatus>
  proxyProgress: ByMedia<number>
  interpolationStatus: ByMedia<string>
  interpolationProgress: ByMedia<number>
  interpolationStage: ByMedia<string>
  interpolationEtaSeconds: ByMedia<number>
  upscaleStatus: ByMedia<string>
  upscaleProgress: ByMedia<number>
  upscaleStage: ByMedia<string>
  upscaleEtaSeconds: ByMedia<number>
  transcriptStatus: ByMedia<TranscriptStatus>
  /** From 0 to 1. */
  transcriptProgress: ByMedia<{ stage: string; progress: number }>
  taggingMediaIds: ReadonlySet<string>
  /**
   * Null while no run is on; `completed` is capped at `total`.
   */
  analysisProgress: { completed: number; total: number } | null
  /**
   * Can turn true only during a run; beginning or ending a run resets it.
   */
  isAnalysisCancelRequested: boolean

  /**
   * The keys of `brokenMediaInfo`. markMediaHealth writes both together, so change them through
   * it.
   */
  brokenMediaIds: string[]
  brokenMediaInfo: ByMedia<BrokenMediaRecord>
  /**
   * An id leaves when its file is found again, so a dismissal does not outlast the loss it was
   * meant for.
   */
  dismissedMissingMediaIds: string[]
  orphanedClips: OrphanedClip[]
  showMissingMediaDialog: boolean
  showOrphanedClipsDialog: boolean
  /** From the opening of a project until its files have been looked at, and during every later look. */
  isScanningMediaHealth: boolean
}

/** Imports of files that were picked together. */
export interface ImportRun {
  /** What the library held before. */
  listedIds: ReadonlySet<string>
  /**
   * One object for all imports of the run, handed to importInOrder each time.
   */
  batch: ImportBatch
  outcomes: ImportOutcome[]
}

interface LibraryActions {
  /**
   * Empties the library but reads nothing; loadMediaItems has to follow.
   */
  setCurrentProject(projectId: string | null): void
  /** `ahead`: records of it that were read just now. */
  loadMediaItems(ahead?: Promise<readonly MediaMetadata[]>): Promise<void>
  prependMediaItem(media: MediaMetadata): void
  /** List and look-up in one change. */
  replaceMediaItems(items: MediaMetadata[]): void
  clearSelection(): void

  /** The first is the file's, the others those of its layers. May throw. */
  importMediaFromFile(
    file: File,
    options?: { attribution?: Attribution; batch?: ImportBatch },
  ): Promise<ImportedMedia[]>
  /**
   * Rejects when no project is open. With a `run` the outcomes are only gathered there, and the
   * caller reports them with reportImports.
   */
  importHandles(handles: readonly FileSystemFileHandle[], run?: ImportRun): Promise<ImportedMedia[]>
  /** For files dropped on the timeline: media that the library has already are placed too. */
  importHandlesForPlacement(
    handles: readonly FileSystemFileHandle[],
    run?: ImportRun,
  ): Promise<ImportedMedia[]>
  /**
   * Rejects when deleting fails, after the media are back in the list.
   */
  deleteMedia(mediaId: string): Promise<void>
  deleteMediaBatch(mediaIds: readonly string[]): Promise<void>

  /**
   * A failure ends in a notice and false, not in a rejection.
   */
  relinkMedia(mediaId: string, handle: FileSystemFileHandle, options?: RelinkOptions): Promise<boolean>
  /** Takes nothing but the very file that the medium had. Throws a `TextError`. */
  relinkSameFile(mediaId: string, handle: FileSystemFileHandle, guard: EditGuard): Promise<MediaMetadata>
  relinkMediaBatch(
    pairs: readonly RecoveredFile[],
    options?: RelinkOptions,
  ): Promise<{ success: string[]; failed: string[] }>
  scanMediaHealth(): Promise<void>
  /**
   * A check without `broken` means that the file is there. Media that no check names keep their
   * state.
   */
  markMediaHealth(checks: readonly MediaHealth[]): void
  markMediaBroken(mediaId: string, info: BrokenMediaRecord): void
  markMediaHealthy(mediaId: string): void
  dismissMissingMediaWarnings(mediaIds: readonly string[]): void
  openMissingMediaDialog(): void
  closeMissingMediaDialog(): void

  setOrphanedClips(clips: OrphanedClip[]): void
  clearOrphanedClips(): void
  relinkOrphanedClip(itemId: string, mediaId: string): Promise<boolean>
  removeOrphanedClips(itemIds: readonly string[]): void
  openOrphanedClipsDialog(): void
  closeOrphanedClipsDialog(): void

  setProxyStatus(mediaId: string, status: ProxyStatus): void
  clearProxyStatus(mediaId: string): void
  setTranscriptStatus(mediaId: string, status: TranscriptStatus): void
  clearTranscriptProgress(mediaId: string): void
  beginAnalysisRun(count: number): void
  incrementAnalysisCompleted(count: number): void
  endAnalysisRun(): void
  requestAnalysisCancel(): void
  showNotification(notice: { type: 'success' | 'info' | 'warning' | 'error'; message: string }): void
}

/**
 * The two fields here are not part of EMPTY_LIBRARY, so whoever resets the library has to set them
 * as well.
 */
export type MediaLibrary = LibraryState & {
  currentProjectId: string | null
  isLoading: boolean
} & LibraryActions

/** Nothing of one project stays when another opens. */
export const EMPTY_LIBRARY: LibraryState = {
  mediaItems: [],
  mediaById: {},
  selectedMediaIds: [],
  selectedCompositionIds: [],
  error: null,
  proxyStatus: {},
  proxyProgress: {},
  interpolationStatus: {},
  interpolationProgress: {},
  interpolationStage: {},
  interpolationEtaSeconds: {},
  upscaleStatus: {},
  upscaleProgress: {},
  upscaleStage: {},
  upscaleEtaSeconds: {},
  transcriptStatus: {},
  transcriptProgress: {},
  taggingMediaIds: new Set(),
  analysisProgress: null,
  isAnalysisCancelRequested: false,
  brokenMediaIds: [],
  brokenMediaInfo: {},
  dismissedMissingMediaIds: [],
  orphanedClips: [],
  showMissingMediaDialog: false,
  showOrphanedClipsDialog: false,
  isScanningMediaHealth: false,
}
