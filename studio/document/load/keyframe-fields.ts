/*
 * Turns the stored keyframes of a project into containers that the rest of the program can rely
 * on. Each container is split into scalar, vector and discrete lanes; lanesOf checks the shape of
 * a lane, and the keys are then filtered by the kind of value their property holds. Scalar and
 * vector lanes share normalizeKeys, while discrete lanes have their own filter. Bad keys, lanes
 * and containers are left out without failing the load.
 */
import {
  discretePropertyDefinition,
  isDiscreteValue,
} from '@quobrix/agent-core/catalogue/discrete-properties'
import { isEasingId } from '@quobrix/agent-core/catalogue/easings'
import { isColorProperty, VECTOR_PROPERTY_KEYS } from '@quobrix/agent-core/catalogue/property-keys'
import { isRecord } from '@quobrix/agent-core/plain-data'
import { byFrame } from '../core/keyframe-edits'
import { patchRecord } from '../core/patch-record'
import type {
  DiscreteKeyframe,
  DiscreteLane,
  ItemKeyframes,
  Keyframe,
  KeyframeLane,
  VectorKeyframe,
  VectorLane,
} from '../records'
import {
  normalizeEasingConfig,
  readBehaviour,
  readEasing,
  readExpression,
  readPropertyLink,
  readTangents,
  readTemporalEase,
} from '../records/animation'
import { normalizeKeySource } from '../records/presets'
import { choiceOf, fileNameId, keptListOf, listOf, readTrue } from '../values/field-readers'
import { isNumber } from '../values/stored-fields'
import { recordsIn } from './stored-timelines'

const readVectorProperty = choiceOf(...VECTOR_PROPERTY_KEYS)

type EasedKey = Keyframe | VectorKeyframe

/** At most one container an item; lanes in order of their frames, keys with a value that they can hold. */
export function normalizeKeyframeContainers(stored: unknown): ItemKeyframes[] {
  const containers = new Map<string, ItemKeyframes>()
  for (const entry of recordsIn<ItemKeyframes>(stored)) {
    // The first container of an item wins; a later one with the same itemId is dropped, not
    // merged.
    const container = normalizeContainer(entry)
    if (container && !containers.has(container.itemId)) containers.set(container.itemId, container)
  }
  return [...containers.values()]
}

function normalizeContainer(stored: ItemKeyframes): ItemKeyframes | undefined {
  if (typeof stored.itemId !== 'string' || !stored.itemId) return undefined
  // Scalar lanes stay a list even when empty, while empty vector and discrete lists become
  // undefined.
  return patchRecord(stored, {
    properties: lanesOf<KeyframeLane>(stored.properties).map(normalizeScalarLane),
    vectorProperties: filled(lanesOf<VectorLane>(stored.vectorProperties).flatMap(normalizeVectorLane)),
    discreteProperties: filled(
      lanesOf<DiscreteLane>(stored.discreteProperties).flatMap(normalizeDiscreteLane),
    ),
    separatedVectorProperties: keptListOf(readVectorProperty)(stored.separatedVectorProperties),
    propertyLinks: listOf(readPropertyLink)(stored.propertyLinks),
    expressions: listOf(readExpression)(stored.expressions),
    behaviours: listOf(readBehaviour)(stored.behaviours),
  })
}

function normalizeScalarLane(lane: KeyframeLane): KeyframeLane {
  const { property, colorInterpolation, keyframes } = lane
  const isColor = isColorProperty(property) || isEffectColor(lane)
  const hasValue = ({ value }: Keyframe) => (isColor ? typeof value === 'string' : isNumber(value))
  // Built from known fields only, so anything else stored on the lane is lost. A lane whose keys
  // all fail stays, with an empty list.
  return {
    property,
    ...(isColor && colorInterpolation === 'srgb' && { colorInterpolation }),
    keyframes: normalizeKeys(keyframes, hasValue),
  }
}

