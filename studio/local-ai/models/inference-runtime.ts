import type * as Runtime from 'onnxruntime-web/webgpu'
import type { InferenceSession } from 'onnxruntime-web/webgpu'

export type InferenceRuntime = typeof Runtime

let loading: Promise<InferenceRuntime> | null = null
let hasGraphicsCard = globalThis.navigator?.gpu !== undefined

/** What runs the models. Its files are our own, as the page's policy asks, and come with the first model. */
export function loadInferenceRuntime(): Promise<InferenceRuntime> {
  loading ??= load().catch((error) => {
    loading = null
    throw error
  })
  return loading
}

/** Known for sure once the runtime is loaded. */
export function inferenceBackend(): 'webgpu' | 'wasm' {
  return hasGraphicsCard ? 'webgpu' : 'wasm'
}

/** A model that is ready to answer. */
export interface InferenceModel {
  inputNames: readonly string[]
  outputNames: readonly string[]
  run(inputs: Record<string, Runtime.Tensor>): Promise<Record<string, Runtime.Tensor>>
  /** Frees its memory; it can't run afterwards. */
  release(): Promise<void>
}

let lastTurn: Promise<unknown> = Promise.resolve()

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

/** The runtime refuses a second thing to do at the same time, also for another model. */
function inTurn<Result>(work: () => Promise<Result>): Promise<Result> {
  const turn = lastTurn.then(work)
  lastTurn = turn.catch(() => {})
  return turn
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
  // Further threads would start from a blob.
  runtime.env.wasm.numThreads = 1
  runtime.env.wasm.wasmPaths = { mjs: script.default, wasm: binary.default }
  return runtime
}
