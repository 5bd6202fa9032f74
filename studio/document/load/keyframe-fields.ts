import {
  discretePropertyDefinition,
  isDiscreteValue,
} from '@quobrix/agent-core/catalogue/discrete-properties'
import { EASING_ALIAS_TO_ID, isEasingId } from '@quobrix/agent-core/catalogue/easings'
import { isColorProperty, VECTOR_PROPERTY_KEYS } from '@quobrix/agent-core/catalogue/property-keys'
import { byFrame } from '../core/keyframe-edits'
import { patchRecord } from '../core/patch-record'
import { normalizeTransitionEasing } from '../core/transition-rules'
import type {
  DiscreteKeyframe,
  DiscreteLane,
  ItemKeyframes,
  Keyframe,
  KeyframeLane,
  LayerBehaviour,
  PropertyExpression,
  PropertyLink,
  VectorKeyframe,
  VectorLane,
  VectorProperty,
} from '../records'
import { fileNameId } from '../values/field-readers'
import { normalizeKeySource } from '../values/preset-source'
import { isNumber, isRecord } from '../values/stored-fields'

type EasedKey = Keyframe | VectorKeyframe

const BEHAVIOUR_TYPES = new Set<LayerBehaviour['type']>([
  'oscillate',
  'wiggle',
  'inertia',
  'bounce',
  'spring-follow',
  'look-at',
  'follow-path',
  'audio',
])

/** At most one container an item; lanes in order of their frames, keys with a value that they can hold. */
export function normalizeKeyframeContainers(stored: unknown): ItemKeyframes[] {
  if (!Array.isArray(stored)) return []
  const containers = new Map<string, ItemKeyframes>()
  for (const entry of stored) {
    const container = isRecord(entry) && normalizeContainer(entry as unknown as ItemKeyframes)
    if (container && !containers.has(container.itemId)) containers.set(container.itemId, container)
  }
  return [...containers.values()]
}

function normalizeContainer(stored: ItemKeyframes): ItemKeyframes | undefined {
  if (typeof stored.itemId !== 'string' || !stored.itemId) return undefined
  const { vectorProperties, discreteProperties, separatedVectorProperties } = stored
  return patchRecord(stored, {
    properties: lanesOf<KeyframeLane>(stored.properties).map(normalizeScalarLane),
    vectorProperties:
      vectorProperties && filled(lanesOf<VectorLane>(vectorProperties).flatMap(normalizeVectorLane)),
    discreteProperties:
      discreteProperties && filled(lanesOf<DiscreteLane>(discreteProperties).flatMap(normalizeDiscreteLane)),
    separatedVectorProperties:
      separatedVectorProperties && filled(recordsWhere(separatedVectorProperties, isVectorProperty)),
    propertyLinks: stored.propertyLinks && filled(recordsWhere(stored.propertyLinks, isPropertyLink)),
    expressions: stored.expressions && filled(recordsWhere(stored.expressions, isExpression)),
    behaviours: stored.behaviours && filled(recordsWhere(stored.behaviours, isBehaviour)),
  })
}

function normalizeScalarLane(lane: KeyframeLane): KeyframeLane {
  const { property, colorInterpolation, keyframes } = lane
  const isColor = isColorProperty(property) || isEffectColor(lane)
  const hasValue = ({ value }: Keyframe) => (isColor ? typeof value === 'string' : isNumber(value))
  return {
    property,
    ...(isColor && colorInterpolation === 'srgb' && { colorInterpolation }),
    keyframes: normalizeKeys(keyframes, hasValue),
  }
}

/** Whether a setting of an effect is a colour stands in its values alone: the effect may not be known yet. */
function isEffectColor({ property, keyframes }: KeyframeLane): boolean {
  return property.startsWith('effect:') && keyframes.some((key) => typeof key?.value === 'string')
}

function normalizeVectorLane({ property, keyframes }: VectorLane): VectorLane[] {
  if (!isVectorProperty(property)) return []
  const hasValue = ({ value }: VectorKeyframe) => isRecord(value) && isNumber(value.x) && isNumber(value.y)
  return [{ property, keyframes: normalizeKeys(keyframes, hasValue) }]
}

/** One key a frame: the first that is stored. */
function normalizeDiscreteLane({ property, keyframes }: DiscreteLane): DiscreteLane[] {
  const definition = discretePropertyDefinition(property)
  if (!definition || !Array.isArray(keyframes)) return []
  const namesMedia = property === 'imageAssetId' || property === 'videoAssetId'
  const frames = new Set<number>()
  const kept = keyframes.filter((key: DiscreteKeyframe) => {
    if (!isKey(key) || frames.has(key.frame) || !isDiscreteValue(definition, key.value)) return false
    if (namesMedia && !fileNameId(key.value)) return false
    frames.add(key.frame)
    return true
  })
  return kept.length > 0 ? [{ property, keyframes: kept.sort(byFrame) }] : []
}

function normalizeKeys<Key extends EasedKey>(stored: readonly Key[], hasValue: (key: Key) => boolean): Key[] {
  const keys: Key[] = []
  let isSorted = true
  for (const key of stored) {
    if (!isKey(key) || !hasValue(key)) continue
    if (key.frame < (keys.at(-1)?.frame ?? key.frame)) isSorted = false
    keys.push(normalizeKey(key))
  }
  return isSorted ? keys : keys.sort(byFrame)
}

function normalizeKey<Key extends EasedKey>(key: Key): Key {
  const { easing, easingConfig, source } = key
  const isPlain = easingConfig === undefined && source === undefined
  if (isPlain && typeof easing === 'string' && isEasingId(easing)) return key
  return patchRecord<EasedKey>(key, {
    easing: isEasingId(easing) ? easing : (EASING_ALIAS_TO_ID.get(easing) ?? 'linear'),
    easingConfig: easingConfig && normalizeTransitionEasing(easingConfig),
    source: normalizeKeySource(source),
  }) as Key
}

function isKey(key: unknown): key is { id: string; frame: number } {
  return isRecord(key) && typeof key.id === 'string' && isNumber(key.frame)
}

function isVectorProperty(value: unknown): value is VectorProperty {
  return VECTOR_PROPERTY_KEYS.some((key) => key === value)
}

function isPropertyLink(value: unknown): value is PropertyLink {
  return (
    isRecord(value) &&
    [value.targetProperty, value.sourceItemId, value.sourceProperty].every((text) => typeof text === 'string')
  )
}

function isExpression(value: unknown): value is PropertyExpression {
  return isRecord(value) && typeof value.targetProperty === 'string' && typeof value.source === 'string'
}

function isBehaviour(value: unknown): value is LayerBehaviour {
  return (
    isRecord(value) &&
    typeof value.id === 'string' &&
    typeof value.targetProperty === 'string' &&
    BEHAVIOUR_TYPES.has(value.type as LayerBehaviour['type'])
  )
}

function lanesOf<Lane>(lanes: unknown): Lane[] {
  return recordsWhere(
    lanes,
    (lane): lane is Lane =>
      isRecord(lane) && typeof lane.property === 'string' && Array.isArray(lane.keyframes),
  )
}

function recordsWhere<T>(list: unknown, isUsable: (entry: unknown) => entry is T): T[] {
  return Array.isArray(list) ? list.filter(isUsable) : []
}

function filled<T>(list: T[]): T[] | undefined {
  return list.length > 0 ? list : undefined
}
