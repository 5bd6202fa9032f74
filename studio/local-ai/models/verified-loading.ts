import type { ProgressCallback } from '@huggingface/transformers'
import type { LocalModelEntry, LocalModelId } from '../records'
import { loadTransformersLibrary } from '../speech/transformers-library'
import { LOCAL_MODEL_BY_ID, MODEL_HUB_ORIGIN, modelFileAddress, modelSize } from './catalogue'
import type { ModelLoadReport } from './model-worker'
import { isVerified, openVerifiedModels } from './verified-cache'

/** Less is not worth a message. */
const PROGRESS_STEP = 0.02

/** For a worker with one model of the catalogue: the library reads the files that setup has verified, no others. */
export async function configureLocalModelLoading(id: LocalModelId) {
  const entry = LOCAL_MODEL_BY_ID[id]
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
    options: { revision, local_files_only: true },
    async readText(path: string): Promise<string | undefined> {
      return (await cache.match(modelFileAddress(entry, path)))?.text()
    },
  }
}

function createVerifiedModelCache(entry: LocalModelEntry) {
  const folder = `${MODEL_HUB_ORIGIN}/${entry.repository}/resolve/`
  return {
    async match(address: string): Promise<Response | undefined> {
      if (!address.startsWith(folder)) return undefined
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
      loadedByFile.set(info.file, info.loaded)
      const received = [...loadedByFile.values()].reduce((sum, loaded) => sum + loaded, 0)
      if (received - reported <= PROGRESS_STEP * total) return
      reported = received
      post({ type: 'model-download', received, total, fromCache: true })
    },
    finish: (backend) => post({ type: 'model-ready', backend }),
  }
}
