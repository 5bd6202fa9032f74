/*
 * Runs CLIP in a worker: `loadClip` supplies the model, and each request is answered with vectors
 * from its picture or its text half.
 */
import { answerWithModel } from '../models/answer-with-model'
import { type ClipModel, loadClip } from './clip-model'
import type { ClipRequest, VectorsAnswer } from './embeddings'

answerWithModel<ClipModel, ClipRequest, VectorsAnswer>('ClipEmbeddings', loadClip, async (clip, request) => ({
  type: 'vectors',
  vectors:
    request.type === 'embed-images'
      ? await clip.embedPictures(request.pictures)
      : await clip.embedTexts(request.texts),
}))
