/*
 * Runs in a page, as it needs the real runtime: first a tiny model on both backends, then the
 * choice of backend for several made-up graphics cards.
 */
import { expect, it, vi } from 'vitest'
import { createInferenceModel, loadInferenceRuntime } from './inference-runtime'
import { encodeOnnxModel, exposeGraphOutputs } from './onnx-format'

/**
 * Takes 1 and 2.5 to 2 and 5, then to -2 and -5. `doubled` is no output of the graph until
 * `exposeGraphOutputs` makes it one.
 */
const DOUBLED_THEN_NEGATED = encodeOnnxModel({
  inputs: [{ name: 'value', shape: ['count'] }],
  outputs: [{ name: 'negated', shape: ['count'] }],
  weights: [],
  nodes: [
    { op: 'Add', inputs: ['value', 'value'], output: 'doubled' },
    { op: 'Neg', inputs: ['doubled'], output: 'negated' },
  ],
})

it.each(['wasm', 'webgpu'])('runs a model on %s, also for a tensor within it', async (backend) => {
  const { Tensor } = await loadInferenceRuntime()
  const file = exposeGraphOutputs(DOUBLED_THEN_NEGATED, ['doubled'])
  const load = () => createInferenceModel(file, { executionProviders: [backend] })
  // Loaded and run at the same time on purpose: the runtime refuses that unless the calls take
  // turns.
  const models = await Promise.all([load(), load()])
  const results = await Promise.all(
    models.map((model) => model.run({ value: new Tensor('float32', [1, 2.5], [2]) })),
  )
  for (const { doubled, negated } of results) {
    expect([...(doubled!.data as Float32Array)]).toEqual([2, 5])
    expect([...(negated!.data as Float32Array)]).toEqual([-2, -5])
  }
})

// The pair names the general backend first, then the one for half floats. A fallback adapter gets
// `wasm` for both, even though it has `shader-f16`.
it.each([
  ['a card', { features: new Set(['shader-f16']), info: {} }, ['webgpu', 'webgpu']],
  ['a card without half floats', { features: new Set(), info: {} }, ['webgpu', 'wasm']],
  [
    'a processor in place of a card',
    { features: new Set(['shader-f16']), info: { isFallbackAdapter: true } },
    ['wasm', 'wasm'],
  ],
  ['no card', null, ['wasm', 'wasm']],
])('%s runs what it can take', async (name, adapter, backends) => {
  vi.spyOn(navigator.gpu, 'requestAdapter').mockResolvedValueOnce(adapter as GPUAdapter | null)
  // The query makes this a module of its own; otherwise the runtime and the flags of an earlier
  // load would be reused.
  const address = `./inference-runtime.ts?${encodeURIComponent(name)}`
  const fresh: typeof import('./inference-runtime') = await import(/* @vite-ignore */ address)
  await fresh.loadInferenceRuntime()
  expect([fresh.inferenceBackend(), fresh.halfFloatBackend()]).toEqual(backends)
})
