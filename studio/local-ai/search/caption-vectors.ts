/*
 * Keeps the vectors and palettes of descriptions in memory for searching, and makes the vectors
 * that are missing. Hydrating fills the shared maps from the captions and from storage, and notes
 * in `mediaLackingVectors` which media still need a run of the text or the picture model. Those
 * later runs read the captions, embed them, check that the descriptions are still the same, store
 * the vectors and only then enter them in the maps. Fresh descriptions take another way:
 * `embedCaptions` stores their vectors under the caller's guard and returns the model fields
 * without touching the maps.
 */
import type { EditGuard } from '@/base/abort-guard'
import { createLogger } from '@/base/logger'
import { updateMediaCaptions } from '@/storage/library/media-captions'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { getMediaMetadataById } from '@/storage/library/media-lookup'
import type { PaletteColor } from '@/storage/library/scene-search'
import type { CaptionIdentity, MediaCaption, MediaMetadata, VisualCaptions } from '@/storage/records'
import { isScopeError } from '@/storage/session'
import { readAiOutput } from '@/storage/workspace/ai-outputs'
import {
  captionIdentityOf,
  getCaptionEmbeddings,
  getCaptionImageEmbeddings,
  readCaptionThumbnail,
  saveCaptionEmbeddings,
  saveCaptionImageEmbeddings,
} from '@/storage/workspace/visual-captions'
import { PUBLISHED_MODELS } from '../models/catalogue'
import { embedPictures, embedSentences, IMAGE_DIMENSION, TEXT_DIMENSION } from './embeddings'

type VectorModels = Pick<
  VisualCaptions,
  'embeddingModel' | 'embeddingDim' | 'imageEmbeddingModel' | 'imageEmbeddingDim'
>

/**
 * These fields are stored with the captions and compared on loading, so a change of model or size
 * makes stored vectors count as missing.
 */
const TEXT_MODEL = { embeddingModel: PUBLISHED_MODELS.minilm.repository, embeddingDim: TEXT_DIMENSION }
const IMAGE_MODEL = {
  imageEmbeddingModel: PUBLISHED_MODELS.clip.repository,
  imageEmbeddingDim: IMAGE_DIMENSION,
}

const log = createLogger('CaptionVectors')

/** What is known of the descriptions on this page, by `captionKey`. */
export const captionVectors = {
  text: new Map<string, Float32Array>(),
  image: new Map<string, Float32Array>(),
  palettes: new Map<string, readonly PaletteColor[]>(),
}
/** Media whose descriptions still need vectors. */
export const mediaLackingVectors = { text: new Set<string>(), image: new Set<string>() }

/**
 * Runs under way, by medium. Each kind has its own map, so a text run and a picture run of one
 * medium can overlap.
 */
const hydrations = new Map<string, Promise<void>>()
const textRuns = new Map<string, Promise<void>>()
const pictureRuns = new Map<string, Promise<void>>()

export function captionKey(mediaId: string, index: number): string {
  return `${mediaId}:visual:${index}`
}

/** Its descriptions are new ones. */
export function forgetCaptionVectors(mediaId: string): void {
  // Cutting off the 0 leaves `m1:visual:`, which matches `m1:visual:12` but not `m10:visual:0`.
  const prefix = captionKey(mediaId, 0).slice(0, -1)
  for (const kept of Object.values(captionVectors)) {
    for (const key of [...kept.keys()]) if (key.startsWith(prefix)) kept.delete(key)
  }
  mediaLackingVectors.text.delete(mediaId)
  mediaLackingVectors.image.delete(mediaId)
}

/** Takes in what is stored, and notes what is not. */
export function hydrateCaptionVectors(mediaId: string): Promise<void> {
  return joinRun(hydrations, mediaId, async () => {
    const media = getMediaMetadataById(mediaId)
    if (!media?.aiCaptions?.length) return
    try {
      // Called even when the vectors are in memory already, because it also takes in the palettes.
      const hasText = adoptInlineCaptionVectors(media)
      // The first description stands for all, since `enterVectors` fills a medium from index 0 on.
      const hasImages = captionVectors.image.has(captionKey(mediaId, 0))
      const stored =
        hasText && hasImages ? null : await loadStoredCaptionVectors(mediaId, media.aiCaptions.length)
      noteLacking('text', mediaId, !hasText && !stored?.hasText)
      noteLacking('image', mediaId, !hasImages && !stored?.hasImages)
    } catch (error) {
      log.warn('Embedding hydrate failed', { mediaId, error })
      // After a failure both kinds count as lacking, even if inline vectors were adopted, so a
      // later run can make them.
      noteLacking('text', mediaId, true)
      noteLacking('image', mediaId, true)
    }
  })
}

