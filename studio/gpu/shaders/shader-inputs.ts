import type { CustomShaderDefinition, EffectValues } from '@/document/records'

/** The name of a required input without a layer. */
export function firstUnboundInput(
  { inputs }: Pick<CustomShaderDefinition, 'inputs'>,
  values: EffectValues,
): string | undefined {
  return inputs.find(({ name, required }) => required && !values[name])?.name
}
