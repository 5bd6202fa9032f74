/*
 * Declares the animation records of an item and the readers that turn unknown stored values into
 * them. Small readers for numbers, texts and choices are combined by `recordOf`, whose second
 * argument names the fields a record cannot do without. Many of the types are taken from their
 * reader through `Found`, so the fields are listed once and a change to the reader changes the
 * type too. The lanes and keys at the top are written out by hand and must be kept in step by
 * hand. Where fields depend on one another, a function around the reader checks or completes the
 * result.
 */
import {
  EASING_ALIAS_TO_ID,
  EASING_IDS,
  type EasingId,
  isEasingId,
} from '@quobrix/agent-core/catalogue/easings'
import {
  choiceOf,
  eitherOf,
  type Found,
  keptListOf,
  listOf,
  numberWithin,
  type Reader,
  readAnyText,
  readFlag,
  readNumber,
  readPoint,
  readText,
  recordByKey,
  recordOf,
  wholeWithin,
  withDefault,
} from '../values/field-readers'
import { isNumber } from '../values/stored-fields'
import { readTangentMode } from './placement'
import { type KeySource, normalizePresetSource } from './presets'

/** The animation of one item; frames count from its `from`. */
export interface ItemKeyframes {
  /**
   * The animation lies in a list beside the items, so this id is the only tie to its item.
   */
  itemId: string
  animationVersion?: number
  properties: KeyframeLane[]
  /**
   * Vector keys have lanes of their own because their values are points and may carry spatial
   * tangents.
   */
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
  /**
   * Numbers that shape the curve named by `easing`. The type does not tie the two together, so a
   * reader of the key cannot assume that both name the same curve.
   */
  easingConfig?: EasingConfig
  temporalEase?: TemporalEase
  source?: KeySource
}

/**
 * A point without `z` is complete; one without `x` or `y` is not.
 */
const readVector = recordOf({ x: readNumber, y: readNumber, z: readNumber }, ['x', 'y'])

/**
 * An empty interface over the reader's result: a field added to `readVector` shows up here without
 * a second edit.
 */
export interface VectorValue extends Found<typeof readVector> {}

/**
 * `value` has to be omitted first, since an interface cannot extend another and give a field an
 * incompatible type.
 */
export interface VectorKeyframe extends Omit<Keyframe, 'value'> {
  value: VectorValue
  spatial?: SpatialTangents
  /** Takes its time from its neighbours. */
  roving?: boolean
}

/** Offsets from the key's value. */
export const readTangents = recordOf({
  inTangent: readVector,
  outTangent: readVector,
  continuous: readFlag,
  tangentMode: readTangentMode,
})

export interface SpatialTangents extends Found<typeof readTangents> {}

export type DiscreteValue = string | number | boolean

/** Holds its value until the next key. */
export interface DiscreteKeyframe {
  id: string
  frame: number
  value: DiscreteValue
  source?: KeySource
}

/** A curve of another name becomes linear. */
export function readEasing(value: unknown): EasingId {
  // A missing value becomes the text "undefined" and null becomes "null"; like other names that
  // are neither an id nor an alias, they end as `linear`.
  const name = String(value)
  return isEasingId(name) ? name : (EASING_ALIAS_TO_ID.get(name) ?? 'linear')
}

const MAX_CURVE_POINTS = 16

/** Out of range there is no curve that was meant. */
const readShare: Reader<number> = (value) => (isNumber(value) && value >= 0 && value <= 1 ? value : undefined)

/**
 * Only `type` is required here, so a config can pass without the numbers its type works with;
 * `normalizeEasingConfig` makes up for that. In `bezier` the x values must lie within 0 and 1,
 * which keeps time from running backwards along the curve, while y is free to overshoot: y1 = 1.4
 * is accepted, x1 = 1.4 is not.
 */