/** Makes the vectors that let words find the descriptions of a medium. */
export function embedCaptionTexts(mediaId: string): Promise<void> {
  return joinRun(textRuns, mediaId, async () => {
    const captions = getMediaMetadataById(mediaId)?.aiCaptions
    if (!captions?.length) return
    const vectors = await embedSentences(captions.map(searchTextOf))
    // The model took its time, so the captions are compared with those that were embedded before
    // anything is written.
    const described = stillDescribed(mediaId, captions)
    if (!described) return
    const identity = await captionIdentityOf(mediaId)
    // The order matters: vectors first, then the captions that name their model, then memory. If a
    // write fails, the medium is still marked as lacking.
    await saveCaptionEmbeddings(mediaId, vectors, TEXT_DIMENSION, identity)
    await updateMediaCaptions(mediaId, described, { ...identity, ...TEXT_MODEL })
    enterVectors('text', mediaId, vectors)
  })
}

/** Makes the vectors that let words find the pictures of a medium. Waits for a later run while a thumbnail is missing. */
export function embedCaptionThumbnails(mediaId: string): Promise<void> {
  return joinRun(pictureRuns, mediaId, async () => {
    const captions = getMediaMetadataById(mediaId)?.aiCaptions
    if (!captions?.length || isBeingAnalyzed(mediaId)) return
    const pictures = await Promise.all(
      captions.map(({ thumbRelPath }) => thumbRelPath && readCaptionThumbnail(mediaId, thumbRelPath)),
    )
    // A caption without a path yields no Blob either. One gap stops the run, because vectors are
    // matched to descriptions by position alone.
    if (!pictures.every((picture) => picture instanceof Blob)) return
    const vectors = await embedPictures(pictures)
    // With a vector too few, those after the gap would belong to the wrong descriptions.
    if (vectors.length !== pictures.length) {
      throw new Error(`CLIP returned ${vectors.length} vectors for ${pictures.length} thumbnails`)
    }
    const described = stillDescribed(mediaId, captions)
    if (!described) return
    const identity = await captionIdentityOf(mediaId)
    await saveCaptionImageEmbeddings(mediaId, vectors, IMAGE_DIMENSION, identity)
    await updateMediaCaptions(mediaId, described, { ...identity, ...IMAGE_MODEL })
    enterVectors('image', mediaId, vectors)
  })
}

/** For new descriptions. A search can do without; what fails is made up for later. */
export async function embedCaptions(
  mediaId: string,
  { texts, pictures }: { texts: readonly string[]; pictures: readonly Blob[] },
  identity: CaptionIdentity,
  guard: EditGuard,
): Promise<VectorModels> {
  const options = { ...identity, guard }
  // Gives back the model fields only when the vectors were stored. If the text works and the
  // pictures fail, the result holds `embeddingModel` and `embeddingDim` alone.
  const attempt = async (kind: string, models: VectorModels, work: () => Promise<void>) => {
    try {
      await work()
      return models
    } catch (error) {
      // An outdated edit or a scope error ends the whole call; other failures cost just this kind
      // of vector.
      guard.assertCurrent()
      if (isScopeError(error)) throw error
      log.warn(`New descriptions are without ${kind} vectors`, { mediaId, error })
      return {}
    }
  }
  // The text attempt is awaited before the picture attempt starts, so the two models do not run at
  // once here.
  return {
    ...(await attempt('text', TEXT_MODEL, async () => {
      const vectors = await embedSentences(texts, guard.signal)
      await saveCaptionEmbeddings(mediaId, vectors, TEXT_DIMENSION, options)
    })),
    ...(await attempt('picture', IMAGE_MODEL, async () => {
      const vectors = await embedPictures(pictures, guard.signal)
      await saveCaptionImageEmbeddings(mediaId, vectors, IMAGE_DIMENSION, options)
    })),
  }
}

