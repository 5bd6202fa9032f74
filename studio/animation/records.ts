import type { Point, Size } from '@/base/geometry'
import type { Matrix4, Vector3 } from '@/base/matrix4'
import type { TextIn } from '@/base/translate'
import type {
  Canvas,
  DiscreteKeyframe,
  ItemKeyframes,
  ItemTransform,
  Keyframe,
  Marker,
  MotionBlurSettings,
  PresetApplyOptions,
  TimelineItem,
  VectorKeyframe,
  VectorProperty,
} from '@/document/records'

/** One animated property; values of `scale` are percent. */
export type Lane =
  | { kind: 'scalar'; property: string; keyframes: Keyframe[] }
  | { kind: 'vector'; property: VectorProperty; keyframes: VectorKeyframe[] }
  | { kind: 'discrete'; property: string; keyframes: DiscreteKeyframe[] }

/** Levels in dB, one a timeline frame; `values/audio-envelopes.ts` tells the keys. */
export type AudioEnvelopes = ReadonlyMap<string, Float32Array>

/** What a driven property is worth: a pair for position, scale and anchor. */
export type DrivenValue = number | Point

export type GetItem = (itemId: string) => TimelineItem | undefined
export type GetKeyframes = (itemId: string) => ItemKeyframes | undefined
export type GetPreviewTransform = (itemId: string) => Partial<ItemTransform> | undefined

/** A canvas with the heights that texts were fitted to, by item id. */
export type FittedCanvas = Canvas & { textFitHeights?: Map<string, number> }

/** A transform at a frame: the size holds the layer's scale, which its content is drawn at. */
export type ResolvedTransform = ItemTransform & {
  anchorX: number
  anchorY: number
  contentScaleX?: number
  contentScaleY?: number
}

/** What links, behaviours and expressions read at a frame. */
export interface ExpressionContext {
  /** Of the timeline. */
  globalFrame: number
  canvas: FittedCanvas
  getItem: GetItem
  /** In the order of their numbers. */
  getItems?(): readonly TimelineItem[]
  /** The camera through which the timeline is seen at a frame of it. */
  activeCameraAt?(timelineFrame: number): string | null
  getKeyframes: GetKeyframes
  getPreviewTransform?: GetPreviewTransform
  getPreview3D?: GetPreviewTransform
  markers?: readonly Marker[]
  compositions?: CompositionLookup
  session?: EvaluationSession
  /** Keeps spring behaviours between frames: a fresh map whenever keys or items change. */
  springs?: Map<string, unknown>
  scene3dFor?: Scene3DFor
}

/** A composition's 3D scene at a frame, as far as expressions look into it. The canvas begins at its corner. */
export interface SceneView {
  camera: { eye: Vector3; rotation: Matrix4; zoom: number; centre: Point }
  /** From the px of the layer's box to the world. */
  placementOf(item: TimelineItem): Matrix4
  boxSize(itemId: string): Size
}

/** The 3D scene of a timeline in authored px; nothing without 3D layers. Its layers share the pass that asks. */
export type Scene3DFor = (session: EvaluationSession) => { at(frame: number): SceneView } | undefined

/**
 * All that one run of an expression reads. `values/evaluation-session.ts` fills it and is handed the evaluator, so that
 * the code that runs expressions may import evaluation.
 */
export interface ExpressionRunContext {
  /** The property's value before the expression. */
  preValue: DrivenValue
  /** Of the film, as all frames here: the canvas tells how many passed before frame 0 of the timeline. */
  globalFrame: number
  fps: number
  seed?: string
  /** Where the expression stands. */
  itemId?: string
  property?: string
  /** In evaluation order: a layer's number is its place, from 1. */
  layers?: readonly TimelineItem[]
  canvas?: Canvas
  markers?: readonly Marker[]
  /** Any property of any item at a timeline frame, this one when left out. */
  resolveProperty(itemId: string, property: string, frame?: number): unknown
  /** This property before the expression at another timeline frame. */
  valueAtFrame?(frame: number): DrivenValue
  /** Seconds of the timeline. */
  propertyKeyframes?: readonly { time: number; value: DrivenValue }[]
  /** Another composition at this moment, on its own timeline. */
  comp?(name: string): ExpressionRunContext | { error: string }
  /** Throws a sentence where there is no such number. */
  effectParam?(itemId: string, effect: string | number, param: string | number, frame: number): number
  /** In the composition, parents included. */
  worldTransform?(itemId: string, frame: number): ResolvedTransform | null
  activeCameraAt?(frame: number): string | null
  sceneAt?(frame: number): SceneView | undefined
  /** dB; the whole mix without an item. */
  audioLevel?(itemId: string | null, frame: number): number
}

/** One timeline as expressions see it; the main one has the id `main`. */
export interface EvaluationContext {
  id: string
  name: string
  canvas: Canvas
  getItem: GetItem
  getItems(): readonly TimelineItem[]
  getKeyframes: GetKeyframes
  entries(): readonly ItemKeyframes[]
  markers?: readonly Marker[]
  activeCameraAt(timelineFrame: number): string | null
  scene3dFor?: Scene3DFor
}

export interface CompositionLookup {
  root: EvaluationContext
  /** By name, else by id. */
  find(name: string): EvaluationContext | { error: string }
}

