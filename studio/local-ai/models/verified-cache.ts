/*
 * Keeps model files in a cache of their own and marks each with headers that tell what it was
 * checked against. Writers store a response with `verifiedHeaders`; readers pass what they find
 * through `isVerified`, which compares the headers, not the content.
 */
import type { HubModel, LocalModelFile, LocalModelStatus } from '../records'
import { modelFileAddress } from './catalogue'

const CACHE_NAME = 'quobrix-verified-models'
const VERIFIED_HEADER = 'x-quobrix-model-verified'

/** Holds the files of the catalogue that passed their check; whoever loads a model reads it from here alone. */
export function openVerifiedModels(): Promise<Cache> {
  return caches.open(CACHE_NAME)
}

/**
 * False for a missing entry, and for one whose digest or size no longer matches the catalogue.
 */
export function isVerified(response: Response | undefined, file: LocalModelFile): boolean {
  return (
    response?.ok === true &&
    response.headers.get(VERIFIED_HEADER) === verificationOf(file) &&
    response.headers.get('content-length') === String(file.bytes)
  )
}

export function verifiedHeaders(file: LocalModelFile, contentType: string | null): Record<string, string> {
  return {
    'content-length': String(file.bytes),
    'content-type': contentType ?? 'application/octet-stream',
    [VERIFIED_HEADER]: verificationOf(file),
  }
}

export async function modelStatus(cache: Cache, model: HubModel): Promise<LocalModelStatus> {
  const sizes = await Promise.all(
    model.files.map(async (file) => {
      // Null, not 0, stands for a file that is missing or outdated, so an empty verified file
      // still counts as ready.
      const response = await cache.match(modelFileAddress(model, file.path))
      return isVerified(response, file) ? file.bytes : null
    }),
  )
  return {
    ready: !sizes.includes(null),
    cachedBytes: sizes.reduce<number>((sum, bytes) => sum + (bytes ?? 0), 0),
  }
}

function verificationOf({ sha256 }: LocalModelFile): string {
  return sha256 || 'pinned'
}
