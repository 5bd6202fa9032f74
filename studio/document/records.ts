import '@quobrix/agent-core/no-generated-code'
import type { AudioEffectType } from '@quobrix/agent-core/catalogue/audio-effects'
import type { EasingId } from '@quobrix/agent-core/catalogue/easings'
import type { GraphicValues } from '@quobrix/agent-core/graphics/controls'
import type { GraphicPartOverrides, GraphicRetime } from '@quobrix/agent-core/graphics/parts'
import type { GraphicInstance, GraphicSceneReference } from '@quobrix/agent-core/graphics/stored-scenes'
import type { RecipeSpec } from '@quobrix/agent-core/plan/recipes'
import type { ProjectPlan } from '@quobrix/agent-core/plan/records'
import type { SoundRole } from '@quobrix/agent-core/records'
import { z } from 'zod'
import type { Matrix2D, Point, Rect } from '@/base/geometry'

export interface Project {
  id: string
  name: string
  description: string
  /** Milliseconds since 1970, as `updatedAt`. */
  createdAt: number
  updatedAt: number
  duration: number
  schemaVersion: number
  thumbnailId?: string
  /** An older form of `thumbnailId`. */
  thumbnail?: string
  metadata: ProjectMetadata
  fonts?: ImportedFontRecord[]
  /** Absent until the first save: read it as an empty timeline. */
  timeline?: StoredTimeline
}

export interface ProjectMetadata {
  width: number
  height: number
  fps: number
  backgroundColor?: string
  colorBlending: 'linear' | 'srgb'
  textParentScale: 'scale' | 'reflow'
  motionBlur?: MotionBlurSettings
  colorSpace?: 'srgb' | 'display-p3'
  scene3d?: Scene3DSettings
  loudness?: 'social' | 'web' | 'off'
}

/** Degrees of the shutter, then pictures a frame. */
export interface MotionBlurSettings {
  shutterAngle?: number
  shutterPhase?: number
  samplesPerFrame?: number
  adaptiveSampleLimit?: number
}

export const projectRecordSchema = z.looseObject({
  id: z.string().min(1),
  name: z.string(),
  description: z.string().optional(),
  createdAt: z.number(),
  updatedAt: z.number(),
  duration: z.number().optional(),
  schemaVersion: z.int().positive().optional(),
  metadata: z.looseObject({
    width: z.number().positive(),
    height: z.number().positive(),
    fps: z.number().positive().optional(),
  }),
  timeline: z.looseObject({ tracks: z.array(z.unknown()), items: z.array(z.unknown()) }).optional(),
})

/** What a saved project holds under `timeline`; empty lists and nulls are left out. */
export interface StoredTimeline {
  tracks: Track[]
  items: TimelineItem[]
  keyframes?: ItemKeyframes[]
  transitions?: Transition[]
  markers?: Marker[]
  inPoint?: number
  outPoint?: number
  busAudioEq?: AudioEqSettings
  masterBusDb?: number
  assetOrganization?: AssetOrganization
  plan?: ProjectPlan
  compositions?: Composition[]
  topLevelSequenceIds?: string[]
  shaders?: CustomShaderDefinition[]
  currentFrame?: number
  zoomLevel?: number
  scrollPosition?: number
  /** Every distinct cue list once; the `transcript.cues` of caption items hold its index. */
  transcriptCues?: CaptionCue[][]
}

/** The open project, gathered from the stores. */
export interface ProjectDocument {
  rootTimeline: LiveTimeline & { compositionId: string | null }
  compositions: Composition[]
  shaders: CustomShaderDefinition[]
  topLevelSequenceIds: string[]
  assetOrganization?: AssetOrganization
  plan?: ProjectPlan
  /** A stored plan that its schema refuses; it is saved as it came. */
  unreadablePlan?: unknown
  markers: Marker[]
  inPoint: number | null
  outPoint: number | null
  currentFrame: number
  zoomLevel: number
  scrollPosition: number
  busAudioEq?: AudioEqSettings
  masterBusDb: number
  isRootTimelineLive: boolean
}

export interface LiveTimeline {
  items: TimelineItem[]
  tracks: Track[]
  transitions: Transition[]
  keyframes: ItemKeyframes[]
}

export interface Canvas {
  width: number
  height: number
  fps: number
  textParentScale?: 'scale' | 'reflow'
  /** The frames that have passed before frame 0, for what moves with the seconds of the film. */
  startFrame?: number
}

export interface Composition {
  id: string
  name: string
  editorKind: 'sequence' | 'composite-2d'
  items: TimelineItem[]
  tracks: Track[]
  transitions?: Transition[]
  keyframes?: ItemKeyframes[]
  markers?: Marker[]
  fps: number
  width: number
  height: number
  durationInFrames: number
  /** Where its layers began on the timeline that they were taken from: seconds count on from there. */
  startFrame?: number
  /** Only of a `composite-2d`: a sequence shows the project's. */
  backgroundColor?: string
  compositionControls?: CompositionControls
  busAudioEq?: AudioEqSettings
  inPoint?: number | null
  outPoint?: number | null
  scene3d?: Scene3DSettings
  /** The canvas as the agent built it. */
  agentSettings?: CompositionCanvas
}

export type CompositionCanvas = Pick<
  Composition,
  'name' | 'fps' | 'width' | 'height' | 'durationInFrames' | 'backgroundColor' | 'scene3d'
>

/** Properties of inner layers that each compound clip may set for itself. */
export interface CompositionControls {
  version: 1
  controls: CompositionControl[]
}

export interface CompositionControl {
  id: string
  name: string
  targetItemId: string
  property: string
  kind: 'text' | 'color'
  defaultValue: string
}

export type TrackKind = 'video' | 'audio'

export interface Track {
  id: string
  name: string
  kind: TrackKind
  /** A smaller order lies higher and draws in front. */
  order: number
  height: number
  locked: boolean
  syncLock: boolean
  visible: boolean
  muted: boolean
  solo: boolean
  /** dB. */
  volume: number
  audioEq?: AudioEqSettings
  color?: string
  shy?: boolean
  /** Shows in the preview only. */
  guide?: boolean
  isGroup?: boolean
  isCollapsed?: boolean
  parentTrackId?: string
  /** Empty in stores and files; only what a render is given has them filled. */
  items: TimelineItem[]
}

type ItemByType = {
  video: VideoFields
  audio: AudioFields
  image: ImageFields
  text: TextFields
  subtitle: CaptionFields
  shape: ShapeFields
  graphic: GraphicFields
  lottie: LottieFields
  composition: CompositionFields
  adjustment: PictureFields
  controller: ControllerFields
  model: ModelFields
  camera: CameraFields
  light: LightFields
}

export type ItemType = keyof ItemByType

type ItemRecord<Type extends ItemType> = BaseItem & { type: Type } & ItemByType[Type]
type AnyItemField = { [Type in ItemType]: keyof ItemByType[Type] }[ItemType]

/** Fields of other types read as undefined, so `item.volume` needs no test of the type first. */
type ItemOfType<Type extends ItemType> = ItemRecord<Type> & {
  [Field in Exclude<AnyItemField, keyof ItemByType[Type]>]?: undefined
}

export type TimelineItem = { [Type in ItemType]: ItemOfType<Type> }[ItemType]

export type VideoItem = ItemOfType<'video'>
export type AudioItem = ItemOfType<'audio'>
export type ImageItem = ItemOfType<'image'>
export type TextItem = ItemOfType<'text'>
export type CaptionItem = ItemOfType<'subtitle'>
export type ShapeItem = ItemOfType<'shape'>
export type GraphicItem = ItemOfType<'graphic'>
export type LottieItem = ItemOfType<'lottie'>
export type CompositionItem = ItemOfType<'composition'>
export type AdjustmentItem = ItemOfType<'adjustment'>
export type ControllerItem = ItemOfType<'controller'>
export type ModelItem = ItemOfType<'model'>
export type CameraItem = ItemOfType<'camera'>
export type LightItem = ItemOfType<'light'>

export interface BaseItem {
  id: string
  type: ItemType
  trackId: string
  from: number
  durationInFrames: number
  label: string
  hidden?: boolean
  /** Shared by the pieces and copies of one placement of a source. */
  originId?: string
  /** Frames that cuts and trims took off its beginning: endless motion, and markers on stills, count from there. */
  ageAtStart?: number
  /** Shared by clips that move, trim and split together. */
  linkedGroupId?: string
  transform?: ItemTransform
  effects?: EffectEntry[]
  blendMode?: BlendMode
  ownership?: ItemOwnership
  /** Part of an interface that is shown, whose small words and overlaps are meant. */
  ui?: boolean
  transformParent?: TransformParent
  rig?: Rig
  constraints?: Constraints
  autoOrient?: 'off' | 'path' | 'camera'
  trackFollow?: TrackFollow
  motionLayers?: MotionLayer[]
  motionModifiers?: MotionModifier[]
  /** Applications of exit presets that found no room in the clip. */
  parkedExitIds?: string[]
}

