import { newId } from '@/base/ids'
import { fileTypeOf, probeImportFile, validateImportFile } from '@/storage/library/import-file'
import { kindOfMimeType } from '@/storage/library/media-types'
import { readMediaFile } from '@/storage/library/read-media-file'
import type { MediaMetadata, StorageScope } from '@/storage/records'
import {
  currentWorkspaceScope,
  guardScopeWait,
  removeScopedFile,
  resolveStorageFile,
  scopedWritableStream,
} from '@/storage/workspace/storage-scope'

interface ProbeRequest {
  url: string
  fileName: string
  mimeType?: string
}

const LONGEST_SCRATCH_NAME = 160

/** A served file as the library's import would see it. It goes through a scratch file, never whole into memory. */
export async function probeMedia(
  request: ProbeRequest,
): Promise<{ mimeType: string; metadata: MediaMetadata }> {
  const scope = currentWorkspaceScope()
  const response = await guardScopeWait(scope, fetch(request.url, { signal: scope.signal }))
  if (!response.ok) throw new Error(`Media fetch failed: HTTP ${response.status}`)
  if (!response.body || !navigator.storage?.getDirectory) {
    throw new Error('Streaming media probe requires OPFS and a readable response body')
  }
  const scratch = scratchName(request.fileName)
  try {
    const copy = await copyToScratch(scope, scratch, response.body)
    return await readCopy(scope, copy, request)
  } finally {
    await removeScopedFile(scope, scratch)
  }
}

export function scratchName(fileName: string): string {
  const safe = fileName.replace(/[^A-Za-z0-9._-]/g, '_').slice(-LONGEST_SCRATCH_NAME)
  return `.quobrix-studio-probe-${newId()}-${safe || 'source.bin'}`
}

async function copyToScratch(scope: StorageScope, name: string, body: ReadableStream): Promise<File> {
  const handle = await resolveStorageFile(scope, name, { create: true })
  const writable = await guardScopeWait(scope, handle.createWritable())
  await body.pipeTo(scopedWritableStream(writable, scope), { signal: scope.signal })
  return guardScopeWait(scope, handle.getFile())
}

async function readCopy(
  scope: StorageScope,
  copy: File,
  { fileName, mimeType }: ProbeRequest,
): Promise<{ mimeType: string; metadata: MediaMetadata }> {
  const { lastModified } = copy
  const file = new File([copy], fileName, { type: mimeType, lastModified })
  const validity = validateImportFile(file)
  if (!validity.valid) throw new Error(validity.error || 'Media validation failed')
  const type = mimeType ?? fileTypeOf(file).mimeType
  if (kindOfMimeType(type) === 'image') {
    const { metadata } = await guardScopeWait(scope, probeImportFile(file, { guard: scope }))
    return { mimeType: metadata.mimeType, metadata }
  }
  const { media } = await guardScopeWait(scope, readMediaFile(file, type, { withThumbnail: false }))
  return { mimeType: type, metadata: media }
}
