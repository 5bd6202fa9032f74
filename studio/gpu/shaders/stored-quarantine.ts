import { keepValue, storedValue } from '@/base/stored-value'
import { readQuarantineRecord, shaderQuarantine } from './shader-quarantine'

const STORAGE_KEY = 'quobrix-studio-shader-quarantine'

/** A shader that was stopped on this computer's GPU stays stopped after a restart. */
export function keepShaderQuarantine(): void {
  const stored = storedValue(STORAGE_KEY, readQuarantineRecord, [])
  shaderQuarantine.attach(stored, (state) => keepValue(STORAGE_KEY, state))
}
