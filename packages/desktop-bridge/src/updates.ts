import type { Reason } from './reason'

/** Its reason tells of a failure. */
export interface UpdateState extends Partial<Reason> {
  status: 'unavailable' | 'needs-move' | 'checking' | 'downloading' | 'ready' | 'idle' | 'error'
  version?: string
  /** Milliseconds since the epoch. */
  lastCheckedAt?: number
  automatic?: boolean
  code?: 'needs-move' | 'signature' | 'network' | 'unknown'
}

/** `install` saves the open work first, then restarts into the new version. */
export type UpdateCommand =
  { op: 'state' | 'check' | 'install' | 'move' } | { op: 'configure'; channel?: string; automatic?: boolean }
