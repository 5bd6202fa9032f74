/*
 * Scores in a worker how well given labels fit a sound. Each request waits for the classifier, has
 * its samples resampled and is answered with the scores. Loading prefers WebGPU and turns to WASM
 * when the GPU cannot start; its reports go out through the same answer function as the scores.
 */
import type { ZeroShotAudioClassificationPipeline } from '@huggingface/transformers'
import { resampleLinear } from '@/audio/decode/mono-samples'
import { createLogger } from '@/base/logger'
import { TextError } from '@/base/text-error'
import { answerRequests } from '@/storage/workers/answer-requests'
import { inferenceBackend } from '../models/inference-runtime'
import { loadOnce } from '../models/load-once'
import type { ModelLoadReport } from '../models/model-worker'
import type { ClassifyAnswer, ClassifyRequest } from './audio-classifier'
import { loadHubModel } from './transformers-library'

/**
 * The pipeline puts each label in place of the braces, so "rain" is compared with the sound as
 * "This is a sound of rain."
 */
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

function load(report: (report: ModelLoadReport) => void): Promise<ZeroShotAudioClassificationPipeline> {
  const onProgress = (received: number, total: number) =>
    report({ type: 'model-download', received, total, fromCache: false })
  return loadHubModel('sounds', onProgress, async ({ pipeline }, repository, options) => {
    const loadOn = async (device: 'webgpu' | 'wasm') => {
      // The choice of weights follows the device, so a fall back to WASM also asks for the q8
      // weights instead of fp32.
      const dtype = device === 'webgpu' ? 'fp32' : 'q8'
      const classifier = await pipeline('zero-shot-audio-classification', repository, {
        ...options,
        device,
        dtype,
      })
      // Told only after the pipeline exists, so after a fall back the backend named is the one in
      // use.
      report({ type: 'model-ready', backend: device })
      return classifier
    }
    if (inferenceBackend() === 'wasm') return loadOn('wasm')
    return loadOn('webgpu').catch((error) => {
      if (error instanceof TextError) throw error // of the download
      log.warn('CLAP WebGPU initialization failed, falling back to WASM', error)
      return loadOn('wasm')
    })
  })
}
