import type { Reason } from '@quobrix/desktop-bridge/reason'
import type { Attribution } from '@quobrix/desktop-bridge/toolbelt'
import type { ModelSummary } from '@/assets/records'
import type { EditGuard } from '@/base/abort-guard'
import type { Size } from '@/base/geometry'

/** Two records are the same account only when they are the same object. */
export interface Account {
  userId: string
  realm: string
  /** 64 lower-case hexadecimal digits. */
  key: string
  signal: AbortSignal
}

export interface Workspace {
  root: FileSystemDirectoryHandle
  workspaceId: string
  name: string
  account: Account
  signal: AbortSignal
}

/** Guards files of the workspace folder. */
export type WorkspaceFileScope = EditGuard & {
  /** Stands before every lock name; distinct for each account and workspace. */
  lockKey: string
}

export type WorkspaceScope = EditGuard & { account: Account; workspaceId: string }

/** Guards private storage. */
export type StorageScope = EditGuard & {
  /** `workspace:<account key>:<workspace id>` or `headless:<document id>`. */
  id: string
  getRoot(): Promise<FileSystemDirectoryHandle>
}

export type MediaStorageType = 'workspace' | 'handle' | 'opfs'

export interface SourceColor {
  transfer: string
  primaries: string
}

export type AlphaInterpretation = 'straight' | 'premultiplied' | 'ignore'

/** One asset of the library. Times are seconds, sizes bytes or pixels, and 0 where they do not apply. */
export interface MediaMetadata extends Size {
  id: string
  fileName: string
  fileSize: number
  fileLastModified?: number
  mimeType: string
  /** SHA-256, 64 lower-case hexadecimal digits. */
  contentHash?: string
  storageType: MediaStorageType
  opfsPath?: string
  /** Lives in the handle registry, never in the stored record. */
  fileHandle?: FileSystemFileHandle

  duration: number
  fps: number
  codec: string
  bitrate: number
  /** Absent without sound. */
  audioCodec?: string
  audioCodecSupported?: boolean
  videoCodecSupported?: boolean
  fpsMeasured?: boolean
  keyframeTimestamps?: number[]
  gopInterval?: number

  /** Set for HDR sources; null when the probe found none, absent when nobody looked. */
  sourceColor?: SourceColor | null
  alphaInterpretation?: AlphaInterpretation
  alphaMatteColor?: string

  model?: ModelSummary
  environment?: { format: 'hdr' | 'exr'; width: number; height: number; peak: number; mean: number }

  thumbnailId?: string
  tags: string[]
  attribution?: Attribution
  aiCaptions?: MediaCaption[]
  previewAudioConformedAt?: number
  previewAudioMimeType?: string
  previewAudioOpfsPath?: string
  createdAt: number
  updatedAt: number
}

/** What a model saw in a picture; null where it said that there is none. */
export interface SceneData {
  caption?: string | null
  shotType?: string
  subjects?: string[] | null
  action?: string | null
  setting?: string | null
  lighting?: string | null
  timeOfDay?: string | null
  weather?: string | null
}

export interface MediaCaption {
  timeSec: number
  text: string
  sceneData?: SceneData
  palette?: { l: number; a: number; b: number; weight: number }[]
  embedding?: number[]
  thumbRelPath?: string
}

/** What an import answers; its own fields are never stored. */
export type ImportedMedia = MediaMetadata & {
  isDuplicate?: boolean
  hasUnsupportedCodec?: boolean
  layeredCompositionId?: string
  /** The pictures of a layered image's layers, which came into the project with it. */
  layerMedia?: MediaMetadata[]
  /** What of the file was left out, a few words each. */
  notes?: string[]
}

export interface BrokenMediaRecord {
  reason: 'permission_denied' | 'file_missing'
}

/** Seconds of a medium's own time. */
export interface SourceRange {
  start: number
  end: number
}

export interface TranscriptWord {
  text: string
  start: number
  end: number
  confidence?: number
}

export interface TranscriptSegment {
  text: string
  start: number
  end: number
  words?: TranscriptWord[]
}

/** The speech of one media item; `id` equals `mediaId`. */
export interface Transcript {
  id: string
  mediaId: string
  model: string
  language?: string
  quantization: string
  outputMode?: 'native' | 'english' | 'romanized'
  captionSyncPolicy?: 'manual'
  /** Absent when the whole source was heard. */
  sourceRanges?: SourceRange[]
  text: string
  segments: TranscriptSegment[]
  createdAt: number
  updatedAt: number
}

