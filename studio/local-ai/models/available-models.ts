import { translate } from '@/base/translate'
import { hasModelDigests, type PublishedModelId } from './catalogue'

export function assertModelAvailable(id: PublishedModelId, name: string): void {
  if (!hasModelDigests(id)) throw new Error(modelMissing(name))
}

export function modelMissing(name: string): string {
  return translate('localModels.unavailable', { name })
}