/** What every layer with a picture may carry. */
export interface PictureFields {
  threeD?: boolean
  motionBlur?: boolean
  collapseTransformations?: boolean
  /** Seconds, as `fadeOut`. */
  fadeIn?: number
  fadeOut?: number
  crop?: Crop
  cornerPin?: CornerPin
  masks?: Mask[]
  trackMatte?: TrackMatte
  occlusion?: Occlusion
  layerStyles?: LayerStyles
  puppet?: Puppet
  material?: MaterialOptions
  extrusion?: Extrusion
  perCharacter3D?: boolean
  depth?: DepthSettings
  stabilization?: StabilisationRecord
  eyeContact?: EyeContactRecord
}

/** What plays a source: positions are frames at `sourceFps`. */
export interface ClipFields {
  mediaId?: string
  src?: string
  /** A video's replacement sound. */
  audioSrc?: string
  thumbnailUrl?: string
  sourceWidth?: number
  sourceHeight?: number
  sourceStart: number
  /** The frame after the last one used; absent where length and speed decide. */
  sourceEnd?: number
  sourceDuration?: number
  sourceFps?: number
  /** Older projects: stands for a missing `sourceStart`. */
  trimStart?: number
  trimEnd?: number
  speed?: number
  isReversed?: boolean
  frameBlending?: 'mix' | 'interpolate'
  timeRemapExtrapolation?: Extrapolation
  sourceLaneId?: string
  retime?: GraphicRetime
  reverseConformSrc?: string
  reverseConformPath?: string
  reverseConformKey?: string
  reverseConformPreviewSrc?: string
  reverseConformPreviewPath?: string
  reverseConformPreviewKey?: string
  reverseConformPreviewUsesProxy?: boolean
  reverseConformPreviewIsSourceLevel?: boolean
  reverseConformPreviewSourceDuration?: number
  reverseConformPreviewFps?: number
  reverseConformStatus?: 'preparing' | 'ready' | 'failed'
  /** Frames of the timeline by which the clip starts later than its reversed copy. */
  reverseConformLocalStart?: number
  captionAutoAttach?: boolean
  motionTracks?: MotionTrack[]
  cameraSolve?: CameraSolve
  subjectMatte?: SubjectMatte
}

export type Extrapolation = 'hold' | 'continue' | 'loop' | 'pingPong'

export interface SoundFields extends ItemAudioEqFields {
  /** dB, as the gains of the two channels. */
  volume?: number
  audioGainLeft?: number
  audioGainRight?: number
  /** −1 left to 1 right. */
  audioPan?: number
  /** Seconds, as `audioFadeOut`. */
  audioFadeIn?: number
  audioFadeOut?: number
  /** −1 towards silence to 1 towards full; 0 is the straight ramp. */
  audioFadeInCurve?: number
  audioFadeOutCurve?: number
  /** Where along the fade the bend sits, 0 to 1. */
  audioFadeInCurveX?: number
  audioFadeOutCurveX?: number
  audioPitchSemitones?: number
  audioPitchCents?: number
  audioEffects?: AudioEffectStage[]
  audioDucking?: AudioDucking
  embeddedAudioMuted?: boolean
  soundRole?: SoundRole
  alignedTo?: SoundAlignment
}

export interface AudioDucking {
  duckOthersDb: number
  attackSec?: number
  releaseSec?: number
  voicedRanges?: { start: number; end: number }[]
  targetTrackIds?: string[]
  signal?: 'voice' | 'level'
}

/** The moment of another clip at which a sound was placed. */
export interface SoundAlignment {
  itemId: string
  event: 'land' | 'start' | 'end'
  offsetFrames: number
  frame: number
}

type VideoFields = PictureFields & ClipFields & SoundFields

/** With `compositionId` it carries the sound of a compound clip. */
type AudioFields = ClipFields & SoundFields & Pick<Partial<CompositionFields>, 'compositionId'>

type ImageFields = PictureFields & ClipFields

type CompositionFields = PictureFields &
  ClipFields &
  SoundFields & {
    compositionId: string
    compositionWidth?: number
    compositionHeight?: number
    /** The text of a control by its id. */
    compositionControlOverrides?: Record<string, string>
  }

type LottieFields = PictureFields &
  ClipFields & {
    frameRate: number
    totalFrames: number
    loop: boolean
    loopMode?: 'loop' | 'pingpong'
    reversed?: boolean
    /** Frames of the animation; both belong to what plays. */
    segmentStart?: number
    segmentEnd?: number
    /** The animation of an archive, as `themeId`. */
    animationId?: string
    themeId?: string
    /** By the index of the layer, or by `s:` and the id of the slot. */
    textOverrides?: Record<string, string>
    colorOverrides?: Record<string, string>
    slotOverrides?: Record<string, number | number[]>
    /** The animation as an agent wrote it. */
    graphic?: GraphicInstance
  }

/** Source positions count frames of the scene. */
type GraphicFields = PictureFields &
  Partial<ClipFields> & {
    scene: GraphicSceneReference
    values: GraphicValues
    parts?: GraphicPartOverrides
    /** Controls that a person set by hand. */
    editedControls?: string[]
    sceneInputs?: GraphicSceneInputs
    /** What is planned while the scene is still being made. */
    pending?: { beats: { frame: number; title: string }[] }
    captionLook?: CaptionLookBinding
  }

/** Items whose words, picture, place or beats a scene reads. */
export interface GraphicSceneInputs {
  words?: { itemId: string }
  matte?: { itemId: string }
  track?: { itemId: string }
  beats?: SceneBeatInput
}

/** As found in the sound of the item: seconds of its source, so that they stay with it wherever it plays. */
export interface SceneBeatInput {
  itemId: string
  bpm: number
  beats: number[]
  downbeats: number[]
}

export interface CaptionLookBinding {
  captionId: string
  cueIds: string[]
  look?: string
}

type ModelFields = PictureFields &
  Partial<ClipFields> & {
    source: ModelSource
    model?: ModelOptions
  }

type CameraFields = { camera: CameraOptions }

type LightFields = { light: LightOptions } & Pick<ClipFields, 'src'>

type ControllerFields = PictureFields & {
  controllerKind: 'null' | 'group'
  groupStyle?: GroupStyle
  groupStates?: GroupStates
  recipe?: RecipeSpec
}

export interface ItemTransform {
  /** Centre of the box from the centre of the canvas, px. */
  x: number
  y: number
  /** px away from the viewer. */
  z?: number
  width: number
  height: number
  depth?: number
  /** px from the top left corner of the box; its centre when absent. */
  anchorX?: number
  anchorY?: number
  anchorZ?: number
  rotation: number
  opacity: number
  cornerRadius?: number
  skew?: number
  skewAxis?: number
  layerScale?: number
  flipHorizontal?: boolean
  flipVertical?: boolean
  aspectRatioLocked?: boolean
  orientationX?: number
  orientationY?: number
  orientationZ?: number
  rotationX?: number
  rotationY?: number
  pointOfInterestX?: number
  pointOfInterestY?: number
  pointOfInterestZ?: number
  /** In source pixels; only while the layer is drawn. */
  sourceWarp?: { warp: Matrix2D; width: number; height: number }
}

/** A bond to a parent layer with the poses at the moment of binding. */
export interface TransformParent {
  parentItemId: string
  childLocalReference: ItemTransform
  childWorldReference: ItemTransform
  parentReference: ItemTransform
  /** A 4 × 4 matrix. */
  parentReference3D?: number[]
}

export interface Rig {
  parents?: RigParent[]
  /** Stands on the root of its chain. */
  ik?: RigIk
}

export interface RigParent {
  id: string
  weight: number
  binding: TransformParent
}

export interface RigIk {
  tipItemId: string
  targetItemId: string
  bend: 'clockwise' | 'counterclockwise'
  weight: number
}

export interface Constraints {
  horizontal?: 'left' | 'right' | 'center' | 'stretch' | 'scale'
  vertical?: 'top' | 'bottom' | 'center' | 'stretch' | 'scale'
}

/** [x, y] in fractions of the layer's box; handles are offsets from the position. */
export type FractionPair = [x: number, y: number]

export interface PathVertex {
  position: FractionPair
  inHandle: FractionPair
  outHandle: FractionPair
  /** px, of masks only. */
  feather?: number
  tangentMode?: TangentMode
}

