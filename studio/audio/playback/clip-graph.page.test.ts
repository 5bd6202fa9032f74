/*
 * Renders one second of a 1000 Hz tone through a real `ClipGraph` in an `OfflineAudioContext` and
 * compares the levels of the two sides. Each test hands `levelsThrough` a function that sets the
 * graph up; it is awaited before rendering starts, so effects that load asynchronously are in
 * place from the first sample.
 */
import { clampAudioEffectParams } from '@quobrix/agent-core/catalogue/audio-effects'
import { expect, it } from 'vitest'
import type { AudioEffectStage } from '@/document/records'
import { levelAt, sine, TEST_RATE } from '../signals-fixture'
import { ClipGraph } from './clip-graph'

const compressor: AudioEffectStage = {
  id: 'c',
  type: 'compressor',
  params: clampAudioEffectParams('compressor', { thresholdDb: -40, ratio: 20 }),
}

async function levelsThrough(prepare: (graph: ClipGraph) => void | Promise<void>): Promise<number[]> {
  const context = new OfflineAudioContext(2, TEST_RATE, TEST_RATE)
  const graph = new ClipGraph(context.destination)
  // One channel only, so equal levels on both sides also show that the graph spreads mono to left
  // and right.
  const buffer = new AudioBuffer({ length: TEST_RATE, sampleRate: TEST_RATE })
  buffer.copyToChannel(sine(1000, -12, 1) as Float32Array<ArrayBuffer>, 0)
  const source = new AudioBufferSourceNode(context, { buffer })
  source.connect(graph.sourceInputNode)
  source.start()
  await prepare(graph)
  const rendered = await context.startRendering()
  return [0, 1].map((side) => Math.round(levelAt(rendered.getChannelData(side), 1000, 0.5, 0.9)))
}

it('starts closed', async () => {
  expect(await levelsThrough(() => {})).toEqual([-200, -200])
})

it('takes effects in and out, and turns a side down', async () => {
  const open = (graph: ClipGraph) => {
    graph.outputGainNode.gain.value = 1
  }
  const squeezed = await levelsThrough(async (graph) => {
    open(graph)
    await graph.setEffects([compressor])
  })
  expect(squeezed[0]).toBeLessThan(-20)
  // Same effect put in and taken out: the tone has to come back at the level given to `sine`.
  const plain = await levelsThrough(async (graph) => {
    open(graph)
    await graph.setEffects([compressor])
    await graph.setEffects([])
  })
  expect(plain).toEqual([-12, -12])
  const left = await levelsThrough((graph) => {
    open(graph)
    graph.stereoParams[1].value = 0
  })
  expect(left).toEqual([-12, -200])
})
