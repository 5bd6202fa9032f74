/*
 * Answers requests for sentence vectors in a worker: the loaded model embeds the texts, and one
 * answer carries all their vectors.
 */
import { answerWithModel } from '../models/answer-with-model'
import type { SentenceRequest, VectorsAnswer } from './embeddings'
import { loadSentenceModel, type SentenceModel } from './sentence-model'

answerWithModel<SentenceModel, SentenceRequest, VectorsAnswer>(
  'SentenceEmbeddings',
  loadSentenceModel,
  async (embed, { texts }) => ({ type: 'vectors', vectors: await embed(texts) }),
)