export type TangentMode = 'corner' | 'smooth' | 'continuous' | 'broken'

export interface Mask {
  id: string
  path: PathVertex[]
  mode: 'add' | 'subtract' | 'intersect' | 'lighten' | 'darken' | 'difference' | 'none'
  name?: string
  /** px. */
  feather?: number
  /** 0 to 100. */
  opacity?: number
  /** px. */
  expansion?: number
  inverted?: boolean
  enabled?: boolean
}

export interface TrackMatte {
  itemId: string
  mode: 'alpha' | 'alpha-inverted' | 'luma' | 'luma-inverted'
}

/** Fractions of the source. */
export interface Crop {
  top?: number
  right?: number
  bottom?: number
  left?: number
  softness?: number
}

/** Offsets of the corners in px at the reference size. */
export interface CornerPin {
  topLeft: Point
  topRight: Point
  bottomRight: Point
  bottomLeft: Point
  referenceWidth: number
  referenceHeight: number
}

/** How the subject of a clip below covers this layer. */
export interface Occlusion {
  mode: 'front' | 'behind' | 'inside' | 'around' | 'partial'
  /** The clip with the subject; absent for the top-most one below that has a subject matte. */
  sourceId?: string
  /** px, as `expand` and `width`. */
  feather?: number
  expand?: number
  width?: number
  /** 0 to 1. */
  split?: number
  part?: 'lower' | 'upper'
  splitFeather?: number
}

export interface SubjectMatte {
  kind: 'person' | 'subject' | 'object'
  /** Only the subject is drawn. */
  cutOut?: boolean
  /** The subject is taken out of the shot. */
  erase?: boolean
  /** Share of the clip's picture, as `box`. */
  point?: FractionPair
  /** Source seconds. */
  at?: number
  box?: [left: number, top: number, right: number, bottom: number]
  candidate?: number
  strokes?: MatteStroke[]
}

export interface MatteStroke {
  mode: 'add' | 'subtract'
  /** Share of the picture's width. */
  radius: number
  points: FractionPair[]
}

export type PaintBlendMode =
  | 'normal'
  | 'dissolve'
  | 'dancing-dissolve'
  | 'darken'
  | 'multiply'
  | 'color-burn'
  | 'classic-color-burn'
  | 'linear-burn'
  | 'darker-color'
  | 'lighten'
  | 'screen'
  | 'color-dodge'
  | 'classic-color-dodge'
  | 'linear-dodge'
  | 'lighter-color'
  | 'overlay'
  | 'soft-light'
  | 'hard-light'
  | 'vivid-light'
  | 'linear-light'
  | 'pin-light'
  | 'hard-mix'
  | 'difference'
  | 'classic-difference'
  | 'exclusion'
  | 'subtract'
  | 'divide'
  | 'hue'
  | 'saturation'
  | 'color'
  | 'luminosity'

export type BlendMode =
  | PaintBlendMode
  | 'stencil-alpha'
  | 'stencil-luma'
  | 'silhouette-alpha'
  | 'silhouette-luma'
  | 'alpha-add'
  | 'luminescent-premul'

export interface LayerStyles {
  backgroundBlur?: { enabled?: boolean; size: number }
  dropShadow?: ShadowStyle & { knocksOut?: boolean }
  innerShadow?: ShadowStyle
  outerGlow?: GlowStyle
  innerGlow?: GlowStyle
  colorOverlay?: { enabled?: boolean; color: string; opacity?: number; blendMode?: PaintBlendMode }
  gradientOverlay?: GradientOverlayStyle
  patternOverlay?: PatternOverlayStyle
  satin?: SatinStyle
  stroke?: LayerStrokeStyle
  bevel?: BevelStyle
  /** Of the layer's own picture, its styles excepted. */
  fillOpacity?: number
  knockout?: 'shallow' | 'deep'
}

/** Sizes in px, `spread` in percent. */
export interface GlowStyle {
  enabled?: boolean
  color: string
  opacity: number
  size: number
  spread: number
}

/** `angle` is where the light comes from, anticlockwise from the right. */
export interface ShadowStyle extends GlowStyle {
  distance: number
  angle: number
}

export interface GradientOverlayStyle extends GradientGeometry {
  enabled?: boolean
  fillType: GradientType
  gradientStops: GradientStop[]
  opacity?: number
  blendMode?: PaintBlendMode
}

export interface PatternOverlayStyle {
  enabled?: boolean
  pattern: 'dots' | 'lines' | 'checks' | 'grid' | 'noise'
  color: string
  opacity?: number
  blendMode?: PaintBlendMode
  /** Percent of a tile of 24 px. */
  scale?: number
  angle?: number
}

export interface SatinStyle {
  enabled?: boolean
  color: string
  opacity?: number
  blendMode?: PaintBlendMode
  angle?: number
  distance?: number
  size?: number
  invert?: boolean
}

export interface LayerStrokeStyle {
  enabled?: boolean
  color: string
  opacity?: number
  size?: number
  position?: 'outside' | 'inside' | 'center'
}

export interface BevelStyle {
  enabled?: boolean
  style: 'inner' | 'outer' | 'emboss' | 'pillow'
  technique: 'smooth' | 'chisel-hard' | 'chisel-soft'
  direction: 'up' | 'down'
  depth: number
  size: number
  soften: number
  angle: number
  altitude: number
  highlightColor: string
  highlightOpacity: number
  highlightMode: PaintBlendMode
  shadowColor: string
  shadowOpacity: number
  shadowMode: PaintBlendMode
}

export type GradientType = 'linear' | 'radial' | 'conic' | 'diamond'

export interface GradientStop {
  /** 0 to 100. */
  position: number
  color: string
  opacity?: number
}

/** Centres and radius in percent of the box. */
export interface GradientGeometry {
  gradientAngle?: number
  gradientCenterX?: number
  gradientCenterY?: number
  gradientFocalX?: number
  gradientFocalY?: number
  gradientRadius?: number
}

export type ShapeType =
  'rectangle' | 'circle' | 'ellipse' | 'triangle' | 'star' | 'polygon' | 'heart' | 'path'

/** The paint of a shape. */
export interface ShapeStyle extends GradientGeometry {
  fillEnabled?: boolean
  fillColor?: string
  fillType?: 'solid' | GradientType
  gradientStops?: GradientStop[]
  gradientStartColor?: string
  gradientEndColor?: string
  fillRule?: 'nonzero' | 'evenodd'
  strokeEnabled?: boolean
  strokeColor?: string
  strokeWidth?: number
  strokeLineCap?: 'butt' | 'round' | 'square'
  strokeLineJoin?: 'miter' | 'round' | 'bevel'
  strokeMiterLimit?: number
  /** Up to three pairs of dash and gap, px; a gap left unset is as long as its dash. */
  strokeDash?: number
  strokeGap?: number
  strokeDash2?: number
  strokeGap2?: number
  strokeDash3?: number
  strokeGap3?: number
  strokeDashOffset?: number
  extraFills?: ExtraFill[]
  extraStrokes?: ExtraStroke[]
}

export interface ExtraFill extends GradientGeometry {
  color: string
  opacity?: number
  enabled?: boolean
  fillType?: 'solid' | GradientType
  gradientStops?: GradientStop[]
}

export interface ExtraStroke {
  color: string
  width: number
  opacity?: number
  enabled?: boolean
  behindFill?: boolean
  dash?: number
  gap?: number
  dashOffset?: number
}

/** What gives a shape its outline. */
export interface ShapeGeometry {
  shapeType: ShapeType
  cornerRadius?: number
  cornerTopLeft?: number
  cornerTopRight?: number
  cornerBottomRight?: number
  cornerBottomLeft?: number
  /** Points of a star, sides of a polygon. */
  points?: number
  /** Of a star, as a share of the outer radius. */
  innerRadius?: number
  /** Percent. */
  starOuterRoundness?: number
  starInnerRoundness?: number
  /** Where a triangle points. */
  direction?: 'up' | 'down' | 'left' | 'right'
  pathVertices?: PathVertex[]
  pathSubpaths?: PathSubpath[]
  /** Closed unless false. */
  pathClosed?: boolean
  shapeOperators?: ShapeOperator[]
  shapeRepeater?: ShapeRepeater
  shapeBooleans?: ShapeBoolean[]
}

export interface PathSubpath {
  vertices: PathVertex[]
  closed?: boolean
}

