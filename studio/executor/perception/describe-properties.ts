/*
 * Tells a caller which properties a layer can have, with their keys, units and limits, by reading
 * three catalogues of definitions. One test on the layer type runs over the animatable, colour and
 * stepped definitions alike, and what passes is copied into plain records. The counts in the
 * summary come from those same filtered lists, so the sentence and the data agree.
 */
import { COLOR_PROPERTY_DEFINITIONS } from '@quobrix/agent-core/catalogue/color-properties'
import { DISCRETE_PROPERTY_DEFINITIONS } from '@quobrix/agent-core/catalogue/discrete-properties'
import { PROPERTY_DEFINITIONS } from '@quobrix/agent-core/catalogue/properties'
import type { LayerKind } from '@quobrix/agent-core/records'
import type { ToolCall } from '@quobrix/agent-core/tools/catalogue'
import type { ToolResult } from '../records'

/** What can be set and keyed, of all layers or of one type. */
export async function describeProperties({ args }: ToolCall<'describe_properties'>): Promise<ToolResult> {
  const { itemType } = args
  // Without an item type all definitions pass; with one, a definition passes only if its own
  // `appliesTo` names that type.
  const isUsed = ({ appliesTo }: { appliesTo: readonly LayerKind[] }) =>
    itemType === undefined || appliesTo.includes(itemType)
  // `default` is tested against undefined, so a default of 0 is still reported and a missing one
  // leaves no key.
  const properties = PROPERTY_DEFINITIONS.filter(isUsed).map((property) => ({
    key: property.key,
    label: property.label,
    unit: property.unit,
    min: property.min,
    max: property.max,
    limits: property.limits,
    ...(property.defaultValue !== undefined && { default: property.defaultValue }),
    itemTypes: property.appliesTo,
    meaning: property.description,
  }))
  const colors = COLOR_PROPERTY_DEFINITIONS.filter(isUsed).map((property) => ({
    key: property.key,
    label: property.label,
    itemTypes: property.appliesTo,
    meaning: property.description,
  }))
  const discrete = DISCRETE_PROPERTY_DEFINITIONS.filter(isUsed).map((property) => ({
    key: property.key,
    label: property.label,
    valueType: property.valueType,
    ...(property.values && { values: property.values }),
    itemTypes: property.appliesTo,
    meaning: property.description,
  }))
  return {
    summary: `${properties.length} animatable properties, ${colors.length} colours and ${discrete.length} stepped properties${itemType ? ` of ${itemType} clips` : ''}.`,
    data: { properties, colors, discrete },
  }
}
