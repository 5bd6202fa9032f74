/*
 * Brings the files of one model into the cache, one after another. A file that is already verified
 * is only counted; otherwise an older copy is tried, and the hub is asked last. Copies and
 * downloads take the same way through a checking stream into the cache and add to one throttled
 * progress. The first file that can't be had ends the run with its error.
 */
import { newReason, TextError } from '@/base/text-error'
import type { HubModel, LocalModelFile } from '../records'
import { modelFileAddress, modelSize } from './catalogue'
import type { ModelDownloadProgress } from './download-messages'
import { checkModelFile, connectionFailure, fetchFromHub } from './fetch-model-file'
import { hasRoomFor } from './free-space'
import { isVerified, modelStatus, verifiedHeaders } from './verified-cache'

type DownloadProgress = Omit<ModelDownloadProgress, 'id'>

const REPORT_EVERY_MS = 100

/** Files that passed their check before are kept, so a later try goes on where this one stopped. */
export async function downloadModel(
  cache: Cache,
  model: HubModel,
  signal: AbortSignal,
  onProgress: (progress: DownloadProgress) => void,
): Promise<void> {
  const size = modelSize(model)
  const { cachedBytes } = await modelStatus(cache, model)
  // Only what is missing needs room: of 20 bytes with 2 cached, 18 are asked for.
  if (!(await hasRoomFor(size - cachedBytes))) throw new TextError(newReason('errors.modelSpace'))
  const report = throttledReport(size, onProgress)
  let done = 0
  for (const file of model.files) {
    signal.throwIfAborted()
    const address = modelFileAddress(model, file.path)
    const stored = await cache.match(address)
    if (isVerified(stored, file)) {
      done += file.bytes
      report({ loaded: done, file: file.path, source: 'cache' })
      continue
    }
    // `bytes` counts within this file and starts again with each source, so `loaded` falls back to
    // `done` when a copy fails midway and the network takes over.
    const store = (response: Response, source: DownloadProgress['source']) =>
      storeModelFile(cache, address, response, file, signal, (bytes) =>
        report({ loaded: done + bytes, file: file.path, source }),
      )
    const isReused = await reuseCopy(cache, model, file, signal, (copy) => store(copy, 'cache'))
    if (!isReused) await store(await fetchFromHub(address, { signal }), 'network')
    done += file.bytes
  }
}

/** The last report of a model always comes through. */
function throttledReport(
  total: number,
  report: (progress: DownloadProgress) => void,
): (progress: DownloadProgress) => void {
  // Lets the first report through, whatever the clock says.
  let reportedAt = Number.NEGATIVE_INFINITY
  return (progress) => {
    const now = performance.now()
    // With a total of 20, a report of 12 that comes 40 ms after the last one is dropped, while one
    // of 20 passes at any time.
    if (now - reportedAt < REPORT_EVERY_MS && progress.loaded < total) return
    reportedAt = now
    report(progress)
  }
}

/** What an older studio has downloaded, also from the moving head of the repository; false when none passes. */
async function reuseCopy(
  cache: Cache,
  model: HubModel,
  { path, sha256 }: LocalModelFile,
  signal: AbortSignal,
  store: (copy: Response) => Promise<void>,
): Promise<boolean> {
  const address = modelFileAddress(model, path)
  // Without a digest, size alone couldn't tell a file of `main` from that of the pinned revision.
  const earlier = sha256 ? [modelFileAddress({ ...model, revision: 'main' }, path)] : []
  for (const place of [address, ...earlier]) {
    const copy = await cache.match(place)
    if (!copy?.ok) continue
    const isStored = await store(copy).then(
      () => true,
      () => false,
    )
    // A stopped store also ends as false. Checking here, before the delete, keeps an earlier copy
    // that nobody has finished checking.
    signal.throwIfAborted()
    // Under the file's own address a good copy has just been replaced by its verified self, and
    // `storeModelFile` has cleared away a bad one.
    if (place !== address) await cache.delete(place)
    if (isStored) return true
  }
  return false
}

/** Nothing stays under the address unless size and digest are right. */
async function storeModelFile(
  cache: Cache,
  address: string,
  source: Response,
  file: LocalModelFile,
  signal: AbortSignal,
  onBytes: (count: number) => void,
): Promise<void> {
  if (!source.ok || !source.body) {
    throw new TextError(newReason('errors.downloadFailed', { status: source.status }))
  }
  const { writable, readable } = await checkModelFile(file, 0, onBytes)
  // The browser's cache calls whatever goes wrong with a body a network error.
  let failure: unknown
  // Not awaited: the stream holds back its writer until someone reads, and the reader is
  // `cache.put` below.
  source.body.pipeTo(writable, { signal }).catch((error) => {
    failure = connectionFailure(error)
  })
  try {
    const headers = verifiedHeaders(file, source.headers.get('content-type'))
    await cache.put(address, new Response(readable, { headers }))
  } catch (error) {
    // A stop breaks the pipe and so the `put` as well; callers should get the signal's reason, not
    // that error.
    signal.throwIfAborted()
    // A failed `put` doesn't replace what stood here before, such as an older copy that is no
    // good.
    await cache.delete(address)
    if ((error as Error).name === 'QuotaExceededError') throw new TextError(newReason('errors.modelSpace'))
    throw failure ?? error
  }
  signal.throwIfAborted()
}