/** px, degrees and percent. */
export type ShapeOperator = { enabled?: boolean } & (
  | { type: 'offset'; amount: number; join?: 'miter' | 'round' | 'bevel'; miterLimit?: number }
  | { type: 'roundCorners'; radius: number }
  | { type: 'zigZag'; size: number; ridges: number; smooth?: boolean }
  | { type: 'puckerBloat'; amount: number }
  | { type: 'twist'; angle: number; centerX?: number; centerY?: number }
  | {
      type: 'wiggle'
      size: number
      detail: number
      speed: number
      correlation?: number
      seed?: number
      smooth?: boolean
    }
)

export interface ShapeRepeater {
  copies: number
  offset?: number
  positionX?: number
  positionY?: number
  rotation?: number
  /** Percent. */
  scale?: number
  anchorX?: number
  anchorY?: number
  startOpacity?: number
  endOpacity?: number
  stack?: 'above' | 'below'
  enabled?: boolean
}

/** A shape inside another; place and size in percent of the parent's box. */
export interface ShapePart extends ShapeGeometry {
  x?: number
  y?: number
  width?: number
  height?: number
  rotation?: number
  /** The bare corners of a path without handles. */
  vertices?: FractionPair[]
}

export interface ShapeBoolean extends ShapePart {
  operation: 'union' | 'subtract' | 'intersect' | 'exclude'
  enabled?: boolean
}

type ShapeFields = PictureFields &
  ShapeStyle &
  ShapeGeometry & {
    shapeMorph?: ShapePart
    /** 0 to 100. */
    morphProgress?: number
    trimPathMode?: 'individually'
    /** Percent of the outline, as `trimPathEnd`. */
    trimPathStart?: number
    trimPathEnd?: number
    trimPathOffset?: number
    taperStartLength?: number
    taperEndLength?: number
    taperStartWidth?: number
    taperEndWidth?: number
    /** A graphic layer whose picture fills the shape. */
    htmlPaint?: { itemId: string }
    /** In a composition that plays as a transition: the clip that fills the shape. */
    transitionSource?: 'outgoing' | 'incoming'
    isMask?: boolean
    maskType?: 'clip' | 'alpha'
    maskFeather?: number
    maskOpacity?: number
    maskInvert?: boolean
  }

/** One shape layer to be, made of text, of a drawing or of a traced picture. */
export interface ShapeDraft {
  label: string
  paths: ShapePath[]
  opacity: number
  /** For a layer with this box, in pixels of the space that the paths were drawn in. */
  style(box: Rect): ShapeStyle & Pick<PictureFields, 'masks' | 'layerStyles'>
  /** Width over height of the box in which the paint looks as it was drawn. */
  boxRatio?: number
  /** The groups around it, outermost first. */
  groups?: { key: string; label: string; opacity: number; blendMode?: BlendMode }[]
  blendMode?: BlendMode
}

/** In pixels of the box that it was drawn in. */
export interface ShapePath {
  vertices: PathVertex[]
  closed: boolean
}

export interface GroupStyle {
  fillColor?: string
  strokeColor?: string
  strokeWidth?: number
  /** Top left, top right, bottom right, bottom left. */
  cornerRadii?: [number, number, number, number]
  /** Top, right, bottom, left. */
  padding?: [number, number, number, number]
  clipContent?: boolean
  compositeAsOne?: boolean
  layout?: ContainerLayout
}

export interface ContainerLayout {
  direction: 'row' | 'column' | 'grid'
  gap?: number
  columns?: number
  align?: 'start' | 'center' | 'end'
  justify?: 'start' | 'center' | 'end' | 'space-between'
  /** The box hugs its layers when absent. */
  sizing?: 'fixed-width' | 'fixed-height' | 'fixed'
}

/** Arrangements of a group's layers and the moves between them; frames of the group. */
export interface GroupStates {
  states: GroupState[]
  changes: GroupStateChange[]
}

export interface GroupState {
  id: string
  name: string
  captureFrame?: number
  /** By item id. */
  layers: Record<string, GroupStateLayer>
}

export interface GroupStateLayer {
  values?: Partial<Pick<ItemTransform, 'x' | 'y' | 'width' | 'height' | 'rotation' | 'opacity'>>
  colors?: Record<string, string>
  hidden?: boolean
}

export interface GroupStateChange {
  id: string
  frame: number
  stateId: string
  durationFrames: number
  easing?: EasingId
}

export interface Extrusion {
  /** px, as the bevels' depths. */
  depth: number
  bevelStyle?: 'none' | 'angular' | 'convex' | 'concave'
  bevelDepth?: number
  holeBevelDepth?: number
  bevelSegments?: number
  sideColor?: string
  bevelColor?: string
  backColor?: string
}

/** How a 3D layer takes light; numbers in percent. */
export interface MaterialOptions {
  castsShadows?: ShadowMode
  acceptsShadows?: ShadowMode
  acceptsLights?: boolean
  lightTransmission?: number
  ambient?: number
  diffuse?: number
  specularIntensity?: number
  specularShininess?: number
  metal?: number
}

export type ShadowMode = 'off' | 'on' | 'only'

export type PrimitiveShape = 'box' | 'sphere' | 'plane' | 'cylinder' | 'torus' | 'cone'

export interface PrimitiveSource {
  kind: 'primitive'
  shape: PrimitiveShape
  /** px, of a box. */
  cornerRadius?: number
  segments?: number
  /** Of a cylinder, as a share of the bottom radius. */
  topRadius?: number
  /** Of a torus, as a share of the ring's radius. */
  tube?: number
}

export type ModelSource = { kind: 'gltf'; mediaId: string } | PrimitiveSource

export interface ModelOptions {
  pivot?: 'bounds-center' | 'bounds-bottom' | 'origin'
  /** Name of the animation that plays. */
  clip?: string
  loop?: 'loop' | 'once' | 'pingpong'
  /** By the material's name in the model. */
  materials?: Record<string, ModelSurface>
  surface?: ModelSurface
}

export interface ModelSurface {
  color?: string
  emissive?: string
  metalness?: number
  roughness?: number
  emissiveIntensity?: number
  opacity?: number
  textureMediaId?: string
  /** A composition layer whose picture the material shows, as the screen of a device does. */
  baseColorFrom?: string
  doubleSided?: boolean
}

export interface CameraOptions extends DepthOfFieldFields {
  kind: 'one-node' | 'two-node'
  /** A layer this many px in front of the camera shows at full size. */
  zoom?: number
  /** mm. */
  filmSize?: number
  measureFilmSize?: 'horizontal' | 'vertical' | 'diagonal'
  autoOrient?: 'off' | 'path' | 'point-of-interest'
}

export interface DepthOfFieldFields {
  depthOfField?: boolean
  /** px, as `aperture`. */
  focusDistance?: number
  lockFocusToZoom?: boolean
  aperture?: number
  /** Percent. */
  blurLevel?: number
  irisShape?: IrisShape
  irisRotation?: number
  irisRoundness?: number
  irisAspectRatio?: number
  irisDiffractionFringe?: number
  highlightGain?: number
  highlightThreshold?: number
  highlightSaturation?: number
}

export type IrisShape =
  | 'fast-rectangle'
  | 'triangle'
  | 'square'
  | 'pentagon'
  | 'hexagon'
  | 'heptagon'
  | 'octagon'
  | 'nonagon'
  | 'decagon'
  | 'round'

export type LightType = 'directional' | 'spot' | 'point' | 'ambient' | 'environment'

export interface LightOptions {
  lightType: LightType
  /** Percent; below 0 takes light away. */
  intensity?: number
  color?: string
  coneAngle?: number
  coneFeather?: number
  falloff?: 'none' | 'smooth' | 'inverse-square-clamped'
  /** px, as `falloffDistance` and `shadowDiffusion`. */
  radius?: number
  falloffDistance?: number
  castsShadows?: boolean
  shadowDarkness?: number
  shadowDiffusion?: number
  affectsLayersBelow?: boolean
  autoOrient?: 'off' | 'path' | 'point-of-interest'
  environment?: EnvironmentLight
}

export interface EnvironmentLight {
  assetId?: string
  preset?: 'studio' | 'daylight' | 'sunset'
  background?: 'hidden' | 'visible' | 'blurred'
  backgroundBlur?: number
}

/** A null of bloom or occlusion switches off what the project's settings turn on. */
export interface Scene3DSettings {
  shadowQuality?: 'low' | 'medium' | 'high'
  shadowFilter?: 'pcf' | 'vsm'
  toneMapping?: 'none' | 'aces' | 'agx' | 'neutral'
  /** Stops. */
  exposure?: number
  bloom?: { intensity?: number; threshold?: number; radius?: number } | null
  ambientOcclusion?: { intensity?: number; radius?: number } | null
  antialiasing?: 'msaa4' | 'off'
  defaultLighting?: 'studio' | 'none'
  environment?: SceneEnvironment
}

