import { lookUp } from '@/base/known-entries'
import { newReason, TextError } from '@/base/text-error'
import { nullWhenMissing } from '@/storage/workspace/missing-files'
import { removeUnfinishedFile } from '@/storage/workspace/replace-file'
import { findFolder, makeFolder } from '@/storage/workspace/workspace-files'
import {
  MODEL_HUB_ORIGIN,
  modelFileAddress,
  PUBLISHED_MODELS,
  type PublishedModelId,
} from '../models/catalogue'
import { fetchModelFile } from '../models/fetch-model-file'

interface ModelRepoSpec {
  id: PublishedModelId
  /** On the hub. */
  repoId: string
  /** Inside the managed folder. */
  localDirName: string
  /**
   * Bare names: the repository may hold them at any depth, but they are stored side by side in
   * localDirName.
   */
  requiredFiles: readonly string[]
}

interface ModelStoreProgress {
  /**
   * A tree step comes before each listing, a download step before each fetched file, and reuse
   * alone when the set was complete. The file fields below are set for download steps only.
   */
  phase: 'tree' | 'download' | 'reuse'
  message: string
  repoId?: string
  fileName?: string
  /** From 1. */
  fileIndex?: number
  /**
   * Of the one repository, so the numbering restarts with the second.
   */
  fileCount?: number
  destinationPath?: string
}

interface DownloadRequest {
  onProgress?(progress: ModelStoreProgress): void
  /** Of all files together, those that were there included. */
  onBytes?(received: number, total: number): void
  /**
   * Also fetches files that are already stored, and skips the check for a complete set.
   */
  forceDownload?: boolean
  accessToken?: string
}

/**
 * Has to stay in lower case, because paths are lowered before they are compared with it.
 */
const MANAGED_SCHEME = 'managed://'
const DEFAULT_EXTERNAL_MODEL_KEY = 'browser-onnx-external'
const STORE_FOLDER = 'zedo-doduru-browser-model-store'

/** The voice model and its sound codec, file by file in the order of their download. */
export const MODEL_REPOS: readonly ModelRepoSpec[] = [
  {
    id: 'voice-clone',
    repoId: PUBLISHED_MODELS['voice-clone'].repository,
    localDirName: 'MOSS-TTS-Nano-100M-ONNX',
    requiredFiles: [
      'browser_poc_manifest.json',
      'tts_browser_onnx_meta.json',
      'tokenizer.model',
      'moss_tts_prefill.onnx',
      'moss_tts_decode_step.onnx',
      'moss_tts_local_decoder.onnx',
      'moss_tts_local_cached_step.onnx',
      'moss_tts_local_fixed_sampled_frame.onnx',
      'moss_tts_global_shared.data',
      'moss_tts_local_shared.data',
    ],
  },
  {
    id: 'voice-clone-codec',
    repoId: PUBLISHED_MODELS['voice-clone-codec'].repository,
    localDirName: 'MOSS-Audio-Tokenizer-Nano-ONNX',
    requiredFiles: [
      'codec_browser_onnx_meta.json',
      'moss_audio_tokenizer_encode.onnx',
      'moss_audio_tokenizer_encode.data',
      'moss_audio_tokenizer_decode_full.onnx',
      'moss_audio_tokenizer_decode_step.onnx',
      'moss_audio_tokenizer_decode_shared.data',
    ],
  },
]

/** Fetches what is missing of the models in the folder of a key. */
export async function ensureExternalBrowserOnnxModels(
  request: DownloadRequest & { key?: string } = {},
): Promise<{ key: string; label: string; managedPath: string; downloaded: boolean }> {
  const key = normalizeKey(request.key)
  // The folder exists from here on even if the download fails, so its presence does not show that
  // the models are complete.
  const folder = await makeFolder(await openStore(), [folderName(key)])
  const downloaded = request.forceDownload === true || !(await hasCompleteExternalModelSet(folder))
  // One counter serves both repositories, so the received bytes keep growing towards a common
  // total.
  const countBytes = byteCounter(request.onBytes)
  // One repository after the other; the first error ends the loop and leaves the finished files
  // for the next call.
  if (downloaded) for (const repo of MODEL_REPOS) await downloadRepoFiles(folder, repo, request, countBytes)
  else {
    const message = `Using existing browser-managed ONNX models for ${key}.`
    request.onProgress?.({ phase: 'reuse', message })
  }
  return { key, label: storageLabel(key), managedPath: createManagedModelPath(key), downloaded }
}

