import { discretePropertyDefinition } from '@quobrix/agent-core/catalogue/discrete-properties'
import { propertyDefinition } from '@quobrix/agent-core/catalogue/properties'
import { isRecord } from '@quobrix/agent-core/plain-data'
import { patchItem } from '../core/item-patch'
import type {
  CameraOptions,
  ContainerLayout,
  DepthOfFieldFields,
  EnvironmentLight,
  Extrusion,
  GroupStyle,
  IrisShape,
  LightOptions,
  ModelOptions,
  ModelSource,
  ModelSurface,
  Occlusion,
  PrimitiveSource,
  TimelineItem,
} from '../records'
import {
  choiceOf,
  type FieldReaders,
  fileNameId,
  numberWithin,
  type Reader,
  readColor,
  readFlag,
  readNumber,
  readText,
  readTrue,
  recordByKey,
  recordOf,
  wholeWithin,
} from '../values/field-readers'
import { isNumber } from '../values/stored-fields'
import { numberOfProperty } from './number-of-property'

/** mm. */
const DEFAULT_FILM_SIZE = 36
/** px. */
const MAX_OCCLUSION_LENGTH = 500

/** Nothing without a depth. */
export const normalizeExtrusion = recordOf<Extrusion>(
  {
    depth: numberOfProperty('extrusionDepth'),
    bevelStyle: choiceOf('none', 'angular', 'convex', 'concave'),
    bevelDepth: numberOfProperty('extrusionBevelDepth'),
    holeBevelDepth: numberOfProperty('holeBevelDepth'),
    bevelSegments: wholeWithin(1, 8),
    sideColor: readColor,
    bevelColor: readColor,
    backColor: readColor,
  },
  ['depth'],
)

const normalizeSurface = recordOf<ModelSurface>({
  color: readColor,
  emissive: readColor,
  metalness: numberOfProperty('metalness'),
  roughness: numberOfProperty('roughness'),
  emissiveIntensity: numberOfProperty('emissiveIntensity'),
  opacity: numberWithin(0, 1),
  textureMediaId: fileNameId,
  baseColorFrom: readText,
  doubleSided: readFlag,
})

const normalizeModelOptions = recordOf<ModelOptions>({
  pivot: choiceOf('bounds-center', 'bounds-bottom', 'origin'),
  clip: readText,
  loop: choiceOf('loop', 'once', 'pingpong'),
  materials: recordByKey(normalizeSurface),
  surface: normalizeSurface,
})

const PRIMITIVE_NUMBERS: Record<PrimitiveSource['shape'], Partial<FieldReaders<PrimitiveSource>>> = {
  box: { cornerRadius: numberWithin(0, 10_000) },
  plane: {},
  sphere: { segments: wholeWithin(16, 128) },
  cone: { segments: wholeWithin(16, 128) },
  cylinder: { segments: wholeWithin(16, 128), topRadius: numberWithin(0, 1) },
  torus: { segments: wholeWithin(16, 128), tube: numberWithin(0.05, 0.5) },
}

/** Of a primitive only the numbers that its shape has. */
const normalizeModelSource: Reader<ModelSource> = (value) => {
  if (!isRecord(value)) return undefined
  const { kind, shape } = value
  if (kind === 'gltf') {
    const mediaId = fileNameId(value.mediaId)
    return mediaId ? { kind, mediaId } : undefined
  }
  if (kind !== 'primitive' || typeof shape !== 'string' || !Object.hasOwn(PRIMITIVE_NUMBERS, shape)) {
    return undefined
  }
  const known = shape as PrimitiveSource['shape']
  const numbers = recordOf(PRIMITIVE_NUMBERS[known] as FieldReaders<PrimitiveSource>)(value)
  return { kind, shape: known, ...numbers }
}

/** Items of other types pass; null for a model without a source. */
export function normalizeModelItem(item: TimelineItem): TimelineItem | null {
  if (item.type !== 'model') return item
  const source = normalizeModelSource(item.source)
  if (!source) return null
  const frames = (value: number | undefined) => (isNumber(value) && value >= 0 ? value : undefined)
  const { transform } = item
  const depth = transform?.depth === undefined ? undefined : numberOfProperty('depth')(transform.depth)
  return patchItem(item, {
    source,
    model: normalizeModelOptions(item.model),
    ...(transform?.depth !== depth && { transform: withDepth(transform!, depth) }),
    sourceStart: frames(item.sourceStart),
    sourceEnd: frames(item.sourceEnd),
    sourceDuration: frames(item.sourceDuration),
    sourceFps: frames(item.sourceFps),
    isReversed: item.isReversed === true ? true : undefined,
  })
}

