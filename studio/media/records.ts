import type {
  AudioCodec,
  ExportContainer,
  SoundContainer,
  VideoCodec,
  VideoContainer,
} from '@quobrix/agent-core/export-formats'
import type { GraphicValues } from '@quobrix/agent-core/graphics/controls'
import type { GraphicBackgroundFrame, GraphicFrameInputs } from '@quobrix/agent-core/graphics/frame-inputs'
import type { GraphicPartOverrides } from '@quobrix/agent-core/graphics/parts'
import type { GraphicSceneReference } from '@quobrix/agent-core/graphics/stored-scenes'
import type { Reason } from '@quobrix/desktop-bridge/reason'
import type { CanvasSettings } from '@/animation/records'
import type { Canvas2D, CanvasPool } from '@/base/canvas-pool'
import type { Size } from '@/base/geometry'
import type {
  AudioEqSettings,
  Composition,
  CustomShaderDefinition,
  ImportedFontRecord,
  ItemKeyframes,
  Marker,
  MediaAlphaSettings,
  MotionBlurSettings,
  Scene3DSettings,
  TimelineItem,
  Track,
  Transition,
} from '@/document/records'
import type { VideoFramePass } from '@/gpu/compositing/frame-passes'
import type { OpticalFlowEngine } from '@/gpu/compositing/optical-flow'
import type { MatteManifest } from '@/storage/workspace/vision-format'

/** One timeline ready to render; its tracks hold their items. */
export interface ExportComposition extends Size {
  fps: number
  durationInFrames: number
  /** The frame of its timeline that is frame 0 here; the first when left out. */
  firstFrame?: number
  tracks: Track[]
  transitions: Transition[]
  keyframes: ItemKeyframes[]
  /** All that it may play. */
  compositionById: ReadonlyMap<string, Composition>
  /** A worker has no other way to them, as to the shaders. */
  fonts?: ImportedFontRecord[]
  shaders?: CustomShaderDefinition[]
  markers?: Marker[]
  scene3d?: Scene3DSettings
  /** Those of the project, which the compositions that it plays start from; its own when left out. */
  projectScene3d?: Scene3DSettings
  /** The frames that have passed before the timeline's own start, for what moves with the seconds of the film. */
  startFrame?: number
  backgroundColor?: string
  /** Lies behind a see-through canvas in a film that can't stay so. */
  matteColor?: string
  colorSpace?: 'srgb' | 'display-p3'
  colorBlending?: 'linear' | 'srgb'
  motionBlur?: MotionBlurSettings
  textParentScale?: 'scale' | 'reflow'
  busAudioEq?: AudioEqSettings
  /** dB. */
  masterBusDb?: number
  loudness?: LoudnessTarget
  /** Over the white of SDR, which is 1. */
  hdrPeak?: number
  /** How each medium's alpha is read, by media id: the library isn't there in a worker. */
  mediaAlpha?: Record<string, MediaAlphaSettings>
  /** Mattes, fills and depth maps: a worker has no workspace to read them from. */
  storedMattes?: StoredMattes
  /** By their address; the page draws them for a worker. */
  vectorPictures?: ReadonlyMap<string, ImageBitmap>
  /** The addresses of what 3D scenes are made of, by media id. */
  sceneAssets?: ReadonlyMap<string, string>
}

/** Results of vision jobs, by `storedResultId`. */
export type StoredMattes = ReadonlyMap<string, StoredMatte>

export interface StoredMatte {
  manifest: MatteManifest
  /** As stored, in order; the engine serves them under addresses. */
  chunks: readonly (Blob | string)[]
}

export interface LoudnessTarget {
  integratedLufs: number
  truePeakDbtp: number
}

export type ExportColorSpace = 'srgb' | 'rec709' | 'display-p3' | 'rec2020' | 'hdr-pq' | 'hdr-hlg'

/** What a person or a tool asks for. */
export interface ExportSettings {
  mode: 'video' | 'audio'
  codec: 'h264' | 'hevc' | 'vp9' | 'vp8' | 'av1'
  quality: 'low' | 'medium' | 'high'
  resolution: Size
  frameRate: number
  /** That of the codec when left out. */
  videoContainer?: VideoContainer
  /** Of sound alone; MP3 when left out. */
  audioContainer?: SoundContainer
  subtitleMode?: 'burn' | 'off'
  /** Copies untouched streams of a source where possible. */
  smartCopy?: boolean
  colorSpace?: ExportColorSpace
  /** The project's own choice when left out. */
  loudness?: 'social' | 'web' | 'off'
}

