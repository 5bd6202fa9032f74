import { ModelWorker } from '../models/model-worker'
import { askModel } from '../models/prepare-worker'

export interface ClassifyRequest {
  samples: Float32Array
  rate: number
  labels: readonly string[]
}

export interface ClassifyAnswer {
  type: 'scores'
  scores: { label: string; score: number }[]
}

const worker = new ModelWorker<ClassifyRequest, ClassifyAnswer>(
  {
    id: 'audio-classifier:clap',
    feature: 'audio-classifier',
    featureLabel: 'Sound recognition',
    modelKey: 'clap-htsat-unfused',
    modelLabel: 'CLAP',
  },
  () => new Worker(new URL('./audio-classifier.worker.ts', import.meta.url), { type: 'module' }),
)
const NEVER = new AbortController().signal

/** How well each label fits the sound, 0 to 1. A model that could not be loaded is tried again the next time. */
export function classifyAudio(
  samples: Float32Array,
  rate: number,
  labels: readonly string[],
): Promise<ClassifyAnswer['scores']> {
  return askModel(worker, { samples, rate, labels }, NEVER, ({ scores }) => scores)
}
