import { propertyDefinition, STYLE_PROPERTY_KEYS } from '@quobrix/agent-core/catalogue/properties'
import type { RequestedLayerStyles } from '@quobrix/agent-core/operations/layer-styles'
import type { LayerStyles } from '@/document/records'
import { readLayerStyles } from '@/document/records/styles'
import { fieldPathOf } from '@/document/values/field-paths'
import { refuseField } from '../refusals'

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

const STARTING_NUMBERS = STYLE_PROPERTY_KEYS.flatMap((key) => {
  const [, style, field] = fieldPathOf(key) ?? []
  const value = propertyDefinition(key)?.defaultValue
  return field && value !== undefined ? [{ style, field, value }] : []
})

/** The layer's styles with the request laid over them; undefined when none is left. */
export function mergeLayerStyles(
  current: LayerStyles | undefined,
  { fillOpacity, knockout, ...styles }: RequestedLayerStyles,
): LayerStyles | undefined {
  const merged: Record<string, unknown> = { ...current }
  for (const [key, request] of Object.entries(styles)) {
    const name = key as StyleName
    if (request === null) delete merged[name]
    else if (request)
      merged[name] = { ...STARTS[name], ...startingNumbers(name), ...current?.[name], ...request }
  }
  if (fillOpacity !== undefined) merged.fillOpacity = fillOpacity
  if (knockout) merged.knockout = knockout === 'none' ? undefined : knockout
  const stored = readLayerStyles(merged)
  const refused = Object.keys(styles).find((name) => merged[name] && !stored?.[name as StyleName])
  if (refused) {
    refuseField({
      code: 'invalid',
      pointer: `/styles/${refused}`,
      message: `These settings make no ${refused}: describe_properties has their ranges.`,
    })
  }
  return stored
}

function startingNumbers(name: StyleName): Record<string, number> {
  return Object.fromEntries(
    STARTING_NUMBERS.flatMap(({ style, field, value }) => (style === name ? [[field, value]] : [])),
  )
}
