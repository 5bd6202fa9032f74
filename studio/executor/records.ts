import type { GraphicControl } from '@quobrix/agent-core/graphics/controls'
import type {
  AgentScope,
  CapabilityCall,
  EvidenceImage,
  SafeArea,
  ToolEffect,
} from '@quobrix/agent-core/records'
import type { Reason } from '@quobrix/desktop-bridge/reason'
import type { Attribution } from '@quobrix/desktop-bridge/toolbelt'
import type { EditGuard } from '@/base/abort-guard'
import type { Rect, Size } from '@/base/geometry'
import type {
  Canvas,
  Composition,
  CustomShaderDefinition,
  DiscreteKeyframe,
  ItemKeyframes,
  Keyframe,
  KeyframeLane,
  LayerBehaviour,
  Placed,
  PropertyExpression,
  TimelineItem,
  Track,
  Transition,
  VectorKeyframe,
  VectorProperty,
} from '@/document/records'
import type { ScenePatch } from '@/scene3d/placement/scene-settings'
import type { MediaMetadata } from '@/storage/records'
import type { CaptionPlacement } from '@/text/records'

/** What one run of the agent may do. */
export interface AgentAuthority {
  runId: string
  scope: AgentScope
  permissions: ToolEffect[]
  signal: AbortSignal
}

/** What a handler asks the person for. */
export interface Approval {
  summary: string
  /** People with another language read those that are a `Reason`; the others are for agents. */
  details: (string | Reason)[]
  /** What a hosted service will take. */
  credits?: number
}

export type ApprovalKind = 'edit' | 'visual' | 'service' | 'asset' | 'delivery' | 'history' | 'agent'

export interface ApprovalRequest extends Approval {
  call: CapabilityCall
  kind: ApprovalKind
  /** Asked even where the run approves edits by itself. */
  requiresExplicitApproval?: boolean
}

/** Given to the handlers of edits and services; `assertCurrent` also throws once timeline or revision moved. */
export interface PreparationContext extends EditGuard {
  onProgress(text: string): void
  /** Refuses as `denied` when the person declines, as `approve` does. */
  approveService(request: Approval): Promise<void>
}

/** Given to the handlers that write files. */
interface LocalWriteContext extends EditGuard {
  /** As `assertCurrent`, whatever the revision and the open timeline. */
  assertScope(): void
  onProgress(text: string): void
  approve(request: Approval): Promise<void>
}

export interface HandlerContext extends PreparationContext, LocalWriteContext {
  /** Of the document that the call was made for. */
  revision: number
  importAsset(file: File, attribution: Attribution): Promise<ToolResult>
}

/** What a handler did. */
export interface ToolResult {
  summary: string
  /** False when the project already matched. */
  changed?: boolean
  changedItemIds?: string[]
  undoToken?: string
  data?: unknown
  images?: EvidenceImage[]
  /** The timeline that later calls work on. */
  opened?: string | null
}

/** What an edit handler returns before anything changes. */
export interface ToolPlan extends Approval {
  /** Runs only while timeline and revision are those that the plan was made for. */
  commit(): ToolResult
  /** Answered at once, without a commit. */
  noOp?: ToolResult
  /** The last checks, after the approval. */
  validate?(): void | Promise<void>
  /** What `validate` does then stands outside the timeline: it is told of, whatever was edited meanwhile. */
  isLasting?: true
  /** Its result takes the place of the commit's; the guard holds for the timeline that the commit left. */
  afterCommit?(result: ToolResult, guard: EditGuard): Promise<ToolResult>
  /** Runs in every case. */
  dispose?(): void | Promise<void>
  approvalKind?: ApprovalKind
  requiresExplicitApproval?: boolean
}

/** One timeline as plain data, which all reviews and reads take. */
export interface ReviewTimeline extends Size {
  items: TimelineItem[]
  tracks: Track[]
  keyframes: ItemKeyframes[]
  transitions: Transition[]
  compositionById: ReadonlyMap<string, Composition>
  fps: number
  textParentScale?: Canvas['textParentScale']
  startFrame?: Canvas['startFrame']
}

