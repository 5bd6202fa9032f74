/*
 * Turns the catalogue's answer on digests into a reason that can be shown, or into a thrown error
 * where nothing can go on without the model.
 */
import type { Reason } from '@quobrix/desktop-bridge/reason'
import { newReason, TextError } from '@/base/text-error'
import { hasModelDigests, type PublishedModelId } from './catalogue'

export function assertModelAvailable(id: PublishedModelId, name: string): void {
  const problem = modelProblem(id, name)
  if (problem) throw new TextError(problem)
}

/** Why this build can't have a model; null when it can. */
export function modelProblem(id: PublishedModelId, name: string): Reason | null {
  // A model without any files counts as lacking digests too.
  if (hasModelDigests(id)) return null
  return id === 'segmentation'
    ? newReason('errors.modelUnconverted')
    : newReason('errors.modelMissing', { name })
}
