/*
 * Reads stored presets of unknown shape into MotionPreset records. The library reader passes its
 * entries one by one to the entry reader, which checks the identifying fields first and then gives
 * lanes, modifiers, layers and text motion to normalizers of their own. An optional part that
 * cannot be read is dropped without the rest. An entry with no motion left becomes undefined,
 * which the library reader leaves out.
 */
import { isRecord } from '@quobrix/agent-core/plain-data'
import { isItemType } from '@/document/core/item-rules'
import { normalizeKeyframeContainers } from '@/document/load/keyframe-fields'
import type { MotionLayer, MotionModifier } from '@/document/records'
import { readMotionLayer, readMotionModifier } from '@/document/records/animation'
import { normalizeTextMotionSlot, TEXT_MOTION_PRESETS } from '@/document/records/text'
import { isValidEffectEntry } from '@/document/values/effect-entries'
import { listOf } from '@/document/values/field-readers'
import { numberOr } from '@/document/values/stored-fields'
import { MOTION_LAYER_BLENDS } from '../properties/vector-components'
import { isMotionModifierType } from '../values/motion-layers'
import type { MotionPreset } from './records'

/** The presets of the older library file; an entry that cannot be read is left out alone. */
export function normalizeMotionPresetLibrary(stored: unknown): MotionPreset[] {
  if (!isRecord(stored) || !Array.isArray(stored.presets)) return []
  return stored.presets.flatMap((entry: unknown) => normalizeMotionPreset(entry) ?? [])
}

/** An entry of the older library. */
export function normalizeMotionPreset(stored: unknown): MotionPreset | undefined {
  // The scalar list must be present even when empty, so a preset of modifiers alone still needs an
  // empty properties array.
  if (!isRecord(stored) || !Array.isArray(stored.properties)) return undefined
  const { id, name, sourceItemType } = stored
  if (typeof id !== 'string' || typeof name !== 'string' || !isItemType(sourceItemType)) return undefined

  const vectors = Array.isArray(stored.vectorProperties) ? stored.vectorProperties : undefined
  // The normalizer works on containers of items, so the preset goes in as a single item and its
  // lanes are taken from the first result.
  const [lanes] = normalizeKeyframeContainers([
    { itemId: id || 'preset', properties: stored.properties, vectorProperties: vectors },
  ])
  const properties = (lanes?.properties ?? []).filter((lane) => lane.keyframes.length > 0)
  const vectorProperties = lanes?.vectorProperties?.filter((lane) => lane.keyframes.length > 0)
  const motionModifiers = listOf(normalizeMotionModifier)(stored.motionModifiers)
  const motionLayers = listOf(normalizeMotionLayer)(stored.motionLayers)
  const textMotion = sourceItemType === 'text' ? normalizeTextMotion(stored.textMotion) : undefined
  // Effects do not count here: an entry that holds valid effects but no motion is left out.
  const isEmpty =
    properties.length === 0 && !vectorProperties?.length && !motionModifiers && !motionLayers && !textMotion
  if (isEmpty) return undefined
  return {
    id,
    name,
    sourceItemType,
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

/** Undefined for a type that is unknown. */
export function normalizeMotionModifier(stored: unknown): MotionModifier | undefined {
  const modifier = readMotionModifier(stored)
  return modifier && isMotionModifierType(modifier.type) ? modifier : undefined
}

/** The blend of a track hangs on its property. */
function normalizeMotionLayer(stored: unknown): MotionLayer | undefined {
  const layer = readMotionLayer(stored)
  // The blend comes from the table and replaces a stored one. A track whose property the table
  // lacks is dropped, and a layer without tracks goes as a whole.
  const tracks = layer?.tracks.flatMap((track) => {
    const blend = MOTION_LAYER_BLENDS.get(track.property)
    return blend ? [{ ...track, blend }] : []
  })
  return layer && tracks?.length ? { ...layer, tracks } : undefined
}

function normalizeTextMotion(stored: unknown): MotionPreset['textMotion'] {
  if (!isRecord(stored)) return undefined
  // Each slot is checked against its own list of presets. With no readable slot the result is
  // undefined rather than an empty object, which would pass for content in the caller's test for
  // emptiness.
  const slots = (['in', 'loop', 'out'] as const).flatMap((slot) => {
    const effect = normalizeTextMotionSlot(stored[slot], TEXT_MOTION_PRESETS[slot])
    return effect ? [[slot, effect]] : []
  })
  return slots.length > 0 ? Object.fromEntries(slots) : undefined
}
