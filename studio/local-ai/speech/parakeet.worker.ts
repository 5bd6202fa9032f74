/*
 * Ties a Recognizer that loads Parakeet to the worker's messages: requests go to take, and answers
 * are posted back.
 */
import { workerScope } from '@/base/worker-scope'
import { loadParakeet } from './parakeet-model'
import { Recognizer } from './recognizer'
import type { RecognizerRequest } from './recognizer-messages'

const recognizer = new Recognizer(loadParakeet, (answer) => workerScope.postMessage(answer))

workerScope.addEventListener('message', ({ data }: MessageEvent<RecognizerRequest>) => {
  void recognizer.take(data)
})
