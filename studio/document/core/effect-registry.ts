import type { GpuEffectDefinition } from '../records'

const effects = new Map<string, GpuEffectDefinition>()
let revision = 0

/** Built-in effects first, then those of custom shaders. */
export const gpuEffectRegistry: ReadonlyMap<string, GpuEffectDefinition> = effects

/** Undefined for an unknown type, which is no error anywhere: skip the effect. */
export function getGpuEffect(type: string): GpuEffectDefinition | undefined {
  return effects.get(type)
}

/** Another number when a custom shader may have changed. */
export function effectsRevision(): number {
  return revision
}

/** Adds built-in records; an id that is there stays. */
export function registerGpuEffects(definitions: readonly GpuEffectDefinition[]): void {
  const custom = customEffects()
  registerCustomGpuEffects([])
  for (const definition of definitions) {
    if (!effects.has(definition.id)) effects.set(definition.id, definition)
  }
  registerCustomGpuEffects(custom)
}

/** Replaces the whole set of effects made of custom shaders. */
export function registerCustomGpuEffects(definitions: readonly GpuEffectDefinition[]): void {
  revision++
  for (const { id } of customEffects()) effects.delete(id)
  for (const definition of definitions) {
    if (!effects.has(definition.id)) effects.set(definition.id, definition)
  }
}

function customEffects(): GpuEffectDefinition[] {
  return [...effects.values()].filter((definition) => definition.custom)
}
