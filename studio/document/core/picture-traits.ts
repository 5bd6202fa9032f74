import type {
  EffectEntry,
  GpuEffectDefinition,
  LayerStyles,
  Mask,
  SoundFields,
  TimelineItem,
} from '../records'
import { isCornerPinActive } from '../values/corner-pin'
import { effectLayerIds } from '../values/effect-params'
import { activeLayerStyles, liesAround, stylesVaryEachFrame } from '../values/layer-styles'
import { getGpuEffect } from './effect-registry'
import { patchItem } from './item-patch'

/** What something on a layer does to its picture. */
export type PictureTrait =
  /** Moves, turns, scales or fades it as a whole; its transform at a frame tells. */
  | 'places'
  /** Shows a part of it. */
  | 'crops'
  /** Makes pixels of it transparent. */
  | 'cuts'
  /** It is no flat rectangle any more. */
  | 'bends'
  /** Changes the picture of its source. */
  | 'recolours'
  /** Draws on it, and maybe around it. */
  | 'styles'
  /** Draws around it alone. */
  | 'surrounds'
  /** Is done with the drawn layer, so that drawing it is not enough. */
  | 'filters'
  /** Changes what lies below it, or is changed by that. */
  | 'blends'
  /** It takes other layers to draw it. */
  | 'reads'
  /** It looks different as it or the camera moves. */
  | 'moves'
  /** Its way blurs it. */
  | 'smears'
  /** It is another picture at each frame by itself. */
  | 'plays'
  /** Its source plays otherwise than frame by frame. */
  | 'retimes'

type ActiveMask = Mask & { mode: Exclude<Mask['mode'], 'none'> }
type Traits = readonly PictureTrait[]
/** Sound shows nothing. */
type PictureField = Exclude<keyof TimelineItem, keyof SoundFields>

const ABSENT: Traits = []
const SPEED_TOLERANCE = 0.001
/** Seconds that no rhythm has in common. */
const MOMENTS = [0, 0.37, 1.91]

/**
 * Whatever spares a layer a step asks here whether it can. A function answers for fields that may be set and still change
 * nothing.
 */
