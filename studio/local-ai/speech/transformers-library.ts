import type { ProgressCallback } from '@huggingface/transformers'
import { newReason, TextError } from '@/base/text-error'
import {
  MODEL_HUB_ORIGIN,
  modelFileAddress,
  PUBLISHED_MODELS,
  type PublishedModelId,
} from '../models/catalogue'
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
  return library
}

export type TransformersLibrary = Awaited<ReturnType<typeof loadTransformersLibrary>>

/** A model that the library fetches from the hub with its first use, and keeps. */
export async function loadHubModel<Model>(
  id: PublishedModelId,
  onProgress: (received: number, total: number) => void,
  load: (
    library: TransformersLibrary,
    repository: string,
    options: { revision: string; progress_callback: ProgressCallback },
  ) => Promise<Model>,
): Promise<Model> {
  const library = await loadTransformersLibrary()
  const model = PUBLISHED_MODELS[id]
  const { repository, revision } = model
  const progress_callback: ProgressCallback = (info) => {
    if (info.status === 'progress_total') onProgress(info.loaded, info.total)
  }
  try {
    return await load(library, repository, { revision, progress_callback })
  } catch (error) {
    if (!isUnreadable(error as Error)) throw error
    await forgetFiles(library.env.cacheKey, modelFileAddress(model, ''))
    throw new TextError(newReason('errors.modelDamaged'), { cause: error })
  }
}

/** The next try fetches them again; without digests nobody knows which one is damaged. */
async function forgetFiles(cacheName: string, folder: string): Promise<void> {
  const cache = await caches.open(cacheName)
  const kept = (await cache.keys()).filter(({ url }) => url.startsWith(folder))
  await Promise.all(kept.map((request) => cache.delete(request)))
}

/** A want of memory, or a graphics card that refuses, says nothing against the files. */
function isUnreadable(error: Error): boolean {
  return error instanceof SyntaxError || /protobuf/i.test(error.message)
}