const DEPTH_OF_FIELD: FieldReaders<DepthOfFieldFields> = {
  depthOfField: readFlag,
  focusDistance: numberOfProperty('focusDistance'),
  lockFocusToZoom: readFlag,
  aperture: numberOfProperty('aperture'),
  blurLevel: numberOfProperty('blurLevel'),
  irisShape: choiceOf(...(discretePropertyDefinition('irisShape')!.values as IrisShape[])),
  irisRotation: numberOfProperty('irisRotation'),
  irisRoundness: numberOfProperty('irisRoundness'),
  irisAspectRatio: numberOfProperty('irisAspectRatio'),
  irisDiffractionFringe: numberOfProperty('irisDiffractionFringe'),
  highlightGain: numberOfProperty('highlightGain'),
  highlightThreshold: numberOfProperty('highlightThreshold'),
  highlightSaturation: numberOfProperty('highlightSaturation'),
}

const readAutoOrient = choiceOf('off', 'path', 'point-of-interest')

const readCameraFields = recordOf<CameraOptions>({
  ...DEPTH_OF_FIELD,
  kind: choiceOf('one-node', 'two-node'),
  zoom: aboveZero(1, 100_000),
  filmSize: aboveZero(1, 100),
  measureFilmSize: choiceOf('horizontal', 'vertical', 'diagonal'),
  autoOrient: readAutoOrient,
})

/** Nothing for a value that is no record. */
export function normalizeCamera(value: unknown): CameraOptions | undefined {
  if (!isRecord(value)) return undefined
  return {
    kind: 'two-node',
    filmSize: DEFAULT_FILM_SIZE,
    measureFilmSize: 'horizontal',
    ...readCameraFields(value),
  }
}

export interface DepthOfField {
  enabled: boolean
  focusDistance: number
  lockFocusToZoom: boolean
  aperture: number
  blurLevel: number
  irisShape: IrisShape
  irisRotation: number
  irisRoundness: number
  irisAspectRatio: number
  irisDiffractionFringe: number
  highlightGain: number
  highlightThreshold: number
  highlightSaturation: number
}

/** A camera's lens blur with its defaults. */
export function normalizeDepthOfField(stored: DepthOfFieldFields, zoom: number): DepthOfField {
  const { depthOfField = false, lockFocusToZoom = false, irisShape = 'fast-rectangle' } = stored
  const number = (field: keyof DepthOfFieldFields) =>
    (stored[field] as number | undefined) ?? propertyDefinition(field)!.defaultValue!
  return {
    enabled: depthOfField,
    focusDistance: lockFocusToZoom ? zoom : (stored.focusDistance ?? zoom),
    lockFocusToZoom,
    aperture: number('aperture'),
    blurLevel: number('blurLevel'),
    irisShape,
    irisRotation: number('irisRotation'),
    irisRoundness: number('irisRoundness'),
    irisAspectRatio: number('irisAspectRatio'),
    irisDiffractionFringe: number('irisDiffractionFringe'),
    highlightGain: number('highlightGain'),
    highlightThreshold: number('highlightThreshold'),
    highlightSaturation: number('highlightSaturation'),
  }
}

export interface DepthOfFieldChange
  extends Pick<
    DepthOfFieldFields,
    'depthOfField' | 'focusDistance' | 'lockFocusToZoom' | 'aperture' | 'blurLevel'
  > {
  /** Zoom over aperture. */
  fStop?: number
  iris?: {
    shape?: IrisShape
    rotation?: number
    roundness?: number
    aspectRatio?: number
    diffractionFringe?: number
  }
  highlights?: { gain?: number; threshold?: number; saturation?: number }
}

/** The stored fields that a change of the lens blur sets. */
export function depthOfFieldSettings(change: DepthOfFieldChange, zoom: number): DepthOfFieldFields {
  const { iris, highlights, fStop, focusDistance } = change
  const fields: { [Field in keyof DepthOfFieldFields]: DepthOfFieldFields[Field] | undefined } = {
    depthOfField: change.depthOfField,
    focusDistance,
    lockFocusToZoom: change.lockFocusToZoom ?? (focusDistance === undefined ? undefined : false),
    aperture: change.aperture ?? (fStop && zoom / fStop),
    blurLevel: change.blurLevel,
    irisShape: iris?.shape,
    irisRotation: iris?.rotation,
    irisRoundness: iris?.roundness,
    irisAspectRatio: iris?.aspectRatio,
    irisDiffractionFringe: iris?.diffractionFringe,
    highlightGain: highlights?.gain,
    highlightThreshold: highlights?.threshold,
    highlightSaturation: highlights?.saturation,
  }
  return recordOf<DepthOfFieldFields>(DEPTH_OF_FIELD)(fields) ?? {}
}