export function isManagedModelPath(path: string): boolean {
  return path.trim().toLowerCase().startsWith(MANAGED_SCHEME)
}

export function createManagedModelPath(key?: string): string {
  // Those that the platform leaves as they are count too.
  const encoded = encodeURIComponent(normalizeKey(key)).replace(
    /[!'()*]/g,
    (mark) => `%${mark.charCodeAt(0).toString(16).toUpperCase()}`,
  )
  return `${MANAGED_SCHEME}${encoded}`
}

export function parseManagedModelKey(path: string): string | null {
  return isManagedModelPath(path) ? decodeURIComponent(path.trim().slice(MANAGED_SCHEME.length)) : null
}

/**
 * True only when every required file of both repositories is there with content; a folder left by
 * a failed download does not suffice.
 */
export async function isModelStored(key: string): Promise<boolean> {
  const folder = await getStoredDirectoryHandle(key)
  return folder !== null && hasCompleteExternalModelSet(folder)
}

/** Null until something was stored under the key. */
export async function getStoredDirectoryHandle(key?: string): Promise<FileSystemDirectoryHandle | null> {
  return findFolder(await openStore(), [folderName(normalizeKey(key))])
}

export async function readTextFromManagedPath(managedPath: string, relativePath: string): Promise<string> {
  return (await readManagedFile(managedPath, relativePath)).text()
}

export async function readBufferFromManagedPath(
  managedPath: string,
  relativePath: string,
): Promise<ArrayBuffer> {
  return (await readManagedFile(managedPath, relativePath)).arrayBuffer()
}

/** Never climbs above the folder in which it is looked up. */
export function normalizeRelativePath(path: string): string {
  const parts: string[] = []
  for (const part of path.split(/[\\/]+/)) {
    // Popping an empty list does nothing, which is what keeps ../../a inside the folder: it ends
    // as plain a.
    if (part === '..') parts.pop()
    else if (part !== '' && part !== '.') parts.push(part)
  }
  return parts.join('/')
}

function normalizeKey(key: string | undefined): string {
  // A key of nothing but spaces is empty after trimming and also falls back to the default.
  return key?.trim() || DEFAULT_EXTERNAL_MODEL_KEY
}

/**
 * The key "a test!" gets the folder a_test_, and a run of replaced characters shrinks to one
 * underscore, so "a !b" gives a_b.
 */
function folderName(key: string): string {
  return key.replace(/[^A-Za-z0-9._-]/g, '_').replace(/_+/g, '_')
}

function storageLabel(key: string): string {
  return `browser-managed:${key}`
}

async function openStore(): Promise<FileSystemDirectoryHandle> {
  const storage = globalThis.navigator?.storage
  if (!storage?.getDirectory) {
    throw new Error('Browser-managed storage is not available in this browser context.')
  }
  // Asks the browser not to clear the storage when space runs low. A refusal or an error changes
  // nothing for the caller, as the store works without it.
  await storage.persist?.().catch(() => false)
  return makeFolder(await storage.getDirectory(), [STORE_FOLDER])
}

async function readManagedFile(managedPath: string, relativePath: string): Promise<File> {
  const key = parseManagedModelKey(managedPath)
  if (key === null) throw new Error(`Unsupported managed model path: ${managedPath}`)
  const root = await getStoredDirectoryHandle(key)
  if (!root) throw new Error('Browser-managed ONNX model storage is not initialized yet.')
  const path = normalizeRelativePath(relativePath).split('/')
  const fileName = path.pop()
  // Splitting an empty path still gives one empty name, so paths such as ./ or a/.. end here.
  if (!fileName) throw new Error('Relative file path is empty.')
  let folder = root
  // Opened without the create option, so reading from a folder that is not there rejects instead
  // of making it.
  for (const name of path) folder = await folder.getDirectoryHandle(name)
  return (await folder.getFileHandle(fileName)).getFile()
}

async function hasCompleteExternalModelSet(root: FileSystemDirectoryHandle): Promise<boolean> {
  for (const { localDirName, requiredFiles } of MODEL_REPOS) {
    const folder = await findFolder(root, [localDirName])
    // Stops at the first gap; a missing subfolder counts as missing all of its files.
    for (const name of requiredFiles) if (!folder || !(await isStored(folder, name))) return false
  }
  return true
}

/** A download that the end of the page cut off leaves an empty file. */
async function isStored(folder: FileSystemDirectoryHandle, name: string): Promise<boolean> {
  const handle = await nullWhenMissing(folder.getFileHandle(name))
  // The size comes from the file itself, since a handle says only that the name exists.
  return handle !== null && (await handle.getFile()).size > 0
}

async function downloadRepoFiles(
  root: FileSystemDirectoryHandle,
  { id, repoId, localDirName, requiredFiles }: ModelRepoSpec,
  { onProgress, accessToken = '', forceDownload = false }: DownloadRequest,
  countBytes: (count: number) => void,
): Promise<void> {
  onProgress?.({ phase: 'tree', repoId, message: `Scanning ${repoId}...` })
  const model = PUBLISHED_MODELS[id]
  // Throws if a required file is not listed, before any file of this repository is fetched or its
  // subfolder is made.
  const paths = buildRemotePathMap(await fetchRepoTree(model, accessToken), requiredFiles, repoId)
  const folder = await makeFolder(root, [localDirName])
  const fileCount = requiredFiles.length
  for (const [index, fileName] of requiredFiles.entries()) {
    if (!forceDownload && (await isStored(folder, fileName))) {
      // Counts the listed size, because the total is the sum of the same listed sizes. A file
      // without an entry adds nothing to either.
      countBytes(model.files[fileName]?.bytes ?? 0)
      continue
    }
    const fileIndex = index + 1
    onProgress?.({
      phase: 'download',
      repoId,
      fileName,
      fileIndex,
      fileCount,
      destinationPath: `${localDirName}/${fileName}`,
      message: `Downloading ${fileName} (${fileIndex}/${fileCount})...`,
    })
    // Each part is encoded by itself to keep the slashes between them: "deep in/tokenizer.model"
    // becomes deep%20in/tokenizer.model.
    const path = normalizeRelativePath(lookUp(paths, fileName)).split('/').map(encodeURIComponent).join('/')
    const address = `${modelFileAddress(model, path)}?download=1`
    const response = await fetchFromHub(address, accessToken)
    if (!response.ok) {
      throw new Error(`Failed to download ${fileName} from ${repoId} (status=${response.status}).`)
    }
    await writeResponseToFile(folder, fileName, response, countBytes)
  }
}

async function fetchRepoTree(
  { repository: repoId, revision }: (typeof PUBLISHED_MODELS)[PublishedModelId],
  accessToken: string,
): Promise<{ path?: string; type?: string }[]> {
  // Asks for the listing of a given revision, with recursive=1 so that files inside subfolders
  // appear too.
  const response = await fetchFromHub(
    `${MODEL_HUB_ORIGIN}/api/models/${repoId}/tree/${revision}?recursive=1`,
    accessToken,
  )
  if (!response.ok) {
    throw new Error(`Failed to fetch Hugging Face repo tree for ${repoId} (status=${response.status}).`)
  }
  // A body that is not JSON becomes null and so ends in the same error as JSON that is not a list.
  const rows: unknown = await response.json().catch(() => null)
  if (!Array.isArray(rows)) throw new Error(`Unexpected Hugging Face repo tree response for ${repoId}.`)
  return rows
}

/** Where each file lies in the repository: the shortest path that ends in its name. */
function buildRemotePathMap(
  rows: readonly { path?: string; type?: string }[],
  requiredFiles: readonly string[],
  repoId: string,
): Map<string, string> {
  const paths = new Map<string, string>()
  for (const { path, type } of rows) {
    if (!path || type?.toLowerCase() === 'directory') continue
    // Without a slash lastIndexOf gives -1, so the name starts at 0 and is the whole path.
    const name = path.slice(path.lastIndexOf('/') + 1)
    const known = paths.get(name)
    // With onnx/a.data and old/onnx/a.data listed in any order, onnx/a.data is kept. Between paths
    // of equal length the earlier row stays.
    if (known === undefined || path.length < known.length) paths.set(name, path)
  }
  const missing = requiredFiles.find((name) => !paths.has(name))
  if (missing) throw new Error(`Required file ${missing} was not found in Hugging Face repo ${repoId}.`)
  return paths
}

/** Past the request cache, which would keep the same bytes a second time. */
function fetchFromHub(address: string, accessToken: string): Promise<Response> {
  // A blank token sends no Authorization header at all, rather than an empty Bearer value.
  const token = accessToken.trim()
  const headers: HeadersInit = token ? { Authorization: `Bearer ${token}` } : {}
  return fetchModelFile(address, { cache: 'no-store', credentials: 'omit', headers })
}

/** Piece by piece; the file takes the new content at the end, or keeps what it had. */
async function writeResponseToFile(
  folder: FileSystemDirectoryHandle,
  fileName: string,
  response: Response,
  countBytes: (count: number) => void,
): Promise<void> {
  // Passes each piece on unchanged and counts it on the way, so progress moves within a large file
  // and not only between files.
  const counted = new TransformStream<Uint8Array<ArrayBuffer>, Uint8Array<ArrayBuffer>>({
    transform(piece, controller) {
      countBytes(piece.byteLength)
      controller.enqueue(piece)
    },
  })
  // Has to be asked before the file is created below, after which every name would look as if it
  // had been there. The answer decides whether a failure may remove the file.
  const isNew = (await nullWhenMissing(folder.getFileHandle(fileName))) === null
  try {
    const file = await folder.getFileHandle(fileName, { create: true })
    // The writable collects the content apart from the file; pipeTo closes it at the end, which
    // puts the content in place, and aborts it on an error. A response without a body writes an
    // empty file, which isStored later treats as missing.
    await (response.body ?? new Blob().stream()).pipeThrough(counted).pipeTo(await file.createWritable())
  } catch (error) {
    // An earlier file under this name is left alone. A failed removal is ignored, so that the
    // caller gets the error that stopped the download.
    if (isNew) await removeUnfinishedFile(folder, fileName).catch(() => {})
    // Full storage gets a reason of its own; other errors pass through unchanged.
    if ((error as Error).name === 'QuotaExceededError') throw new TextError(newReason('errors.modelSpace'))
    throw error
  }
}

/** Tells of each hundredth, and of the end. */
function byteCounter(report?: DownloadRequest['onBytes']): (count: number) => void {
  // Takes in the files of both repositories, whether they are stored already or not.
  const files = MODEL_REPOS.flatMap(({ id }) => Object.values(PUBLISHED_MODELS[id].files))
  const total = files.reduce((sum, { bytes }) => sum + bytes, 0)
  let received = 0
  let told = 0
  return (count) => {
    received += count
    // With a total of 1000 and pieces of 4 bytes, 4 and 8 stay silent, 12 is reported, and the
    // next report comes at 24. Once the total is reached every call reports, so the last step is
    // not lost when it is smaller than a hundredth.
    if (received < total && received - told < total / 100) return
    told = received
    report?.(received, total)
  }
}
