import type { EffectValues, ShaderControl } from '@/document/records'
import type { ShaderReport } from '../records'
import type { ShaderEnvelope } from './records'
import type { ShaderProbeResult } from './shader-probe'
import { costPerPixel, type ProbeSample, predictFrameMs } from './shader-reports'

/** A report instead of an envelope says why the shader may not draw. */
type EnvelopeResult = ShaderEnvelope | { report: ShaderReport }

/** From this many times the cost at the given values on, a setting counts. */
const TELLING_FACTOR = 4
const LEAST_CAP_PIXELS = 1024

/**
 * What the shader costs while its numeric controls move, beside the given values: it is tried with each at its ends,
 * then with all of them. `known` are the samples of the given values, where there are any.
 */
export async function measureEnvelope(
  controls: readonly ShaderControl[],
  values: EffectValues,
  probe: (
    values: EffectValues,
    isEnough?: (samples: readonly ProbeSample[]) => boolean,
  ) => Promise<ShaderProbeResult>,
  budgetMs: number,
  known?: ProbeSample[],
): Promise<EnvelopeResult> {
  const sample = async (...request: Parameters<typeof probe>): Promise<ProbeSample[] | EnvelopeResult> => {
    const result = await probe(...request)
    if ('report' in result) return result
    const { samples, latePixels } = result
    if (latePixels === undefined) return samples
    const cap = Math.max(LEAST_CAP_PIXELS, samples.at(-1)?.pixels ?? 0)
    return { worstRate: budgetMs / latePixels, cap, late: true }
  }
  const base = known ?? (await sample(values))
  if (!Array.isArray(base)) return base
  const largest = base.at(-1)?.pixels ?? 1
  const baseMs = Math.max(1, predictFrameMs(base, largest))
  let worstRate = costPerPixel(base)
  const isTelling = (samples: readonly ProbeSample[]) =>
    predictFrameMs(samples, largest) > TELLING_FACTOR * baseMs

  const tried = new Map([[JSON.stringify(values), baseMs]])
  const costOf = async (changes: EffectValues): Promise<number | EnvelopeResult> => {
    const settings = { ...values, ...changes }
    const key = JSON.stringify(settings)
    const triedMs = tried.get(key)
    if (triedMs !== undefined) return triedMs
    const samples = await sample(settings, (found) => !isTelling(found))
    if (!Array.isArray(samples)) return samples
    const ms = predictFrameMs(samples, largest)
    if (isTelling(samples)) worstRate = Math.max(worstRate, costPerPixel(samples))
    tried.set(key, ms)
    return ms
  }
  const ends: Record<'dearer' | 'min' | 'max', EffectValues> = { dearer: {}, min: {}, max: {} }
  for (const control of controls) {
    if (control.type !== 'number' && control.type !== 'int') continue
    const { name, min, max } = control
    const low = await costOf({ [name]: min })
    if (typeof low !== 'number') return low
    const high = await costOf({ [name]: max })
    if (typeof high !== 'number') return high
    ends.min[name] = min
    ends.max[name] = max
    ends.dearer[name] = low > high ? min : max
  }
  for (const changes of [ends.dearer, ends.min, ends.max]) {
    const cost = await costOf(changes)
    if (typeof cost !== 'number') return cost
  }
  return { worstRate, cap: Number.POSITIVE_INFINITY, late: false }
}
