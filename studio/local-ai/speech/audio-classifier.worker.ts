import type { ZeroShotAudioClassificationPipeline } from '@huggingface/transformers'
import { resampleLinear } from '@/audio/decode/mono-samples'
import { createLogger } from '@/base/logger'
import { answerRequests } from '@/media/workers/answer-requests'
import { PUBLISHED_MODELS } from '../models/catalogue'
import { inferenceBackend } from '../models/inference-runtime'
import { loadOnce } from '../models/load-once'
import type { ModelLoadReport } from '../models/model-worker'
import type { ClassifyAnswer, ClassifyRequest } from './audio-classifier'
import { loadTransformersLibrary } from './transformers-library'

const SENTENCE = 'This is a sound of {}.'
const MODEL_RATE = 48_000

const log = createLogger('AudioClassifier')

const loadClassifier = loadOnce(load)

answerRequests<ClassifyRequest, ClassifyAnswer | ModelLoadReport>(
  'AudioClassifier',
  async (request, task) => {
    const { samples, rate, labels } = request
    const classifier = await loadClassifier(task.answer)
    const scores = await classifier(resampleLinear(samples, rate, MODEL_RATE), [...labels], {
      hypothesis_template: SENTENCE,
    })
    task.answer({ type: 'scores', scores: scores as ClassifyAnswer['scores'] })
  },
)

async function load(report: (report: ModelLoadReport) => void): Promise<ZeroShotAudioClassificationPipeline> {
  const { pipeline } = await loadTransformersLibrary()
  const { repository, revision } = PUBLISHED_MODELS.sounds
  const loadOn = async (device: 'webgpu' | 'wasm') => {
    const classifier = await pipeline('zero-shot-audio-classification', repository, {
      revision,
      device,
      dtype: device === 'webgpu' ? 'fp32' : 'q8',
      progress_callback(info) {
        if (info.status !== 'progress_total') return
        report({ type: 'model-download', received: info.loaded, total: info.total, fromCache: false })
      },
    })
    report({ type: 'model-ready', backend: device })
    return classifier
  }
  if (inferenceBackend() === 'wasm') return loadOn('wasm')
  return loadOn('webgpu').catch((error) => {
    log.warn('CLAP WebGPU initialization failed, falling back to WASM', error)
    return loadOn('wasm')
  })
}
