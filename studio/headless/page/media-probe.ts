/*
 * Probes a file at a URL and describes it as the media library would on import. Films and sounds
 * are read from the URL after a small request for their size, while other kinds are copied into a
 * scratch file that is removed afterwards. The workspace scope is taken once at the start and
 * guards the waits that follow, and its signal can abort the fetch and the copy. Files that fail
 * validation or can't be read as media end in a MediaImportError.
 */
import { newId } from '@/base/ids'
import { holdsSoundAlone, probeSound, probeVideo, readingProblem } from '@/media/workers/media-probe'
import { mediaSourceOfUrl } from '@/media/workers/media-source'
import { leftOutNotes } from '@/storage/intake/left-out'
import { convertHdrPlate } from '@/storage/library/convert-file'
import { MediaImportError, ofFile } from '@/storage/library/import-errors'
import { fileTypeOf, probeImportFile, validateImportFile } from '@/storage/library/import-file'
import { describeProbedFile, type FileFacts } from '@/storage/library/media-description'
import { kindOfMimeType } from '@/storage/library/media-types'
import { readMediaFile } from '@/storage/library/read-media-file'
import type { StorageScope } from '@/storage/records'
import {
  currentWorkspaceScope,
  guardScopeWait,
  removeScopedFile,
  resolveStorageFile,
  scopedWritableStream,
} from '@/storage/workspace/storage-scope'
import type { ProbedFile } from '../records'

interface ProbeRequest {
  url: string
  fileName: string
  mimeType?: string
}

const LONGEST_SCRATCH_NAME = 160

/**
 * A served file as the library's import would see it. Films and sounds are read where they lie, however large; others
 * go through a scratch file.
 */
export async function probeMedia(request: ProbeRequest): Promise<ProbedFile> {
  const scope = currentWorkspaceScope()
  const { fileName: name, mimeType = fileTypeOf({ name }).mimeType } = request
  const kind = kindOfMimeType(mimeType)
  if (kind === 'video' || kind === 'audio') return probeServedFilm(scope, request.url, { name, mimeType })
  const response = await fetchMedia(scope, request.url)
  if (!response.body || !navigator.storage?.getDirectory) {
    throw new Error('Streaming media probe requires OPFS and a readable response body')
  }
  const scratch = scratchName(request.fileName)
  try {
    const copy = await copyToScratch(scope, scratch, response.body)
    // The await matters: without it the finally block would remove the scratch file while it is
    // still being read.
    return await readCopy(scope, copy, request)
  } finally {
    await removeScopedFile(scope, scratch)
  }
}

async function probeServedFilm(
  scope: StorageScope,
  url: string,
  { name, mimeType }: { name: string; mimeType: string },
): Promise<ProbedFile> {
  // Asks for a single byte because only the headers are needed, and the body is cancelled so that
  // a server that ignores the range doesn't send the whole film.
  const { headers, body } = await fetchMedia(scope, url, { range: 'bytes=0-0' })
  await body?.cancel()
  // A partial answer has a content-range such as "bytes 0-0/5000", where the part after the slash,
  // 5000, is the full size. Without that header, content-length is used, and with neither the size
  // becomes 0.
  const size = Number(headers.get('content-range')?.split('/')[1] ?? headers.get('content-length'))
  const file = { name, size, type: mimeType, lastModified: Date.now() }
  assertImportable(file)
  const source = mediaSourceOfUrl(url)
  const probe = async () =>
    (await holdsSoundAlone(mediaSourceOfUrl(url), mimeType))
      ? probeSound(source, size)
      : probeVideo(source, { keyframes: false })
  // An abort passes through unchanged, so callers can tell it from an unreadable file. Other
  // errors are wrapped with a readable reason and keep the original as their cause.
  const probed = await guardScopeWait(scope, probe()).catch((error: Error) => {
    if (error.name === 'AbortError') throw error
    throw new MediaImportError('unknown', ofFile({ name }, readingProblem(error)), { cause: error })
  })
  const metadata = describeProbedFile(file, mimeType, probed)
  return { mimeType: metadata.mimeType, metadata }
}

async function fetchMedia(
  scope: StorageScope,
  url: string,
  headers?: Record<string, string>,
): Promise<Response> {
  const response = await guardScopeWait(scope, fetch(url, { headers, signal: scope.signal }))
  // fetch resolves for statuses such as 404 as well, so they have to be turned into errors here.
  if (!response.ok) throw new Error(`Media fetch failed: HTTP ${response.status}`)
  return response
}

function assertImportable(file: FileFacts): void {
  const validity = validateImportFile(file)
  if (!validity.valid) throw new MediaImportError('unknown', ofFile(file, validity.reason))
}

function scratchName(fileName: string): string {
  // Replaces characters outside a small set and keeps the end of a long name, so that the
  // extension survives. "sky (1).hdr" becomes "sky__1_.hdr". The new id in front keeps probes of
  // files with the same name apart.
  const safe = fileName.replace(/[^A-Za-z0-9._-]/g, '_').slice(-LONGEST_SCRATCH_NAME)
  return `.quobrix-studio-probe-${newId()}-${safe || 'source.bin'}`
}

async function copyToScratch(scope: StorageScope, name: string, body: ReadableStream): Promise<File> {
  const handle = await resolveStorageFile(scope, name, { create: true })
  const writable = await guardScopeWait(scope, handle.createWritable())
  // pipeTo closes the stream when the body ends, and only then do the written bytes show in the
  // file that is fetched next.
  await body.pipeTo(scopedWritableStream(writable, scope), { signal: scope.signal })
  return guardScopeWait(scope, handle.getFile())
}

async function readCopy(
  scope: StorageScope,
  copy: File,
  { fileName, mimeType }: ProbeRequest,
): Promise<ProbedFile> {
  const { lastModified } = copy
  // The copy bears the scratch name, so it is wrapped again under the requested name and type,
  // which validation and type detection go by.
  const file = new File([copy], fileName, { type: mimeType, lastModified })
  assertImportable(file)
  const type = mimeType ?? fileTypeOf(file).mimeType
  const kind = kindOfMimeType(type)
  // The comparison is by identity: getting back any other file means that the picture was
  // converted, and so isn't accepted here as an environment.
  if (kind === 'environment' && (await guardScopeWait(scope, convertHdrPlate(file))) !== file) {
    const message =
      'Only panoramas, twice as wide as high, light a scene. Import this picture in the editor, or a PNG of it.'
    throw new MediaImportError('unknown', ofFile(file, { message }))
  }
  if (kind === 'image') {
    const { metadata, leftOut } = await guardScopeWait(scope, probeImportFile(file, { guard: scope }))
    return { mimeType: metadata.mimeType, metadata, notes: leftOutNotes(leftOut ?? []) }
  }
  const { media, leftOut = [] } = await guardScopeWait(
    scope,
    readMediaFile(file, type, { withThumbnail: false }),
  )
  return { mimeType: type, metadata: media, notes: leftOutNotes(leftOut) }
}
