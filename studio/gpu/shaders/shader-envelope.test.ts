/*
 * Runs the envelope measurement against a made-up cost function instead of a GPU, and records each
 * setting that it probes, in order.
 */
import { expect, it } from 'vitest'
import type { EffectValues, ShaderControl } from '@/document/records'
import { measureEnvelope } from './shader-envelope'
import type { ShaderProbeResult } from './shader-probe'

const BUDGET_MS = 250
const PIXELS = 10_000
const controls: ShaderControl[] = [
  { name: 'rounds', type: 'int', min: 1, max: 100, default: 2 },
  { name: 'size', type: 'number', min: 0, max: 10, default: 5 },
  { name: 'ink', type: 'color', default: '#ffffff' },
]

/** Milliseconds for 10,000 pixels; null for longer than the budget. */
async function measure(costOf: (values: EffectValues) => number | null) {
  const tried: EffectValues[] = []
  const probe = async (values: EffectValues): Promise<ShaderProbeResult> => {
    tried.push(values)
    const ms = costOf(values)
    return ms === null
      ? { samples: [], warnings: [], latePixels: PIXELS }
      : { samples: [{ pixels: PIXELS, ms }], warnings: [] }
  }
  // Samples for the given values are handed in, so the first probe is already a control's end.
  // Their 2 ms are the base that other settings are compared with.
  const known = [{ pixels: PIXELS, ms: 2 }]
  return { envelope: await measureEnvelope(controls, {}, probe, BUDGET_MS, known), tried }
}

it('tries each numeric control at its ends, then all of them', async () => {
  const { envelope, tried } = await measure(({ rounds }) => (rounds === 100 ? 20 : 2))
  expect(envelope).toEqual({ worstRate: 20 / PIXELS, cap: Number.POSITIVE_INFINITY, late: false })
  // Both ends of size cost the same, and a tie takes the maximum. The dearest combination is then
  // also that of all maxima, which is not probed twice; only the minima follow.
  expect(tried).toEqual([
    { rounds: 1 },
    { rounds: 100 },
    { size: 0 },
    { size: 10 },
    { rounds: 100, size: 10 },
    { rounds: 1, size: 0 },
  ])
})

it('counts a setting only when it is much dearer', async () => {
  // A setting must cost more than four times the base, here 8 ms, so 7 ms leave the rate alone.
  expect((await measure(({ rounds }) => (rounds === 100 ? 7 : 2))).envelope).toMatchObject({
    worstRate: 2 / PIXELS,
  })
})

it('ends with small tiles when a setting runs past its time', async () => {
  const { envelope, tried } = await measure(({ rounds }) => (rounds === 100 ? null : 2))
  // No sample finished, so the cap falls to its least value, and the rate is the budget over the
  // late pixels. Probing stops there, before size is tried.
  expect(envelope).toEqual({ worstRate: BUDGET_MS / PIXELS, cap: 1024, late: true })
  expect(tried).toHaveLength(2)
})
