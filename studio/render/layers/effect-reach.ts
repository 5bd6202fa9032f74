import type { Rect } from '@/base/geometry'
import { getGpuEffect } from '@/document/core/effect-registry'
import type { EffectEntry } from '@/document/records'
import { outputScale } from '@/document/values/output-scale'
import type { RenderContext } from '../records'
import { partAround } from './frame-part'

/** The falloff of a blur ends at this many times its length. */
const FALLOFF = 3

/** The part of the frame that a layer covers with these effects; null where they may draw anywhere. */
export function partWithEffects(
  bounds: Rect | null,
  effects: readonly EffectEntry[],
  { canvasSettings: canvas }: RenderContext,
): Rect | null {
  const reaches = effects.filter(({ enabled }) => enabled !== false).map(effectReach)
  const known = reaches.filter((reach) => reach !== null)
  if (!bounds || known.length < reaches.length) return null
  const sum = known.reduce((total, reach) => total + reach, 0)
  const reach = Math.ceil(sum * outputScale(canvas).uniform)
  const { x, y, width, height } = bounds
  return partAround(
    { x: x - reach, y: y - reach, width: width + 2 * reach, height: height + 2 * reach },
    canvas,
  )
}

/** The longest of its lengths in px of the composition; null without any. */
export function longestEffectLength({ effect }: EffectEntry): number | null {
  const lengths = Object.entries(getGpuEffect(effect.gpuEffectType)?.params ?? {}).flatMap(([key, spec]) => {
    const value = effect.params[key] ?? spec.default
    return spec.unit === 'px' && typeof value === 'number' ? Math.abs(value) : []
  })
  return lengths.length > 0 ? Math.max(...lengths) : null
}

/** Px beyond the layer that it still changes; null for all of the frame. */
function effectReach(entry: EffectEntry): number | null {
  const definition = getGpuEffect(entry.effect.gpuEffectType)
  if (!definition || definition.custom || definition.compute) return null
  if (definition.category === 'color' || definition.staysInside) return 0
  // A streak without a length in px runs by the size of the frame.
  const length = definition.category === 'blur' ? longestEffectLength(entry) : null
  return length === null ? null : FALLOFF * length
}
