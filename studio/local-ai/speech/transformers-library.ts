import { LIBRARY_CACHE } from '../models/available-models'
import { MODEL_HUB_ORIGIN } from '../models/catalogue'
import { fetchModelFile } from '../models/fetch-model-file'
import { loadInferenceRuntime } from '../models/inference-runtime'

/** What knows how the models of the hub take sound and words. */
export async function loadTransformersLibrary() {
  const [runtime, library] = await Promise.all([loadInferenceRuntime(), import('@huggingface/transformers')])
  const { env } = library
  env.remoteHost = `${MODEL_HUB_ORIGIN}/`
  env.fetch = fetchModelFile as typeof fetch
  // The library may hold a runtime of its own, which would come from elsewhere and start from a blob.
  const { numThreads, wasmPaths } = runtime.env.wasm
  Object.assign(env.backends.onnx.wasm!, { numThreads, wasmPaths })
  env.useWasmCache = false
  env.cacheKey = LIBRARY_CACHE
  return library
}
