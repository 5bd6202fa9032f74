import { createLogger } from '@/base/logger'
import { answerWithModel } from '../models/answer-with-model'
import type { SceneAnswer, SceneRequest } from './describe-frame'
import { readSceneAnswer } from './scene-answer'
import { loadSceneModel, type SceneModel } from './scene-model'

const log = createLogger('SceneDescriptions')

answerWithModel<SceneModel, SceneRequest, SceneAnswer>(
  'SceneDescriptions',
  (post) =>
    loadSceneModel(post).catch((error) => {
      log.warn('Local visual runtime failed to load', error)
      throw new Error(
        'Local AI could not start. Restart the app and try again. Your imported footage is safe.',
      )
    }),
  async (describe, { picture }) => ({ type: 'caption', ...readSceneAnswer(await describe(picture)) }),
)
