import { fittingGraphicValues, graphicValuesSchema } from '@quobrix/agent-core/graphics/controls'
import { graphicPartOverridesSchema, graphicRetimeSchema } from '@quobrix/agent-core/graphics/parts'
import { type GraphicSceneReference, graphicInstanceSchema } from '@quobrix/agent-core/graphics/stored-scenes'
import { type RecipeSpec, recipeSpecSchema } from '@quobrix/agent-core/plan/recipes'
import type { ItemOwnership } from '../records'
import {
  choiceOf,
  eitherOf,
  type FieldReaders,
  type Found,
  fileNameId,
  fitting,
  keptListOf,
  listOf,
  type RecordOf,
  readAnyText,
  readFlag,
  readLength,
  readNumber,
  readPositive,
  readText,
  recordByKey,
  recordOf,
} from '../values/field-readers'
import { readMotionLayer, readMotionModifier, readPuppet, readTrackFollow } from './animation'
import { CAPTION_FIELDS, type CaptionSource } from './captions'
import { readEffect } from './effects'
import { type GroupStyle, normalizeLayerStates } from './groups'
import {
  type ItemTransform,
  readCanvasHome,
  readConstraints,
  readCornerPin,
  readCrop,
  readMask,
  readOcclusion,
  readRig,
  readSubjectMatte,
  readTrackMatte,
  readTransform,
  readTransformParent,
} from './placement'
import {
  type CameraOptions,
  type LightOptions,
  type ModelOptions,
  type ModelSource,
  normalizeExtrusion,
  readMaterial,
} from './scene-3d'
import { SHAPE_FIELDS } from './shapes'
import { type ItemAudioEqFields, SOUND_FIELDS, type SoundFields } from './sound'
import { readBlendMode, readLayerStyles } from './styles'
import { TEXT_FIELDS } from './text'
import {
  readCameraSolve,
  readDepthSettings,
  readEyeContact,
  readMotionTracks,
  readStabilisation,
} from './vision'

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

/** An item that stands somewhere, as all that is drawn does. */
export type Placed<Item extends TimelineItem = TimelineItem> = Item & { transform: ItemTransform }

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

/** A video clip that plays a film of the library. */
export type FilmClip = VideoItem & { mediaId: string }

/** What every item may have. */
const SHARED_FIELDS = {
  hidden: readFlag,
  /** Shared by the pieces and copies of one placement of a source. */
  originId: readText,
  /** Frames that cuts and trims took off its beginning: endless motion, and markers on stills, count from there. */
  ageAtStart: readNumber,
  /** Shared by clips that move, trim and split together. */
  linkedGroupId: readText,
  effects: keptListOf(readEffect),
  blendMode: readBlendMode,
  /** Part of an interface that is shown, whose small words and overlaps are meant. */
  ui: readFlag,
  transformParent: readTransformParent,
  rig: readRig,
  constraints: readConstraints,
  canvasHome: readCanvasHome,
  trackFollow: readTrackFollow,
  motionLayers: listOf(readMotionLayer),
  motionModifiers: listOf(readMotionModifier),
  /** Applications of exit presets that found no room in the clip. */
  parkedExitIds: keptListOf(readAnyText),
}

interface BaseItem extends RecordOf<typeof SHARED_FIELDS> {
  id: string
  type: ItemType
  trackId: string
  from: number
  durationInFrames: number
  label: string
  transform?: ItemTransform
  ownership?: ItemOwnership
  autoOrient?: 'off' | 'path' | 'camera'
}

/** What every layer with a picture may carry. */
const PICTURE_FIELDS = {
  threeD: readFlag,
  motionBlur: readFlag,
  collapseTransformations: readFlag,
  /** Seconds, as `fadeOut`. */
  fadeIn: readLength,
  fadeOut: readLength,
  crop: readCrop,
  cornerPin: readCornerPin,
  masks: listOf(readMask),
  trackMatte: readTrackMatte,
  occlusion: readOcclusion,
  layerStyles: readLayerStyles,
  puppet: readPuppet,
  material: readMaterial,
  extrusion: normalizeExtrusion,
  perCharacter3D: readFlag,
  depth: readDepthSettings,
  stabilization: readStabilisation,
  eyeContact: readEyeContact,
}

export interface PictureFields extends RecordOf<typeof PICTURE_FIELDS> {}

