/*
 * Reads what is stored about 3D, from a layer's depth and material through models, cameras and
 * lights to the finishing of the scene. Small field readers are combined into record readers while
 * the module loads, and the exported types are derived from those readers, so a change to a reader
 * changes its type too. The lens, the surroundings and the surface of a model are each described
 * once and used in two records. Two helpers at the end add what a plain range can't express: null
 * as an answer of its own, and zero as no value.
 */
import {
  BEVEL_STYLES,
  IRIS_SHAPES,
  LIGHT_FALLOFFS,
  SHADOW_MODES,
} from '@quobrix/agent-core/catalogue/discrete-properties'
import { isRecord } from '@quobrix/agent-core/plain-data'
import {
  choiceOf,
  eitherOf,
  type FieldReaders,
  type Found,
  fileNameId,
  numberWithin,
  type Reader,
  type RecordOf,
  readColor,
  readFlag,
  readNumber,
  readText,
  recordByKey,
  recordOf,
  wholeWithin,
  withDefault,
} from '../values/field-readers'
import { numberOfProperty, numbersOfProperties } from '../values/property-readers'

/** px, as the bevels' depths. */
export const normalizeExtrusion = recordOf(
  {
    depth: numberOfProperty('extrusionDepth'),
    bevelStyle: choiceOf(...BEVEL_STYLES),
    bevelDepth: numberOfProperty('extrusionBevelDepth'),
    holeBevelDepth: numberOfProperty('holeBevelDepth'),
    bevelSegments: wholeWithin(1, 8),
    sideColor: readColor,
    bevelColor: readColor,
    backColor: readColor,
  },
  ['depth'],
)

export interface Extrusion extends Found<typeof normalizeExtrusion> {}

/**
 * A layer's `castsShadows` is one of these modes, while the field of the same name on a light is a
 * plain flag.
 */
const readShadowMode = choiceOf(...SHADOW_MODES)

/** How a 3D layer takes light; numbers in percent. */
export const readMaterial = recordOf({
  castsShadows: readShadowMode,
  acceptsShadows: readShadowMode,
  acceptsLights: readFlag,
  ...numbersOfProperties('lightTransmission', 'ambient', 'diffuse'),
  ...numbersOfProperties('specularIntensity', 'specularShininess', 'metal'),
})

export interface MaterialOptions extends Found<typeof readMaterial> {}

/**
 * Takes the numbers of every shape, whichever shape is named; `readModelSource` then removes those
 * that don't belong to it.
 */
const readPrimitive = recordOf(
  {
    kind: choiceOf('primitive'),
    shape: choiceOf('box', 'sphere', 'plane', 'cylinder', 'torus', 'cone'),
    /** px. */
    cornerRadius: numberWithin(0, 10_000),
    segments: wholeWithin(16, 128),
    /** As a share of the bottom radius. */
    topRadius: numberWithin(0, 1),
    /** As a share of the ring's radius. */
    tube: numberWithin(0.05, 0.5),
  },
  ['kind', 'shape'],
)

export interface PrimitiveSource extends Found<typeof readPrimitive> {}
export type PrimitiveShape = PrimitiveSource['shape']

/**
 * Typed by shape, so a new shape in `readPrimitive` won't compile until it has an entry here. The
 * field names are plain strings: a new number that is missing from its shape's list is dropped
 * without an error.
 */
const PRIMITIVE_NUMBERS: Record<PrimitiveShape, readonly string[]> = {
  box: ['cornerRadius'],
  plane: [],
  sphere: ['segments'],
  cone: ['segments'],
  cylinder: ['segments', 'topRadius'],
  torus: ['segments', 'tube'],
}

/** Of a primitive only the numbers that its shape has. */
export const readModelSource = eitherOf(
  recordOf({ kind: choiceOf('gltf'), mediaId: fileNameId }, ['kind', 'mediaId']),
  (value): PrimitiveSource | undefined => {
    const source = readPrimitive(value)
    if (!source) return undefined
    // `kind` and `shape` are set apart because the filter below would drop them: they are in none
    // of the lists.
    const { kind, shape, ...numbers } = source
    // A sphere stored with `segments` 32 and `tube` 0.2 keeps only `segments`, while a torus keeps
    // both.
    const own = Object.entries(numbers).filter(([field]) => PRIMITIVE_NUMBERS[shape].includes(field))
    return { kind, shape, ...Object.fromEntries(own) }
  },
)

export type ModelSource = Found<typeof readModelSource>

/**
 * Serves both a single named material and the `surface` of the model's options, so a field added
 * here is read in both places.
 */
const normalizeSurface = recordOf({
  color: readColor,
  emissive: readColor,
  ...numbersOfProperties('metalness', 'roughness', 'emissiveIntensity'),
  opacity: numberWithin(0, 1),
  textureMediaId: fileNameId,
  /** A composition layer whose picture the material shows, as the screen of a device does. */
  baseColorFrom: readText,
  doubleSided: readFlag,
})

export interface ModelSurface extends Found<typeof normalizeSurface> {}

export const normalizeModelOptions = recordOf({
  pivot: choiceOf('bounds-center', 'bounds-bottom', 'origin'),
  /** Name of the animation that plays. */
  clip: readText,
  loop: choiceOf('loop', 'once', 'pingpong'),
  /** By the material's name in the model. */
  materials: recordByKey(normalizeSurface),
  surface: normalizeSurface,
})

export interface ModelOptions extends Found<typeof normalizeModelOptions> {}

const readIrisShape = choiceOf(...IRIS_SHAPES)

export type IrisShape = Found<typeof readIrisShape>

