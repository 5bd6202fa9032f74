import { AUDIO_EFFECT_TYPES, clampAudioEffectParams } from '@quobrix/agent-core/catalogue/audio-effects'
import { PROPERTY_DEFINITIONS } from '@quobrix/agent-core/catalogue/properties'
import { soundRoleSchema } from '@quobrix/agent-core/fields'
import { type GraphicControl, graphicValuesSchema } from '@quobrix/agent-core/graphics/controls'
import { graphicPartOverridesSchema, graphicRetimeSchema } from '@quobrix/agent-core/graphics/parts'
import {
  graphicInstanceSchema,
  graphicSceneReferenceSchema,
} from '@quobrix/agent-core/graphics/stored-scenes'
import { isRecord } from '@quobrix/agent-core/plain-data'
import { recipeSpecSchema } from '@quobrix/agent-core/plan/recipes'
import type { z } from 'zod'
import { createLogger } from '@/base/logger'
import { patchRecord } from '../core/patch-record'
import type {
  AudioDucking,
  AudioEffectStage,
  BlendMode,
  CaptionCue,
  CaptionTranscriptRecord,
  EffectEntry,
  GraphicItem,
  GraphicSceneInputs,
  SceneBeatInput,
  SoundAlignment,
  TimelineItem,
} from '../records'
import { readCaptionPresentation } from '../values/caption-fields'
import { isValidEffectEntry } from '../values/effect-entries'
import {
  choiceOf,
  fileNameId,
  listOf,
  listWhere,
  type Reader,
  readFlag,
  readNumber,
  readText,
  recordByKey,
  recordOf,
} from '../values/field-readers'
import { isPaintBlendMode } from '../values/paint'
import { normalizePresetSource } from '../values/preset-source'
import { readTransform, readTransformParent } from '../values/rig-parents'
import { type Fields, isNumber } from '../values/stored-fields'
import { readTextShadow, readTextStroke } from '../values/text-fields'
import { normalizeExtrusion } from './feature-fields'
import {
  readCameraSolve,
  readDepthSettings,
  readEyeContact,
  readMotionTracks,
  readPuppet,
  readStabilisation,
  readSubjectMatte,
  readTrackFollow,
} from './footage-fields'
import {
  normalizeLayerStates,
  readConstraints,
  readCornerPin,
  readCrop,
  readLayerStyles,
  readMasks,
  readMaterial,
  readRig,
} from './layer-fields'
import { readMotionLayer, readMotionModifier } from './motion-fields'
import {
  GEOMETRY_NUMBERS,
  normalizeShapeDefinition,
  readExtraFills,
  readExtraStrokes,
  readFillType,
  readGradientStops,
  readShapeBooleans,
  readShapeOperators,
  readShapeRepeater,
  readShapeType,
  readSubpaths,
  readTriangleDirection,
  readVertices,
} from './shape-fields'

type ItemField = keyof TimelineItem

const log = createLogger('ItemFields')

const readAnyText: Reader<string> = (value) => (typeof value === 'string' ? value : undefined)
const readRecord: Reader<Fields> = (value) => (isRecord(value) ? value : undefined)
const readPositive: Reader<number> = (value) => (isNumber(value) && value > 0 ? value : undefined)
const readFrames: Reader<number> = (value) => (isNumber(value) && value >= 0 ? value : undefined)

/** The value as it stands, where the schema takes it. */
function fitting<Value>(schema: z.ZodType<Value>): Reader<Value> {
  return (value) => {
    const { success, error } = schema.safeParse(value)
    if (success) return value as Value
    if (value !== undefined) log.warn('A setting of a stored layer does not fit and was left out', error)
    return undefined
  }
}

const readBlendMode: Reader<BlendMode> = (value) =>
  isPaintBlendMode(value)
    ? value
    : choiceOf(
        'stencil-alpha',
        'stencil-luma',
        'silhouette-alpha',
        'silhouette-luma',
        'alpha-add',
        'luminescent-premul',
      )(value)

const readAudioEffects = listOf<AudioEffectStage>((value) => {
  if (!isRecord(value) || !readText(value.id)) return undefined
  const type = choiceOf(...AUDIO_EFFECT_TYPES)(value.type)
  if (!type) return undefined
  const params = clampAudioEffectParams(type, readRecord(value.params))
  return { ...(value as unknown as AudioEffectStage), type, params }
}, 8)