export interface SceneEnvironment {
  source: { kind: 'asset'; mediaId: string } | { kind: 'preset'; preset: 'studio' | 'daylight' | 'sunset' }
  background?: 'hidden' | 'visible' | 'blurred'
  backgroundBlur?: number
}

export type EffectValues = Record<string, number | boolean | string>

export interface EffectEntry {
  id: string
  /** On unless false. */
  enabled?: boolean
  effect: { type: 'gpu-effect'; gpuEffectType: string; params: EffectValues }
  audioPulse?: AudioPulse
  source?: PresetSource
}

export interface AudioPulse {
  enabled: boolean
  beats: { frame: number; amplitude: number }[]
  durationFrames: number
  strength: number
  chroma: number
  /** 24 bits, red first. */
  glowColorBase: number
}

export interface Marker {
  id: string
  frame: number
  color: string
  label?: string
  note?: string
  durationInFrames?: number
  /** The clip that the marker moves and trims with. */
  clipId?: string
  clipOffset?: number
  triggers?: MarkerTrigger[]
}

/** What a marker sets off on a layer. */
export interface MarkerTrigger {
  id: string
  kind: 'beat' | 'zoom' | 'emphasis' | 'cut' | 'accent'
  itemId: string
  /** Of a layer that was cut: the trigger acts on all of its pieces. */
  originId?: string
  sceneFrame?: number
  beat?: string
  scale?: number
  durationInFrames?: number
  emphasis?: CaptionEmphasis
}

export interface Transition {
  id: string
  leftClipId: string
  rightClipId: string
  trackId: string
  durationInFrames: number
  /** The share of its frames that lies before the cut. */
  alignment: number
  type: 'crossfade'
  /** An id of the catalogue, `shader` or `composition`. */
  presentation: string
  direction?: string
  timing: 'linear' | 'ease-in' | 'ease-out' | 'ease-in-out'
  /** Takes the place of `timing`. */
  easing?: EasingConfig
  /** Numbers and `#rrggbb` texts. */
  properties?: Record<string, number | string>
  shaderId?: string
  shaderValues?: EffectValues
  compositionId?: string
  presetId?: string
  presetName?: string
}

/** Marks of what the agent made and what a person changed of it. */
export interface ItemOwnership {
  madeByAgent?: { callId: string }
  /** By field group. */
  manual?: Record<string, ManualEntry>
  protected?: true
}

export interface ManualEntry {
  /** The group's value as the agent left it. */
  agentValue?: unknown
  /** Keys that the person's edit touched. */
  keyframeIds?: string[]
  agentAnimation?: GroupAnimation
}

/** The part of an item's animation that belongs to one field group. */
export interface GroupAnimation {
  properties: KeyframeLane[]
  discreteProperties: DiscreteLane[]
  vectorProperties: VectorLane[]
  drivers: (PropertyLink | PropertyExpression)[]
}

export type AudioEqFilterType = 'peaking' | 'notch' | 'low-shelf' | 'high-shelf'
export type AudioEqSlope = 6 | 12 | 18 | 24

/** One equaliser stage, gains in dB. The cuts mirror the two end bands. */
export interface AudioEqSettings {
  /** The equaliser as a whole; only on what is read raw from an item. */
  enabled?: boolean
  outputGainDb: number
  band1Enabled: boolean
  band1Type: 'high-pass' | AudioEqFilterType
  band1FrequencyHz: number
  band1GainDb: number
  band1Q: number
  band1SlopeDbPerOct: AudioEqSlope
  lowCutEnabled: boolean
  lowCutFrequencyHz: number
  lowCutSlopeDbPerOct: AudioEqSlope
  lowEnabled: boolean
  lowType: AudioEqFilterType
  lowFrequencyHz: number
  lowGainDb: number
  lowQ: number
  lowMidEnabled: boolean
  lowMidType: AudioEqFilterType
  lowMidFrequencyHz: number
  lowMidGainDb: number
  lowMidQ: number
  midGainDb: number
  highMidEnabled: boolean
  highMidType: AudioEqFilterType
  highMidFrequencyHz: number
  highMidGainDb: number
  highMidQ: number
  highEnabled: boolean
  highType: AudioEqFilterType
  highFrequencyHz: number
  highGainDb: number
  highQ: number
  band6Enabled: boolean
  band6Type: 'low-pass' | AudioEqFilterType
  band6FrequencyHz: number
  band6GainDb: number
  band6Q: number
  band6SlopeDbPerOct: AudioEqSlope
  highCutEnabled: boolean
  highCutFrequencyHz: number
  highCutSlopeDbPerOct: AudioEqSlope
}

/** The equaliser as clips hold it: `lowQ` stands under `audioEqLowQ`. */
export type ItemAudioEqFields = {
  [Field in keyof AudioEqSettings as `audioEq${Capitalize<Field>}`]?: AudioEqSettings[Field]
}

export interface AudioEffectStage {
  id: string
  type: AudioEffectType
  enabled?: boolean
  /** Complete and clamped, `mix` among them. */
  params: Record<string, number>
}

/** Everything that one undo step puts back. */
export interface EditorSnapshot extends LiveTimeline {
  markers: Marker[]
  inPoint: number | null
  outPoint: number | null
  compositions: Composition[]
  heldTimelines: CompositionSnapshot[]
  /** The trail to the open timeline. */
  breadcrumbs: Breadcrumb[]
  shaders: CustomShaderDefinition[]
  topLevelSequenceIds: string[]
  fps: number
  scrollPosition: number
  snapEnabled: boolean
  currentFrame: number
  busAudioEq: AudioEqSettings | undefined
  masterBusDb: number
  projectId: string | null
  projectMetadata: ProjectMetadata | null
  assetOrganization: AssetOrganization
  plan: ProjectPlan | null
  /** By media id. */
  mediaAlphaInterpretations: Record<string, MediaAlphaSettings>
}

export interface MediaAlphaSettings {
  interpretation?: string
  matteColor?: string
}

/** A timeline that waits while another is open. */
export interface CompositionSnapshot extends LiveTimeline {
  /** Null is the main timeline. */
  compositionId: string | null
  fps: number
  currentFrame: number
  zoomLevel: number
  scrollPosition: number
  busAudioEq?: AudioEqSettings
  markers: Marker[]
  inPoint: number | null
  outPoint: number | null
}

export interface Breadcrumb {
  compositionId: string | null
  label: string
}

export interface HistoryEntry {
  id: string
  type: string
  payload: Record<string, unknown>
  label: string
  origin: 'agent' | 'editor'
  /** Milliseconds since 1970. */
  at: number
  /** The project and timeline in which it was made. */
  contextKey: string
  beforeSnapshot: EditorSnapshot
  /** Only library folders or the plan changed. */
  documentsOnly?: boolean
  /** Library folders and plan as the step left them, each where it changed them. */
  documentsAfter: Partial<Pick<EditorSnapshot, 'assetOrganization' | 'plan'>>
}

/** Ids of the items that an edit replaced, made or took away. */
export interface ItemChanges {
  changed: string[]
  added: string[]
  removed: string[]
}

export interface TimelineRepair {
  code: 'TRACK_OVERLAP_REPAIRED' | 'COMPOSITION_CYCLE_REMOVED'
  message: string
  itemIds: string[]
  trackId?: string
  compositionId?: string
}

/** The animation of one item; frames count from its `from`. */
export interface ItemKeyframes {
  itemId: string
  animationVersion?: number
  properties: KeyframeLane[]
  vectorProperties?: VectorLane[]
  discreteProperties?: DiscreteLane[]
  separatedVectorProperties?: VectorProperty[]
  propertyLinks?: PropertyLink[]
  expressions?: PropertyExpression[]
  behaviours?: LayerBehaviour[]
}

export type VectorProperty = 'position' | 'scale' | 'anchor'

export interface KeyframeLane {
  property: string
  /** Perceptual when absent. */
  colorInterpolation?: 'srgb'
  keyframes: Keyframe[]
}

export interface VectorLane {
  property: VectorProperty
  keyframes: VectorKeyframe[]
}

export interface DiscreteLane {
  property: string
  keyframes: DiscreteKeyframe[]
}

export interface Keyframe {
  id: string
  /** May be fractional. */
  frame: number
  /** A text on colour lanes. */
  value: number | string
  /** Towards the next key. */
  easing: EasingId
  easingConfig?: EasingConfig
  temporalEase?: TemporalEase
  source?: KeySource
}

export interface VectorValue {
  x: number
  y: number
  z?: number
}

