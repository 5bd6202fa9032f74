/*
 * Keeps the captions of a medium and the vectors and thumbnails that go with them. Captions are
 * written under the medium first; if they name a content hash, a copy goes to a place shared by
 * equal content, with a reference that ties the medium to it. Vectors and thumbnails are written
 * to one place, which the caption identity decides, while lookups try several places in order. A
 * caller therefore passes the same identity for saving and finding, and can get it back from the
 * stored captions. Scope errors are passed on rather than turned into an empty answer or a general
 * failure.
 */
import type { EditGuard } from '@/base/abort-guard'
import { createLogger } from '@/base/logger'
import type {
  AiOutput,
  CaptionIdentity,
  MediaCaption,
  MediaMetadata,
  SceneDetection,
  VisualCaptions,
} from '../records'
import { currentWorkspaceRoot, isScopeError, workspaceFileScope } from '../session'
import { deleteAiOutput, readAiOutput, readAiOutputAt, writeAiOutput, writeAiOutputAt } from './ai-outputs'
import { readPicture } from './binary-records'
import { addAiContentRef, deleteAiContent, removeAiContentRef } from './content-cache'
import { checkStoragePath, contentPath, mediaPath } from './paths'
import { readWorkspaceFile, writeWorkspaceFile } from './workspace-files'

/** Raise it when stored descriptions no longer fit. */
export const ANALYSIS_REVISION = 1

type VectorKind = 'text' | 'image'

/**
 * The two names must differ: vectors of both kinds can lie in the same folder.
 */
const VECTOR_FILES: Record<VectorKind, string> = { text: 'embeddings.bin', image: 'image-embeddings.bin' }
/**
 * Words for messages alone: `titled` opens an error, `plain` stands inside one, and `call` follows
 * `get` or `save` to give the name of the exported function in the log.
 */
const VECTOR_NAMES: Record<VectorKind, { titled: string; plain: string; call: string }> = {
  text: { titled: 'Embedding', plain: 'embeddings', call: 'CaptionEmbeddings' },
  image: { titled: 'Image embedding', plain: 'image embeddings', call: 'CaptionImageEmbeddings' },
}

const log = createLogger('VisualCaptions')

/** With a content hash the captions are also kept for other media of the same content. */
export async function saveCaptions(
  mediaId: string,
  captions: VisualCaptions,
  options: { service: string; model: string; guard?: EditGuard },
): Promise<MediaCaption[]> {
  const { guard } = options
  guard?.assertCurrent()
  const { contentHash, sampleIntervalSec, analysisRevision } = captions
  // Must be read before the write below, because afterwards the stored record names the new hash
  // and interval. Without a new hash nothing is shared and the earlier identity is not needed.
  const earlier = contentHash ? await captionIdentityOf(mediaId) : {}
  const params = {
    ...(sampleIntervalSec !== undefined && { sampleIntervalSec }),
    ...(analysisRevision !== undefined && { analysisRevision }),
  }
  // The spread also carries the guard, which `shareCaptions` takes out of this object again.
  const output = { ...options, params, data: captions }
  try {
    await writeAiOutput(mediaId, 'captions', output)
  } catch (error) {
    // The guard is asked first, so that an outdated edit ends with the guard's own error and not
    // with a failed save.
    guard?.assertCurrent()
    if (isScopeError(error)) throw error
    log.error(`saveCaptions(${mediaId}) failed`, error)
    throw new Error(`Failed to save captions: ${mediaId}`, { cause: error })
  }
  if (contentHash) {
    // The interval is part of the shared path. The same hash with an interval of 2 before and 5
    // now is therefore a move, although the content has not changed.
    const hasMoved = earlier.contentHash !== contentHash || earlier.sampleIntervalSec !== sampleIntervalSec
    await shareCaptions(mediaId, contentHash, sampleIntervalSec, output)
    // Comes after the new copy and its reference. This gives up the medium's earlier reference;
    // with a guard it is kept.
    if (!guard && hasMoved && earlier.contentHash) await releaseShare(mediaId, earlier)
  }
  return captions.captions
}

