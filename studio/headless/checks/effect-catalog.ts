import { gpuEffectRegistry } from '@/document/core/effect-registry'
import type { EffectParamSpec } from '@/document/records'
import { normalizeCustomShader } from '@/document/values/custom-shader'
import { syncCustomShaders } from '@/gpu/shaders/custom-shaders'

/** The effects of this build and of the given shaders as data; a list, even an empty one, asks for names and units too. */
export function effectCatalog({ shaders }: { shaders?: readonly object[] }): object[] {
  if (shaders?.length) syncCustomShaders(shaders.flatMap((shader) => normalizeCustomShader(shader) ?? []))
  return [...gpuEffectRegistry.values()].map(({ id, category, pointwise = false, params }) => ({
    id,
    category,
    pointwise,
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