/** What the encoders are given. */
export interface RenderSettings {
  mode: 'video' | 'audio'
  codec: VideoCodec
  audioCodec: AudioCodec
  container: ExportContainer
  quality: ExportSettings['quality'] | 'ultra'
  resolution: Size
  fps: number
  /** Bits a second, as the next. */
  videoBitrate: number
  audioBitrate: number
  subtitleMode: 'burn' | 'off'
  colorSpace: ExportColorSpace
  /** Copies the streams of a film that nothing was changed on. */
  smartCopy?: boolean
  forceCpuColorConversion?: boolean
  deterministic?: boolean
  /** Media that can't be decoded fail the export instead of being named in `leftOut`. */
  strictMedia?: boolean
}

/** An item that could not be drawn or heard. */
export interface LeftOutItem {
  itemId: string
  /** Without addresses or paths. */
  reason: Reason
}

export interface RenderResult {
  blob: Blob
  mimeType: string
  /** Seconds. */
  duration: number
  leftOut: LeftOutItem[]
  /** Of a mastered sound, in LUFS; null for silence. */
  reachedLufs?: number | null
  /** The private file behind the blob. */
  temporaryOutput?: TemporaryOutput
}

export interface TemporaryOutput {
  scopeId: string
  directory: FileSystemDirectoryHandle
  fileName: string
}

export interface RenderQueueJob {
  id: string
  projectId: string
  fileName: string
  exportMode: 'video' | 'audio'
  status: 'queued' | 'rendering' | 'completed' | 'failed' | 'cancelled'
  /** Percent. */
  progress: number
  phase: string
  inPoint: number | null
  outPoint: number | null
  durationFrames: number
  clientSettings: RenderSettings
  /** The film as it was when it was asked for; gone once it is exported. */
  snapshot?: ExportComposition
  /** The person has just asked for it: it runs also while others wait to be resumed. */
  runsWhilePaused?: boolean
  /** Set when the agent queued it. */
  assistant?: { purpose: string; sourceRevision: string; compositionId: string | null }
  error?: Reason
  createdAt: number
  startedAt?: number
  finishedAt?: number
  savedPath?: string
  fileSize?: number
  output?: {
    fileName: string
    mimeType: string
    durationSeconds: number
    renderPath: 'worker' | 'main-thread'
    fallback: boolean
    audioExpected: boolean
    /** Each with the name of its layer. */
    leftOut: (LeftOutItem & { label: string })[]
  }
}

/** One that can be exported. */
export type RenderableJob = RenderQueueJob & Required<Pick<RenderQueueJob, 'snapshot'>>

/** The sound of a composition, made offline. */
export interface CanvasAudio {
  /** Null when nothing sounds. */
  processAudio(
    composition: ExportComposition,
    signal: AbortSignal,
    strictMedia?: boolean,
    onLeftOut?: (item: LeftOutItem) => void,
  ): Promise<MixdownResult | null>
  /** The same in pieces; fails when there is nothing to mix. */
  processAudioWindows(
    composition: ExportComposition,
    signal: AbortSignal,
    strictMedia?: boolean,
    onLeftOut?: (item: LeftOutItem) => void,
  ): AsyncIterable<MixdownResult>
  /** The one untouched source whose packets may be copied. */
  getAudioPacketPassthroughPlan(composition: ExportComposition): AudioPassthroughPlan | null
  hasCompositionAudio(
    composition: ExportComposition,
    strictMedia?: boolean,
    signal?: AbortSignal,
  ): Promise<boolean>
  /** Of a sound in the format of the mix, piece by piece. */
  createPeakMeter(): PeakMeter
}

interface PeakMeter {
  push(channels: readonly Float32Array[]): void
  /** Null for silence. */
  truePeakDbtp(): number | null
}

export interface MixdownResult {
  /** One array a channel. */
  samples: Float32Array[]
  sampleRate: number
  channels: 2
  /** The loudness up to the end of this piece of a mastered sound; null for silence. */
  reachedLufs?: number | null
  /** What mastering did; levels are null for silence. */
  master?: {
    gainDb: number
    inputLufs: number | null
    outputLufs: number | null
    truePeakDbtp: number | null
    maxReductionDb: number
    gainCapped: boolean
  }
}

export interface AudioPassthroughPlan {
  src: string
  durationSeconds: number
}