/** Takes over what equal content already has. */
export async function adoptCaptionsFromCache(
  mediaId: string,
  contentHash: string,
  sampleIntervalSec?: number,
  guard?: EditGuard,
): Promise<AiOutput<VisualCaptions> | null> {
  guard?.assertCurrent()
  try {
    const path = contentPath(contentHash, sampleIntervalSec, 'captions.json')
    const cached = await readAiOutputAt<VisualCaptions>(path)
    // Nothing has been written so far, so the caller can simply analyse the medium itself.
    if (!cached) return null
    const { service, model, params } = cached
    // The caller's hash and interval replace those in the cached data, so that `captionIdentityOf`
    // later leads to the place this copy came from. If no interval is given, one in the cached
    // data stays.
    const data = {
      ...cached.data,
      contentHash,
      ...(sampleIntervalSec !== undefined && { sampleIntervalSec }),
    }
    const adopted = await writeAiOutput(mediaId, 'captions', { service, model, params, data, guard })
    await addAiContentRef(contentHash, mediaId, sampleIntervalSec, guard)
    return adopted
  } catch (error) {
    guard?.assertCurrent()
    // With a guard the caller gets the error, and the rollback below does not run. Without one, a
    // failure looks the same as an empty cache.
    if (guard || isScopeError(error)) throw error
    log.error(`adoptCaptionsFromCache(${mediaId}, ${contentHash}) failed`, error)
    // The record was written before the reference. If the reference could not be added, the medium
    // must not keep captions that point to shared content. A failure of the rollback itself is
    // only logged.
    await deleteAiOutput(mediaId, 'captions').catch((failure) => {
      log.warn(`adoptCaptionsFromCache: rollback ${mediaId}`, failure)
    })
    return null
  }
}

/** What equal content shares goes with the last medium that uses it. */
export async function releaseCaptions(mediaId: string, identity: CaptionIdentity): Promise<void> {
  // Captions without a hash were never shared, so there is no reference to give up.
  if (!identity.contentHash) return
  await releaseShare(mediaId, identity)
  await deleteAiContent(identity.contentHash, identity.sampleIntervalSec)
}

/** Where the stored captions of a medium keep their vectors and thumbnails. */
export async function captionIdentityOf(mediaId: string): Promise<CaptionIdentity> {
  // An unreadable record counts as a missing one. The answer is then an empty identity, which
  // leads to the medium's own folder.
  const stored = await readAiOutput<VisualCaptions>(mediaId, 'captions').catch(ignoreUnreadable)
  const { contentHash, sampleIntervalSec } = stored?.data ?? {}
  return {
    ...(contentHash !== undefined && { contentHash }),
    ...(sampleIntervalSec !== undefined && { sampleIntervalSec }),
  }
}

/** Null when missing or of another size: make them anew. */
export function getCaptionEmbeddings(
  mediaId: string,
  dimension: number,
  count: number,
  identity: CaptionIdentity = {},
): Promise<Float32Array[] | null> {
  return readVectors('text', mediaId, dimension, count, identity)
}

/**
 * Follows the rules of `getCaptionEmbeddings`, but reads the file of the image vectors.
 */
export function getCaptionImageEmbeddings(
  mediaId: string,
  dimension: number,
  count: number,
  identity: CaptionIdentity = {},
): Promise<Float32Array[] | null> {
  return readVectors('image', mediaId, dimension, count, identity)
}

/** A vector of another length throws before anything is written. */
export function saveCaptionEmbeddings(
  mediaId: string,
  vectors: readonly Float32Array[],
  dimension: number,
  options: CaptionIdentity & { guard?: EditGuard } = {},
): Promise<void> {
  return writeVectors('text', mediaId, vectors, dimension, options)
}

/**
 * Follows the rules of `saveCaptionEmbeddings`, but leaves the file of the text vectors alone.
 */
export function saveCaptionImageEmbeddings(
  mediaId: string,
  vectors: readonly Float32Array[],
  dimension: number,
  options: CaptionIdentity & { guard?: EditGuard } = {},
): Promise<void> {
  return writeVectors('image', mediaId, vectors, dimension, options)
}

/** Answers its stored path. */
export async function saveCaptionThumbnail(
  mediaId: string,
  index: number,
  picture: Blob,
  options: CaptionIdentity & { guard?: EditGuard } = {},
): Promise<string> {
  // With a hash in `options` the picture goes to the shared content, otherwise to the medium's
  // cache.
  const path = captionFilePath(mediaId, options, 'thumbnails', `${index}.jpg`)
  try {
    const root = currentWorkspaceRoot()
    await writeWorkspaceFile(root, path, picture, workspaceFileScope(root, options.guard))
    return path.join('/')
  } catch (error) {
    options.guard?.assertCurrent()
    if (isScopeError(error)) throw error
    log.error(`saveCaptionThumbnail(${mediaId}, ${index}) failed`, error)
    throw new Error(`Failed to save caption thumbnail: ${mediaId}#${index}`, { cause: error })
  }
}

