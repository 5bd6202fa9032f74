/*
 * Turns a shader's report into a line of text with a tone and, for two states, a remedy. Compiling
 * and ready are settled first, so whatever follows is treated as an error.
 */
import type { translate } from '@/base/translate'
import type { ShaderReport } from '@/gpu/records'

export interface ShaderStatusText {
  text: string
  tone: 'muted' | 'warning' | 'error'
  /** What the person can do about it. */
  remedy?: 'runAnyway' | 'turnBackOn'
}

/** Null while there is nothing to tell. */
export function shaderStatusText(
  { state, warnings, predictedMs = 0, issues, message }: ShaderReport,
  translateText: typeof translate,
): ShaderStatusText | null {
  if (state === 'compiling') return { text: translateText('effects.shader.compiling'), tone: 'muted' }
  if (state === 'ready') {
    // Other warnings stay silent.
    if (!warnings.includes('heavy')) return null
    return { text: translateText('effects.shader.heavy', { ms: Math.round(predictedMs) }), tone: 'warning' }
  }
  const fault = issues.find(({ severity, line = 0 }) => severity === 'error' && line > 0)
  const text = fault
    ? translateText('effects.shader.errorAt', { ...fault })
    : message || translateText('effects.shader.cannotDraw')
  const remedies = { quarantined: 'runAnyway', disabled: 'turnBackOn' } as const
  // Other states, such as 'too_slow', get no remedy.
  const remedy = state in remedies ? remedies[state as keyof typeof remedies] : undefined
  return { text, tone: 'error', ...(remedy && { remedy }) }
}