const TRAITS: {
  [Field in PictureField]-?: Traits | ((value: NonNullable<TimelineItem[Field]>) => Traits)
} = {
  ...changesNothing('id', 'type', 'label', 'trackId', 'from', 'durationInFrames', 'originId', 'ageAtStart'),
  ...changesNothing('linkedGroupId', 'ownership', 'ui', 'parkedExitIds', 'captionAutoAttach', 'canvasHome'),
  ...changesNothing('mediaId', 'src', 'audioSrc', 'thumbnailUrl', 'sourceWidth', 'sourceHeight'),
  ...changesNothing('motionTracks', 'cameraSolve'),
  hidden: ['cuts'],
  transform: ['places'],
  transformParent: ['places'],
  rig: ['places'],
  constraints: ['places'],
  trackFollow: ['places'],
  autoOrient: ['places'],
  motionLayers: ['places'],
  motionModifiers: ['places'],
  fadeIn: ['places'],
  fadeOut: ['places'],
  effects: (effects) => effects.flatMap(effectTraits),
  blendMode: (mode) => (mode === 'normal' ? ABSENT : ['blends']),
  crop: (crop) => (Object.values(crop).some(Boolean) ? ['crops'] : ABSENT),
  masks: (masks) => (masks.some(isMaskActive) ? ['cuts'] : ABSENT),
  trackMatte: ['reads', 'cuts'],
  occlusion: ({ mode }) => (mode === 'front' ? ABSENT : ['reads', 'cuts']),
  layerStyles: styleTraits,
  cornerPin: (pin) => (isCornerPinActive(pin) ? ['bends'] : ABSENT),
  puppet: ({ pins }) => (pins.length > 0 ? ['bends', 'plays'] : ABSENT),
  stabilization: ['recolours', 'cuts'],
  eyeContact: ['recolours'],
  depth: ({ mode }) => (mode === 'matte' ? ['recolours', 'cuts'] : ['recolours']),
  subjectMatte: ({ cutOut, erase }) => [
    ...(cutOut ? (['recolours', 'cuts'] as const) : []),
    ...(erase ? (['recolours'] as const) : []),
  ],
  speed: (speed) => (Math.abs(speed - 1) > SPEED_TOLERANCE ? ['retimes'] : ABSENT),
  isReversed: ['retimes'],
  frameBlending: ['retimes'],
  timeRemapExtrapolation: ['retimes'],
  sourceRemainder: ['retimes'],
  retime: ['retimes'],
  ...changesNothing('sourceStart', 'sourceEnd', 'sourceDuration', 'sourceFps', 'trimStart', 'trimEnd'),
  ...changesNothing('sourceLaneId', 'reverseConformSrc', 'reverseConformPath', 'reverseConformKey'),
  ...changesNothing('reverseConformPreviewSrc', 'reverseConformPreviewPath', 'reverseConformPreviewKey'),
  ...changesNothing('reverseConformPreviewUsesProxy', 'reverseConformPreviewIsSourceLevel'),
  ...changesNothing('reverseConformPreviewSourceDuration', 'reverseConformPreviewFps'),
  ...changesNothing('reverseConformStatus', 'reverseConformLocalStart'),
  motionBlur: ['smears'],
  threeD: ['moves'],
  // Content, which is drawn as it stands.
  ...changesNothing('text', 'textSpans', 'spanLayout', 'textCounter', 'textChanges', 'cues', 'transcript'),
  ...changesNothing('captionPresentation', 'captionSource', 'sourceLabel', 'textRole', 'textStylePresetId'),
  ...changesNothing('fontFamily', 'fontWeight', 'fontStyle', 'fontSize', 'fontFeatures', 'fontAxes', 'caps'),
  ...changesNothing('underline', 'strikethrough', 'color', 'letterSpacing', 'lineHeight', 'textStyleScale'),
  ...changesNothing('backgroundColor', 'backgroundRadius', 'textPadding', 'textShadow', 'stroke'),
  ...changesNothing('textAlign', 'verticalAlign', 'paragraphSpacing', 'textIndent', 'textDirection'),
  ...changesNothing(
    'textLanguage',
    'textFit',
    'textWrap',
    'minFontSize',
    'maxLines',
    'textOverflow',
    'textPerspective',
  ),
  ...changesNothing('writingMode', 'textOrientation', 'textCombineUpright', 'textPath', 'textPathOffset'),
  textMotion: ['plays'],
  textAnimators: ['plays'],
  textCaret: ['plays'],
  ...changesNothing('shapeType', 'points', 'innerRadius', 'starOuterRoundness', 'starInnerRoundness'),
  ...changesNothing('cornerRadius', 'cornerTopLeft', 'cornerTopRight', 'cornerBottomRight'),
  ...changesNothing('cornerBottomLeft', 'direction', 'pathVertices', 'pathSubpaths', 'pathClosed'),
  ...changesNothing('shapeRepeater', 'shapeBooleans', 'shapeMorph', 'morphProgress', 'trimPathMode'),
  ...changesNothing('trimPathStart', 'trimPathEnd', 'trimPathOffset', 'taperStartLength', 'taperEndLength'),
  ...changesNothing('taperStartWidth', 'taperEndWidth', 'fillEnabled', 'fillColor', 'fillType', 'fillRule'),
  ...changesNothing('extraFills', 'extraStrokes', 'gradientStops', 'gradientStartColor', 'gradientEndColor'),
  ...changesNothing('gradientAngle', 'gradientCenterX', 'gradientCenterY', 'gradientFocalX'),
  ...changesNothing('gradientFocalY', 'gradientRadius', 'strokeEnabled', 'strokeColor', 'strokeWidth'),
  ...changesNothing('strokeLineCap', 'strokeLineJoin', 'strokeMiterLimit', 'strokeDash', 'strokeGap'),
  ...changesNothing('strokeDash2', 'strokeGap2', 'strokeDash3', 'strokeGap3', 'strokeDashOffset'),
  ...changesNothing('isMask', 'maskType', 'maskFeather', 'maskOpacity', 'maskInvert'),
  shapeOperators: (operators) =>
    operators.some(({ type, enabled }) => type === 'wiggle' && enabled !== false) ? ['plays'] : ABSENT,
  htmlPaint: ['plays'],
  transitionSource: ['plays'],
  ...changesNothing('compositionId', 'compositionWidth', 'compositionHeight', 'compositionControlOverrides'),
  ...changesNothing('collapseTransformations'),
  ...changesNothing('frameRate', 'totalFrames', 'loop', 'loopMode', 'reversed', 'segmentStart', 'segmentEnd'),
  ...changesNothing('animationId', 'themeId', 'textOverrides', 'colorOverrides', 'slotOverrides', 'graphic'),
  ...changesNothing('values', 'parts', 'editedControls', 'sceneInputs', 'pending', 'captionLook'),
  scene: ({ backgroundInput }) => (backgroundInput === 'composition' ? ['plays', 'blends'] : ['plays']),
  ...changesNothing('controllerKind', 'groupStates', 'groupStyle', 'recipe'),
  ...changesNothing('source', 'model', 'camera', 'light', 'material', 'extrusion', 'perCharacter3D'),
}