/**
 * Answers the first candidate path that has a file, in the joined form that `readCaptionThumbnail`
 * takes. Null means that no candidate has one.
 */
export async function findCaptionThumbnail(
  mediaId: string,
  index: number,
  identity: CaptionIdentity = {},
): Promise<string | null> {
  const root = currentWorkspaceRoot()
  for (const path of candidatePaths(mediaId, identity, 'thumbnails', `${index}.jpg`)) {
    if (await readWorkspaceFile(root, path)) return path.join('/')
  }
  return null
}

/** The path comes from a stored record: only thumbnails of this medium or of shared content are read. */
export async function readCaptionThumbnail(mediaId: string, path: string): Promise<Blob | null> {
  const names = checkStoragePath(path)
  const isOwn = names[0] === 'media' && names[1] === mediaId
  // A path that starts with `media/m1` and has a `thumbnails` folder is read for medium m1 and
  // gives null for m2. One that starts with `content` is read for either.
  if ((!isOwn && names[0] !== 'content') || !names.includes('thumbnails')) return null
  return readPicture(currentWorkspaceRoot(), names)
}

/** Null when the asset was never analysed. */
export async function readMediaAnalysis(
  mediaId: string,
  signal?: AbortSignal,
): Promise<{ scenes: { start: number; end: number; description: string }[] } | null> {
  const stored = await readAiOutput<VisualCaptions>(mediaId, 'captions')
  // The reads take no signal, so an abort is noticed after each of them.
  signal?.throwIfAborted()
  if (!stored) return null
  // Without detected cuts a scene simply lasts until the next caption.
  const cuts = (await readAiOutput<SceneDetection>(mediaId, 'scenes'))?.data.cuts ?? []
  signal?.throwIfAborted()
  // Sorted in a copy, because `sort` would reorder the stored record's own array.
  const captions = [...stored.data.captions].sort((one, other) => one.timeSec - other.timeSec)
  // Only the last caption needs the interval, as no other follows it. Without an interval its
  // scene has no length.
  const interval = stored.data.sampleIntervalSec ?? 0
  return {
    scenes: captions.map(({ timeSec, text }, index) => {
      const next = captions[index + 1]?.timeSec ?? timeSec + interval
      // A cut strictly between two captions ends the scene early. Captions at 0, 4 and 8 with an
      // interval of 4 and a cut at 6 give 0–4, 4–6 and 8–12; the stretch from 6 to 8 belongs to no
      // scene.
      const cut = cuts.find((scene) => scene.timeSec > timeSec && scene.timeSec < next)
      return { start: timeSec, end: cut?.timeSec ?? next, description: text }
    }),
  }
}

/** Whether descriptions are of this content and as they are made today. */
export function areCaptionsCurrent(
  { analysisRevision, contentHash }: VisualCaptions,
  media: Pick<MediaMetadata, 'contentHash'>,
): boolean {
  // A hash missing on either side cannot prove a difference, so it counts as the same content. A
  // missing revision, by contrast, never equals the current one.
  const isSameContent = !contentHash || !media.contentHash || contentHash === media.contentHash
  return analysisRevision === ANALYSIS_REVISION && isSameContent
}

export function cachedDescriptionCount(media: MediaMetadata): number {
  return media.aiCaptions?.length ?? 0
}

/** The medium's own captions stay whatever becomes of the shared copy. */
async function shareCaptions(
  mediaId: string,
  contentHash: string,
  sampleIntervalSec: number | undefined,
  output: Parameters<typeof writeAiOutput<VisualCaptions>>[2],
): Promise<void> {
  const { guard } = output
  // Tells a failed write from a failed reference: only after the write is there a copy to take
  // back.
  let isWritten = false
  try {
    guard?.assertCurrent()
    const path = contentPath(contentHash, sampleIntervalSec, 'captions.json')
    await writeAiOutputAt(path, { kind: 'captions', mediaId, ...output })
    isWritten = true
    await addAiContentRef(contentHash, mediaId, sampleIntervalSec, guard)
  } catch (error) {
    guard?.assertCurrent()
    if (isScopeError(error)) throw error
    log.warn(`saveCaptions: content-cache mirror failed for ${contentHash}`, error)
    // The copy is there but its reference is not, so the copy is removed again. With a guard it
    // stays.
    if (isWritten && !guard) await deleteAiContent(contentHash, sampleIntervalSec)
  }
}

/**
 * Callers must have checked that there is a hash. A failure is logged and not thrown, since the
 * work around it can go on without it.
 */
