import type { EvaluationSession } from '../records'

type Caches =
  | 'cache'
  | 'vectorCache'
  | 'behaviourCache'
  | 'expressionCache'
  | 'expressionErrors'
  | 'springs'
  | 'transforms'
  | 'scene'

/** Cut loops in one pass, from which on values count as they come: each way through a tangle would be gone otherwise. */
const MAX_CUT_LOOPS = 500

/** The same pass with nothing worked out yet; what is under way stays known, so that loops still end. */
export function freshCaches(session: Omit<EvaluationSession, Caches>): EvaluationSession {
  return {
    ...session,
    cache: new Map(),
    vectorCache: new Map(),
    behaviourCache: new Map(),
    expressionCache: new Map(),
    expressionErrors: new Map(),
    springs: new Map(),
    transforms: new Map(),
    scene: undefined,
  }
}

/** Whether a value may be kept that was begun when so many loops had been cut. */
export function isSettled({ loops }: Pick<EvaluationSession, 'loops'>, cutBefore: number): boolean {
  return loops.cut === cutBefore || loops.cut > MAX_CUT_LOOPS
}
