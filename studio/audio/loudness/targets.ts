import type { VideoKind } from '@quobrix/agent-core/records'
import type { LoudnessTarget } from '@/media/records'

/** What an export may be mastered to; `off` has no entry. */
export const LOUDNESS_TARGETS: Record<'social' | 'web', LoudnessTarget> = {
  social: { integratedLufs: -14, truePeakDbtp: -1 },
  web: { integratedLufs: -16, truePeakDbtp: -1 },
}

/** What a video is mastered to: as it was asked for, else by its kind. */
export function deliveryLoudness<Choice>(
  chosen: Choice | undefined,
  kind: VideoKind | undefined,
): Choice | 'social' | 'web' {
  return chosen ?? (kind === 'explainer' || kind === 'other' ? 'web' : 'social')
}