export interface VectorKeyframe extends Omit<Keyframe, 'value'> {
  value: VectorValue
  spatial?: SpatialTangents
  /** Takes its time from its neighbours. */
  roving?: boolean
}

/** Offsets from the key's value. */
export interface SpatialTangents {
  inTangent?: VectorValue
  outTangent?: VectorValue
  continuous?: boolean
  tangentMode?: TangentMode
}

export type DiscreteValue = string | number | boolean

/** Holds its value until the next key. */
export interface DiscreteKeyframe {
  id: string
  frame: number
  value: DiscreteValue
  source?: KeySource
}

export interface EasingConfig {
  type: EasingId
  bezier?: { x1: number; y1: number; x2: number; y2: number }
  spring?: { tension: number; friction: number; mass: number }
  params?: { overshoot?: number; amplitude?: number; period?: number }
  steps?: { count: number; jump: 'start' | 'end' | 'none' | 'both' }
  points?: { x: number; y: number; in?: Point; out?: Point }[]
}

export interface TemporalEase {
  in?: TemporalHandle
  out?: TemporalHandle
}

export interface TemporalHandle {
  /** Percent, 0.1 to 100. */
  influence: number
  /** Units a second. */
  speed: number
}

export interface PropertyLink {
  type: 'link'
  targetProperty: string
  sourceItemId: string
  sourceProperty: string
  enabled: boolean
  timeOffsetFrames: number
}

export interface PropertyExpression {
  type: 'expression'
  targetProperty: string
  source: string
  enabled: boolean
}

/** A number, or a point on vector properties. */
export type BehaviourAmount = number | Point

export type LayerBehaviour = {
  id: string
  targetProperty: string
  enabled: boolean
  presetSource?: PresetSource
} & (
  | {
      type: 'oscillate'
      amplitude: BehaviourAmount
      /** Hz. */
      frequency: number
      phase: number
      wave: 'sine' | 'triangle' | 'square' | 'sawtooth'
      decay: number
      start?: number
      end?: number
    }
  | {
      type: 'wiggle'
      frequency: number
      amplitude: BehaviourAmount
      octaves: number
      octaveMultiplier: number
      seed: number
    }
  | { type: 'inertia'; amplitude: number; frequency: number; decay: number }
  | { type: 'bounce'; elasticity: number; gravity: number; maxBounces: number }
  | {
      type: 'spring-follow'
      sourceItemId: string
      sourceProperty?: string
      stiffness: number
      damping: number
      mass: number
      offset?: BehaviourAmount
    }
  | { type: 'look-at'; sourceItemId: string; angleOffset: number }
  | {
      type: 'follow-path'
      pathItemId: string
      /** Percent of the path. */
      progress: number
      orientToPath: boolean
      angleOffset: number
    }
  | {
      type: 'audio'
      source: 'mix' | 'item'
      sourceItemId?: string
      lowDb: number
      highDb: number
      min: BehaviourAmount
      max: BehaviourAmount
      /** Seconds, as `release`. */
      attack: number
      release: number
      band: 'full' | 'low' | 'mid' | 'high'
    }
)

/** Keys that a preset lays over the layer's own motion. */
export interface MotionLayer {
  id: string
  name: string
  enabled: boolean
  source: 'built-in-preset' | 'saved-preset'
  sourcePresetId: string
  tracks: MotionLayerTrack[]
  /** The application that wrote it. */
  presetSource?: PresetSource
}

export interface MotionLayerTrack {
  property: string
  blend: 'add' | 'multiply'
  keyframes: { id: string; frame: number; value: number; easing: EasingId; easingConfig?: EasingConfig }[]
}

export interface MotionModifier {
  version?: 2
  id: string
  type: string
  enabled: boolean
  amplitude: number
  frequency: number
  phaseFrames: number
  seed: number
  channelGains?: Record<string, number>
  source?: PresetSource
}

/** Marks everything that one application of a preset wrote. */
export interface PresetSource {
  applicationId: string
  presetId: string
  /** `motion` when absent. */
  library?: 'text' | 'motion'
  options?: PresetApplyOptions
}

export type KeySource = PresetSource | { kind: 'group-state' }

export interface PresetApplyOptions {
  atFrame?: number
  durationFrames?: number
  staggerFrames?: number
  intensity?: number
  basedOn?: TextUnit
  order?: UnitOrder
  /** The clip frame at which each unit is reached. */
  unitFrames?: number[]
  /** A caption item whose words time the text. */
  wordsFrom?: string
  seed?: number
  caret?: Partial<Omit<TextCaretSettings, 'source'>>
}

/** A layer bound to a motion track of a clip. */
export interface TrackFollow {
  clipId: string
  trackId: string
  channels: ('position' | 'scale' | 'rotation' | 'cornerPin')[]
  offset: Point
  referenceWidth?: number
  referenceRotation?: number
  smoothing?: number
  place?: 'above' | 'below' | 'left' | 'right'
  keepInFrame?: boolean
}

export interface Puppet {
  /** Rest places as shares of the box. */
  pins: { id: string; x: number; y: number }[]
  mesh?: PuppetMesh
}

export interface PuppetMesh {
  columns: number
  rows: number
  /** The cells of the grid that the picture fills. */
  cells: number[]
  /** How the mesh was asked for; the frame counts from the clip's start. */
  density?: 'coarse' | 'medium' | 'fine'
  frame?: number
}

export interface TextShadow {
  offsetX: number
  offsetY: number
  blur: number
  color: string
}

export interface TextStroke {
  width: number
  color: string
}

export type FontWeightName = 'normal' | 'medium' | 'semibold' | 'bold'

/** What a range of letters may have of its own; px. */
export interface SpanStyle {
  fontFamily?: string
  fontSize?: number
  fontWeight?: FontWeightName
  fontStyle?: 'normal' | 'italic'
  underline?: boolean
  strikethrough?: boolean
  caps?: 'normal' | 'all-caps' | 'small-caps'
  color?: string
  letterSpacing?: number
  /** By tag of four letters: 1 on, 0 off, from 2 an alternate. */
  fontFeatures?: Record<string, number>
  fontAxes?: Record<string, number>
}

export interface TextStyleFields extends SpanStyle {
  backgroundColor?: string
  backgroundRadius?: number
  textAlign?: 'left' | 'center' | 'right' | 'justify'
  verticalAlign?: 'top' | 'middle' | 'bottom'
  /** Times the font size. */
  lineHeight?: number
  textPadding?: number
  paragraphSpacing?: number
  textIndent?: number
  textShadow?: TextShadow
  stroke?: TextStroke
  /** Absent: the first letter with a direction decides. */
  textDirection?: 'ltr' | 'rtl'
  textFit?: 'grow' | 'shrink' | 'fixed'
  textWrap?: 'wrap' | 'balance'
  minFontSize?: number
  maxLines?: number
  textOverflow?: 'ellipsis' | 'clip'
  writingMode?: 'horizontal-tb' | 'vertical-rl' | 'vertical-lr'
  textOrientation?: 'mixed' | 'upright' | 'sideways'
  /** Runs of up to so many digits share one upright cell in columns. */
  textCombineUpright?: 2 | 3 | 4
}

export interface TextSpan extends SpanStyle {
  text: string
}

/** The words, spans and style of a text without its place. */
export interface TextState extends TextStyleFields {
  text: string
  textSpans?: TextSpan[]
  spanLayout?: 'inline' | 'stack'
}

/** Other words from a frame of the clip on. */
export interface TextChange extends TextState {
  id: string
  frame: number
  source?: PresetSource
}

type TextFields = PictureFields &
  TextState & {
    textPath?: TextPath
    /** Percent. */
    textPathOffset?: number
    textCounter?: TextCounter
    textCaret?: TextCaretSettings
    textMotion?: { in?: TextMotionSlot; loop?: TextMotionSlot; out?: TextMotionSlot }
    textAnimators?: TextAnimator[]
    textPerspective?: number
    textChanges?: TextChange[]
    textStylePresetId?: string
    textStyleScale?: number
    captionSource?: { type: 'transcript'; clipId: string }
    textRole?: 'caption'
    mediaId?: string
  }

export interface TextPath {
  shape: 'arc' | 'circle' | 'wave' | 'custom'
  bend?: number
  vertices?: PathVertex[]
  closed?: boolean
  reversed?: boolean
  upright?: boolean
}

/** A number in place of the words; fields at their default are left out. */
export interface TextCounter {
  value?: number
  decimals?: number
  grouping?: false
  prefix?: string
  suffix?: string
  numberStyle?: 'de' | 'fr' | 'ch' | 'in' | 'ar' | 'fa'
  tabularDigits?: false
}

