/*
 * Offers three keyframe buttons whether or not the build contains the timeline module that
 * implements them, so callers can render them without a check.
 */
import type { ComponentType } from 'react'
import type { PropertyValue } from '@/editing/records'

interface KeyToggles {
  KeyframeToggleButton: ComponentType<{
    itemIds: readonly string[]
    property: string
    currentValuesByItemId: Readonly<Record<string, PropertyValue>>
  }>
  DiscreteKeyframeToggleButton: ComponentType<{ itemIds: readonly string[]; property: string }>
  GroupedKeyframeToggleButton: ComponentType<{
    itemIds: readonly string[]
    entries: readonly { property: string; value: number }[]
    labels: { add: string; remove: string }
  }>
}

/**
 * A glob without a match gives an empty object, where a plain import of an absent file would fail
 * the build. Being eager, it has the module ready before the exports below are set.
 */
const [module] = Object.values(
  import.meta.glob<KeyToggles>('@/ui/timeline/keyframes/keyframe-toggle.tsx', { eager: true }),
)

/** A studio that is built without the keyframe editor has no key diamonds. */
const none = () => null
export const KeyframeToggleButton: KeyToggles['KeyframeToggleButton'] = module?.KeyframeToggleButton ?? none
export const DiscreteKeyframeToggleButton: KeyToggles['DiscreteKeyframeToggleButton'] =
  module?.DiscreteKeyframeToggleButton ?? none
export const GroupedKeyframeToggleButton: KeyToggles['GroupedKeyframeToggleButton'] =
  module?.GroupedKeyframeToggleButton ?? none
