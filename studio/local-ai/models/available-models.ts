import type { Reason } from '@quobrix/desktop-bridge/reason'
import { newReason, TextError } from '@/base/text-error'
import { hasModelDigests, modelFileAddress, PUBLISHED_MODELS, type PublishedModelId } from './catalogue'

/** Where the library that runs the models keeps what it has loaded. */
export const LIBRARY_CACHE = 'transformers-cache'

export function assertModelAvailable(id: PublishedModelId, name: string): void {
  const problem = modelProblem(id, name)
  if (problem) throw new TextError(problem)
}

/** Why this build can't have a model; null when it can. */
export function modelProblem(id: PublishedModelId, name: string): Reason | null {
  if (hasModelDigests(id)) return null
  return id === 'segmentation'
    ? newReason('errors.modelUnconverted')
    : newReason('errors.modelMissing', { name })
}

/** Of what that library loads for a model, how much is still on the hub. */
export async function missingModelBytes(id: PublishedModelId): Promise<number> {
  const model = PUBLISHED_MODELS[id]
  const kept = await caches.open(LIBRARY_CACHE)
  const sizes = await Promise.all(
    Object.entries(model.files).map(async ([path, { bytes }]) =>
      (await kept.match(modelFileAddress(model, path))) ? 0 : bytes,
    ),
  )
  return sizes.reduce((sum, bytes) => sum + bytes, 0)
}
