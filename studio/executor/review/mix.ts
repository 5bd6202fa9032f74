import { LOUDNESS_TARGETS } from '@/audio/loudness/targets'
import type { LoudnessSummary } from '@/audio/records'
import type { LoudnessTarget } from '@/media/records'
import type { ReviewFinding } from '../records'

export type NamedTarget = LoudnessTarget & { name: string }

const TOLERANCE_LU = 1
const PEAK_TOLERANCE_DB = 0.05
const SHORT_VIDEO_SECONDS = 30
const MAX_SHORT_VIDEO_RANGE_LU = 8

/** What a listener would hear wrong in the loudness of a whole mix; without a target it is held to that of most videos. */
export function mixLoudnessFindings(loudness: LoudnessSummary, target: NamedTarget | null): ReviewFinding[] {
  const { durationSeconds, integratedLufs, truePeakDbtp, loudnessRangeLu } = loudness
  if (integratedLufs === null) return [silentMix]
  const { name, ...wanted } = target ?? { name: 'social', ...LOUDNESS_TARGETS.social }
  const findings: ReviewFinding[] = []
  const add = (severity: ReviewFinding['severity'], code: string, message: string) =>
    findings.push({ category: 'audio', code, severity, message })

  const difference = integratedLufs - wanted.integratedLufs
  if (Math.abs(difference) > TOLERANCE_LU) {
    const side = difference < 0 ? 'under' : 'over'
    const advice = target ? '' : ' Export with a loudness target (social −14, web −16) to master it.'
    add(
      'fail',
      'loudness_off_target',
      `The mix measures ${tell(integratedLufs)} LUFS, ${tell(Math.abs(difference))} LU ${side} the ${name} target of ${wanted.integratedLufs} LUFS.${advice}`,
    )
  }
  if (truePeakDbtp !== null && truePeakDbtp > wanted.truePeakDbtp + PEAK_TOLERANCE_DB) {
    add(
      'fail',
      'true_peak_over',
      `True peak ${tell(truePeakDbtp)} dBTP is over the ${wanted.truePeakDbtp} dBTP ceiling: it will distort after encoding.`,
    )
  }
  const isShort = durationSeconds < SHORT_VIDEO_SECONDS
  if (isShort && loudnessRangeLu !== null && loudnessRangeLu > MAX_SHORT_VIDEO_RANGE_LU) {
    add(
      'warn',
      'lra_high',
      `Loudness range ${tell(loudnessRangeLu)} LU is wide for a ${Math.round(durationSeconds)} s video (aim for ${MAX_SHORT_VIDEO_RANGE_LU} or less): quiet stretches will sound like drop-outs on a phone.`,
    )
  }
  return findings
}

export const silentMix: ReviewFinding = {
  ...{ category: 'audio', code: 'no_audio', severity: 'warn' },
  message: 'Nothing on the timeline makes sound.',
}

function tell(value: number): string {
  return value.toFixed(1)
}