/**
 * `as const` keeps the literal names, which a plain array would widen to string; `LENS` takes its
 * number fields from this list.
 */
export const LENS_NUMBERS = [
  ...(['aperture', 'blurLevel', 'irisRotation', 'irisRoundness', 'irisAspectRatio'] as const),
  ...(['irisDiffractionFringe', 'highlightGain', 'highlightThreshold', 'highlightSaturation'] as const),
]

/**
 * Spread into `readLens` and `normalizeCamera`, so both read the same lens fields. None has a
 * default here, which leaves an unset one absent.
 */
const LENS = {
  depthOfField: readFlag,
  /** px, as `aperture`; the others in percent. */
  focusDistance: numberOfProperty('focusDistance'),
  lockFocusToZoom: readFlag,
  irisShape: readIrisShape,
  ...numbersOfProperties(...LENS_NUMBERS),
}

export const readLens = recordOf(LENS)

export interface DepthOfFieldFields extends Found<typeof readLens> {}

const readAutoOrient = choiceOf('off', 'path', 'point-of-interest')

/**
 * A stored `filmSize` of 0 is refused and becomes 36, while 0.5 is raised to 1. `zoom` goes
 * through the same check but has no default, so one that can't be used stays absent.
 */
export const normalizeCamera = recordOf({
  ...LENS,
  kind: withDefault(choiceOf('one-node', 'two-node'), 'two-node'),
  /** A layer this many px in front of the camera shows at full size. */
  zoom: aboveZero(1, 100_000),
  /** mm. */
  filmSize: withDefault(aboveZero(1, 100), 36),
  measureFilmSize: withDefault(choiceOf('horizontal', 'vertical', 'diagonal'), 'horizontal'),
  autoOrient: readAutoOrient,
})

export interface CameraOptions extends Found<typeof normalizeCamera> {}

const readPreset = choiceOf('studio', 'daylight', 'sunset')

/** How the surroundings show behind the layers. */
const BACKGROUND = {
  background: choiceOf('hidden', 'visible', 'blurred'),
  backgroundBlur: numberWithin(0, 1),
}

/**
 * Requires neither field, so an asset and a preset may stand side by side, or both be absent.
 * `readEnvironment` differs: it takes exactly one of them, as its `source`.
 */
const readEnvironmentLight = recordOf({ assetId: fileNameId, preset: readPreset, ...BACKGROUND })

export const readLight = recordOf({
  lightType: withDefault(choiceOf('directional', 'spot', 'point', 'ambient', 'environment'), 'spot'),
  /** Percent; below 0 takes light away. */
  intensity: numberOfProperty('lightIntensity'),
  color: readColor,
  falloff: choiceOf(...LIGHT_FALLOFFS),
  /** px, as `falloffDistance` and `shadowDiffusion`. */
  radius: numberOfProperty('falloffRadius'),
  castsShadows: readFlag,
  ...numbersOfProperties('coneAngle', 'coneFeather', 'falloffDistance', 'shadowDarkness', 'shadowDiffusion'),
  affectsLayersBelow: readFlag,
  autoOrient: readAutoOrient,
  environment: readEnvironmentLight,
})

export interface LightOptions extends Found<typeof readLight> {}
export type LightType = LightOptions['lightType']

/**
 * Without a usable `source` the whole record is lost, its background settings included: `{
 * background: 'blurred' }` alone reads as nothing.
 */
const readEnvironment = recordOf(
  {
    source: eitherOf(
      recordOf({ kind: choiceOf('asset'), mediaId: fileNameId }, ['kind', 'mediaId']),
      recordOf({ kind: choiceOf('preset'), preset: readPreset }, ['kind', 'preset']),
    ),
    ...BACKGROUND,
  },
  ['source'],
)

/**
 * Has no upper bound; a negative number is raised to 0, so a radius of -2 is read as 0.
 */
const readStrength = numberWithin(0, Number.POSITIVE_INFINITY)

export const normalizeScene3dSettings = recordOf({
  shadowQuality: choiceOf('low', 'medium', 'high'),
  shadowFilter: choiceOf('pcf', 'vsm'),
  toneMapping: choiceOf('none', 'aces', 'agx', 'neutral'),
  /** Stops. */
  exposure: readNumber,
  bloom: finishing({ intensity: readStrength, threshold: readStrength, radius: readStrength }),
  ambientOcclusion: finishing({ intensity: readStrength, radius: readStrength }),
  antialiasing: choiceOf('msaa4', 'off'),
  defaultLighting: choiceOf('studio', 'none'),
  environment: readEnvironment,
})

export interface Scene3DSettings extends Found<typeof normalizeScene3dSettings> {}

/** On with its usual settings when it has none of its own; null switches off what the project's settings turn on. */
function finishing<Readers extends FieldReaders>(readers: Readers): Reader<RecordOf<Readers> | null> {
  // Built once per effect and reused by each call. An empty record stays `{}` and null stays null,
  // whereas a value such as 'on' gives undefined, which leaves the field out of the settings. Code
  // that uses the result must therefore tell null from undefined.
  const read = recordOf(readers)
  return (value) =>
    isRecord(value) ? (read(value) ?? ({} as RecordOf<Readers>)) : value === null ? null : undefined
}

/**
 * Refuses zero and below before the range can raise them to `low`: with 1 and 100, -5 gives
 * undefined, 0.4 gives 1 and 250 gives 100. It has to remain a function declaration, because
 * `normalizeCamera` calls it further up while the module loads.
 */
function aboveZero(low: number, high: number): Reader<number> {
  const read = numberWithin(low, high)
  return (value) => ((readNumber(value) ?? 0) > 0 ? read(value) : undefined)
}