const readEnvironmentFields = recordOf<EnvironmentLight>({
  assetId: fileNameId,
  preset: choiceOf('studio', 'daylight', 'sunset'),
  background: choiceOf('hidden', 'visible', 'blurred'),
  backgroundBlur: numberWithin(0, 1),
})

const readLightFields = recordOf<LightOptions>({
  lightType: choiceOf('directional', 'spot', 'point', 'ambient', 'environment'),
  intensity: numberOfProperty('lightIntensity'),
  color: readColor,
  coneAngle: numberOfProperty('coneAngle'),
  coneFeather: numberOfProperty('coneFeather'),
  falloff: choiceOf('none', 'smooth', 'inverse-square-clamped'),
  radius: numberOfProperty('falloffRadius'),
  falloffDistance: numberOfProperty('falloffDistance'),
  castsShadows: readFlag,
  shadowDarkness: numberOfProperty('shadowDarkness'),
  shadowDiffusion: numberOfProperty('shadowDiffusion'),
  affectsLayersBelow: readFlag,
  autoOrient: readAutoOrient,
  environment: readEnvironmentFields,
})

/** Nothing for a value that is no record. */
export function normalizeLight(value: unknown): LightOptions | undefined {
  if (!isRecord(value)) return undefined
  const { environment, ...light }: LightOptions = { lightType: 'spot', ...readLightFields(value) }
  return light.lightType === 'environment' && environment ? { ...light, environment } : light
}

const readInsets: Reader<[number, number, number, number]> = (value) => {
  const insets = isNumber(value) ? [value, value, value, value] : value
  if (!Array.isArray(insets) || insets.length !== 4 || !insets.every(isNumber)) return undefined
  return insets.map((inset) => Math.max(0, inset)) as [number, number, number, number]
}

const readLayoutFields = recordOf<ContainerLayout>(
  {
    direction: choiceOf('row', 'column', 'grid'),
    gap: numberWithin(0, 10_000),
    columns: wholeWithin(1, 100),
    align: choiceOf('start', 'center', 'end'),
    justify: choiceOf('start', 'center', 'end', 'space-between'),
    sizing: choiceOf('fixed-width', 'fixed-height', 'fixed'),
  },
  ['direction'],
)

const normalizeContainerLayout: Reader<ContainerLayout> = (value) => {
  const layout = readLayoutFields(value)
  if (!layout || layout.direction === 'grid') return layout
  const { columns: _, ...line } = layout
  return line
}

const readGroupStyleFields = recordOf<GroupStyle>({
  fillColor: readText,
  strokeColor: readText,
  strokeWidth: numberWithin(0, Number.POSITIVE_INFINITY),
  cornerRadii: readInsets,
  padding: readInsets,
  clipContent: readTrue,
  compositeAsOne: readTrue,
  layout: normalizeContainerLayout,
})

export function normalizeGroupStyle(value: unknown): GroupStyle {
  return readGroupStyleFields(value) ?? {}
}

const readOcclusionFields = recordOf<Occlusion>(
  {
    mode: choiceOf('front', 'behind', 'inside', 'around', 'partial'),
    sourceId: readText,
    feather: numberWithin(0, MAX_OCCLUSION_LENGTH),
    expand: numberWithin(-MAX_OCCLUSION_LENGTH, MAX_OCCLUSION_LENGTH),
    width: numberWithin(0, MAX_OCCLUSION_LENGTH),
    split: numberWithin(0, 1),
    part: choiceOf('lower', 'upper'),
    splitFeather: numberWithin(0, 1),
  },
  ['mode'],
)

/** An item is never covered by its own subject. */
export function normalizeOcclusion(value: unknown, itemId: string): Occlusion | undefined {
  const occlusion = readOcclusionFields(value)
  if (occlusion?.sourceId !== itemId) return occlusion
  const { sourceId: _, ...rest } = occlusion
  return rest
}

function aboveZero(low: number, high: number): Reader<number> {
  const read = numberWithin(low, high)
  return (value) => ((readNumber(value) ?? 0) > 0 ? read(value) : undefined)
}

function withDepth(
  transform: NonNullable<TimelineItem['transform']>,
  depth: number | undefined,
): NonNullable<TimelineItem['transform']> {
  const { depth: _, ...rest } = transform
  return depth === undefined ? rest : { ...rest, depth }
}
