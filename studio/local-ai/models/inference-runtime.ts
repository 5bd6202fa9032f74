import type * as Runtime from 'onnxruntime-web/webgpu'
import type { InferenceSession } from 'onnxruntime-web/webgpu'
import { createTurns } from '@/base/turns'
import { loadOnce } from './load-once'

export type InferenceRuntime = typeof Runtime

let hasGraphicsCard = globalThis.navigator?.gpu !== undefined
let hasHalfFloats = false

/** What runs the models. Its files are our own, as the page's policy asks, and come with the first model. */
export const loadInferenceRuntime = loadOnce(load)

/** Known for sure once the runtime is loaded. */
export function inferenceBackend(): 'webgpu' | 'wasm' {
  return hasGraphicsCard ? 'webgpu' : 'wasm'
}

/** For models with half-precision weights, which some graphics cards can't take. */
export function halfFloatBackend(): 'webgpu' | 'wasm' {
  return hasHalfFloats ? inferenceBackend() : 'wasm'
}

/** A model that is ready to answer. */
export interface InferenceModel {
  inputNames: readonly string[]
  outputNames: readonly string[]
  run(inputs: Record<string, Runtime.Tensor>): Promise<Record<string, Runtime.Tensor>>
  /** Frees its memory; it can't run afterwards. */
  release(): Promise<void>
}

/** One of the results of a run. */
export function outputOf(results: Readonly<Record<string, Runtime.Tensor>>, name: string): Runtime.Tensor {
  const output = results[name]
  if (!output) throw new Error(`The model gave no "${name}".`)
  return output
}

/** The runtime refuses a second thing to do at the same time, also for another model. */
const inTurn = createTurns()

export async function createInferenceModel(
  file: Uint8Array,
  options: InferenceSession.SessionOptions,
): Promise<InferenceModel> {
  const { InferenceSession } = await loadInferenceRuntime()
  const session = await inTurn(() =>
    InferenceSession.create(file, { executionProviders: [inferenceBackend()], ...options }),
  )
  return {
    inputNames: session.inputNames,
    outputNames: session.outputNames,
    run: (inputs) => inTurn(() => session.run(inputs) as Promise<Record<string, Runtime.Tensor>>),
    release: () => inTurn(() => session.release()),
  }
}

async function load(): Promise<InferenceRuntime> {
  const [runtime, script, binary, adapter] = await Promise.all([
    import('onnxruntime-web/webgpu'),
    import('onnxruntime-web/ort-wasm-simd-threaded.asyncify.mjs?url'),
    import('onnxruntime-web/ort-wasm-simd-threaded.asyncify.wasm?url'),
    navigator.gpu?.requestAdapter(),
  ])
  // WebGPU without a card is some hundred times slower than the processor by itself.
  hasGraphicsCard =
    !!adapter && !adapter.info.isFallbackAdapter && adapter.info.architecture !== 'swiftshader'
  hasHalfFloats = adapter?.features.has('shader-f16') ?? false
  // Further threads would start from a blob.
  runtime.env.wasm.numThreads = 1
  runtime.env.wasm.wasmPaths = { mjs: script.default, wasm: binary.default }
  return runtime
}