/** All that a layer does to its picture, by its fields as they stand and these effects. */
export function pictureTraits(
  item: TimelineItem,
  effects: readonly EffectEntry[] = item.effects ?? [],
): ReadonlySet<PictureTrait> {
  const own = fieldTraits(item)
  return effects.length === 0 ? own : new Set([...own, ...effects.flatMap(effectTraits)])
}

/** Records are replaced when they change. */
const known = new WeakMap<TimelineItem, ReadonlySet<PictureTrait>>()

function fieldTraits(item: TimelineItem): ReadonlySet<PictureTrait> {
  let traits = known.get(item)
  if (!traits) {
    const { effects, ...fields } = item
    traits = new Set(Object.entries(fields).flatMap(([field, value]) => traitsOfField(field, value)))
    known.set(item, traits)
  }
  return traits
}

/** There are no other traits than these. */
export function hasOnly(traits: ReadonlySet<PictureTrait>, borne: readonly PictureTrait[]): boolean {
  return [...traits].every((trait) => borne.includes(trait))
}

export function hasAny(traits: ReadonlySet<PictureTrait>, refused: readonly PictureTrait[]): boolean {
  return refused.some((trait) => traits.has(trait))
}

/** The layer without all that has one of these traits. */
export function withoutTraits(item: TimelineItem, traits: readonly PictureTrait[]): TimelineItem {
  const taken = Object.entries(item).filter(([field, value]) =>
    traitsOfField(field, value).some((trait) => traits.includes(trait)),
  )
  return patchItem(item, Object.fromEntries(taken.map(([field]) => [field, undefined])))
}

/** It takes part in cutting its layer. */
export function isMaskActive(mask: Mask): mask is ActiveMask {
  return mask.enabled !== false && mask.mode !== 'none' && mask.path.length >= 3
}

function traitsOfField(field: string, value: unknown): Traits {
  const entry = TRAITS[field as PictureField] as Traits | ((value: unknown) => Traits) | undefined
  const isSet = Array.isArray(value) ? value.length > 0 : Boolean(value)
  if (!entry || !isSet) return ABSENT
  return typeof entry === 'function' ? entry(value) : entry
}

function changesNothing<Field extends PictureField>(...fields: Field[]): Record<Field, Traits> {
  return Object.fromEntries(fields.map((field) => [field, ABSENT])) as Record<Field, Traits>
}

function styleTraits(styles: LayerStyles): Traits {
  const { backgroundBlur } = styles
  const shown = activeLayerStyles(styles)
  return [
    ...(shown ? [liesAround(shown) ? ('surrounds' as const) : ('styles' as const)] : []),
    ...(styles.knockout || (backgroundBlur && backgroundBlur.enabled !== false) ? (['blends'] as const) : []),
    ...(stylesVaryEachFrame(styles) ? (['plays'] as const) : []),
  ]
}

/** Effects do what their record in the catalogue says; of the others anything can be expected. */
function effectTraits({ enabled, effect }: EffectEntry): Traits {
  if (enabled === false) return ABSENT
  const definition = getGpuEffect(effect.gpuEffectType)
  if (!definition) return ['filters', 'cuts', 'plays']
  const { keepsCover, pointwise, category } = definition
  return [
    'filters',
    ...(keepsCover || (pointwise && category === 'color') ? [] : (['cuts'] as const)),
    ...(effectLayerIds(definition, effect.params).some(Boolean) ? (['reads'] as const) : []),
    ...(holdsOverTime(definition, effect) ? [] : (['plays'] as const)),
  ]
}

const held = new WeakMap<EffectEntry['effect'], boolean>()

/** It draws the same at every moment. */
function holdsOverTime(definition: GpuEffectDefinition, effect: EffectEntry['effect']): boolean {
  if (definition.custom || definition.audio || definition.readsFrames) return false
  let holds = held.get(effect)
  if (holds === undefined) {
    const moments = MOMENTS.map((seconds) => `${definition.packUniforms(effect.params, 1, 1, seconds)}`)
    holds = new Set(moments).size === 1
    held.set(effect, holds)
  }
  return holds
}