/** Whether a setting of an effect is a colour stands in its values alone: the effect may not be known yet. */
function isEffectColor({ property, keyframes }: KeyframeLane): boolean {
  // One text value makes the whole lane a colour: with the values 0.5 and "#fff", only the second
  // key is kept. The keys are unchecked at this point, hence the optional access.
  return property.startsWith('effect:') && keyframes.some((key) => typeof key?.value === 'string')
}

function normalizeVectorLane({ property, keyframes }: VectorLane): VectorLane[] {
  if (!readVectorProperty(property)) return []
  const keys = normalizeKeys(keyframes, ({ value }) => isPoint(value))
  return [{ property, keyframes: keys.map(normalizeTangents) }]
}

/** One key a frame: the first that is stored. */
function normalizeDiscreteLane({ property, keyframes }: DiscreteLane): DiscreteLane[] {
  const definition = discretePropertyDefinition(property)
  if (!definition || !Array.isArray(keyframes)) return []
  const namesMedia = property === 'imageAssetId' || property === 'videoAssetId'
  const frames = new Set<number>()
  // A frame counts as taken only once a key has passed every check. Of three keys at frame 10
  // whose first has an unusable value, the second is kept and the third dropped.
  const kept = keyframes.filter((key: DiscreteKeyframe) => {
    if (!isKey(key) || frames.has(key.frame) || !isDiscreteValue(definition, key.value)) return false
    if (namesMedia && !fileNameId(key.value)) return false
    frames.add(key.frame)
    return true
  })
  // The sort works in place, but on the new array from filter, so the stored list keeps its order.
  return kept.length > 0 ? [{ property, keyframes: kept.sort(byFrame) }] : []
}

function normalizeKeys<Key extends EasedKey>(stored: readonly Key[], hasValue: (key: Key) => boolean): Key[] {
  const keys: Key[] = []
  let isSorted = true
  for (const key of stored) {
    if (!isKey(key) || !hasValue(key)) continue
    // The first key is compared with itself and passes. Frames 0, 30, 12 set the flag at 12, and
    // only then is the list sorted. Keys that share a frame all stay, unlike in discrete lanes.
    if (key.frame < (keys.at(-1)?.frame ?? key.frame)) isSorted = false
    keys.push(normalizeKey(key))
  }
  return isSorted ? keys : keys.sort(byFrame)
}

function normalizeKey<Key extends EasedKey>(key: Key): Key {
  const { easing, easingConfig, temporalEase, source } = key
  const isPlain = easingConfig === undefined && temporalEase === undefined && source === undefined
  // A key with a known easing and no further settings is returned as the same object, without a
  // copy.
  if (isPlain && typeof easing === 'string' && isEasingId(easing)) return key
  return patchRecord<EasedKey>(key, {
    easing: readEasing(easing),
    easingConfig: normalizeEasingConfig(easingConfig),
    temporalEase: readTemporalEase(temporalEase),
    source: normalizeKeySource(source),
  }) as Key
}

function normalizeTangents(key: VectorKeyframe): VectorKeyframe {
  const { spatial, roving } = key
  if (spatial === undefined && roving === undefined) return key
  return patchRecord(key, {
    spatial: isRecord(spatial) ? (readTangents(spatial) ?? {}) : undefined,
    roving: readTrue(roving),
  })
}

function isKey(key: unknown): key is { id: string; frame: number } {
  return isRecord(key) && typeof key.id === 'string' && isNumber(key.frame)
}

function isPoint(value: unknown): boolean {
  return (
    isRecord(value) && isNumber(value.x) && isNumber(value.y) && (value.z === undefined || isNumber(value.z))
  )
}

/**
 * Only the lane is checked, not the entries of its keyframes, which may still be null or of
 * another type.
 */
function lanesOf<Lane>(lanes: unknown): Lane[] {
  const isLane = (lane: unknown) =>
    isRecord(lane) && typeof lane.property === 'string' && Array.isArray(lane.keyframes)
  return Array.isArray(lanes) ? lanes.filter(isLane) : []
}

function filled<T>(list: T[]): T[] | undefined {
  return list.length > 0 ? list : undefined
}
