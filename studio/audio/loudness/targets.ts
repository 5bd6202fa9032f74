import type { LoudnessTarget } from '@/media/records'

/** What an export may be mastered to; `off` has no entry. */
export const LOUDNESS_TARGETS: Record<'social' | 'web', LoudnessTarget> = {
  social: { integratedLufs: -14, truePeakDbtp: -1 },
  web: { integratedLufs: -16, truePeakDbtp: -1 },
}
