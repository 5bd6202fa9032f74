import type { GraphicValues } from '@quobrix/agent-core/graphics/controls'
import type { GraphicPartOverrides, GraphicRetime } from '@quobrix/agent-core/graphics/parts'
import type { GraphicInstance, GraphicSceneReference } from '@quobrix/agent-core/graphics/stored-scenes'
import type { RecipeSpec } from '@quobrix/agent-core/plan/recipes'
import type { ItemOwnership } from '../records'
import type { MotionLayer, MotionModifier, Puppet, TrackFollow } from './animation'
import type { CaptionFields } from './captions'
import type { EffectEntry } from './effects'
import type { GroupStates, GroupStyle } from './groups'
import type {
  Constraints,
  CornerPin,
  Crop,
  ItemTransform,
  Mask,
  Occlusion,
  Rig,
  SubjectMatte,
  TrackMatte,
  TransformParent,
} from './placement'
import type {
  CameraOptions,
  Extrusion,
  LightOptions,
  MaterialOptions,
  ModelOptions,
  ModelSource,
} from './scene-3d'
import type { ShapeFields } from './shapes'
import type { SoundFields } from './sound'
import type { BlendMode, LayerStyles } from './styles'
import type { TextFields } from './text'
import type { CameraSolve, DepthSettings, EyeContactRecord, MotionTrack, StabilisationRecord } from './vision'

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
export type ControllerItem = ItemOfType<'controller'>
export type ModelItem = ItemOfType<'model'>
export type CameraItem = ItemOfType<'camera'>
export type LightItem = ItemOfType<'light'>

interface BaseItem {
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
interface ClipFields {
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
