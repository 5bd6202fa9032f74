import type { EasingId } from '@quobrix/agent-core/catalogue/easings'
import type { PlanPrices } from '@quobrix/agent-core/plan/figures'
import type { PlanContent } from '@quobrix/agent-core/plan/records'
import type { Reason } from '@quobrix/desktop-bridge/reason'
import type { EditGuard } from '@/base/abort-guard'
import type { Point, Rect, Size } from '@/base/geometry'
import { missingPort } from '@/base/missing-port'
import type { Canvas, EyeContactRecord, MotionTrack, TimelineItem, VisionJob } from '@/document/records'
import type { PictureReader } from '@/render/shapes/trace/picture-reading'
import type { MediaAnalysisJob } from '@/storage/records'
import type { VisionJobState, VisionReading } from '@/storage/workspace/vision-format'
import type { TrackTarget } from '../tracking/region-trackers'

export interface TrackMotionRequest {
  clip: TimelineItem
  kind: MotionTrack['kind']
  /** Without it, the clip's cut-out or what Apple Vision finds is followed. */
  region?: TrackTarget
  /** The timeline frame on which the region was given, if not the first one tracked. */
  regionFrame?: number
  /** Timeline frames, as `toFrame`; without them the whole clip is tracked. */
  fromFrame?: number
  toFrame?: number
  fps: number
  label?: string
  signal?: AbortSignal
  /** From 0 to 1. */
  onProgress?(share: number): void
}

export interface TrackFacesRequest {
  clip: TimelineItem
  fps: number
  signal?: AbortSignal
  /** Of a face by its number, from 1. */
  label(number: number): string
}

export interface PositionKey extends Point {
  /** Of the clip. */
  frame: number
  easing?: EasingId
}

export interface ScaleKey {
  frame: number
  value: number
  easing: EasingId
}

interface FramingRequest {
  canvas: Canvas
  /** 0 to 1. */
  smoothing?: number
  signal?: AbortSignal
}

export interface ReframeClipRequest extends FramingRequest {
  clip: TimelineItem
  subject:
    | { kind: 'center' }
    | { kind: 'track'; trackId: string }
    | { kind: 'face' | 'object'; region?: TrackTarget }
  /** Closer than just covering the canvas. */
  zoom?: number
  onProgress?(share: number): void
}

/** Timeline frames; `to` is the first one after the shot. */
export interface ReframedShot {
  from: number
  to: number
  on: 'face' | 'salient' | 'centre'
}

export interface ReframedClip {
  /** Of the whole source, px of the canvas. */
  box: Size
  position: PositionKey[]
  shots?: ReframedShot[]
  /** What of the source lies between its bars. */
  picture?: Rect
}

export interface ReframeClipsRequest extends FramingRequest {
  clips: readonly TimelineItem[]
  subject: 'face' | 'center'
  onClip?(done: number, count: number): void
}

export interface ReframedClips {
  plans: { clipId: string; keys: Pick<ReframedClip, 'box' | 'position'> }[]
  /** Clips without a face or anything else to keep in view. */
  centred: string[]
  shots: (ReframedShot & { clipId: string })[]
  /** How many clips have bars in their picture. */
  barred: number
}

export interface ZoomOnCursorRequest {
  clip: TimelineItem
  canvas: Canvas
  zoom?: number
  /** Seconds without a click before the picture goes back. */
  hold?: number
  signal?: AbortSignal
  onProgress?(share: number): void
}

export interface CursorZoom {
  position: PositionKey[]
  scale: ScaleKey[]
  clicks: number
  zooms: number
}

export interface FindEyesRequest {
  clip: TimelineItem
  fps: number
  settings: { strength?: number; lift?: number }
  signal?: AbortSignal
}

interface MatteJobStatus {
  state: VisionJobState['state']
  /** Per cent. */
  progress?: number
  /** Frames that are worked out in a second. */
  fps?: number
  error?: string
}

