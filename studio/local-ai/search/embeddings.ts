/*
 * Turns texts and pictures into vectors by asking two model workers, one for sentences and one for
 * CLIP. Every request goes through `embed`, which first gets the worker ready and then sends the
 * request and picks the vectors out of the answer. A query can go to both models, as its words are
 * compared with descriptions in one space and with pictures in the other.
 */
import { reasonOf } from '@/base/text-error'
import type { QueryVectors } from '@/executor/core/ports'
import { ModelWorker } from '../models/model-worker'
import { askModel, type LoadedAnswer, type LoadRequest, prepareWorker } from '../models/prepare-worker'
import { isLocalModelReady, LocalModelSetupStore, probeLocalModels } from '../models/setup'

export type SentenceRequest = { type: 'embed'; texts: readonly string[] }

/**
 * The `type` tells the worker which half of the model to use.
 */
export type ClipRequest =
  { type: 'embed-images'; pictures: readonly Blob[] } | { type: 'embed-text'; texts: readonly string[] }

export interface VectorsAnswer {
  type: 'vectors'
  vectors: Float32Array[]
}

type VectorWorker<Request> = ModelWorker<Request | LoadRequest, VectorsAnswer | LoadedAnswer>

/** How many values the vectors of the two models have. */
export const TEXT_DIMENSION = 384
/**
 * Holds for CLIP's text vectors too, since they are compared with those of pictures.
 */
export const IMAGE_DIMENSION = 512

/**
 * Two minutes, handed to `prepareWorker` along with the reason to give for a stall.
 */
const LOAD_STALL_MS = 120_000
/**
 * Stands in where the caller gives no signal; nothing keeps its controller, so it cannot be
 * aborted.
 */
const NEVER = new AbortController().signal

const sentences: VectorWorker<SentenceRequest> = new ModelWorker(
  {
    id: 'embeddings:minilm',
    feature: 'embeddings',
    featureLabel: 'Text search',
    modelKey: 'minilm',
    modelLabel: 'MiniLM',
  },
  () => new Worker(new URL('./sentences.worker.ts', import.meta.url), { type: 'module' }),
)
const clip: VectorWorker<ClipRequest> = new ModelWorker(
  {
    id: 'embeddings:clip',
    feature: 'embeddings',
    featureLabel: 'Visual search',
    modelKey: 'clip',
    modelLabel: 'CLIP',
  },
  () => new Worker(new URL('./clip.worker.ts', import.meta.url), { type: 'module' }),
)

/** What a search is compared with; null for words alone and while neither model is on the device. */
export async function queryEmbeddings(
  mode: 'auto' | 'keyword',
  query: string,
  signal: AbortSignal = NEVER,
): Promise<QueryVectors | null> {
  if (mode === 'keyword') return null
  const { phase } = LocalModelSetupStore.getState()
  // A phase of ready or downloading is taken as known; in any other the device is probed before
  // asking which models are there.
  if (phase !== 'ready' && phase !== 'downloading') await probeLocalModels()
  // The probe takes no signal, so an abort during it is noticed here, before a model is loaded.
  signal.throwIfAborted()
  const texts = [query]
  // A model that is not ready gives an empty list, and the defaults step in: an empty text vector,
  // or null for the image.
  const [[text = new Float32Array()], [image = null]] = await Promise.all([
    isLocalModelReady('minilm') ? embedSentences(texts, signal) : [],
    isLocalModelReady('clip')
      ? embed(clip, { type: 'embed-text', texts }, signal, 'CLIP worker init timed out')
      : [],
  ])
  // With CLIP alone the result has an empty `text` beside the image vector, so readers must check
  // its length.
  return text.length > 0 || image ? { text, image } : null
}

/** For texts that are compared with texts. */
export async function embedSentences(
  texts: readonly string[],
  signal: AbortSignal = NEVER,
): Promise<Float32Array[]> {
  // Nothing to embed, so no model is loaded for it.
  if (texts.length === 0) return []
  return embed(sentences, { type: 'embed', texts }, signal, 'Embeddings worker init timed out')
}

/** For pictures that are compared with texts. */
export async function embedPictures(
  pictures: readonly Blob[],
  signal: AbortSignal = NEVER,
): Promise<Float32Array[]> {
  if (pictures.length === 0) return []
  return embed(clip, { type: 'embed-images', pictures }, signal, 'CLIP worker init timed out')
}

async function embed<Request>(
  worker: VectorWorker<Request>,
  request: Request,
  signal: AbortSignal,
  stalledMessage: string,
): Promise<Float32Array[]> {
  await prepareWorker(worker, signal, {
    afterMs: LOAD_STALL_MS,
    ...reasonOf(stalledMessage, 'errors.modelStalled'),
  })
  // An answer of another type gives undefined, since it carries no vectors.
  const read = (answer: VectorsAnswer | LoadedAnswer) =>
    answer.type === 'vectors' ? answer.vectors : undefined
  return askModel(worker, request, signal, read)
}