/** A compiled scene script. */
export interface ScriptScene {
  layers: SceneLayer[]
  /** By the node that made them. */
  itemIds: Record<string, string>
  compositions: SceneComposition[]
  keyframes: SceneKeyframe[]
  vectorKeyframes: SceneVectorKeyframe[]
  discreteKeyframes: ({ itemId: string; property: string } & Omit<DiscreteKeyframe, 'id'>)[]
  behaviours: { itemId: string; behaviour: LayerBehaviour }[]
  expressions: SceneExpression[]
  transitions: { leftItemId: string; rightItemId: string; presetId: string; durationFrames: number }[]
  /** New values for layers that were there before. */
  edits: { itemId: string; set: Record<string, number> }[]
  /** The settings that the script declares. */
  controls: GraphicControl[]
  scene3d?: ScenePatch
  shaders?: CustomShaderDefinition[]
  /** What its drawings lack, in words. */
  leftOut?: string[]
}

export interface SceneLayer {
  node: string
  /** Its track is found when the scene is placed. */
  item: Placed
  /** The node that the layer follows. */
  parent?: string
  guide?: boolean
  /** Layers with one key share a track. */
  track?: string
  /** A part of an extruded drawing that stays in its parent's plane. */
  inParentPlane?: boolean
  /** The lines of a text as they were laid out. */
  drawnText?: string
}

export interface SceneComposition extends Size {
  node: string
  compositionId: string
  name: string
  fps: number
  durationInFrames: number
  backgroundColor: string
  scene: ScriptScene
}

/** Frames count from the layer's start. */
export type SceneKeyframe = { itemId: string; property: string } & Omit<Keyframe, 'id'> &
  Pick<KeyframeLane, 'colorInterpolation'>

type SceneVectorKeyframe = { itemId: string; property: VectorProperty } & Omit<VectorKeyframe, 'id'>

export type SceneExpression = { itemId: string; property: string } & Pick<
  PropertyExpression,
  'source' | 'enabled'
>

/** What the receipt of `run_script` tells. */
export interface ScriptReceiptData {
  layers: number
  keyframes: number
  edits: number
  itemIds: Record<string, string>
  recipeId?: string
  leftOut?: string[]
  motion?: string[]
  layout?: string[]
}

/** What the receipt of `regenerate_recipe` tells: lists of layer ids. */
export interface RebuildReceiptData {
  recipeId: string
  created: string[]
  updated: string[]
  removed: string[]
  skipped: unknown[]
  sounds?: unknown
  leftOut?: string[]
  motion?: string[]
  layout?: string[]
}

/** A problem in a video that the agent can act on. */
export interface ReviewFinding {
  category: string
  code: string
  severity: 'fail' | 'warn'
  message: string
  frame?: number
  /** The last frame of a range. */
  toFrame?: number
  itemId?: string
}

/** A finding with all the places that it was met at. */
export interface MergedFinding extends ReviewFinding {
  frames?: number[]
  /** The layers it covers. */
  parts?: string[]
  /** The name of the group that the parts belong to. */
  group?: string
  /** Why the person keeps it. */
  waived?: string
}

export interface CheckSummary {
  passed: boolean
  failures: number
  warnings: number
  findings: MergedFinding[]
  checked: string[]
  skipped: SkippedChecks[]
  /** The verdict in one line. */
  summary: string
  /** The whole report. */
  text: string
}

/** As much of a summary as an agent reads at once. */
export interface CheckAnswer extends Omit<CheckSummary, 'findings' | 'text'> {
  findings: ListedFinding[]
  /** How many findings are missing, and how to see them. */
  leftOut?: string
}

/** Of long lists the first frames and parts, and how many there are. */
export interface ListedFinding extends MergedFinding {
  frameCount?: number
  partCount?: number
}

export interface SkippedChecks {
  category: string
  reason: string
}

/** A finding that the person chose to keep. */
export interface Waiver {
  code: string
  itemId?: string
  reason: string
}

/** Canvas px. */
export interface LayerEdges extends Size {
  left: number
  top: number
}

/** A layer's box at a frame: its centre from the centre of the canvas, px and degrees. */
export interface LayerBox extends Rect {
  rotation: number
  skew: number
  skewAxis: number
  /** 0 to 1. */
  opacity: number
}