/** Encodes pictures of a film without a canvas in between. */
export interface FilmTaker {
  /** The encoder can have it as it was filmed. */
  fits(film: VideoFrame): boolean
  /** Whoever takes it closes it. */
  take(film: VideoFrame): void
  /** The canvas still holds the picture that was last read off it. */
  repeat(): void
}

/** What an export uses of the renderer of a composition. */
export interface ExportRenderer {
  preload(options?: { signal?: AbortSignal }): Promise<void>
  /** Where a film shows as it is, its own picture with the layers above it may go to the taker instead of the canvas. */
  renderFrame(frame: number, taker?: FilmTaker): Promise<void>
  /** Rejects when the GPU went away, and the frame that was read may be blank. */
  confirmFrame(): Promise<void>
  getCanvas(): OffscreenCanvas
  /** The last frame as linear light; 1 is the white of SDR. */
  getLinearLight(): { device: GPUDevice; texture: GPUTexture } | null
  getLeftOut(): LeftOutItem[]
  dispose(): void
}

/** Whoever holds one closes it. */
export type DecodedFrame = VideoFrame | ImageBitmap

/** `no-sample`: the source has no picture at that time. */
export type FrameFailureKind = 'none' | 'no-sample' | 'decode-error'

/** Answers false once the caller no longer wants the frame. */
export type IsWanted = () => boolean

export type CapturedFrame =
  | { success: true; frame: DecodedFrame; sourceTime: number; duration: number }
  | { success: false; frame: null; sourceTime: null; duration: number }

/** Decodes the video of one item; times are seconds of the source. */
export interface FrameExtractor {
  init(): Promise<boolean>
  drawFrame(
    context: Canvas2D,
    seconds: number,
    x: number,
    y: number,
    width: number,
    height: number,
    isWanted?: IsWanted,
  ): Promise<boolean>
  /** Also hands out a copy of what it drew. */
  drawFrameWithCapture(
    context: Canvas2D,
    seconds: number,
    x: number,
    y: number,
    width: number,
    height: number,
    isWanted?: IsWanted,
  ): Promise<{ success: boolean; capturedFrame: DecodedFrame | null; capturedSourceTime: number | null }>
  captureFrame(seconds: number, isWanted?: IsWanted): Promise<CapturedFrame>
  /**
   * The decoder's own picture, which the caller closes soon. Null where only a canvas gives it its look: turned,
   * transparent or in HDR. With `isStored` its values are those of the file, else such as browsers draw rightly.
   */
  lendFrame(seconds: number, isStored?: boolean): Promise<VideoFrame | null>
  /** Frames decoded, −1 on failure; times ascend. */
  prewarmBatch(
    context: Canvas2D,
    seconds: readonly number[],
    x: number,
    y: number,
    width: number,
    height: number,
    isWanted?: IsWanted,
  ): Promise<number>
  isBatchPrewarmAvailable(): boolean
  getDuration(): number
  /** As it is shown. */
  getDimensions(): Size
  /** Null before the first frame. */
  getDecodedDimensions(): Size | null
  getCanBeTransparent(): boolean
  getLastFailureKind(): FrameFailureKind
  setWorkingColorSpace(colorSpace: PredefinedColorSpace, keepHdrLight?: boolean): void
  dispose(): void
}

/** What a render tells of itself when the frames of its video layers are picked. */
export interface VideoLayerContext {
  renderMode: 'preview' | 'export'
  fps: number
  canvasSettings: CanvasSettings
  canvasPool: CanvasPool
  signal?: AbortSignal
  getCurrentKeyframes(itemId: string): ItemKeyframes | undefined
  /** By item id, as the next four. */
  videoExtractors: Map<string, FrameExtractor>
  videoElements: Map<string, HTMLVideoElement>
  extractorReadyItems: Set<string>
  extractorDisabledItems: Set<string>
  extractorFailureCountByItem: Map<string, number>
  /** Opens the item's decoder; true when it works. */
  ensureVideoItemReady?(itemId: string, item: TimelineItem): Promise<boolean>
  getResolvedVideoSource(item: TimelineItem, sourceTime: number, tolerance: number): string
  /** Owns its frames. */
  scrubbingCache?: {
    /** The nearest frame within the tolerance; without a time the latest. */
    getVideoFrameEntry(
      itemId: string,
      sourceTime?: number,
      tolerance?: number,
    ): { frame: DecodedFrame; sourceTime: number } | undefined
    putVideoFrame(itemId: string, frame: DecodedFrame, sourceTime: number): void
  }
  /** Exports only. */
  reverseVideoFrameCache?: ReverseFrames
  videoFramePipeline(): Promise<VideoFramePass | null>
  opticalFlowPipeline(): Promise<OpticalFlowEngine | null>
  allowPredecodedVideoFrames?: boolean
  /** On unless false. */
  captureDecodedVideoFrames?: boolean
  /** When set, a preview shows a near frame rather than wait for the exact one. */
  nonBlockingVideoFrameToleranceSeconds?: number
  workerPredecodeWaitMs?: number