export interface TextCaretSettings {
  style: 'bar' | 'block' | 'underscore'
  widthEm: number
  color?: string
  blinkSeconds: number
  holdSeconds: number
  source?: PresetSource
}

export interface TextMotionSlot {
  presetId: string
  durationFrames: number
  /** Of a loop without an entrance: the age of the text at which it began. */
  offsetFrames?: number
  staggerFrames: number
  intensity: number
  order: 'forward' | 'backward' | 'center' | 'random'
  easing: string
  seed: number
  unit?: 'character' | 'word' | 'line' | 'whole-clip'
}

export type TextUnit = 'characters' | 'characters-excluding-spaces' | 'words' | 'lines'
export type UnitOrder = 'forward' | 'backward' | 'center' | 'edges' | 'random'

export interface TextAnimator {
  id: string
  name: string
  enabled: boolean
  properties: TextAnimatorProperties
  selectors: TextSelector[]
  source?: PresetSource
}

export interface TextAnimatorProperties {
  position?: [number, number]
  positionZ?: number
  /** Percent. */
  scale?: [number, number]
  rotation?: number
  rotationX?: number
  rotationY?: number
  skew?: number
  skewAxis?: number
  opacity?: number
  fillColor?: string
  fillAlpha?: number
  strokeColor?: string
  strokeAlpha?: number
  strokeWidth?: number
  tracking?: number
  blur?: number
  anchorPoint?: [number, number]
  anchorPointZ?: number
  frontColor?: string
  bevelColor?: string
  sideColor?: string
}

export type TextSelector = {
  id: string
  mode: 'add' | 'subtract' | 'intersect' | 'min' | 'max' | 'difference'
  basedOn: TextUnit
} & (
  | {
      type: 'range'
      units: 'percentage' | 'index'
      start: number
      end: number
      offset: number
      amount: number
      shape: 'square' | 'ramp-up' | 'ramp-down' | 'triangle' | 'round' | 'smooth'
      smoothness: number
      easeHigh: number
      easeLow: number
      randomizeOrder?: boolean
      randomSeed?: number
    }
  | {
      type: 'stagger'
      delayFrames: number
      durationFrames: number
      startFrame: number
      easing: EasingId
      easingConfig?: EasingConfig
      order: UnitOrder
      direction: 'in' | 'out'
      randomSeed?: number
      /** `startFrame` counts back from the layer's end. */
      anchor?: 'end'
      /** The share of the layer's length that the walk must not exceed. */
      fitWithin?: number
    }
  | {
      type: 'wiggly'
      maxAmount: number
      minAmount: number
      wigglesPerSecond: number
      correlation: number
      temporalPhase: number
      spatialPhase: number
      lockDimensions: boolean
      randomSeed: number
    }
  /** A script that answers −100 to 100 for each unit. */
  | { type: 'expression'; amount: string }
)

type CaptionFields = PictureFields &
  TextStyleFields & {
    mediaId?: string
    source: CaptionSource
    sourceLabel?: string
    /** Seconds from the item's first frame, derived from the transcript where there is one. */
    cues: CaptionCue[]
    transcript?: CaptionTranscriptRecord
    captionPresentation?: CaptionPresentation
    /** Plain subtitles carry their markup here. */
    text?: string
  }

/** `transcript` follows its clip, `subtitle-import` belongs to none. */
export interface CaptionSource {
  type: string
  mediaId?: string
  clipId?: string
}

export interface CaptionTranscriptRecord {
  /** Seconds of the medium. */
  cues: CaptionCue[]
  updatedAt: number
  sourceTranscriptUpdatedAt?: number
  timingVersion?: number
  language?: string
}

export type CaptionEmphasis = 'primary' | 'secondary' | 'accent'
export type CaptionCasing = 'source' | 'upper' | 'lower'
export type CaptionPunctuation = 'source' | 'hide'

export interface CaptionCue {
  id: string
  startSeconds: number
  endSeconds: number
  text: string
  words?: CaptionWord[]
  emoji?: string
  hidden?: boolean
  presentation?: CuePresentation
  textEditedAt?: number
  /** The graphic that draws this line instead of the captions. */
  drawnBy?: string
}

export interface CaptionWord {
  id: string
  text: string
  startSeconds: number
  endSeconds: number
  confidence?: number
  emphasis?: CaptionEmphasis
  breakAfter?: 'auto' | 'none' | 'line' | 'page'
  style?: Pick<
    CaptionWordStyle,
    'color' | 'fontFamily' | 'fontWeight' | 'fontSizeMultiplier' | 'underline' | 'casing'
  >
  motion?: string
}

/** One line's own look, laid over that of its captions. */
export interface CuePresentation {
  size?: 'small' | 'medium' | 'large'
  positionXPercent?: number
  positionYPercent?: number
  canvasScale?: number
  canvasRotation?: number
  recipeId?: string
  fontFamily?: string
  fontWeight?: FontWeightName
  fontSizeMultiplier?: number
  color?: string
  backgroundColor?: string
  emphasisColor?: string
  spotlightColor?: string
  emphasisScale?: number
  letterSpacing?: number
  casing?: CaptionCasing
  motion?: CaptionMotionSettings
}

export interface CaptionMotionSettings {
  caption?: string
  word?: string
  emoji?: string
  speedMode?: 'dynamic' | 'manual'
  /** 1 to 100. */
  speed?: number
}

export interface CaptionGrouping {
  maxWordsPerPage: number
  maxLinesPerPage: number
  maxCharactersPerLine: number
  pauseBreakSeconds: number
}

export interface CaptionBackground {
  color: string
  /** px, as `padding`. */
  radius?: number
  padding?: number
}

export interface CaptionPresentation {
  recipeId: string
  recipeVersion: 1
  /** A look of one's own; it counts when its id is `recipeId`. */
  recipeSnapshot?: CaptionRecipe
  grouping?: Partial<CaptionGrouping>
  casing?: CaptionCasing
  punctuation?: CaptionPunctuation
  wordStyles?: Partial<CaptionWordStyles>
  fontSizeMultiplier?: number
  position?: { xPercent: number; yPercent: number }
  canvasScale?: number
  canvasRotation?: number
  writingMode?: 'horizontal-tb' | 'vertical-rl'
  /** Null is none, as for `stroke` and `shadow`. */
  background?: CaptionBackground | null
  stroke?: TextStroke | null
  shadow?: TextShadow | null
  timingOffsetSeconds?: number
  keywordHighlights?: boolean
  fillGaps?: boolean
  emoji?: { visible?: boolean; sizeMultiplier?: number }
  motion?: CaptionMotionSettings
}

export interface CaptionRecipe {
  version: 1
  id: string
  label: string
  description: string
  previewText: string
  family: string
  galleryVisible?: boolean
  grouping: CaptionGrouping
  casing: CaptionCasing
  punctuation: CaptionPunctuation
  lineHeight: number
  autoEmphasis?: { primary?: 'first' | 'last' | 'longest'; accent?: 'first' | 'last' | 'longest' }
  layout?: { breakAroundEmphasis?: boolean; textAlign?: 'left' }
  wordStyles: CaptionWordStyles
  background?: CaptionBackground
  shadow?: TextShadow
  stroke?: TextStroke
}

/** A role's style is laid over the default one. */
export interface CaptionWordStyles {
  default: CaptionWordStyle
  past?: CaptionWordStyle
  active?: CaptionWordStyle
  future?: CaptionWordStyle
  emphasis?: CaptionWordStyle
  secondary?: CaptionWordStyle
  accent?: CaptionWordStyle
  activeEmphasis?: CaptionWordStyle
  activeSecondary?: CaptionWordStyle
  activeAccent?: CaptionWordStyle
}

export interface CaptionWordStyle {
  color?: string
  fill?: { type: 'linear-gradient'; from: string; to: string; angleDegrees: number }
  fontFamily?: string
  fontWeight?: FontWeightName
  fontStyle?: 'normal' | 'italic'
  underline?: boolean
  casing?: CaptionCasing
  backgroundColor?: string
  fontSizeMultiplier?: number
  letterSpacingEm?: number
  wordSpacingEm?: number
  baselineShiftEm?: number
  translateXEm?: number
  translateYEm?: number
  backgroundRadiusEm?: number
  backgroundPaddingEm?: number
  opacity?: number
  rotation?: number
  /** px. */
  letterSpacing?: number
}