const readEasingConfig = recordOf(
  {
    type: choiceOf(...EASING_IDS),
    bezier: recordOf({ x1: readShare, y1: readNumber, x2: readShare, y2: readNumber }, [
      'x1',
      'y1',
      'x2',
      'y2',
    ]),
    spring: recordOf(
      { tension: numberWithin(0, 500), friction: numberWithin(0, 100), mass: numberWithin(0.1, 10) },
      ['tension', 'friction', 'mass'],
    ),
    params: recordOf({
      overshoot: numberWithin(0, 10),
      amplitude: numberWithin(1, 10),
      period: numberWithin(0.01, 10),
    }),
    steps: recordOf(
      {
        count: wholeWithin(1, 101),
        jump: withDefault(choiceOf('start', 'end', 'none', 'both'), 'end'),
      },
      ['count'],
    ),
    points: listOf(
      recordOf({ x: readShare, y: readNumber, in: readPoint, out: readPoint }, ['x', 'y']),
      MAX_CURVE_POINTS,
    ),
  },
  ['type'],
)

/**
 * `bezier`, `spring`, `params`, `steps` and `points` are all optional in this type whatever `type`
 * says, so code that uses one of them has to check for it.
 */
export interface EasingConfig extends Found<typeof readEasingConfig> {}

/** The curve with its numbers in range; nothing where it lacks what its type needs. */
export const normalizeEasingConfig: Reader<EasingConfig> = (value) => {
  const config = readEasingConfig(value)
  // Without its two handles this type describes no curve. The key can still fall back on its plain
  // `easing`.
  if (config?.type === 'cubic-bezier' && !config.bezier) return undefined
  // One point spans no stretch of time, so a custom curve needs at least two; a missing list
  // counts as 0.
  if (config?.type === 'custom' && (config.points?.length ?? 0) < 2) return undefined
  // Types other than the two above pass even when their block of numbers is absent. A value that
  // was refused arrives here as undefined and leaves as such.
  return config
}

const readHandle = recordOf(
  {
    /** Percent. */
    influence: numberWithin(0.1, 100),
    /** Units a second. */
    speed: readNumber,
  },
  ['influence', 'speed'],
)

export interface TemporalHandle extends Found<typeof readHandle> {}

/**
 * Neither side is required, so a key may ease only on its way in or only on its way out.
 */
export const readTemporalEase = recordOf({ in: readHandle, out: readHandle })

export interface TemporalEase extends Found<typeof readTemporalEase> {}

/**
 * Only the target and the source must be stored. A link that gives just those three texts is
 * enabled and has an offset of 0 frames.
 */
export const readPropertyLink = recordOf(
  {
    type: withDefault(choiceOf('link'), 'link'),
    targetProperty: readText,
    sourceItemId: readText,
    sourceProperty: readText,
    enabled: withDefault(readFlag, true),
    timeOffsetFrames: withDefault(readNumber, 0),
  },
  ['targetProperty', 'sourceItemId', 'sourceProperty'],
)

export interface PropertyLink extends Found<typeof readPropertyLink> {}

/**
 * `source` takes any text where `targetProperty` does not, so an expression that is still empty
 * can be kept.
 */
export const readExpression = recordOf(
  {
    type: withDefault(choiceOf('expression'), 'expression'),
    targetProperty: readText,
    source: readAnyText,
    enabled: withDefault(readFlag, true),
  },
  ['targetProperty', 'source'],
)

export interface PropertyExpression extends Found<typeof readExpression> {}

/** A number, or a point on vector properties. */
const readAmount = eitherOf(readNumber, readPoint)

/**
 * Code that uses an amount must tell the number from the point first; nothing here ties the form
 * to the target property.
 */
export type BehaviourAmount = Found<typeof readAmount>

/**
 * Serves for `decay` as well as for `frequency`, so a new limit here moves both.
 */
const readFrequency = numberWithin(0, 1000)
/**
 * A hundred full turns either way: 36,000 / 360 = 100.
 */
const readDegrees = numberWithin(-36_000, 36_000)
const readSeconds = numberWithin(0, 60)
const readLevel = numberWithin(-240, 240)

/**
 * Spread into each kind of behaviour below. A field added here reaches them all, but becomes
 * required only when it is also named in `BASIS`.
 */
const BEHAVIOUR = {
  id: readText,
  targetProperty: readText,
  enabled: withDefault(readFlag, true),
  presetSource: normalizePresetSource,
}
/**
 * `as const` keeps the names as literal types; as plain strings they would no longer say which
 * fields are certain to be present. `enabled` is not listed because it has a default.
 */
