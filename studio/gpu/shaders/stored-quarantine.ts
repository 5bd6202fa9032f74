import { readQuarantineRecord, shaderQuarantine } from './shader-quarantine'

const STORAGE_KEY = 'quobrix-studio-shader-quarantine'

/** A shader that was stopped on this computer's GPU stays stopped after a restart. */
export function keepShaderQuarantine(): void {
  shaderQuarantine.attach(readStored(), (state) => {
    try {
      localStorage.setItem(STORAGE_KEY, JSON.stringify(state))
    } catch {
      // A full or blocked storage keeps the verdicts for this page only.
    }
  })
}

function readStored(): ReturnType<typeof readQuarantineRecord> {
  try {
    return readQuarantineRecord(JSON.parse(localStorage.getItem(STORAGE_KEY) ?? 'null'))
  } catch {
    return []
  }
}
