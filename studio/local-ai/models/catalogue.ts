import type { HubModel, LocalModelEntry, LocalModelFile, LocalModelId } from '../records'
import published from './published-models.json'

export const MODEL_HUB_ORIGIN = (import.meta.env?.VITE_MODEL_HUB_ORIGIN || 'https://huggingface.co').replace(
  /\/+$/,
  '',
)

interface PublishedModel {
  repository: string
  revision: string
  /** By their paths; a digest is empty until `npm run pin-models` has read it. */
  files: Record<string, Omit<LocalModelFile, 'path'>>
}

export type PublishedModelId = keyof typeof published

/** All that is downloaded. */
export const PUBLISHED_MODELS: Record<PublishedModelId, PublishedModel> = published

/** With which weights `lfm` looks at pictures: 16 bits are better, but not every list knows their digests. */
export const PICTURE_WEIGHTS = published.lfm.files['onnx/vision_encoder_fp16.onnx'].sha256 ? 'fp16' : 'q4'

/** `scripts/convert-segmentation-model.py` fills it; no hub has the model in these parts. */
export const SEGMENTATION_FOLDER = new URL(
  import.meta.env?.VITE_SEGMENTATION_MODEL ||
    `${import.meta.env?.BASE_URL ?? '/'}models/sam2.1-tiny-512-fp16/`,
  globalThis.location?.href ?? MODEL_HUB_ORIGIN,
).href

/** The models that describe and find footage, in the order in which they are downloaded. */
export const LOCAL_MODEL_BY_ID: Readonly<Record<LocalModelId, LocalModelEntry>> = {
  lfm: localModel('lfm', 'Video understanding', 'Descriptions of sampled frames'),
  clip: localModel('clip', 'Visual search', 'Find related footage'),
  minilm: localModel('minilm', 'Text search', 'Find related descriptions'),
}

export const LOCAL_MODELS: readonly LocalModelEntry[] = Object.values(LOCAL_MODEL_BY_ID)

/** Without digests nobody could tell whether a download is what was published: such a model stays off. */
export function hasModelDigests(id: PublishedModelId): boolean {
  const files = downloadedFiles(id)
  return files.length > 0 && files.every(({ sha256 }) => sha256)
}

/** What is downloaded of a model. */
export function hubModel(id: PublishedModelId): HubModel {
  const { repository, revision } = PUBLISHED_MODELS[id]
  return { repository, revision, files: downloadedFiles(id) }
}

export function modelSize({ files }: HubModel): number {
  return files.reduce((sum, { bytes }) => sum + bytes, 0)
}

/** Where the hub serves a file; it also keys the file on this device. */
export function modelFileAddress(
  { repository, revision }: Pick<HubModel, 'repository' | 'revision'>,
  path: string,
): string {
  return `${MODEL_HUB_ORIGIN}/${repository}/resolve/${revision}/${path}`
}

/**
 * What an address of the hub must answer, also at the moving head of a repository: undefined while that is not known, null
 * for what is no part of a model.
 */
export function publishedFile(address: string): Omit<LocalModelFile, 'path'> | null | undefined {
  for (const [id, model] of Object.entries(PUBLISHED_MODELS)) {
    const folder = id === 'segmentation' ? SEGMENTATION_FOLDER : modelFileAddress(model, '')
    const files = new Map(Object.entries(model.files))
    const pinned = address.replace('/resolve/main/', `/resolve/${model.revision}/`)
    if (!pinned.startsWith(folder) || files.size === 0) continue
    const [path = ''] = pinned.slice(folder.length).split('?')
    return files.get(decodeURIComponent(path)) ?? null
  }
  return undefined
}

function localModel(id: LocalModelId, label: string, purpose: string): LocalModelEntry {
  return { id, label, purpose, ...hubModel(id) }
}

function downloadedFiles(id: PublishedModelId): LocalModelFile[] {
  const files = Object.entries(PUBLISHED_MODELS[id].files).map(([path, file]) => ({ path, ...file }))
  const unused = `onnx/vision_encoder_${PICTURE_WEIGHTS === 'fp16' ? 'q4' : 'fp16'}.`
  return id === 'lfm' ? files.filter(({ path }) => !path.startsWith(unused)) : files
}