const BASIS = ['type', 'id', 'targetProperty'] as const

/** Nothing for a behaviour that lacks one of its settings. An id may be empty for a layer that is still to be chosen. */
export const readBehaviour = eitherOf(
  recordOf(
    {
      type: choiceOf('oscillate'),
      ...BEHAVIOUR,
      amplitude: readAmount,
      /** Hz. */
      frequency: readFrequency,
      phase: readDegrees,
      wave: choiceOf('sine', 'triangle', 'square', 'sawtooth'),
      decay: readFrequency,
      start: readNumber,
      end: readNumber,
    },
    [...BASIS, 'amplitude', 'frequency', 'phase', 'wave', 'decay'],
  ),
  recordOf(
    {
      type: choiceOf('wiggle'),
      ...BEHAVIOUR,
      frequency: readFrequency,
      amplitude: readAmount,
      octaves: wholeWithin(1, 10),
      octaveMultiplier: numberWithin(0, 1),
      seed: wholeWithin(0, 2_147_483_647),
    },
    [...BASIS, 'frequency', 'amplitude', 'octaves', 'octaveMultiplier', 'seed'],
  ),
  recordOf(
    {
      type: choiceOf('inertia'),
      ...BEHAVIOUR,
      amplitude: numberWithin(-1000, 1000),
      frequency: readFrequency,
      decay: readFrequency,
    },
    [...BASIS, 'amplitude', 'frequency', 'decay'],
  ),
  recordOf(
    {
      type: choiceOf('bounce'),
      ...BEHAVIOUR,
      elasticity: numberWithin(0, 1),
      gravity: numberWithin(0, 100_000),
      maxBounces: wholeWithin(1, 100),
    },
    [...BASIS, 'elasticity', 'gravity', 'maxBounces'],
  ),
  recordOf(
    {
      type: choiceOf('spring-follow'),
      ...BEHAVIOUR,
      sourceItemId: readAnyText,
      sourceProperty: readText,
      stiffness: numberWithin(0, 100_000),
      damping: numberWithin(0, 100_000),
      mass: numberWithin(0.001, 1000),
      offset: readAmount,
    },
    [...BASIS, 'sourceItemId', 'stiffness', 'damping', 'mass'],
  ),
  recordOf({ type: choiceOf('look-at'), ...BEHAVIOUR, sourceItemId: readAnyText, angleOffset: readDegrees }, [
    ...BASIS,
    'sourceItemId',
    'angleOffset',
  ]),
  recordOf(
    {
      type: choiceOf('follow-path'),
      ...BEHAVIOUR,
      pathItemId: readAnyText,
      /** Percent of the path. */
      progress: numberWithin(0, 100),
      orientToPath: readFlag,
      angleOffset: readDegrees,
    },
    [...BASIS, 'pathItemId', 'progress', 'orientToPath', 'angleOffset'],
  ),
  recordOf(
    {
      type: choiceOf('audio'),
      ...BEHAVIOUR,
      source: choiceOf('mix', 'item'),
      sourceItemId: readText,
      lowDb: readLevel,
      highDb: readLevel,
      min: readAmount,
      max: readAmount,
      attack: readSeconds,
      release: readSeconds,
      band: choiceOf('full', 'low', 'mid', 'high'),
    },
    [...BASIS, 'source', 'lowDb', 'highDb', 'min', 'max', 'attack', 'release', 'band'],
  ),
)

/**
 * A union that narrows on `type`. Each alternative accepts a single, different `type`, so at most
 * one can match a stored behaviour; a new kind needs a literal of its own.
 */
export type LayerBehaviour = Found<typeof readBehaviour>

/**
 * Unlike a `Keyframe`, its value is always a number, as these keys are added to or multiplied with
 * other motion. A curve that `normalizeEasingConfig` refuses does not cost the key, because
 * `easingConfig` is not required.
 */
const readMotionKey = recordOf(
  {
    id: readAnyText,
    frame: readNumber,
    value: readNumber,
    easing: readEasing,
    easingConfig: normalizeEasingConfig,
  },
  ['id', 'frame', 'value'],
)

