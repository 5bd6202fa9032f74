import type { EvaluationSession } from '../records'

type Caches = 'cache' | 'vectorCache' | 'expressionCache' | 'expressionErrors' | 'springs' | 'transforms'

/** The same pass with nothing worked out yet; what is under way stays known, so that loops still end. */
export function freshCaches(session: Omit<EvaluationSession, Caches>): EvaluationSession {
  return {
    ...session,
    cache: new Map(),
    vectorCache: new Map(),
    expressionCache: new Map(),
    expressionErrors: new Map(),
    springs: new Map(),
    transforms: new Map(),
  }
}
