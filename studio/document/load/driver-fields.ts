/*
 * Turns stored values of unknown shape into property links, expressions and layer behaviours, or
 * into undefined where a required part cannot be read. Links and expressions have a reader each,
 * which also fills in defaults. A behaviour goes through a table keyed by its type: the entry
 * reads the settings of that type, and `readBehaviour` adds the fields that the types share. The
 * table is built while the module loads, so the range readers it uses must stand above it.
 */
import { isRecord } from '@quobrix/agent-core/plain-data'
import type { Point } from '@/base/geometry'
import type { BehaviourAmount, LayerBehaviour, PropertyExpression, PropertyLink } from '../records'
import {
  choiceOf,
  type FieldReaders,
  numberWithin,
  type Reader,
  readFlag,
  readNumber,
  readText,
  recordOf,
  wholeWithin,
} from '../values/field-readers'
import { normalizePresetSource } from '../values/preset-source'
import { isNumber } from '../values/stored-fields'

/**
 * What remains of a behaviour once the fields that `readBehaviour` handles itself are taken away.
 */
type Settings<Type extends LayerBehaviour['type']> = Omit<
  Extract<LayerBehaviour, { type: Type }>,
  'type' | 'id' | 'targetProperty' | 'enabled' | 'presetSource'
>

const readFrequency = numberWithin(0, 1000)
const readDegrees = numberWithin(-36_000, 36_000)
const readSeconds = numberWithin(0, 60)
const readLevel = numberWithin(-240, 240)

const readPoint = recordOf<Point>({ x: readNumber, y: readNumber }, ['x', 'y'])
/**
 * One number, or a point for which both x and y are required.
 */
const readAmount: Reader<BehaviourAmount> = (value) => (isNumber(value) ? value : readPoint(value))

export const readPropertyLink: Reader<PropertyLink> = (value) => {
  // `type` is not among the required fields because it is written afresh below. A link with just
  // its three required fields comes out enabled, with an offset of 0 frames.
  const link = recordOf<PropertyLink>(
    {
      type: choiceOf('link'),
      targetProperty: readText,
      sourceItemId: readText,
      sourceProperty: readText,
      enabled: readFlag,
      timeOffsetFrames: readNumber,
    },
    ['targetProperty', 'sourceItemId', 'sourceProperty'],
  )(value)
  return (
    link && {
      ...link,
      type: 'link',
      enabled: link.enabled ?? true,
      timeOffsetFrames: link.timeOffsetFrames ?? 0,
    }
  )
}

export const readExpression: Reader<PropertyExpression> = (value) => {
  // An empty source passes, since just its type is checked; an empty target property does not.
  if (!isRecord(value) || typeof value.source !== 'string') return undefined
  const targetProperty = readText(value.targetProperty)
  if (!targetProperty) return undefined
  return {
    type: 'expression',
    targetProperty,
    source: value.source,
    enabled: readFlag(value.enabled) ?? true,
  }
}

/**
 * The mapped type makes the compiler ask for an entry for each behaviour type. The list after the
 * readers names the settings that may be missing: an oscillation can do without `start` and `end`,
 * but not without `decay`.
 */
const BEHAVIOURS: { [Type in LayerBehaviour['type']]: Reader<Settings<Type>> } = {
  oscillate: behaviour(
    {
      amplitude: readAmount,
      frequency: readFrequency,
      phase: readDegrees,
      wave: choiceOf('sine', 'triangle', 'square', 'sawtooth'),
      decay: readFrequency,
      start: readNumber,
      end: readNumber,
    },
    ['start', 'end'],
  ),
  wiggle: behaviour({
    frequency: readFrequency,
    amplitude: readAmount,
    octaves: wholeWithin(1, 10),
    octaveMultiplier: numberWithin(0, 1),
    seed: wholeWithin(0, 2_147_483_647),
  }),
  inertia: behaviour({
    amplitude: numberWithin(-1000, 1000),
    frequency: readFrequency,
    decay: readFrequency,
  }),
  bounce: behaviour({
    elasticity: numberWithin(0, 1),
    gravity: numberWithin(0, 100_000),
    maxBounces: wholeWithin(1, 100),
  }),
  'spring-follow': behaviour(
    {
      sourceItemId: readAnyId,
      sourceProperty: readText,
      stiffness: numberWithin(0, 100_000),
      damping: numberWithin(0, 100_000),
      mass: numberWithin(0.001, 1000),
      offset: readAmount,
    },
    ['sourceProperty', 'offset'],
  ),
  'look-at': behaviour({ sourceItemId: readAnyId, angleOffset: readDegrees }),
  'follow-path': behaviour({
    pathItemId: readAnyId,
    progress: numberWithin(0, 100),
    orientToPath: readFlag,
    angleOffset: readDegrees,
  }),
  audio: behaviour(
    {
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
    ['sourceItemId'],
  ),
}

/** Nothing for a behaviour that lacks one of its settings. */
export const readBehaviour: Reader<LayerBehaviour> = (value) => {
  const type = isRecord(value) ? value.type : undefined
  // `hasOwn` keeps inherited names out: a type of "toString" would otherwise find a function on
  // the prototype. The cast of `type` below rests on this check.
  if (!isRecord(value) || typeof type !== 'string' || !Object.hasOwn(BEHAVIOURS, type)) return undefined
  const id = readText(value.id)
  const targetProperty = readText(value.targetProperty)
  const settings = BEHAVIOURS[type as LayerBehaviour['type']](value)
  if (!id || !targetProperty || !settings) return undefined
  // Optional: when it yields nothing, the key is left out and the behaviour is still kept.
  const presetSource = normalizePresetSource(value.presetSource)
  return {
    ...settings,
    type,
    id,
    targetProperty,
    enabled: readFlag(value.enabled) ?? true,
    ...(presetSource && { presetSource }),
  } as LayerBehaviour
}

/** Empty for a layer that is still to be chosen. */
function readAnyId(value: unknown): string | undefined {
  return typeof value === 'string' ? value : undefined
}

function behaviour<Settings extends object>(
  readers: FieldReaders<Settings>,
  optional: readonly string[] = [],
): Reader<Settings> {
  // Required is whatever is not named as optional. Of the six settings of `spring-follow`, two are
  // optional, which leaves `sourceItemId`, `stiffness`, `damping` and `mass`.
  const fields = Object.keys(readers) as (keyof Settings & string)[]
  return recordOf(
    readers,
    fields.filter((field) => !optional.includes(field)),
  )
}
