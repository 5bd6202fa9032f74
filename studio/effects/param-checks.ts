import { parseHexColor } from '@/base/color'
import { gpuEffectRegistry, registerCustomGpuEffects } from '@/document/core/effect-registry'
import type { EffectParamSpec, GpuEffectDefinition } from '@/document/records'

/** While a script's effects are checked, the layers that they may name. */
let scriptNodeIds: ReadonlySet<string> | null = null

/** The refusal of a value that the parameter can't hold, else null. */
export function checkEffectParam(name: string, parameter: EffectParamSpec, value: unknown): string | null {
  switch (parameter.type) {
    case 'number':
      return checkNumber(name, parameter, value)
    case 'boolean':
      return typeof value === 'boolean' ? null : `${name} must be true or false.`
    case 'select': {
      const options = parameter.options ?? []
      if (options.some((option) => option.value === value)) return null
      return `${name} must be one of ${options.map((option) => option.value).join(', ')}.`
    }
    case 'color':
      if (typeof value === 'string' && parseHexColor(value)) return null
      return `${name} must be a color such as #ff8800.`
    case 'layer':
      if (typeof value !== 'string') return `${name} must be the ID of a layer, or empty.`
      if (!scriptNodeIds || value === '' || scriptNodeIds.has(value)) return null
      return `${name} must name a node of this script, not "${value}".`
    default:
      return typeof value === 'string' ? null : `${name} must be a text.`
  }
}

/** Runs with a script's own shader effects in the registry, where its effects find them like built-in ones. */
export function withScriptEffects<T>(
  effects: ReadonlyMap<string, GpuEffectDefinition>,
  nodeIds: ReadonlySet<string>,
  run: () => T,
): T {
  const customEffects = [...gpuEffectRegistry.values()].filter((definition) => definition.custom)
  const outerNodeIds = scriptNodeIds
  registerCustomGpuEffects([...customEffects, ...effects.values()])
  scriptNodeIds = nodeIds
  try {
    return run()
  } finally {
    registerCustomGpuEffects(customEffects)
    scriptNodeIds = outerNodeIds
  }
}

function checkNumber(name: string, parameter: EffectParamSpec, value: unknown): string | null {
  const { min = Number.NEGATIVE_INFINITY, max = Number.POSITIVE_INFINITY } = parameter
  if (typeof value !== 'number' || !Number.isFinite(value)) return `${name} must be a number.`
  return value >= min && value <= max ? null : `${name} must be from ${min} to ${max}.`
}

export function tellUnknownParam(type: string, param: string, specs: object): string {
  return `Unknown ${type} parameter: ${param}. It has ${Object.keys(specs).join(', ')}.`
}
