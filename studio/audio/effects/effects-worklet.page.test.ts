/*
 * Checks that effects sound the same live as on export. A fixed stereo signal goes through the
 * worklet node in an offline context and through the offline chain, and the two results may lie at
 * most 1e-6 apart. Each effect type runs alone, then all of them in one chain, and a last case
 * sets a mix through an audio parameter.
 */
import { AUDIO_EFFECT_TYPES, clampAudioEffectParams } from '@quobrix/agent-core/catalogue/audio-effects'
import { describe, expect, it } from 'vitest'
import type { AudioEffectStage } from '@/document/records'
import { largestDifference, noise, sine, sumOf, TEST_RATE } from '../signals-fixture'
import { AudioEffectChain, runAudioEffectChainOffline } from './effect-chain'
import { createEffectsNode, loadEffectsWorklet } from './effects-node'

const SECONDS = 0.6
const input = [
  sumOf(sine(700, -12, SECONDS), noise(-30, SECONDS, 3)),
  sumOf(sine(330, -14, SECONDS), noise(-32, SECONDS, 5)),
]
const allStages: AudioEffectStage[] = AUDIO_EFFECT_TYPES.map((type) => ({
  id: type,
  type,
  params: clampAudioEffectParams(type),
}))

async function renderLive(
  stages: AudioEffectStage[],
  prepare?: (node: AudioWorkletNode) => void,
): Promise<Float32Array[]> {
  // This chain is built only to learn its latency. The context renders that many samples more, and
  // the slice at the end drops as many from the front, so that live and exported samples line up.
  const { latency } = new AudioEffectChain(TEST_RATE, stages)
  const length = input[0]!.length
  const context = new OfflineAudioContext(2, length + latency, TEST_RATE)
  // The node's constructor throws for a processor name that is not registered yet, so the module
  // has to come first.
  await loadEffectsWorklet(context)
  const buffer = context.createBuffer(2, length, TEST_RATE)
  input.forEach((channel, i) => {
    buffer.copyToChannel(channel as Float32Array<ArrayBuffer>, i)
  })
  const source = context.createBufferSource()
  source.buffer = buffer
  const node = createEffectsNode(context, stages)
  prepare?.(node)
  source.connect(node).connect(context.destination)
  source.start()
  const rendered = await context.startRendering()
  return [0, 1].map((channel) => rendered.getChannelData(channel).slice(latency))
}

describe('the effects worklet', () => {
  const chains: [name: string, AudioEffectStage[]][] = [
    ...allStages.map((stage): [string, AudioEffectStage[]] => [stage.type, [stage]]),
    ['the whole chain', allStages],
  ]
  it.each(chains)('plays %s as it is exported', async (_name, stages) => {
    const live = await renderLive(stages)
    const exported = runAudioEffectChainOffline(input, TEST_RATE, stages)
    expect(largestDifference(live[0]!, exported[0]!)).toBeLessThanOrEqual(1e-6)
    expect(largestDifference(live[1]!, exported[1]!)).toBeLessThanOrEqual(1e-6)
  })

  it('takes the mix of a stage from its parameter', async () => {
    const stages = [allStages[0]!, allStages[7]!]
    const live = await renderLive(stages, (node) => {
      // The number is the stage's place in this chain, not in the list of types: mix1 belongs to
      // the second stage, as stage 1 does in the export.
      node.parameters.get('mix1')!.value = 0.25
    })
    const exported = runAudioEffectChainOffline(input, TEST_RATE, stages, (stage) =>
      stage === 1 ? 0.25 : undefined,
    )
    expect(largestDifference(live[0]!, exported[0]!)).toBeLessThanOrEqual(1e-6)
  })
})
