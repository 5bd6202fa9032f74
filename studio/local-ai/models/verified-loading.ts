/*
 * Sets up the transformers library so that it reads a model from the verified cache and never from
 * the network, and reports the progress of that reading. The library asks the custom cache first;
 * what that doesn't hold ends as a 404 from the replaced `fetch`.
 */
import type { ProgressCallback } from '@huggingface/transformers'
import type { HubModel, LocalModelId } from '../records'
import { loadTransformersLibrary } from '../speech/transformers-library'
import { LOCAL_MODEL_BY_ID, MODEL_HUB_ORIGIN, modelFileAddress, modelSize } from './catalogue'
import type { ModelLoadReport } from './model-worker'
import { isVerified, openVerifiedModels } from './verified-cache'

/** Less is not worth a message. */
const PROGRESS_STEP = 0.02

/** For a worker with one model: the library reads the files that were verified, no others. */
export async function configureLocalModelLoading(entry: HubModel) {
  // The settings go on the library's shared `env`, so a second call in the same worker would take
  // the cache away from the first model.
  const library = await loadTransformersLibrary()
  const cache = createVerifiedModelCache(entry)
  Object.assign(library.env, {
    useBrowserCache: false,
    useFSCache: false,
    useCustomCache: true,
    customCache: cache,
    allowLocalModels: true,
    allowRemoteModels: false,
    fetch: async () => new Response(null, { status: 404 }),
  })
  const { repository, revision } = entry
  return {
    library,
    model: repository,
    options: { revision, local_files_only: true, use_external_data_format: countDataFiles(entry) },
    async readText(path: string): Promise<string | undefined> {
      return (await cache.match(modelFileAddress(entry, path)))?.text()
    },
  }
}

/** Weights that are too large for the file of their network lie beside it. */
function countDataFiles({ files }: HubModel): Record<string, number> {
  const counts: Record<string, number> = {}
  for (const { path } of files) {
    // `onnx/a.onnx_data` and `onnx/a.onnx_data_1` both count for `a.onnx`, which gives 2. A
    // network without such files gets no entry.
    const [, network] = /([^/]+\.onnx)_data/.exec(path) ?? []
    if (network) counts[network] = (counts[network] ?? 0) + 1
  }
  return counts
}

function createVerifiedModelCache(entry: HubModel) {
  const folder = `${MODEL_HUB_ORIGIN}/${entry.repository}/resolve/`
  return {
    async match(address: string): Promise<Response | undefined> {
      if (!address.startsWith(folder)) return undefined
      // What follows `/resolve/` is the revision, then the path. `main` is accepted too, but the
      // lookup below goes by the address that the catalogue gives for the entry.
      const [revision, ...path] = address.slice(folder.length).split('/')
      const file = entry.files.find((known) => known.path === path.join('/'))
      if (!file || (revision !== 'main' && revision !== entry.revision)) return undefined
      const cache = await openVerifiedModels()
      const response = await cache.match(modelFileAddress(entry, file.path))
      return isVerified(response, file) ? response : undefined
    },
    async put(): Promise<never> {
      throw new Error('Local AI files must be downloaded and verified through setup.')
    },
  }
}

/** Tells the page how much of a model has been read. */
export function reportModelLoading(
  id: LocalModelId,
  post: (report: ModelLoadReport) => void,
): { onProgress: ProgressCallback; finish(backend: 'webgpu' | 'wasm'): void } {
  const total = modelSize(LOCAL_MODEL_BY_ID[id])
  const loadedByFile = new Map<string, number>()
  let reported = 0
  return {
    onProgress(info) {
      if (info.status !== 'progress') return
      // `loaded` is a running total for its file, so it replaces the former value; adding it would
      // count bytes twice.
      loadedByFile.set(info.file, info.loaded)
      const received = [...loadedByFile.values()].reduce((sum, loaded) => sum + loaded, 0)
      // With a total of 1000 bytes, 20 more are held back and 21 are posted. The last stretch may
      // go unreported; `finish` marks the end.
      if (received - reported <= PROGRESS_STEP * total) return
      reported = received
      post({ type: 'model-download', received, total, fromCache: true })
    },
    finish: (backend) => post({ type: 'model-ready', backend }),
  }
}