/** Something in the picture that a click may mean. */
interface MatteCandidate {
  /** Its place in the model's order, by which it is picked. */
  candidate: number
  score: number
  /** Shares of the picture, as `area`. */
  box: [x0: number, y0: number, x1: number, y1: number]
  area: number
}

/** What is looked for, as the two models for search see it. */
export interface QueryVectors {
  /** Empty without its model: it is like nothing. */
  text: Float32Array
  image: Float32Array | null
}

interface ExecutorPorts {
  readStillPicture: PictureReader
  /** Without ids it goes on with what the project has saved. An abort of the controller pauses it. */
  analyzeProjectMedia(
    projectId: string,
    controller: AbortController,
    mediaIds?: readonly string[],
    guard?: EditGuard,
    /** False stops the work where its models are missing, instead of waiting for the person. */
    allowSetup?: boolean,
  ): Promise<MediaAnalysisJob>
  /** Asks the person for the models of the analysis. Answers what they can do; null when no model is missing. */
  offerLocalModels(): Promise<Reason | null>
  /** Null for words alone and while the models are not on the device. */
  queryEmbeddings(mode: 'auto' | 'keyword', query: string, signal: AbortSignal): Promise<QueryVectors | null>
  /** The stored result; without one the job runs first. */
  awaitAppleVisionResult(job: VisionJob, signal: AbortSignal): Promise<VisionReading | null>
  /** Undefined until somebody asked for the work. */
  visionJobState(job: Pick<VisionJob, 'mediaId' | 'key'>): VisionJobState | undefined
  /** Work that failed begins again. */
  forgetVisionFailure(job: Pick<VisionJob, 'mediaId' | 'key'>): void
  /** The work starts if nobody asked for it yet. */
  matteJobStatus(matte: VisionJob, label: string, projectId: string): Promise<MatteJobStatus>
  /** Why objects can't be cut out in this build; null when they can. */
  objectMatteProblem(): Promise<string | null>
  /** What a click on that frame may mean, the best first. */
  segmentCandidates(
    file: Blob,
    sourceSeconds: number,
    point: [x: number, y: number],
  ): Promise<MatteCandidate[]>
  trackMotion(request: TrackMotionRequest): Promise<MotionTrack>
  trackEveryFace(request: TrackFacesRequest): Promise<MotionTrack[]>
  reframeClip(request: ReframeClipRequest): Promise<ReframedClip>
  reframeClips(request: ReframeClipsRequest): Promise<ReframedClips>
  zoomOnCursor(request: ZoomOnCursorRequest): Promise<CursorZoom>
  findEyes(request: FindEyesRequest): Promise<EyeContactRecord>
  planPrices(plan: PlanContent | undefined): Promise<PlanPrices>
}

/** What the tools need of the models on the device, and of the services. */
export const executorPorts: ExecutorPorts = {
  readStillPicture: missingPort('readStillPicture'),
  analyzeProjectMedia: missingPort('analyzeProjectMedia'),
  offerLocalModels: missingPort('offerLocalModels'),
  queryEmbeddings: missingPort('queryEmbeddings'),
  awaitAppleVisionResult: missingPort('awaitAppleVisionResult'),
  visionJobState: missingPort('visionJobState'),
  forgetVisionFailure: missingPort('forgetVisionFailure'),
  matteJobStatus: missingPort('matteJobStatus'),
  objectMatteProblem: missingPort('objectMatteProblem'),
  segmentCandidates: missingPort('segmentCandidates'),
  trackMotion: missingPort('trackMotion'),
  trackEveryFace: missingPort('trackEveryFace'),
  reframeClip: missingPort('reframeClip'),
  reframeClips: missingPort('reframeClips'),
  zoomOnCursor: missingPort('zoomOnCursor'),
  findEyes: missingPort('findEyes'),
  planPrices: missingPort('planPrices'),
}
