import type { EasingId } from '@quobrix/agent-core/catalogue/easings'
import { normalizeKeyframeContainers } from '@/document/load/keyframe-fields'
import type { EasingConfig, ItemType, MotionLayer, MotionModifier } from '@/document/records'
import { isValidEffectEntry } from '@/document/values/effect-entries'
import { type Fields, flagOr, isNumber, isRecord, numberOr, textOr } from '@/document/values/stored-fields'
import { normalizeTextMotionSlot, TEXT_MOTION_PRESETS } from '@/document/values/text-fields'
import { MOTION_LAYER_BLENDS } from '../properties/vector-components'
import { isMotionModifierType, MOTION_MODIFIER_CHANNELS } from '../values/motion-layers'
import type { MotionPreset } from './records'

const ITEM_TYPES: Record<ItemType, true> = {
  video: true,
  audio: true,
  image: true,
  text: true,
  subtitle: true,
  shape: true,
  graphic: true,
  lottie: true,
  composition: true,
  adjustment: true,
  controller: true,
  model: true,
  camera: true,
  light: true,
}

const CHANNELS: ReadonlySet<string> = new Set(Object.values(MOTION_MODIFIER_CHANNELS).flat())

/** The presets of the older library file; an entry that cannot be read is left out alone. */
export function normalizeMotionPresetLibrary(stored: unknown): MotionPreset[] {
  if (!isRecord(stored) || !Array.isArray(stored.presets)) return []
  return stored.presets.flatMap((entry: unknown) => normalizeMotionPreset(entry) ?? [])
}

export function normalizeMotionPreset(stored: unknown): MotionPreset | undefined {
  if (!isRecord(stored) || !Array.isArray(stored.properties)) return undefined
  const { id, name, sourceItemType } = stored
  if (typeof id !== 'string' || typeof name !== 'string' || typeof sourceItemType !== 'string')
    return undefined
  if (!Object.hasOwn(ITEM_TYPES, sourceItemType)) return undefined

  const vectors = Array.isArray(stored.vectorProperties) ? stored.vectorProperties : undefined
  const [lanes] = normalizeKeyframeContainers([
    { itemId: id || 'preset', properties: stored.properties, vectorProperties: vectors },
  ])
  const properties = (lanes?.properties ?? []).filter((lane) => lane.keyframes.length > 0)
  const vectorProperties = lanes?.vectorProperties?.filter((lane) => lane.keyframes.length > 0)
  const motionModifiers = listOf(stored.motionModifiers, normalizeMotionModifier)
  const motionLayers = listOf(stored.motionLayers, normalizeMotionLayer)
  const textMotion = sourceItemType === 'text' ? normalizeTextMotion(stored.textMotion) : undefined
  const isEmpty =
    properties.length === 0 && !vectorProperties?.length && !motionModifiers && !motionLayers && !textMotion
  if (isEmpty) return undefined
  return {
    id,
    name,
    sourceItemType: sourceItemType as ItemType,
    properties,
    ...(vectorProperties && { vectorProperties }),
    effects: Array.isArray(stored.effects) ? stored.effects.filter(isValidEffectEntry) : [],
    ...(motionModifiers && { motionModifiers }),
    ...(motionLayers && { motionLayers }),
    ...(textMotion && { textMotion }),
    sourceDurationInFrames: numberOr(stored.sourceDurationInFrames, 0),
    createdAt: numberOr(stored.createdAt, 0),
  }
}

export function normalizeMotionModifier(stored: unknown): MotionModifier | undefined {
  if (!isRecord(stored) || typeof stored.id !== 'string') return undefined
  if (typeof stored.type !== 'string' || !isMotionModifierType(stored.type)) return undefined
  const { channelGains } = stored
  const gains = isRecord(channelGains) && {
    channelGains: Object.fromEntries(
      Object.entries(channelGains).flatMap(([channel, gain]) =>
        CHANNELS.has(channel) && isNumber(gain) ? [[channel, numberOr(gain, 1, [0, 2])]] : [],
      ),
    ),
  }
  return {
    ...(gains && { version: 2 }),
    id: stored.id,
    type: stored.type,
    enabled: flagOr(stored.enabled, true),
    amplitude: numberOr(stored.amplitude, 1, [0, 2]),
    frequency: numberOr(stored.frequency, 1, [0.01, 60]),
    phaseFrames: numberOr(stored.phaseFrames, 0, [0, Number.POSITIVE_INFINITY]),
    seed: Math.round(numberOr(stored.seed, 0)),
    ...gains,
  }
}

export function normalizeMotionLayer(stored: unknown): MotionLayer | undefined {
  if (!isRecord(stored) || !Array.isArray(stored.tracks)) return undefined
  const { id, name, source, sourcePresetId } = stored
  if (typeof id !== 'string' || typeof name !== 'string' || typeof sourcePresetId !== 'string')
    return undefined
  if (source !== 'built-in-preset' && source !== 'saved-preset') return undefined
  const tracks = stored.tracks.flatMap((track: unknown) => normalizeLayerTrack(track) ?? [])
  if (tracks.length === 0) return undefined
  return { id, name, enabled: flagOr(stored.enabled, true), source, sourcePresetId, tracks }
}

export function normalizePresetKeyframe(
  stored: unknown,
): MotionLayer['tracks'][number]['keyframes'][number] | undefined {
  if (!isRecord(stored) || !isNumber(stored.frame) || !isNumber(stored.value)) return undefined
  const { frame, value, easingConfig } = stored
  return {
    id: textOr(stored.id, ''),
    frame,
    value,
    easing: textOr(stored.easing, 'linear') as EasingId,
    ...(isRecord(easingConfig) && { easingConfig: easingConfig as unknown as EasingConfig }),
  }
}

function normalizeTextMotion(stored: unknown): MotionPreset['textMotion'] {
  if (!isRecord(stored)) return undefined
  const slots = (['in', 'loop', 'out'] as const).flatMap((slot) => {
    const effect = normalizeTextMotionSlot(stored[slot], TEXT_MOTION_PRESETS[slot])
    return effect ? [[slot, effect]] : []
  })
  return slots.length > 0 ? Object.fromEntries(slots) : undefined
}

function normalizeLayerTrack(stored: unknown): MotionLayer['tracks'][number] | undefined {
  if (!isRecord(stored) || typeof stored.property !== 'string') return undefined
  const blend = MOTION_LAYER_BLENDS.get(stored.property)
  const keyframes = listOf(stored.keyframes, normalizePresetKeyframe)
  return blend && keyframes && { property: stored.property, blend, keyframes }
}

/** Undefined where nothing is left. */
function listOf<Entry>(
  stored: Fields[string],
  normalize: (entry: unknown) => Entry | undefined,
): Entry[] | undefined {
  const entries = Array.isArray(stored) ? stored.flatMap((entry: unknown) => normalize(entry) ?? []) : []
  return entries.length > 0 ? entries : undefined
}
