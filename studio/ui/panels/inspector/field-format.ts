import { propertyDefinition } from '@quobrix/agent-core/catalogue/properties'

/** How a number is shown and edited; all but `scale` in the numbers that the person reads. */
export interface FieldFormat {
  /** Shown number over stored one. */
  scale: number
  step: number
  unit?: string
  min?: number
  max?: number
}

/** Stored as a share, read in percent. */
const SHARES = new Set(['layerScale', 'audioPan'])

export function fieldFormatOf(property: string): FieldFormat {
  const definition = propertyDefinition(property)
  if (!definition) return { scale: 1, step: 1 }
  const { unit, decimals, limits } = definition
  const isShare = SHARES.has(property) || (unit === '' && limits[0] === 0 && limits[1] === 1)
  const scale = isShare ? 100 : 1
  const isCoarse = isShare || unit === 'px' || unit === '°' || unit === '%'
  return {
    scale,
    step: isCoarse ? 1 : Number((10 ** -decimals).toFixed(decimals)),
    unit: isShare ? '%' : unit === 'x' ? '×' : unit || undefined,
    min: limits[0] * scale,
    max: limits[1] * scale,
  }
}

export function toShown(value: number, { scale }: FieldFormat): number {
  return scale === 1 ? value : Math.round(value * scale * 100) / 100
}