export interface EffectParamSpec {
  type: 'number' | 'select' | 'boolean' | 'color' | 'text' | 'json' | 'layer'
  label: string
  default: number | boolean | string
  min?: number
  max?: number
  step?: number
  /** Lengths in px of the composition follow the size at which it is drawn. */
  unit?: 'px'
  options?: { value: string; label: string }[]
  /** A number animates unless this is false. */
  animatable?: boolean
  quality?: boolean
  /** For the inspector alone: what it hides can still be animated. */
  visibleWhen?(values: EffectValues): boolean
  /** At other times it changes nothing, stands still and is offered nowhere. */
  actsWhen?(values: EffectValues): boolean
  /** An empty choice stands for the effect's own layer. */
  emptyLayer?: 'self'
  layerKind?: 'audio'
  /** An angle that runs on past a full turn. */
  wrap?: boolean
}

export interface GpuEffectDefinition {
  id: string
  name: string
  category: 'color' | 'blur' | 'distort' | 'generate' | 'stylize' | 'keying' | 'transition' | 'time'
  /** Each pixel depends on the same pixel of the input alone. */
  pointwise?: boolean
  params: Record<string, EffectParamSpec>
  entryPoint: string
  shader: string
  /** Bytes, a multiple of 16. */
  uniformSize: number
  packUniforms(
    values: EffectValues,
    width: number,
    height: number,
    timeSeconds?: number,
    pass?: number,
  ): Float32Array<ArrayBuffer> | null
  /** Keys of layer parameters whose pictures the shader reads. */
  layerInput?: string
  layerInputs?: string[]
  audio?: EffectAudioInput
  trail?: { x: string; y: string; length: string }
  custom?: CustomEffectInfo
  passes?(values: EffectValues): number
  averagesLight?: boolean
  /** Every pass reads the effect's own input too. */
  readsInput?: boolean
  readsLengthScale?: boolean
  dataTexture?: DataTextureSpec
  compute?: { dispatch(width: number, height: number): [number, number, number] }
}

export interface EffectAudioInput {
  /** Key of the parameter that names the sounding layer. */
  layer: string
  window(values: EffectValues): [offsetSeconds: number, lengthSeconds: number]
  analyse(values: EffectValues, samples: Float32Array, rate: number): number[]
}

/** A texture made on the CPU; `key` changes exactly when its contents would. */
export interface DataTextureSpec {
  dimension: '2d' | '3d'
  key(values: EffectValues, colorSpace: PredefinedColorSpace): string
  build(values: EffectValues, colorSpace: PredefinedColorSpace): DataTextureImage
}

/** RGBA in bytes, rows from the top. */
export interface DataTextureImage {
  width: number
  height: number
  depth: number
  data: Uint8Array<ArrayBuffer>
}

export interface CustomEffectInfo {
  shaderId: string
  hash: string
  name: string
  inputs: ShaderInput[]
}

/** Lengths in frames; the first direction is the default. */
export interface TransitionDefinition {
  id: string
  label: string
  description: string
  category: string
  icon: string
  hasDirection: boolean
  directions?: string[]
  supportedTimings: string[]
  defaultDuration: number
  minDuration: number
  maxDuration: number
  overshoot?: true
  parameters?: TransitionParameter[]
}

export interface TransitionParameter {
  key: string
  label: string
  type: 'number' | 'color'
  defaultValue: number | string
  min?: number
  max?: number
  step?: number
  unit?: string
  description?: string
}

export interface CustomShaderDefinition {
  id: string
  name: string
  description: string
  kind: 'effect' | 'generator' | 'transition'
  /** Functions around an entry of ours, or a whole module. */
  form: 'function' | 'module'
  source: string
  space: 'display' | 'linear'
  alpha: 'premultiplied' | 'straight' | 'opaque'
  controls: ShaderControl[]
  inputs: ShaderInput[]
  passes?: ShaderPass[]
  /** Rounds of loops and calls that one pixel may spend. */
  loopBudget?: number
  origin?: ShaderOrigin
}

export type ShaderControl = { name: string; label?: string; description?: string } & (
  | { type: 'number'; min: number; max: number; default: number; step?: number; unit?: 'px' | '%' }
  | { type: 'int'; min: number; max: number; default: number }
  | { type: 'angle'; default: number; range?: 'wrap' | [number, number] }
  | { type: 'color'; default: string }
  | { type: 'point'; default: FractionPair }
  | { type: 'checkbox'; default: boolean }
  | { type: 'select'; default: string; options: { value: string; label: string }[] }
)

export interface ShaderInput {
  name: string
  label?: string
  description?: string
  required: boolean
  /** The layer is hidden while the effect reads it. */
  consume: boolean
  filter: 'linear' | 'nearest'
  wrap: 'clamp' | 'repeat' | 'mirror'
}

export interface ShaderPass {
  name: string
  kind: 'fragment' | 'compute'
  scale?: 0.5 | 0.25
  region?: [width: number, height: number]
}

export interface ShaderOrigin {
  library?: string
  license?: string
  author?: string
  url?: string
  version?: number
  dialect?: 'shadertoy' | 'isf' | 'glsl'
  originalSource?: string
}

/** Source frames and source pixels. */
export interface MotionTrack {
  id: string
  label: string
  kind: 'point' | 'plane' | 'object' | 'face' | 'hand'
  samples: MotionTrackSample[]
  /** The track knows how its subject turns. */
  leans?: boolean
  mediaId?: string
}

export interface MotionTrackSample {
  frame: number
  /** Centre of the region. */
  x: number
  y: number
  width?: number
  height?: number
  rotation?: number
  /** Clockwise from the top left. */
  corners?: [FractionPair, FractionPair, FractionPair, FractionPair]
}

/** The path of the camera through a shot. */
export interface CameraSolve {
  sourceWidth: number
  sourceHeight: number
  /** Source px. */
  focal: number
  error?: number
  frames: CameraSolveFrame[]
  points: [number, number, number][]
  ground?: CameraGround
  cameraItemId?: string
}

/** From world to camera, the rotation row by row. */
export interface CameraSolveFrame {
  frame: number
  rotation: number[]
  translation: [number, number, number]
}

export interface CameraGround {
  frame: number
  scale: number
  origin: [number, number, number]
  normal: [number, number, number]
}

/** The settings and the camera as measured, frames at `fps`. */
export interface StabilisationRecord extends StabilisationSettings {
  mediaId: string
  sourceWidth: number
  sourceHeight: number
  fps: number
  path: { frame: number; x: number; y: number; angle: number; scale: number }[]
}

export interface StabilisationSettings {
  strength: number
  mode: 'smooth' | 'locked'
  crop: 'auto' | 'none'
}

export interface EyeContactRecord {
  sourceWidth: number
  sourceHeight: number
  samples: EyeSample[]
  /** 0 to 100, 80 when unset. */
  strength?: number
  /** −100 to 100. */
  lift?: number
}

export interface EyeSample {
  /** Source seconds. */
  t: number
  eyes: [EyeShape, EyeShape] | null
}

/** The eye's opening and its pupil, source pixels and radians. */
export interface EyeShape {
  cx: number
  cy: number
  rx: number
  ry: number
  angle: number
  px: number
  py: number
}

/** Depths run from 0 farthest to 1 nearest. */
export interface DepthSettings {
  mode: 'blur' | 'fog' | 'matte'
  focus: number
  range: number
  amount: number
  color?: string
  invert?: boolean
}

/** Work to do on a medium's pictures; its result is found by the key. */
export interface VisionJob {
  mediaId: string
  key: string
  job: VisionWork
}

/** Seconds of the source. */
export type VisionWork =
  | {
      op: 'sam'
      model: string
      start: number
      end: number
      fps: number
      at: number
      box?: [number, number, number, number]
      point?: FractionPair
      candidate?: number
      strokes?: MatteStroke[]
    }
  | { op: 'depth'; model: string; start: number; end: number; fps: number }
  | {
      op: 'matte'
      kind: 'person' | 'subject'
      start: number
      end: number
      point?: FractionPair
      at?: number
    }
  | { op: 'landmarks'; start: number; end: number; fps?: number }
  | { op: 'still' }

/** At most one entry an asset. */
export interface AssetOrganization {
  folders: AssetFolder[]
  assets: AssetPlacement[]
}

export interface AssetFolder {
  id: string
  parentId: string | null
  name: string
}

export interface AssetPlacement {
  assetId: string
  folderId: string | null
  label: string | null
  tags: string[]
}

export interface ImportedFontRecord {
  sha256: string
  size: number
  format: 'truetype' | 'opentype' | 'woff' | 'woff2'
  fileName: string
  family: string
  style: 'normal' | 'italic'
  weight: { min: number; max: number }
  axes?: { tag: string; min: number; max: number; default: number; name?: string }[]
  features?: { tag: string; name?: string }[]
  license: { embedding: string; url?: string; copyright?: string }
  importedAt: number
}
