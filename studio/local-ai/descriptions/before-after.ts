import { newReason, TextError } from '@/base/text-error'
import { modelProblem } from '../models/available-models'
import { hubModel, modelSize } from '../models/catalogue'
import { ModelWorker } from '../models/model-worker'
import { askModel, type LoadedAnswer, type LoadRequest } from '../models/prepare-worker'
import { hasHalfFloatShaders } from '../models/setup'
import { modelStatus, openVerifiedModels } from '../models/verified-cache'

export interface VerifyRequest {
  type: 'verify'
  before: Blob
  after: Blob
  /** About the one on the left and the one on the right. */
  question: string
}

export interface VerdictAnswer {
  type: 'verdict'
  text: string
}

/** Takes how much of the model is there, 0 to 1. */
type OnLoading = (share: number) => void

export const COMPARING_MODEL = { modelKey: 'gemma-4-e4b', modelLabel: 'Gemma' }

const EDIT_QUESTION =
  'The left half shows a video frame before an edit, the right half after it. In two sentences: what has changed, and does anything look broken?'
const SHOT_QUESTION =
  'The left and the right half are two frames of a film, taken a moment apart. Do both belong to one continuous shot? The light may flash, the camera may move and something may pass by. Answer with yes or no.'

const worker = new ModelWorker<VerifyRequest | LoadRequest, VerdictAnswer | LoadedAnswer>(
  {
    id: 'before-after:gemma',
    feature: 'before-after',
    featureLabel: 'Picture comparison',
    ...COMPARING_MODEL,
  },
  () => new Worker(new URL('./before-after.worker.ts', import.meta.url), { type: 'module' }),
  'before-after',
)

/** The model's name, and how much of it has yet to be downloaded; null where it can't run. */
export async function findComparingModel(): Promise<{ name: string; missingBytes: number } | null> {
  const name = COMPARING_MODEL.modelLabel
  const isAble = modelProblem('before-after', name) === null && (await hasHalfFloatShaders())
  if (!isAble) return null
  const model = hubModel('before-after')
  const { cachedBytes } = await modelStatus(await openVerifiedModels(), model)
  return { name, missingBytes: modelSize(model) - cachedBytes }
}

/** What a model on this device makes of a frame before and after an edit. */
export function verifyEdit(
  before: Blob,
  after: Blob,
  signal: AbortSignal,
  onLoading: OnLoading,
): Promise<string> {
  return ask({ type: 'verify', before, after, question: EDIT_QUESTION }, signal, onLoading)
}

/** Whether two frames of a film belong to one shot; where the model can't say, they don't. */
export async function isSameShot(
  before: Blob,
  after: Blob,
  signal: AbortSignal,
  onLoading: OnLoading,
): Promise<boolean> {
  const answer = await ask({ type: 'verify', before, after, question: SHOT_QUESTION }, signal, onLoading)
  return /^\W*yes\b/i.test(answer)
}

async function ask(request: VerifyRequest, signal: AbortSignal, onLoading: OnLoading): Promise<string> {
  // Its gigabytes fit into the memory of a graphics card only.
  if (!(await hasHalfFloatShaders())) throw new TextError(newReason('errors.modelGpu'))
  const read = (answer: VerdictAnswer | LoadedAnswer) => (answer.type === 'verdict' ? answer.text : undefined)
  return askModel(worker, request, signal, read, onLoading)
}