export function isBeingAnalyzed(mediaId: string): boolean {
  // Reads the store at each call, so code that awaits something has to ask again afterwards.
  return MediaLibraryStore.getState().taggingMediaIds.has(mediaId)
}

/** Answers whether a description brought its own text vector. */
function adoptInlineCaptionVectors({ id, aiCaptions = [] }: MediaMetadata): boolean {
  let hasText = false
  for (const [index, { embedding, palette }] of aiCaptions.entries()) {
    const key = captionKey(id, index)
    if (palette?.length) {
      captionVectors.palettes.set(
        key,
        palette.map(({ l, a, b, weight }) => ({ l, a, b, weight })),
      )
    }
    // Vectors of another length cannot be compared with those of the text model. The palette above
    // is kept regardless.
    if (embedding?.length !== TEXT_DIMENSION) continue
    captionVectors.text.set(key, Float32Array.from(embedding))
    hasText = true
  }
  // One fitting inline vector is enough for true, as is a first vector entered earlier.
  return hasText || captionVectors.text.has(captionKey(id, 0))
}

async function loadStoredCaptionVectors(
  mediaId: string,
  count: number,
): Promise<{ hasText: boolean; hasImages: boolean }> {
  const data = (await readAiOutput<VisualCaptions>(mediaId, 'captions'))?.data
  if (!data) return { hasText: false, hasImages: false }
  const { contentHash, sampleIntervalSec } = data
  const identity = contentHash ? { contentHash, sampleIntervalSec } : {}
  // Length alone would not do: two models can both give 384 values that mean different things.
  const fits = (model: VectorModels) =>
    Object.entries(model).every(([field, value]) => data[field as keyof VectorModels] === value)
  // Null, for a model that does not fit or vectors that were not found, makes the caller note the
  // medium as lacking.
  const [text, images] = await Promise.all([
    fits(TEXT_MODEL) ? getCaptionEmbeddings(mediaId, TEXT_DIMENSION, count, identity) : null,
    fits(IMAGE_MODEL) ? getCaptionImageEmbeddings(mediaId, IMAGE_DIMENSION, count, identity) : null,
  ])
  if (text) enterVectors('text', mediaId, text)
  if (images) enterVectors('image', mediaId, images)
  return { hasText: text !== null, hasImages: images !== null }
}

function enterVectors(kind: 'text' | 'image', mediaId: string, vectors: readonly Float32Array[]): void {
  for (const [index, vector] of vectors.entries()) {
    // The position in the list becomes the index in the key, so vectors must come in the order of
    // the captions.
    captionVectors[kind].set(captionKey(mediaId, index), vector)
  }
  noteLacking(kind, mediaId, false)
}

function noteLacking(kind: 'text' | 'image', mediaId: string, isLacking: boolean): void {
  if (isLacking) mediaLackingVectors[kind].add(mediaId)
  else mediaLackingVectors[kind].delete(mediaId)
}

/** The descriptions as they stand now, unless they are others than those that got vectors. */
function stillDescribed(mediaId: string, captions: readonly MediaCaption[]): MediaCaption[] | null {
  const now = getMediaMetadataById(mediaId)?.aiCaptions
  // Compares texts, not arrays, because each recorded thumbnail replaces the array. Returning the
  // current one keeps paths that arrived during the run.
  const isSame =
    now?.length === captions.length && now.every(({ text }, index) => text === captions[index]!.text)
  return isSame && !isBeingAnalyzed(mediaId) ? now : null
}

/** What was described before, without what was said. */
function searchTextOf({ text, sceneData }: MediaCaption): string {
  const { shotType, timeOfDay, weather } = sceneData ?? {}
  // Empty parts drop out: the text "A dog runs" with only the weather "rain" becomes two lines, "A
  // dog runs" and "rain".
  return [text, shotType, timeOfDay, weather].filter(Boolean).join('\n')
}

function joinRun(
  runs: Map<string, Promise<void>>,
  mediaId: string,
  work: () => Promise<void>,
): Promise<void> {
  // A second caller gets the promise of the run under way, and its own `work` is not started.
  const running = runs.get(mediaId)
  if (running) return running
  // The entry goes after failures too, so the next call tries again. The callback runs later than
  // the `set` below, even if the work ends at once.
  const run = work().finally(() => runs.delete(mediaId))
  runs.set(mediaId, run)
  return run
}
