import type { EditClamp } from '@/editing/clips/trim'

/** Longer than any timeline: with it a clamp tells how far an edit can go. */
const PROBE_FRAMES = 1_000_000_000

export interface EditLimits {
  min: number
  max: number
}

export function editLimits(clamp: EditClamp): EditLimits {
  return { min: clamp(-PROBE_FRAMES), max: clamp(PROBE_FRAMES) }
}