const readDucking = recordOf<AudioDucking>(
  {
    duckOthersDb: readNumber,
    attackSec: readFrames,
    releaseSec: readFrames,
    voicedRanges: listOf(recordOf({ start: readNumber, end: readNumber }, ['start', 'end'])),
    targetTrackIds: listOf(readText),
    signal: choiceOf('voice', 'level'),
  },
  ['duckOthersDb'],
)

const readAlignment = recordOf<SoundAlignment>(
  {
    itemId: readText,
    event: choiceOf('land', 'start', 'end'),
    offsetFrames: readNumber,
    frame: readNumber,
  },
  ['itemId', 'event', 'offsetFrames', 'frame'],
)

/** Names folders of the workspace, so both parts of its place are checked. */
export const readScene: Reader<GraphicItem['scene']> = (value) => {
  if (!isRecord(value)) return undefined
  const { projectId, revision } = graphicSceneReferenceSchema.shape
  const isUsable =
    projectId.safeParse(value.projectId).success &&
    revision.safeParse(value.revision).success &&
    [value.width, value.height, value.fps, value.durationFrames].every(readPositive)
  if (!isUsable) return undefined
  const isControl = (control: unknown) => isRecord(control) && typeof control.id === 'string'
  const controls = listWhere<GraphicControl>(isControl)(value.controls) ?? []
  return patchRecord(value as unknown as GraphicItem['scene'], { controls })
}

const isCue = (value: unknown) =>
  isRecord(value) &&
  isNumber(value.startSeconds) &&
  isNumber(value.endSeconds) &&
  typeof value.text === 'string' &&
  (value.words === undefined || (Array.isArray(value.words) && value.words.every(isWord)))

const isWord = (value: unknown) =>
  isRecord(value) &&
  isNumber(value.startSeconds) &&
  isNumber(value.endSeconds) &&
  typeof value.text === 'string'

const readCues = listWhere<CaptionCue>(isCue)

const readTranscript: Reader<CaptionTranscriptRecord> = (value) => {
  if (!isRecord(value)) return undefined
  const cues = readCues(value.cues)
  return cues && ({ ...value, cues } as unknown as CaptionTranscriptRecord)
}

const readItemLink = recordOf({ itemId: readText }, ['itemId'])

const readEffects: Reader<EffectEntry[]> = (value) =>
  listWhere<EffectEntry>(isValidEffectEntry)(value)?.map((entry) =>
    entry.source === undefined ? entry : patchRecord(entry, { source: normalizePresetSource(entry.source) }),
  )

const readNumbers = listWhere<number>(isNumber)

/** Groups whose properties are fields of the item itself. */
const NUMBERS_OF_CATALOGUE = PROPERTY_DEFINITIONS.filter(({ group }) =>
  ['audio', 'text', 'shape'].includes(group),
).map(({ key }) => key)