/** An expression in its place: what it drives, and the value that it starts from. */
export interface ExpressionRequest {
  itemId: string
  property: string
  source: string
  preValue: DrivenValue
  context: SessionContext
}

export interface ExpressionResult {
  /** With an error the value from before the expression. */
  value: DrivenValue
  error?: string
}

export type SessionContext = ExpressionContext & { session: EvaluationSession }

/** The caches of one drawn frame or one sample of a bake, never of the next. */
export interface EvaluationSession {
  /** Link results by `<item>:<property>@<frame>`. */
  cache: Map<string, number>
  vectorCache: Map<string, Point>
  /** As the next by `<item>:<property>@<frame>=<value before>`. */
  behaviourCache: Map<string, DrivenValue>
  expressionCache: Map<string, DrivenValue>
  expressionErrors: Map<string, string>
  /** What is being worked out: the second visit ends a loop. */
  active: Set<string>
  /** Loops ended so far; a result that took part in one is not kept. */
  loops: { cut: number }
  audioBehaviourEnvelopes?: AudioEnvelopes
  /** Springs of a context that keeps none. */
  springs: Map<string, unknown>
  runExpression(request: ExpressionRequest): ExpressionResult
  /** World transforms by timeline frame. */
  transforms: Map<number, SharedTransforms>
  /** Made when an expression first looks into it. */
  scene?: { view: ReturnType<Scene3DFor> }
  /** The passes of other compositions that expressions look into, by id. */
  compositions: Map<string, EvaluationSession>
}

/** Resolved transforms serve every layer that is asked for with the same look-ups. */
export interface SharedTransforms {
  source: TransformSource
  resolver: TransformResolver
  session: TransformSession
}

export interface TransformSource {
  canvas: FittedCanvas
  getItem: GetItem
  getItems?(): readonly TimelineItem[]
  activeCameraAt?(timelineFrame: number): string | null
  getKeyframes?: GetKeyframes
  getPreviewTransform?: GetPreviewTransform
  markers?: readonly Marker[]
  compositions?: CompositionLookup
  /** As in the expression context. */
  springs?: Map<string, unknown>
}

/** The layers of one frame, each by itself. */
export interface TransformResolver {
  getItem: GetItem
  textParentScale?: 'scale' | 'reflow'
  /** The weight on a rig lane of an item, keyed or stored. */
  rigWeight(item: TimelineItem, lane: string): number
  resolveLocal(item: TimelineItem): ResolvedTransform
}

/** What the layers of one frame share on the way to their place in the world. */
export interface TransformSession {
  cache: Map<string, ResolvedTransform>
  active: Set<string>
  /** Layers whose parents lead back to them: they keep their own transform. */
  looped: Set<string>
  /** Degrees added to the bones of a chain, by its root; null while it is being solved. */
  ik: Map<string, readonly number[] | null>
  locals: Map<string, ResolvedTransform>
}

/** The surface being drawn; `width` and `height` are its pixels, the logical size is the authored one. */
export interface CanvasSettings extends FittedCanvas {
  logicalWidth: number
  logicalHeight: number
  colorSpace: 'srgb' | 'display-p3'
  colorBlending: 'linear' | 'srgb'
  /** Over the white of SDR, which is 1. */
  hdrPeak: number
  /** A missing GPU fails instead of leaving effects out. */
  strictEffects: boolean
  motionBlur?: MotionBlurSettings
  effectTimeSeconds?: number
  getExpressionItem?: GetItem
  getExpressionItems?(): readonly TimelineItem[]
  expressionCameraAt?(timelineFrame: number): string | null
  getExpressionKeyframes?: GetKeyframes
  getPreviewTransform?: GetPreviewTransform
  getPreview3D?: GetPreviewTransform
  expressionMarkers?: readonly Marker[]
  expressionCompositions?: CompositionLookup
  evaluationSession?: EvaluationSession
  expressionScene3d?: Scene3DFor
  springs?: Map<string, unknown>
}

/** Where a clip is drawn, past its edges under a transition. */
export interface RenderSpan {
  from: number
  durationInFrames: number
  /** Frames of the source. */
  sourceStart: number
}

export type PresetSkipReason =
  | 'missing_layer'
  | 'no_box'
  | 'scales_text'
  | 'no_setting'
  | 'not_applicable'
  | 'no_room'
  | 'group_states'
  | 'transition_region'
  | 'all_frames_keyed'
  | 'no_target_effect'
  | 'unknown_preset'
  | 'no_handles'

export type PresetApplyResult =
  | {
      itemId: string
      presetId: string
      status: 'applied'
      applicationId: string
      /** The applications that made room. */
      replaced?: string[]
      skippedParts?: string[]
    }
  | { itemId: string; presetId: string; status: 'skipped'; reason: PresetSkipReason }

/** Everything that one application of a preset wrote onto a layer. */
export interface PresetApplicationSummary {
  id: string
  presetId: string
  presetName: string
  library: 'text' | 'motion'
  slot: TextIn<'editor.motionPresets.categories'>
  options: PresetApplyOptions
  animatorIds: string[]
  keyCount: number
  changeCount: number
  caret: boolean
  behaviourIds: string[]
  effectIds: string[]
  saved: boolean
}
