import { createSHA256 } from 'hash-wasm'
import type { LocalModelEntry, LocalModelFile } from '../records'
import { modelFileAddress } from './catalogue'
import type { ModelDownloadProgress } from './download-messages'
import { isVerified, verifiedHeaders } from './verified-cache'

/** Files that passed their check before are kept, so a later try goes on where this one stopped. */
export async function downloadModel(
  cache: Cache,
  model: LocalModelEntry,
  signal: AbortSignal,
  report: (progress: ModelDownloadProgress) => void,
): Promise<void> {
  const { id } = model
  let done = 0
  for (const file of model.files) {
    signal.throwIfAborted()
    const address = modelFileAddress(model, file.path)
    const stored = await cache.match(address)
    if (isVerified(stored, file)) {
      done += file.bytes
      report({ id, loaded: done, file: file.path, source: 'cache' })
      continue
    }
    const copy = stored?.ok ? stored : await findEarlierCopy(cache, model, file)
    const response = copy ?? (await fetch(address, { credentials: 'omit', signal }))
    const source = copy ? 'cache' : 'network'
    await storeModelFile(cache, address, response, file, signal, (bytes) =>
      report({ id, loaded: done + bytes, file: file.path, source }),
    )
    done += file.bytes
  }
}

/** An older download stands under the moving head of the repository. */
async function findEarlierCopy(
  cache: Cache,
  { repository }: LocalModelEntry,
  { path, sha256 }: LocalModelFile,
): Promise<Response | undefined> {
  if (!sha256) return undefined
  const address = modelFileAddress({ repository, revision: 'main' }, path)
  const copy = await cache.match(address)
  // A copy that turns out to be another version must not stand in the way of the next try.
  if (copy) await cache.delete(address)
  return copy?.ok ? copy : undefined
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
    throw new Error(`Download failed (${source.status}). Check your connection and retry.`)
  }
  const reader = source.body.getReader()
  const cancelSource = () => reader.cancel(signal.reason).catch(() => {})
  signal.addEventListener('abort', cancelSource)
  try {
    const body = await checkedStream(reader, file, signal, onBytes)
    const headers = verifiedHeaders(file, source.headers.get('content-type'))
    await cache.put(address, new Response(body, { headers }))
    signal.throwIfAborted()
  } catch (error) {
    await cache.delete(address)
    throw error
  } finally {
    signal.removeEventListener('abort', cancelSource)
    await reader.cancel().catch(() => {})
  }
}

/** Passes the bytes on as they come, and fails instead of ending when they are not those of the file. */
async function checkedStream(
  reader: ReadableStreamDefaultReader<Uint8Array<ArrayBuffer>>,
  file: LocalModelFile,
  signal: AbortSignal,
  onBytes: (count: number) => void,
): Promise<ReadableStream<Uint8Array<ArrayBuffer>>> {
  const hash = await createSHA256()
  let count = 0
  return new ReadableStream({
    async pull(controller) {
      signal.throwIfAborted()
      const { done, value } = await reader.read()
      signal.throwIfAborted()
      if (done) {
        const digest = hash.digest('hex')
        if (count !== file.bytes || (file.sha256 && file.sha256 !== digest)) {
          throw new Error('A model file was incomplete or did not pass verification. Retry the download.')
        }
        controller.close()
        return
      }
      count += value.byteLength
      if (count > file.bytes) throw new Error('The model download did not match its expected size.')
      hash.update(value)
      onBytes(count)
      controller.enqueue(value)
    },
  })
}