/** What plays a source: positions are frames at `sourceFps`. */
const CLIP_FIELDS = {
  mediaId: fileNameId,
  sourceWidth: readPositive,
  sourceHeight: readPositive,
  sourceStart: readLength,
  /** The frame after the last one used; absent where length and speed decide. */
  sourceEnd: readLength,
  sourceDuration: readLength,
  /** Part of a frame to add where the clip begins to play, as cuts seldom meet whole ones. */
  sourceRemainder: readNumber,
  sourceFps: readPositive,
  /** Older projects: stands for a missing `sourceStart`. */
  trimStart: readLength,
  trimEnd: readLength,
  speed: readPositive,
  isReversed: readFlag,
  frameBlending: choiceOf('mix', 'interpolate'),
  timeRemapExtrapolation: choiceOf('hold', 'continue', 'loop', 'pingPong'),
  sourceLaneId: readText,
  retime: fitting(graphicRetimeSchema),
  captionAutoAttach: readFlag,
  motionTracks: readMotionTracks,
  cameraSolve: readCameraSolve,
  subjectMatte: readSubjectMatte,
}

interface ClipFields extends RecordOf<typeof CLIP_FIELDS, 'sourceStart'> {
  src?: string
  /** A video's replacement sound. */
  audioSrc?: string
  thumbnailUrl?: string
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
}

export type Extrapolation = NonNullable<ClipFields['timeRemapExtrapolation']>

type VideoFields = PictureFields & ClipFields & SoundFields

/** With `compositionId` it carries the sound of a compound clip. */
type AudioFields = ClipFields & SoundFields & Pick<Partial<CompositionFields>, 'compositionId'>

type ImageFields = PictureFields & ClipFields

type TextFields = PictureFields & RecordOf<typeof TEXT_FIELDS, 'text'> & Pick<ClipFields, 'mediaId'>

type CaptionFields = PictureFields &
  RecordOf<typeof CAPTION_FIELDS, 'cues'> &
  Pick<ClipFields, 'mediaId'> & { source: CaptionSource }

type ShapeFields = PictureFields & RecordOf<typeof SHAPE_FIELDS, 'shapeType'>

const COMPOSITION_FIELDS = {
  compositionId: readText,
  compositionWidth: readPositive,
  compositionHeight: readPositive,
  /** The text of a control by its id. */
  compositionControlOverrides: recordByKey(readAnyText),
}

type CompositionFields = PictureFields &
  ClipFields &
  SoundFields &
  RecordOf<typeof COMPOSITION_FIELDS, 'compositionId'>

const LOTTIE_FIELDS = {
  frameRate: readPositive,
  totalFrames: readPositive,
  loop: readFlag,
  loopMode: choiceOf('loop', 'pingpong'),
  reversed: readFlag,
  /** Frames of the animation; both belong to what plays. */
  segmentStart: readNumber,
  segmentEnd: readNumber,
  /** The animation of an archive, as `themeId`. */
  animationId: readText,
  themeId: readText,
  /** By the index of the layer, or by `s:` and the id of the slot. */
  textOverrides: recordByKey(readAnyText),
  colorOverrides: recordByKey(readText),
  slotOverrides: recordByKey(eitherOf(readNumber, keptListOf(readNumber))),
  /** The animation as an agent wrote it. */
  graphic: fitting(graphicInstanceSchema),
}

type LottieFields = PictureFields &
  ClipFields &
  RecordOf<typeof LOTTIE_FIELDS, 'frameRate' | 'totalFrames' | 'loop'>

const readItemLink = recordOf({ itemId: readText }, ['itemId'])

/** As found in the sound of the item: seconds of its source, so that they stay with it wherever it plays. */
const readBeats = recordOf(
  { itemId: readText, bpm: readPositive, beats: keptListOf(readNumber), downbeats: keptListOf(readNumber) },
  ['itemId', 'bpm', 'beats', 'downbeats'],
)

export interface SceneBeatInput extends Found<typeof readBeats> {}

/** Items whose words, picture, place or beats a scene reads. */
const readSceneInputs = recordOf({
  words: readItemLink,
  matte: readItemLink,
  track: readItemLink,
  beats: readBeats,
})

export interface GraphicSceneInputs extends Found<typeof readSceneInputs> {}

const readCaptionLook = recordOf({ captionId: readText, cueIds: keptListOf(readAnyText), look: readText }, [
  'captionId',
  'cueIds',
])

export interface CaptionLookBinding extends Found<typeof readCaptionLook> {}

