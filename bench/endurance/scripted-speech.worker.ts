/*
 * Runs the app's own Recognizer in a worker, with a loudness test in place of a model: requests go
 * in through `take`, and answers are posted back.
 */
import { workerScope } from '@/base/worker-scope'
import { Recognizer } from '@/local-ai/speech/recognizer'
import type { RecognizerRequest } from '@/local-ai/speech/recognizer-messages'
import type { WordChunk } from '@/local-ai/speech/word-times'

const SAMPLE_RATE = 16_000
const WORD_SECONDS = 0.4

/** Hears a word wherever it isn't quiet, as fast as the sound arrives. */
async function hear(samples: Float32Array): Promise<WordChunk[]> {
  const words: WordChunk[] = []
  const length = WORD_SECONDS * SAMPLE_RATE
  // Steps through windows of 6400 samples (0.4 × 16,000) and skips a shorter rest. Times count
  // from the start of the samples given.
  for (let at = 0; at + length <= samples.length; at += length) {
    const isLoud = samples.subarray(at, at + length).some((sample) => Math.abs(sample) > 0.05)
    const start = at / SAMPLE_RATE
    if (isLoud) words.push({ text: ` word${words.length}`, timestamp: [start, start + WORD_SECONDS] })
  }
  return words
}

const recognizer = new Recognizer(
  async () => ({ hear }),
  (answer) => workerScope.postMessage(answer),
)

workerScope.addEventListener('message', ({ data }: MessageEvent<RecognizerRequest>) => {
  void recognizer.take(data)
})
