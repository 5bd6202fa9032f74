/*
 * Answers speech requests in a worker. Each request passes through `inTurn`, gets the model and
 * the voice style, and has its text cut into chunks that are spoken one after another and joined
 * into a single WAV file. Progress goes out through the same `answer` callback as the result.
 */
import { createTurns } from '@/base/turns'
import { answerRequests } from '@/storage/workers/answer-requests'
import { loadOnce } from '../models/load-once'
import type { ModelLoadReport } from '../models/model-worker'
import { chunkSpeechText } from './speech-chunks'
import { SpeechModel } from './speech-model'
import { encodeWavPcm16 } from './speech-wav'
import type { SynthesisAnswer, SynthesisRequest } from './synthesis-messages'

type Answer = SynthesisAnswer | ModelLoadReport

/** Seconds of silence between two pieces. */
const PAUSE_SECONDS = 0.3

const loadModel = loadOnce(load)
const inTurn = createTurns()

answerRequests<SynthesisRequest, Answer>('SynthesisWorker', (request, task) =>
  inTurn(async () => {
    // A request may have been dropped while it waited, so this is asked when its turn comes.
    if (task.isWanted()) await speak(request, task)
  }),
)

async function speak(
  { text, voice, language, durationFactor }: SynthesisRequest,
  task: { isWanted(): boolean; answer(answer: Answer): void },
): Promise<void> {
  const model = await loadModel(task.answer)
  task.answer({ type: 'stage', stage: 'voice' })
  const style = await model.loadVoiceStyle(voice)
  const chunks = chunkSpeechText(text, language)
  const pause = new Float32Array(Math.round(PAUSE_SECONDS * model.sampleRate))
  const samples: Float32Array[] = []
  for (const [index, chunk] of chunks.entries()) {
    // Checked before each chunk, since a started segment runs to its end. A dropped request ends
    // without a speech answer.
    if (!task.isWanted()) return
    task.answer({ type: 'stage', stage: 'segment', count: index + 1, total: chunks.length })
    // Pauses stand only between chunks: three chunks get two, both the same array, which is only
    // read.
    if (index > 0) samples.push(pause)
    samples.push(await model.synthesizeSegment({ text: chunk, language, style, durationFactor }))
  }
  const length = samples.reduce((sum, part) => sum + part.length, 0)
  const wav = encodeWavPcm16(samples, model.sampleRate)
  // The duration includes the pauses.
  task.answer({ type: 'speech', wav, duration: length / model.sampleRate })
}

async function load(answer: (answer: Answer) => void): Promise<SpeechModel> {
  const model = await SpeechModel.load(
    (stage) => answer({ type: 'stage', ...stage }),
    (received, total, fromCache) => answer({ type: 'model-download', received, total, fromCache }),
  )
  answer({ type: 'model-ready', backend: model.backend })
  return model
}