const GRAPHIC_FIELDS = {
  values: fitting(graphicValuesSchema),
  parts: fitting(graphicPartOverridesSchema),
  /** Controls that a person set by hand. */
  editedControls: keptListOf(readAnyText),
  sceneInputs: readSceneInputs,
  /** What is planned while the scene is still being made. */
  pending: recordOf(
    { beats: keptListOf(recordOf({ frame: readNumber, title: readAnyText }, ['frame', 'title'])) },
    ['beats'],
  ),
  captionLook: readCaptionLook,
}

/** Source positions count frames of the scene. */
type GraphicFields = PictureFields &
  Partial<ClipFields> &
  RecordOf<typeof GRAPHIC_FIELDS, 'values'> & { scene: GraphicSceneReference }

type ModelFields = PictureFields & Partial<ClipFields> & { source: ModelSource; model?: ModelOptions }

type CameraFields = { camera: CameraOptions }

type LightFields = { light: LightOptions } & Pick<ClipFields, 'src'>

const readRecipeSpec = fitting(recipeSpecSchema)

/** A value that its setting does not take leaves the recipe its others. */
function readRecipe(value: unknown): RecipeSpec | undefined {
  const recipe = readRecipeSpec(value)
  return recipe && { ...recipe, values: fittingGraphicValues(recipe.controls, recipe.values) }
}

const CONTROLLER_FIELDS = { groupStates: normalizeLayerStates, recipe: readRecipe }

type ControllerFields = PictureFields &
  RecordOf<typeof CONTROLLER_FIELDS> & { controllerKind: 'null' | 'group'; groupStyle?: GroupStyle }

/** How the fields are read that mean the same on every type of item. */
export const ITEM_FIELDS: FieldReaders = {
  ...SHARED_FIELDS,
  ...PICTURE_FIELDS,
  ...CLIP_FIELDS,
  ...SOUND_FIELDS,
  ...TEXT_FIELDS,
  ...CAPTION_FIELDS,
  ...SHAPE_FIELDS,
  ...COMPOSITION_FIELDS,
  ...LOTTIE_FIELDS,
  ...GRAPHIC_FIELDS,
  ...CONTROLLER_FIELDS,
  transform: readTransform,
}

type OwnFields<Type extends ItemType> = Exclude<
  keyof ItemRecord<Type>,
  keyof ItemAudioEqFields | keyof Omit<ClipFields, keyof typeof CLIP_FIELDS>
>

const BASE_FIELDS = {
  ...SHARED_FIELDS,
  id: 1,
  type: 1,
  trackId: 1,
  from: 1,
  durationInFrames: 1,
  label: 1,
  transform: 1,
  ownership: 1,
  autoOrient: 1,
}
const LAYER_FIELDS = { ...BASE_FIELDS, ...PICTURE_FIELDS }

/** What each type of item holds, but for its equaliser and the addresses of its session. */
export const FIELDS_BY_TYPE: { [Type in ItemType]: Record<OwnFields<Type>, unknown> } = {
  video: { ...LAYER_FIELDS, ...CLIP_FIELDS, ...SOUND_FIELDS },
  audio: { ...BASE_FIELDS, ...CLIP_FIELDS, ...SOUND_FIELDS, compositionId: 1 },
  image: { ...LAYER_FIELDS, ...CLIP_FIELDS },
  text: { ...LAYER_FIELDS, ...TEXT_FIELDS, mediaId: 1 },
  subtitle: { ...LAYER_FIELDS, ...CAPTION_FIELDS, mediaId: 1, source: 1 },
  shape: { ...LAYER_FIELDS, ...SHAPE_FIELDS },
  graphic: { ...LAYER_FIELDS, ...CLIP_FIELDS, ...GRAPHIC_FIELDS, scene: 1 },
  lottie: { ...LAYER_FIELDS, ...CLIP_FIELDS, ...LOTTIE_FIELDS },
  composition: { ...LAYER_FIELDS, ...CLIP_FIELDS, ...SOUND_FIELDS, ...COMPOSITION_FIELDS },
  adjustment: LAYER_FIELDS,
  controller: { ...LAYER_FIELDS, ...CONTROLLER_FIELDS, controllerKind: 1, groupStyle: 1 },
  model: { ...LAYER_FIELDS, ...CLIP_FIELDS, source: 1, model: 1 },
  camera: { ...BASE_FIELDS, camera: 1 },
  light: { ...BASE_FIELDS, light: 1 },
}