/** How a stored field is read, whatever the item's type; fields without a reader stay as they are. */
const READERS: ReadonlyMap<string, Reader<unknown>> = new Map<string, Reader<unknown>>([
  ...fieldsRead(readFlag, [
    'hidden',
    'ui',
    'threeD',
    'motionBlur',
    'collapseTransformations',
    'perCharacter3D',
    'isReversed',
    'reversed',
    'captionAutoAttach',
    'embeddedAudioMuted',
    'loop',
    'fillEnabled',
    'strokeEnabled',
    'pathClosed',
    'isMask',
    'maskInvert',
    'underline',
    'strikethrough',
  ]),
  ...fieldsRead(readPositive, [
    'speed',
    'sourceFps',
    'sourceWidth',
    'sourceHeight',
    'compositionWidth',
    'compositionHeight',
    'frameRate',
    'totalFrames',
  ]),
  ...fieldsRead(readFrames, [
    'sourceStart',
    'sourceEnd',
    'sourceDuration',
    'trimStart',
    'trimEnd',
    'fadeIn',
    'fadeOut',
    'audioFadeIn',
    'audioFadeOut',
  ]),
  ...NUMBERS_OF_CATALOGUE.map((key) => [key, readNumber] as const),
  ...fieldsRead(readNumber, [
    'ageAtStart',
    'audioFadeInCurve',
    'audioFadeOutCurve',
    'audioFadeInCurveX',
    'audioFadeOutCurveX',
    'audioPitchSemitones',
    'audioPitchCents',
    'maskFeather',
    'maskOpacity',
    'letterSpacing',
    'textPerspective',
  ]),
  ...fieldsRead(readText, [
    'originId',
    'linkedGroupId',
    'compositionId',
    'sourceLaneId',
    'fontFamily',
    'color',
    'backgroundColor',
    'fillColor',
    'strokeColor',
    'gradientStartColor',
    'gradientEndColor',
    'textStylePresetId',
  ]),
  ...Object.entries({
    values: fitting(graphicValuesSchema),
    parts: fitting(graphicPartOverridesSchema),
    retime: fitting(graphicRetimeSchema),
    recipe: fitting(recipeSpecSchema),
  }),
  ...fieldsRead(
    listWhere((value) => typeof value === 'string'),
    ['parkedExitIds', 'editedControls'],
  ),
  ...Object.entries(GEOMETRY_NUMBERS),
  ...Object.entries({
    mediaId: fileNameId,
    effects: readEffects,
    transform: readTransform,
    transformParent: readTransformParent,
    rig: readRig,
    constraints: readConstraints,
    blendMode: readBlendMode,
    crop: readCrop,
    cornerPin: readCornerPin,
    masks: readMasks,
    layerStyles: readLayerStyles,
    material: readMaterial,
    extrusion: normalizeExtrusion,
    frameBlending: choiceOf('mix', 'interpolate'),
    timeRemapExtrapolation: choiceOf('hold', 'continue', 'loop', 'pingPong'),
    soundRole: choiceOf(...soundRoleSchema.options),
    audioEffects: readAudioEffects,
    audioDucking: readDucking,
    alignedTo: readAlignment,
    compositionControlOverrides: recordByKey(readAnyText),
    shapeType: readShapeType,
    direction: readTriangleDirection,
    fillType: readFillType,
    fillRule: choiceOf('nonzero', 'evenodd'),
    gradientStops: readGradientStops,
    extraFills: readExtraFills,
    extraStrokes: readExtraStrokes,
    pathVertices: readVertices,
    pathSubpaths: readSubpaths,
    shapeOperators: readShapeOperators,
    shapeRepeater: readShapeRepeater,
    shapeBooleans: readShapeBooleans(),
    shapeMorph: (value: unknown) => normalizeShapeDefinition(value),
    trimPathMode: choiceOf('individually'),
    transitionSource: choiceOf('outgoing', 'incoming'),
    htmlPaint: readItemLink,
    sceneInputs: recordOf<GraphicSceneInputs>({
      words: readItemLink,
      matte: readItemLink,
      track: readItemLink,
      beats: recordOf<SceneBeatInput>(
        { itemId: readText, bpm: readPositive, beats: readNumbers, downbeats: readNumbers },
        ['itemId', 'bpm', 'beats', 'downbeats'],
      ),
    }),
    textShadow: readTextShadow,
    stroke: readTextStroke,
    captionPresentation: readCaptionPresentation,
    motionLayers: listOf(readMotionLayer),
    motionModifiers: listOf(readMotionModifier),
    motionTracks: readMotionTracks,
    trackFollow: readTrackFollow,
    puppet: readPuppet,
    depth: readDepthSettings,
    stabilization: readStabilisation,
    eyeContact: readEyeContact,
    subjectMatte: readSubjectMatte,
    cameraSolve: readCameraSolve,
    groupStates: normalizeLayerStates,
    loopMode: choiceOf('loop', 'pingpong'),
    segmentStart: readNumber,
    segmentEnd: readNumber,
    animationId: readText,
    themeId: readText,
    textOverrides: recordByKey(readAnyText),
    colorOverrides: recordByKey(readText),
    slotOverrides: recordByKey<number | number[]>((value) => readNumber(value) ?? readNumbers(value)),
    graphic: (value: unknown) => graphicInstanceSchema.safeParse(value).data,
    cues: readCues,
    transcript: readTranscript,
  } satisfies { [Field in ItemField]?: Reader<unknown> }),
])

/** The item with every field of a kind that its readers expect; the same one when nothing is amiss. */
export function readItemFields(item: Fields): Fields {
  let clean = item
  for (const [field, value] of Object.entries(item)) {
    const read = READERS.get(field)
    const content = field === '__proto__' ? undefined : read ? read(value) : value
    if (content === value) continue
    if (clean === item) clean = { ...item }
    if (content === undefined) delete clean[field]
    else clean[field] = content
  }
  return clean
}

function fieldsRead(read: Reader<unknown>, fields: readonly ItemField[]): [string, Reader<unknown>][] {
  return fields.map((field) => [field, read])
}
