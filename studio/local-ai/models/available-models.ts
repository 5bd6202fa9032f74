import { hasModelDigests, type PublishedModelId } from './catalogue'

export const NO_GPU =
  'Local frame analysis needs WebGPU with 16-bit shader support. Update your graphics driver or use a supported device.'
const UNCONVERTED =
  'The model that cuts out objects has to be converted once: run scripts/convert-segmentation-model.py, then build the studio again.'

export function assertModelAvailable(id: PublishedModelId, name: string): void {
  const problem = modelProblem(id, name)
  if (problem) throw new Error(problem)
}

/** Why this build can't have a model; null when it can. */
export function modelProblem(id: PublishedModelId, name: string): string | null {
  if (hasModelDigests(id)) return null
  return id === 'segmentation' ? UNCONVERTED : `${name} is not available in this build of the studio.`
}
