/*
 * Merges requested layer styles into those a layer already has and returns the record to store.
 * Starting values are prepared once when the module loads, partly from a fixed table and partly
 * from the property catalogue. A merge then fills in each requested style, lets readLayerStyles
 * validate the result, refuses if a requested style did not survive, and patches only what was
 * asked for onto the current record.
 */
import { propertyDefinition, STYLE_PROPERTY_KEYS } from '@quobrix/agent-core/catalogue/properties'
import type { RequestedLayerStyles } from '@quobrix/agent-core/operations/layer-styles'
import { patchRecord } from '@/document/core/patch-record'
import type { LayerStyles } from '@/document/records'
import { readLayerStyles } from '@/document/records/styles'
import { fieldPathOf } from '@/document/values/field-paths'
import { refuseField } from '../refusals'

/**
 * These two are single values rather than groups of settings, so they have no starting record and
 * are handled separately in the merge.
 */
type StyleName = Exclude<keyof RequestedLayerStyles, 'fillOpacity' | 'knockout'>

/** What a style starts from besides the numbers of the catalogue. */
const STARTS: { [Name in StyleName]: object } = {
  backgroundBlur: {},
  dropShadow: { color: '#000000' },
  innerShadow: { color: '#000000' },
  outerGlow: { color: '#ffffff' },
  innerGlow: { color: '#ffffff' },
  colorOverlay: { color: '#ffffff' },
  gradientOverlay: {
    fillType: 'linear',
    gradientStops: [
      { position: 0, color: '#000000' },
      { position: 100, color: '#ffffff' },
    ],
  },
  patternOverlay: { pattern: 'dots', color: '#000000' },
  satin: { color: '#000000' },
  stroke: { color: '#000000' },
  bevel: {
    style: 'inner',
    technique: 'smooth',
    direction: 'up',
    highlightColor: '#ffffff',
    highlightMode: 'screen',
    shadowColor: '#000000',
    shadowMode: 'multiply',
  },
}

const STARTING_NUMBERS: Record<string, Record<string, number>> = {}
for (const key of STYLE_PROPERTY_KEYS) {
  // The first part of the path is not needed here. Keys that have no path, or no default value,
  // add nothing to the table.
  const [, style, field] = fieldPathOf(key) ?? []
  const value = propertyDefinition(key)?.defaultValue
  if (style && field && value !== undefined) {
    STARTING_NUMBERS[style] = { ...STARTING_NUMBERS[style], [field]: value }
  }
}

/** The layer's styles with the request laid over them; undefined when none is left. */
export function mergeLayerStyles(
  current: LayerStyles | undefined,
  { fillOpacity, knockout, ...styles }: RequestedLayerStyles,
): LayerStyles | undefined {
  // A knockout of none is stored as absence, so it becomes undefined before validation.
  const requested: Record<string, unknown> = {
    fillOpacity,
    knockout: knockout === 'none' ? undefined : knockout,
  }
  for (const [key, request] of Object.entries(styles)) {
    const name = key as StyleName
    // Later spreads win, so the request overrides the layer's values, which override the defaults.
    // For a layer whose dropShadow is red, a request that changes only another setting keeps the
    // red; a layer without one starts from #000000. A null request builds nothing, which leads to
    // the style's removal below.
    if (request)
      requested[name] = { ...STARTS[name], ...STARTING_NUMBERS[name], ...current?.[name], ...request }
  }
  const stored = readLayerStyles(requested)
  // Only styles that were built above can be refused. One requested as null is meant to be missing
  // from the stored result.
  const refused = Object.keys(styles).find((name) => requested[name] && !stored?.[name as StyleName])
  if (refused) {
    refuseField({
      code: 'invalid',
      pointer: `/styles/${refused}`,
      message: `These settings make no ${refused}: describe_properties has their ranges.`,
    })
  }
  // Undefined means the request did not mention the name, so it is left alone. Null, and none for
  // knockout, still count as changes: their names reach the patch with an undefined value.
  const isRequested = ([, request]: [string, unknown]) => request !== undefined
  const changes = Object.entries({ ...styles, fillOpacity, knockout }).filter(isRequested)
  // Those that nobody asks for stay the same records: thousands of layers may change at once.
  const next = patchRecord<LayerStyles>(
    current ?? {},
    Object.fromEntries(changes.map(([name]) => [name, stored?.[name as StyleName]])),
  )
  return Object.keys(next).length > 0 ? next : undefined
}
