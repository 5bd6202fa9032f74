import { gpuEffectRegistry } from '@/document/core/effect-registry'
import type { EffectParamSpec } from '@/document/records'

/** The effects of this build as data. An empty list of shaders asks for the names and units of their settings too. */
export function effectCatalog({ shaders }: { shaders?: readonly object[] }): object[] {
  if (shaders?.length) throw new Error("This version of the engine can't read custom shaders.")
  return [...gpuEffectRegistry.values()].map(({ id, category, pointwise = false, params }) => ({
    ...{ id, category, pointwise },
    params: Object.fromEntries(
      Object.entries(params).map(([name, spec]) => [name, describeParam(spec, shaders !== undefined)]),
    ),
  }))
}

function describeParam(
  { type, min, max, step, options, default: standard, label, unit }: EffectParamSpec,
  isNamed: boolean,
): object {
  const values = options?.map(({ value }) => value)
  return { type, min, max, step, options: values, default: standard, ...(isNamed && { label, unit }) }
}
