import { newReason, TextError } from '@/base/text-error'
import { ModelWorker } from '../models/model-worker'
import { askModel, type LoadedAnswer, type LoadRequest } from '../models/prepare-worker'
import { hasHalfFloatShaders } from '../models/setup'

export interface VerifyRequest {
  type: 'verify'
  before: Blob
  after: Blob
}

export interface VerdictAnswer {
  type: 'verdict'
  text: string
}

const worker = new ModelWorker<VerifyRequest | LoadRequest, VerdictAnswer | LoadedAnswer>(
  {
    id: 'before-after:gemma',
    feature: 'before-after',
    featureLabel: 'Edit check',
    modelKey: 'gemma-4-e4b',
    modelLabel: 'Gemma',
  },
  () => new Worker(new URL('./before-after.worker.ts', import.meta.url), { type: 'module' }),
  'before-after',
)

/** What a model on this device makes of a frame before and after an edit. */
export async function verifyEdit(
  before: Blob,
  after: Blob,
  signal: AbortSignal,
  /** How much of the model is there, 0 to 1. */
  onLoading: (share: number) => void,
): Promise<string> {
  // Its gigabytes fit into the memory of a graphics card only.
  if (!(await hasHalfFloatShaders())) throw new TextError(newReason('errors.modelGpu'))
  const read = (answer: VerdictAnswer | LoadedAnswer) => (answer.type === 'verdict' ? answer.text : undefined)
  return askModel(worker, { type: 'verify', before, after }, signal, read, onLoading)
}