const readMotionTrack = recordOf(
  {
    property: readText,
    blend: choiceOf('add', 'multiply'),
    // Puts the keys in order of time whatever order they were stored in: frames 30, 0, 12 become
    // 0, 12, 30, and keys on the same frame keep their order. A value that gives no list stays
    // undefined, and the track is then refused for lack of `keyframes`.
    keyframes: (value) => listOf(readMotionKey)(value)?.sort((a, b) => a.frame - b.frame),
  },
  ['property', 'blend', 'keyframes'],
)

export interface MotionLayerTrack extends Found<typeof readMotionTrack> {}

/** Keys that a preset lays over the layer's own motion; nothing for a layer without keys. */
export const readMotionLayer = recordOf(
  {
    id: readText,
    name: readText,
    enabled: withDefault(readFlag, true),
    source: choiceOf('built-in-preset', 'saved-preset'),
    sourcePresetId: readText,
    tracks: listOf(readMotionTrack),
    /** The application that wrote it. */
    presetSource: normalizePresetSource,
  },
  ['id', 'name', 'source', 'sourcePresetId', 'tracks'],
)

export interface MotionLayer extends Found<typeof readMotionLayer> {}

/**
 * With only `id` and `type` stored, the modifier gets amplitude 1, frequency 1, phase 0 and seed
 * 0. The infinite bounds leave a side open: a phase has no upper limit, and a seed may be any
 * whole number.
 */
const readModifierFields = recordOf(
  {
    version: choiceOf(2),
    id: readText,
    type: readText,
    enabled: withDefault(readFlag, true),
    amplitude: withDefault(numberWithin(0, 2), 1),
    frequency: withDefault(numberWithin(0.01, 60), 1),
    phaseFrames: withDefault(numberWithin(0, Number.POSITIVE_INFINITY), 0),
    seed: withDefault(wholeWithin(Number.NEGATIVE_INFINITY, Number.POSITIVE_INFINITY), 0),
    channelGains: recordByKey(numberWithin(0, 2)),
    source: normalizePresetSource,
  },
  ['id', 'type'],
)

export interface MotionModifier extends Found<typeof readModifierFields> {}

export const readMotionModifier: Reader<MotionModifier> = (value) => {
  const modifier = readModifierFields(value)
  // Channel gains belong to version 2, so a modifier that has them is marked so even when its
  // version was not stored. One without gains keeps the version it came with, or none.
  return modifier?.channelGains ? { ...modifier, version: 2 } : modifier
}

/** A layer bound to a motion track of a clip. */
export const readTrackFollow = recordOf(
  {
    clipId: readText,
    trackId: readText,
    channels: listOf(choiceOf('position', 'scale', 'rotation', 'cornerPin')),
    offset: withDefault(readPoint, { x: 0, y: 0 }),
    referenceWidth: readNumber,
    referenceRotation: readNumber,
    smoothing: wholeWithin(0, 1000),
    place: choiceOf('above', 'below', 'left', 'right'),
    keepInFrame: readFlag,
  },
  ['clipId', 'trackId', 'channels'],
)

export interface TrackFollow extends Found<typeof readTrackFollow> {}

/**
 * `density` and `frame` only tell how the mesh came about, so a mesh without them is still
 * complete.
 */
const readPuppetMesh = recordOf(
  {
    columns: wholeWithin(1, 1000),
    rows: wholeWithin(1, 1000),
    /** The cells of the grid that the picture fills. */
    cells: keptListOf(readNumber),
    /** How the mesh was asked for; the frame counts from the clip's start. */
    density: choiceOf('coarse', 'medium', 'fine'),
    frame: readNumber,
  },
  ['columns', 'rows', 'cells'],
)

export interface PuppetMesh extends Found<typeof readPuppetMesh> {}

/**
 * Pins are enough for a puppet; `mesh` may be absent, and code that needs the grid must check for
 * it.
 */
export const readPuppet = recordOf(
  {
    /** Rest places as shares of the box. */
    pins: listOf(recordOf({ id: readText, x: readNumber, y: readNumber }, ['id', 'x', 'y'])),
    mesh: readPuppetMesh,
  },
  ['pins'],
)

export interface Puppet extends Found<typeof readPuppet> {}
