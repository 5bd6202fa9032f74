/*
 * Runs the Whisper recognizer in a worker: requests go to one `Recognizer`, whose answers are
 * posted back to the page.
 */
import { workerScope } from '@/base/worker-scope'
import { Recognizer } from './recognizer'
import type { RecognizerRequest } from './recognizer-messages'
import { loadWhisper } from './whisper-model'

const recognizer = new Recognizer(loadWhisper, (answer) => workerScope.postMessage(answer))

workerScope.addEventListener('message', ({ data }: MessageEvent<RecognizerRequest>) => {
  void recognizer.take(data)
})
