/*
 * Checks the effect chain as a whole: that dry and wet sound stay aligned, that mixes and clip
 * positions reach the stages, and which state outlives a new configuration. The offline runner is
 * used where latency has to be taken out, and the chain itself where settings change between two
 * blocks of sound.
 */
import {
  AUDIO_EFFECT_TYPES,
  type AudioEffectType,
  clampAudioEffectParams,
} from '@quobrix/agent-core/catalogue/audio-effects'
import { describe, expect, it } from 'vitest'
import type { AudioEffectStage } from '@/document/records'
import { largestDifference, largestMagnitude, noise, rmsDb, sine, TEST_RATE } from '../signals-fixture'
import { AudioEffectChain, runAudioEffectChainOffline } from './effect-chain'

function stage(
  type: AudioEffectType,
  params: Record<string, number> = {},
  id: string = type,
): AudioEffectStage {
  return { id, type, params: clampAudioEffectParams(type, params) }
}

describe('runAudioEffectChainOffline', () => {
  it('keeps a dry sound in step with spectral effects in front and behind', () => {
    const left = noise(-6, 0.3, 1)
    const right = noise(-6, 0.3, 2)
    const dry = [
      stage('voice-isolation', { mix: 0 }),
      stage('reverb', { mix: 0 }),
      stage('noise-reduction', { mix: 0 }),
    ]
    const mixed = runAudioEffectChainOffline([left, right], TEST_RATE, dry)
    // Exact equality holds because a mix of 0 adds nothing to the dry sample, and the dry delay
    // reads whole samples without interpolating.
    expect(mixed).toEqual([left, right])
  })

  it('takes a mix for each sample and a mono sound on both sides', () => {
    const tone = sine(500, -6, 0.1)
    const ramp = (_stage: number, start: number, count: number) =>
      Float32Array.from({ length: count }, (_, i) => (start + i) / tone.length)
    // A gate that stays shut makes the wet sound all but silent, so what is left is the dry tone
    // times one minus the mix.
    const stages = [stage('gate', { thresholdDb: 0, rangeDb: -90, attackMs: 0.1, holdMs: 0, releaseMs: 5 })]
    const [left, right] = runAudioEffectChainOffline([tone], TEST_RATE, stages, ramp)
    expect(right).toEqual(left)
    const expected = tone.map((x, i) => x * (1 - i / tone.length))
    // The first 400 samples are left out because the gate starts open and needs time to close.
    expect(largestDifference(left!.slice(400), expected.slice(400))).toBeLessThan(1e-4)
  })

  it('gives a part of a clip the swing that it has in the whole', () => {
    const tone = sine(440, -6, 1)
    const stages = [stage('chorus', { mix: 1 })]
    const [whole] = runAudioEffectChainOffline([tone], TEST_RATE, stages)
    const [part] = runAudioEffectChainOffline([tone.slice(12_000)], TEST_RATE, stages, undefined, 12_000)
    // The part starts with an empty delay line of 2880 samples, so the comparison waits for 3000.
    // Sample 3000 of the part is sample 15,000 of the whole.
    expect(largestDifference(part!.slice(3000), whole!.slice(15_000))).toBeLessThan(1e-6)
  })
})

describe('AudioEffectChain', () => {
  it('lets a tail sound on through new parameters, and not through a new effect', () => {
    const chain = new AudioEffectChain(TEST_RATE, [stage('reverb', { mix: 1 })])
    const tailAfter = (stages: AudioEffectStage[]) => {
      const click = new Float32Array(4800)
      click[0] = 1
      // The chain works in place, so each side needs an array of its own.
      chain.process(click, click.slice())
      chain.configure(stages)
      const silence = new Float32Array(4800)
      chain.process(silence, new Float32Array(4800))
      return largestMagnitude(silence)
    }
    expect(tailAfter([stage('reverb', { mix: 1, damping: 1 })])).toBeGreaterThan(0.001)
    // The id decides: an unknown one gets a fresh processor, whose empty buffers give exact
    // silence.
    expect(tailAfter([stage('reverb', { mix: 1 }, 'another')])).toBe(0)
  })

  it('runs every effect at its defaults without growing or breaking the sound', () => {
    const stages = AUDIO_EFFECT_TYPES.map((type) => stage(type))
    const [left] = runAudioEffectChainOffline([noise(-12, 2, 5), noise(-12, 2, 6)], TEST_RATE, stages)
    expect(left!.every(Number.isFinite)).toBe(true)
    expect(rmsDb(left!, 0.1, 0.3)).toBeLessThan(0)
  })
})