  previewRootTimelineFrame?: number
  isActivePreviewFrameCurrent?(frame: number): boolean
  isActivePreviewFrameSuperseded?(frame: number): boolean
  isActivePreviewSourceTarget?(url: string, time: number, tolerance: number): boolean
  isActivePreviewTargetSuperseded?(url: string, time: number, tolerance: number): boolean
  getCachedPredecodedBitmap?(
    url: string,
    time: number,
    tolerance: number,
    colorSpace?: PredefinedColorSpace,
  ): ImageBitmap | null
  getCachedActivePreviewFallbackBitmap?(url: string, time: number, tolerance: number): ImageBitmap | null
  waitForInflightPredecodedBitmap?(
    url: string,
    time: number,
    tolerance?: number,
    waitMs?: number,
    colorSpace?: PredefinedColorSpace,
  ): Promise<ImageBitmap | null>
  markActivePreviewFramePending?(): void
  markActivePreviewFallbackUsed?(): void
}

/** Frames of clips that play backwards, decoded forwards in runs; it owns them. */
export interface ReverseFrames {
  getFrame(request: ReverseFrameRequest): Promise<SourceFrame | null>
  /** The frame and the one behind it. */
  getFramePair(request: ReverseFrameRequest): Promise<[earlier: SourceFrame, later: SourceFrame] | null>
  dispose(): void
}

export interface ReverseFrameRequest {
  itemId: string
  extractor: FrameExtractor
  /** Seconds of the source. */
  sourceTime: number
  sourceFps: number
}

/** Seconds of the source. */
export interface SourceFrame {
  frame: DecodedFrame
  time: number
  duration: number
}

/** A running code-layer scene; the caller closes each picture. */
export interface GraphicSession {
  id: string
  frame(...request: GraphicFrameArguments): Promise<GraphicFrame>
  image(...request: GraphicFrameArguments): Promise<ImageBitmap>
  /** Prepares ahead and never fails. */
  warm(...request: GraphicFrameArguments): Promise<void>
  dispose(): void
  /** As `dispose`. */
  close(): void
}

export type GraphicFrameArguments = [
  frame: number,
  values: GraphicValues,
  background?: GraphicBackgroundFrame,
  inputs?: GraphicFrameInputs,
  parts?: GraphicPartOverrides,
  asker?: FrameAsker,
]

/** The layer that shows a frame. */
export interface FrameAsker {
  itemId: string
  /** Aborted when it no longer waits for the picture. */
  signal?: AbortSignal | undefined
}

export interface GraphicFrameRequest {
  projectId: string
  scene: GraphicSceneReference
  frame: number
  values: GraphicValues
  background?: GraphicBackgroundFrame
  inputs?: GraphicFrameInputs
  parts?: GraphicPartOverrides
  asker?: FrameAsker
  cache: boolean
}

/** As large as the scene. */
export interface GraphicFrame extends Size {
  image: ImageBitmap
}

/** An animated picture; times are milliseconds. The cache owns the frames. */
export interface AnimatedImageFrames extends Size {
  frames: ImageBitmap[]
  durations: number[]
  /** The end of each frame. */
  cumulativeDelays: number[]
  totalDuration: number
  sizeBytes: number
  isComplete: boolean
}

export interface Filmstrip {
  frames: FilmstripFrame[]
  isComplete: boolean
  isExtracting: boolean
  /** Whole percent. */
  progress: number
}

export interface FilmstripFrame {
  /** The second of the source that it shows. */
  index: number
  picture: Blob
  /** Of the picture. */
  readonly url: string
  bitmap?: ImageBitmap
  byteSize?: number
}

export interface CachedWaveform {
  /** Left and right in turn when `stereo`. */
  peaks: Float32Array
  /** Peaks a second. */
  sampleRate: number
  duration: number
  channels: number
  stereo: boolean
  maxPeak: number
  isComplete: boolean
}
