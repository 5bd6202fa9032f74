/*
 * Sorts the property keys of a clip into labelled groups for the key rows. Keys that the catalogue
 * lists are placed first, in its order; the rest are parsed and placed by their kind. The group of
 * effects is then split, in its place, into one group for each effect. Groups without properties
 * are left out.
 */
import { PROPERTY_GROUPS } from '@quobrix/agent-core/catalogue/properties'
import { type PropertyKey, parsePropertyKey } from '@quobrix/agent-core/catalogue/property-keys'
import { lookUp } from '@/base/known-entries'
import { translate } from '@/base/translate'
import { getGpuEffect } from '@/document/core/effect-registry'
import { effectName } from '@/locales/catalogue-names'

export interface KeyRowGroup {
  id: string
  label: string
  properties: string[]
}

/** The rows in their order; each effect of the clip has a group of its own. */
export function groupKeyframeProperties(properties: readonly string[]): KeyRowGroup[] {
  return groupPropertiesByCategory(properties).flatMap((group) =>
    group.id === 'effects' ? groupByEffect(group.properties) : group,
  )
}

function groupPropertiesByCategory(properties: readonly string[]): KeyRowGroup[] {
  // Each known group starts with an empty list, so the look-ups below find one for any id they ask
  // for.
  const groups = new Map<string, string[]>(
    [...PROPERTY_GROUPS, ...OTHER_GROUPS].map(({ id }) => [id, []] as const),
  )
  // The set drops duplicates and tracks what is still to be placed. Deleting a key as it is placed
  // keeps it out of later groups and out of the second pass.
  const present = new Set(properties)
  for (const group of PROPERTY_GROUPS) {
    for (const property of group.properties)
      if (present.delete(property)) lookUp(groups, group.id).push(property)
  }
  // What is left keeps the order in which it was given, since a set iterates in insertion order.
  for (const property of present) lookUp(groups, otherGroupOf(property)).push(property)
  return [...PROPERTY_GROUPS, ...OTHER_GROUPS].flatMap(({ id }) => {
    const members = lookUp(groups, id)
    if (members.length === 0) return []
    return { id, label: translate(`keyframes.groups.${id}`), properties: members }
  })
}

const OTHER_GROUPS = [
  { id: 'pathGeometry' },
  { id: 'colors' },
  { id: 'effects' },
  { id: 'fontAxes' },
  { id: 'shapeSettings' },
  { id: 'textAnimators' },
  { id: 'other' },
] as const

/**
 * A kind that is not named here ends up in the group "other".
 */
const GROUP_OF_KIND: Partial<Record<PropertyKey['kind'], (typeof OTHER_GROUPS)[number]['id']>> = {
  pathVertex: 'pathGeometry',
  color: 'colors',
  listColor: 'colors',
  effect: 'effects',
  fontAxis: 'fontAxes',
  listField: 'shapeSettings',
  settingField: 'shapeSettings',
  textAnimator: 'textAnimators',
}

function otherGroupOf(property: string) {
  const parsed = parsePropertyKey(property)
  // The kind alone does not settle this one: a graphic control goes to the colours only if it
  // holds a colour.
  if (parsed?.kind === 'graphicControl' && parsed.isColor) return 'colors'
  // A key that cannot be parsed also falls through to "other".
  return (parsed && GROUP_OF_KIND[parsed.kind]) ?? 'other'
}

/** Two of one kind are numbered. */
function groupByEffect(properties: readonly string[]): KeyRowGroup[] {
  // Keyed by the effect's id, not its type, so two blurs stay apart. The map keeps the order in
  // which the effects first appear, which also sets their numbers.
  const effects = new Map<string, { effectType: string; properties: string[] }>()
  for (const property of properties) {
    const parsed = parsePropertyKey(property)
    if (parsed?.kind !== 'effect') continue
    const { effectId, effectType } = parsed
    const known = effects.get(effectId)
    if (known) known.properties.push(property)
    else effects.set(effectId, { effectType, properties: [property] })
  }
  return Array.from(effects, ([effectId, effect]) => {
    const { effectType, properties: params } = effect
    // Only effects of the same type count. With blur, glow, blur the second blur has index 1 among
    // its siblings and is called 2, while the single glow gets no number.
    const siblings = [...effects.values()].filter((other) => other.effectType === effectType)
    const definition = getGpuEffect(effectType)
    // An effect that is not registered goes by its type.
    const name = definition ? effectName(definition) : effectType
    return {
      id: `effect:${effectId}`,
      label: siblings.length > 1 ? `${name} ${siblings.indexOf(effect) + 1}` : name,
      properties: params,
    }
  })
}
