/*
 * Serves picture requests in a worker: the loaded scene model describes the picture, and its text
 * is read into a caption, with scene data where fields were found. A failed load is logged with
 * its cause and rethrown as a general reason.
 */
import { createLogger } from '@/base/logger'
import { newReason, TextError } from '@/base/text-error'
import { answerWithModel } from '../models/answer-with-model'
import type { SceneAnswer, SceneRequest } from './describe-frame'
import { readSceneAnswer } from './scene-answer'
import { loadSceneModel, type PictureDescriber } from './scene-model'

const log = createLogger('SceneDescriptions')

answerWithModel<PictureDescriber, SceneRequest, SceneAnswer>(
  'SceneDescriptions',
  (post) =>
    loadSceneModel(post).catch((error) => {
      log.warn('Local visual runtime failed to load', error)
      throw new TextError(newReason('errors.analysisStart'))
    }),
  async (describe, { picture }) => ({ type: 'caption', ...readSceneAnswer(await describe(picture)) }),
)
