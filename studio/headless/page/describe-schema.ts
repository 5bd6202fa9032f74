/*
 * Answers questions about the words a project may use: caption styles, layer types, properties and
 * tools. The fields are tried in a fixed order and the first one given is answered. An empty
 * request gets a short list of names, which the caller can then ask about one by one. An unknown
 * name gets a refusal that carries the valid names.
 */
import { DISCRETE_PROPERTY_DEFINITIONS } from '@quobrix/agent-core/catalogue/discrete-properties'
import { PROPERTY_DEFINITIONS } from '@quobrix/agent-core/catalogue/properties'
import { getCapabilityCatalog } from '@quobrix/agent-core/tools/catalogue'
import { captionRecipes } from '@/text/captions/recipes'
import type { EngineRefusal, SchemaTopic } from '../records'

const DEFINITIONS = [...PROPERTY_DEFINITIONS, ...DISCRETE_PROPERTY_DEFINITIONS]
/**
 * The types are collected from the properties that apply to them, so a layer type without any
 * property would not be known here.
 */
const LAYER_TYPES: readonly string[] = [...new Set(DEFINITIONS.flatMap(({ appliesTo }) => appliesTo))]

/** The vocabulary of a project; the first field given decides. */
export function describeSchema({ captions, type, property, tool }: SchemaTopic): object | EngineRefusal {
  if (captions) {
    return {
      captionStyles: captionRecipes.map(({ id, label, family, description }) => ({
        id,
        label,
        family,
        description,
      })),
    }
  }
  if (type !== undefined) {
    // Without this check an unknown type would look like a known one with no properties.
    if (!LAYER_TYPES.includes(type)) return unknownName('layer type', type, LAYER_TYPES)
    // some() with a comparison is used because `type` is a plain string, while appliesTo may hold
    // a narrower type.
    const properties = DEFINITIONS.filter(({ appliesTo }) => appliesTo.some((kind) => kind === type))
    return { type, properties }
  }
  if (property !== undefined) {
    const found = DEFINITIONS.find(({ key }) => key === property)
    return found ? { property: found } : unknownName('property', property, keysOf(DEFINITIONS))
  }
  const tools = getCapabilityCatalog()
  if (tool !== undefined) {
    const found = tools.find(({ name }) => name === tool)
    if (found) return { tool: found }
    return unknownName(
      'tool',
      tool,
      tools.map(({ name }) => name),
    )
  }
  // Tools are cut down to name, title and effect here; asking for one by name gives its whole
  // entry.
  return {
    properties: keysOf(DEFINITIONS),
    types: LAYER_TYPES,
    tools: tools.map(({ name, title, effect }) => ({ name, title, effect })),
  }
}

function unknownName(kind: string, name: string, valid: readonly string[]): EngineRefusal {
  // The valid names travel in `issues`, so a caller can correct the request without a second
  // question.
  return { ok: false, code: 'not_found', message: `There is no ${kind} "${name}".`, issues: [...valid] }
}

function keysOf(definitions: readonly { key: string }[]): string[] {
  return definitions.map(({ key }) => key)
}
