import { createLogger } from '@/base/logger'
import { publishedFile } from './catalogue'
import { checkModelFile, fetchModelFile } from './fetch-model-file'

export type FileProgress = (received: number, total: number, fromCache: boolean) => void

const CACHE_NAME = 'quobrix-model-files'

const log = createLogger('ModelFiles')

/** A file of a model that loads with its first use: from the network once, then from this device. */
export async function fetchModelCached(
  url: string,
  onProgress?: FileProgress,
): Promise<Uint8Array<ArrayBuffer>> {
  const cache = await openModelFiles()
  const stored = (await cache?.match(url)) ?? (cache && (await adoptEarlierCopy(cache, url)))
  if (stored) return readBodyWithProgress(stored, onProgress, true)
  const response = await fetchModelFile(url)
  if (!response.ok || !response.body) {
    throw new Error(`Failed to fetch ${url} (${response.status} ${response.statusText})`)
  }
  const bytes = await readBodyWithProgress(response, onProgress, false)
  const headers = {
    'content-type': response.headers.get('content-type') ?? 'application/octet-stream',
    'content-length': String(bytes.length),
  }
  await cache
    ?.put(url, new Response(bytes, { headers }))
    .catch((error) => log.warn('A model file could not be kept', error))
  return bytes
}

/** What is made of a file. One that nothing can be made of goes, so that the next try fetches it again. */
export async function loadModelFile<Model>(
  url: string,
  create: (file: Uint8Array<ArrayBuffer>) => Promise<Model>,
  onProgress?: FileProgress,
): Promise<Model> {
  const file = await fetchModelCached(url, onProgress)
  try {
    return await create(file)
  } catch (error) {
    await (await openModelFiles())?.delete(url)
    throw error
  }
}

/** Several files as one download. What is `expected` of each counts until its transfer tells better. */
export function joinProgress(
  report: FileProgress,
  expected: Readonly<Record<string, number>> = {},
): (name: string) => FileProgress {
  const files = new Map(Object.entries(expected).map(([name, total]) => [name, { received: 0, total }]))
  const sumOf = (field: 'received' | 'total') =>
    [...files.values()].reduce((sum, file) => sum + file[field], 0)
  let isFromCache = true
  return (name) => (received, total, fromCache) => {
    isFromCache &&= fromCache
    files.set(name, { received, total: total || (files.get(name)?.total ?? 0) })
    report(sumOf('received'), sumOf('total'), isFromCache)
  }
}

/** Tells after every piece how much has come; a body may be shorter or longer than its header says. */
export async function readBodyWithProgress(
  response: Response,
  onProgress: FileProgress | undefined,
  fromCache: boolean,
): Promise<Uint8Array<ArrayBuffer>> {
  if (!response.body || !onProgress) return new Uint8Array(await response.arrayBuffer())
  const announced = Math.max(0, Number(response.headers.get('content-length')) || 0)
  const buffer = new Uint8Array(announced)
  const surplus: Uint8Array[] = []
  let filled = 0
  let received = 0
  for await (const piece of response.body as AsyncIterable<Uint8Array>) {
    if (surplus.length === 0 && filled + piece.length <= announced) {
      buffer.set(piece, filled)
      filled += piece.length
    } else surplus.push(piece)
    received += piece.length
    onProgress(received, announced, fromCache)
  }
  if (surplus.length === 0) return filled === announced ? buffer : buffer.slice(0, filled)
  const pieces = [buffer.subarray(0, filled), ...surplus] as BlobPart[]
  return new Uint8Array(await new Blob(pieces).arrayBuffer())
}

/** What another revision has left: as good where the file is the same, else of no more use. */
async function adoptEarlierCopy(cache: Cache, url: string): Promise<Response | undefined> {
  const published = publishedFile(url)
  if (!published?.sha256) return undefined
  const placeOf = (address: string) => address.replace(/\/resolve\/[^/]+/, '')
  for (const { url: earlier } of await cache.keys()) {
    if (placeOf(earlier) !== placeOf(url)) continue
    const copy = await cache.match(earlier)
    const body = copy?.body?.pipeThrough(await checkModelFile(published))
    await cache.put(url, new Response(body, copy)).catch(() => {})
    await cache.delete(earlier)
  }
  return cache.match(url)
}

function openModelFiles(): Promise<Cache | null | undefined> {
  return Promise.resolve(globalThis.caches?.open(CACHE_NAME)).catch(() => null)
}
