import type { PresetSource } from '../records'
import { isRecord } from './stored-fields'

/** The mark of a preset's application; undefined when it names none. */
export function normalizePresetSource(value: unknown): PresetSource | undefined {
  if (!isRecord(value)) return undefined
  const { applicationId, presetId, library, options } = value
  if (typeof applicationId !== 'string' || !applicationId || typeof presetId !== 'string' || !presetId) {
    return undefined
  }
  return {
    applicationId,
    presetId,
    ...((library === 'text' || library === 'motion') && { library }),
    ...(isRecord(options) && { options }),
  }
}