/** One layer as it is drawn at a frame. */
export interface InspectedLayer {
  id: string
  type: TimelineItem['type']
  /** A text's own words, else the layer's label. */
  name: string
  /** Of a text the place of its lines. */
  bounds: LayerEdges
  from: number
  durationInFrames: number
  /** A larger value is drawn in front; absent for a layer outside the stack. */
  z?: number
  opacity: number
  /** The compound clips that hold the layer, joined by slashes. */
  scope: string
  text?: InspectedText
  /** Where it comes to rest, while it is moving. */
  rest?: LayerEdges
  /** Hides what lies under its bounds. */
  opaque?: boolean
  /** Part of a rebuilt interface. */
  ui?: boolean
  /** Of a line, an arrow or an outline that points something out: the boxes of what is drawn of it, piece by piece. */
  mark?: LayerEdges[]
  /** An animation still hides a part of it. */
  revealing?: boolean
  faint?: boolean
  /** Its clip takes part in a transition. */
  transitioning?: boolean
  projected?: { behindCamera: boolean; nearClipped: boolean }
}

/** How a text fits its box, and how well it reads. */
export interface InspectedText {
  words: number
  fontSizePx: number
  lines: number
  lastLineWords: number
  /** The copy itself breaks before the last line. */
  deliberateLastLine?: boolean
  /** px that it needs beyond its box, along the lines' direction of growth and across it. */
  grewBy: number
  overflowX: number
  brokenWords: string[]
  hiddenLines: number
  vertical?: boolean
  pathHidden?: number
  pathPastEnds?: number
  fillLuminance?: number
  /** The plate behind the letters, and how much it covers of what lies behind it. */
  plate?: { luminance: number; cover: number }
  outlined?: boolean
  /** Typed on letter by letter. */
  typed?: boolean
  paintOverflow?: { left: number; top: number; right: number; bottom: number }
  /** Another number of lines at another frame, while it animates. */
  reflow?: { lines: number; frame: number }
  families: string[]
}

/** What the layout of a frame is judged by. */
export interface LayoutFrame {
  frame: number
  canvas: Canvas
  safeArea: { name: SafeArea; rect: LayerEdges }
  layers: InspectedLayer[]
  /** The lines that captions show. */
  captions?: readonly CaptionPlacement[]
  /** The luminance behind texts, by layer id. */
  backgrounds: ReadonlyMap<string, LuminanceRange>
  /** The share of a layer's bounds that changes with it, 0 to 1, by layer id. */
  visibility: ReadonlyMap<string, number>
}

/** The darkest and the lightest tenth left out. */
export interface LuminanceRange {
  low: number
  high: number
}

export interface LayoutFinding {
  code: string
  itemId: string
  otherItemId?: string
  /** Reads on after the layer's name. */
  message: string
  category: 'composition' | 'typography' | 'colour'
}

/** Assets of the project, held for one read; the signal aborts when one of them changes. */
export interface AssetReadSet extends EditGuard {
  assets: MediaMetadata[]
  dispose(): void
}

/** What is known of the project's footage and music; it outlives the call that measured it. */
export interface ShotLog {
  /** By asset id. */
  assets: Record<string, ShotLogRecord>
}

export interface ShotLogRecord {
  version: number
  assetId: string
  file: string
  kind: string
  /** Seconds. */
  duration: number
  /** In time order, of a video. */
  shots?: ShotRecord[]
  music?: {
    /** Null without a steady beat. */
    bpm: number | null
    confidence: number
    bars: number
    sections: { start: number; end: number; bars: number; levelDb: number }[]
  }
}

export interface ShotRecord {
  /** From 1. */
  n: number
  /** Seconds of the source. */
  start: number
  end: number
  motion: string
  sharpness: number
  soft: boolean
  /** 0 to 1. */
  brightness: number
  /** LUFS; null without sound. */
  loudness: number | null
  /** Shares of the picture and of the samples. */
  clipped: { highlights: number; shadows: number; audio: number | null }
  words?: string
  description?: string
  /** The agent's own. */
  note?: string
}