/** What a model made of a media item. */
export interface AiOutput<Data> {
  schemaVersion: 1
  kind: string
  mediaId: string
  service: string
  model: string
  params: Record<string, unknown>
  createdAt: number
  updatedAt: number
  data: Data
}

export type TranscriptEnvelope = AiOutput<{
  language?: string
  outputMode?: Transcript['outputMode']
  sourceRanges?: SourceRange[]
  captionSyncPolicy?: 'manual'
  quantization: string
  modelVariant: string
  text: string
  segments: TranscriptSegment[]
}>

/** Descriptions of sampled frames. */
export interface VisualCaptions {
  captions: MediaCaption[]
  analysisRevision?: string | number
  coverage?: unknown
  sampleIntervalSec?: number
  contentHash?: string
  embeddingModel?: string
  embeddingDim?: number
  imageEmbeddingModel?: string
  imageEmbeddingDim?: number
}

/** Where vectors and thumbnails of captions lie: with the content when a hash is given, else with the item. */
export interface CaptionIdentity {
  contentHash?: string
  sampleIntervalSec?: number
}

interface SceneCut {
  timeSec: number
  score?: number
}

export interface SceneDetection {
  method: string
  detectorVersion?: string | number
  sampleIntervalMs?: number | null
  verificationModel?: string | null
  cuts: SceneCut[]
}

/** Its reason tells of a failure. */
export interface MediaAnalysisEntry extends Partial<Reason> {
  assetId: string
  status: 'pending' | 'analyzing' | 'ready' | 'failed'
  /** Of the content that was analysed. */
  sourceHash?: string
  analysisRevision?: number
}

/** The analysis of several files, kept with the project until it is done. */
export interface MediaAnalysisJob {
  version: 1
  id: string
  projectId: string
  phase: 'paused' | 'analyzing' | 'complete'
  /** Milliseconds since the epoch. */
  updatedAt: number
  entries: MediaAnalysisEntry[]
}

/** Its reason tells of a failure, or of what was missing. */
export interface FolderIntakeEntry extends Partial<Reason> {
  id: string
  name: string
  path: string[]
  size: number
  status: 'pending' | 'importing' | 'ready' | 'failed' | 'skipped'
  /** Set when ready. */
  assetId?: string
  duplicate?: boolean
}

export interface FolderIntakeRecord {
  version: 1
  id: string
  projectId: string
  label: string
  phase: 'paused' | 'importing' | 'complete'
  entries: FolderIntakeEntry[]
  skipped: { path: string[]; reason: 'hidden' | 'unsupported' | 'unreadable' }[]
  createdAt: number
  updatedAt: number
}

export interface LegacyWaveformRecord {
  kind?: undefined
  id: string
  mediaId: string
  peaks: ArrayBuffer
  duration: number
  sampleRate: number
  channels: number
}

export interface WaveformMetaRecord {
  kind: 'meta'
  /** The media id. */
  id: string
  mediaId: string
  sampleRate: number
  totalSamples: number
  binCount: number
  binDurationSec: number
  duration: number
  channels: number
  stereo?: boolean
  createdAt: number
}

export interface WaveformBinRecord {
  kind: 'bin'
  /** `<media id>:bin:<index>`. */
  id: string
  mediaId: string
  binIndex: number
  samples: number
  peaks: ArrayBuffer
  createdAt: number
}

export type WaveformRecord = LegacyWaveformRecord | WaveformMetaRecord | WaveformBinRecord

interface DecodedPreviewAudioMetaRecord {
  kind: 'meta'
  /** The media id. */
  id: string
  mediaId: string
  sampleRate: number
  totalFrames: number
  binCount: number
  binDurationSec: number
  createdAt: number
}

export interface DecodedPreviewAudioBinRecord {
  kind: 'bin'
  /** `<media id>:bin:<index>`. */
  id: string
  mediaId: string
  binIndex: number
  frames: number
  sampleRate: number
  /** 16-bit samples. */
  left: ArrayBuffer
  right: ArrayBuffer
  createdAt: number
}

export type DecodedPreviewAudioRecord = DecodedPreviewAudioMetaRecord | DecodedPreviewAudioBinRecord

export interface GifFramesRecord extends Size {
  id: string
  mediaId: string
  /** Milliseconds of each frame. */
  durations: number[]
  totalDuration: number
  frameCount: number
  createdAt: number
  frames: Blob[]
}

/** What the projects page shows of a project. */
export interface ProjectSummary {
  id: string
  name: string
  description: string
  createdAt: number
  updatedAt: number
  metadata: { width: number; height: number; fps: number }
  thumbnail?: string
  thumbnailId?: string
}
