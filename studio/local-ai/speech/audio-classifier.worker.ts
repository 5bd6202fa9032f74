import type { ZeroShotAudioClassificationPipeline } from '@huggingface/transformers'
import { resampleLinear } from '@/audio/decode/mono-samples'
import { createLogger } from '@/base/logger'
import { answerRequests } from '@/media/workers/answer-requests'
import { inferenceBackend } from '../models/inference-runtime'
import type { ModelLoadReport } from '../models/model-worker'
import type { ClassifyAnswer, ClassifyRequest } from './audio-classifier'
import { loadTransformersLibrary } from './transformers-library'

const REPOSITORY = 'Xenova/clap-htsat-unfused'
const SENTENCE = 'This is a sound of {}.'
const MODEL_RATE = 48_000

const log = createLogger('AudioClassifier')

let loading: Promise<ZeroShotAudioClassificationPipeline> | null = null

answerRequests<ClassifyRequest, ClassifyAnswer | ModelLoadReport>(
  'AudioClassifier',
  async (request, task) => {
    const { samples, rate, labels } = request
    loading ??= load(task.answer).catch((error) => {
      loading = null
      throw error
    })
    const classifier = await loading
    const scores = await classifier(resampleLinear(samples, rate, MODEL_RATE), [...labels], {
      hypothesis_template: SENTENCE,
    })
    task.answer({ type: 'scores', scores: scores as ClassifyAnswer['scores'] })
  },
)

async function load(report: (report: ModelLoadReport) => void): Promise<ZeroShotAudioClassificationPipeline> {
  const { pipeline } = await loadTransformersLibrary()
  const loadOn = async (device: 'webgpu' | 'wasm') => {
    const classifier = await pipeline('zero-shot-audio-classification', REPOSITORY, {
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