async function releaseShare(mediaId: string, identity: CaptionIdentity): Promise<void> {
  const contentHash = identity.contentHash!
  try {
    await removeAiContentRef(contentHash, mediaId, identity.sampleIntervalSec)
  } catch (error) {
    if (isScopeError(error)) throw error
    log.warn(`saveCaptions: failed to release prior ref ${contentHash} for ${mediaId}`, error)
  }
}

async function readVectors(
  kind: VectorKind,
  mediaId: string,
  dimension: number,
  count: number,
  identity: CaptionIdentity,
): Promise<Float32Array[] | null> {
  // No captions need no file. An empty list, unlike null, does not ask the caller to make vectors
  // anew.
  if (count === 0) return []
  const call = `get${VECTOR_NAMES[kind].call}(${mediaId})`
  try {
    const root = currentWorkspaceRoot()
    let file: File | null = null
    for (const path of candidatePaths(mediaId, identity, VECTOR_FILES[kind])) {
      // Once a file is found, `??=` skips the remaining reads, so the order of the candidates
      // decides.
      file ??= await readWorkspaceFile(root, path)
    }
    if (!file) return null
    // The size alone shows whether the file fits: 3 vectors of 384 floats need 1152 floats, or
    // 4608 bytes. The check comes before the content is read.
    const stored = file.size / Float32Array.BYTES_PER_ELEMENT
    if (stored !== count * dimension) {
      log.warn(`${call}: bin has ${stored} floats, expected ${count * dimension} — treating as stale`)
      return null
    }
    const values = new Float32Array(await file.arrayBuffer())
    // `slice` copies, so each vector has a buffer of its own. With a dimension of 384, vector 1
    // takes the floats from 384 up to but not including 768.
    return Array.from({ length: count }, (_, index) =>
      values.slice(index * dimension, (index + 1) * dimension),
    )
  } catch (error) {
    if (isScopeError(error)) throw error
    log.error(`${call} failed`, error)
    return null
  }
}

async function writeVectors(
  kind: VectorKind,
  mediaId: string,
  vectors: readonly Float32Array[],
  dimension: number,
  options: CaptionIdentity & { guard?: EditGuard },
): Promise<void> {
  // A file that is already there stays as it is; `readVectors` answers a count of 0 without
  // opening it.
  if (vectors.length === 0) return
  const { titled, plain, call } = VECTOR_NAMES[kind]
  const packed = new Float32Array(vectors.length * dimension)
  for (const [index, vector] of vectors.entries()) {
    // A shorter vector would leave zeros in its place, and a longer one would run into the next or
    // past the end. The file has no header that could show it later.
    if (vector.length !== dimension) {
      throw new Error(`${titled} dim mismatch at index ${index}: got ${vector.length}, expected ${dimension}`)
    }
    packed.set(vector, index * dimension)
  }
  try {
    const root = currentWorkspaceRoot()
    const path = captionFilePath(mediaId, options, VECTOR_FILES[kind])
    await writeWorkspaceFile(root, path, packed, workspaceFileScope(root, options.guard))
  } catch (error) {
    options.guard?.assertCurrent()
    if (isScopeError(error)) throw error
    log.error(`save${call}(${mediaId}) failed`, error)
    throw new Error(`Failed to save caption ${plain}: ${mediaId}`, { cause: error })
  }
}

/**
 * The one place for writing. `candidatePaths` must go on covering it, or saved files are no longer
 * found.
 */
function captionFilePath(mediaId: string, identity: CaptionIdentity, ...names: string[]): string[] {
  return identity.contentHash
    ? contentPath(identity.contentHash, identity.sampleIntervalSec, ...names)
    : mediaPath(mediaId, 'cache', 'captions', ...names)
}

/** With the content and interval, then with the content alone, then with the medium. */
function candidatePaths(mediaId: string, identity: CaptionIdentity, ...names: string[]): string[][] {
  // A hash with an interval gives three places, a hash alone two, and no hash one. An interval of
  // 0 still counts as given. The empty identity in the last entry forces the medium's own folder.
  const { contentHash, sampleIntervalSec } = identity
  return [
    ...(contentHash && sampleIntervalSec !== undefined
      ? [contentPath(contentHash, sampleIntervalSec, ...names)]
      : []),
    ...(contentHash ? [contentPath(contentHash, undefined, ...names)] : []),
    captionFilePath(mediaId, {}, ...names),
  ]
}

/**
 * A scope error says nothing about the record itself, so it must not pass for a missing one.
 */
function ignoreUnreadable(error: unknown): null {
  if (isScopeError(error)) throw error
  return null
}
