/*
 * Words the numbers of a mix report as findings and as a one-sentence summary. Loudness comes
 * first, then drop-outs, clicks and each placed effect, and every finding is built by one helper
 * that files it under audio. Times in the report count from the start of the reviewed range, so
 * drop-outs and clicks add that start before they are told or turned into frames. The loudness
 * checks also work alone, on measurements without any mastering figures.
 */
import { counted } from '@quobrix/agent-core/wording/counted'
import { outsideText } from '@quobrix/agent-core/wording/outside-text'
import { LOUDNESS_TARGETS } from '@/audio/loudness/targets'
import { secondsToFrames } from '@/base/seconds-to-frames'
import { SOUND_ROLES } from '../../media/sound-roles'
import type { ReviewFinding } from '../../records'
import type { MixReport } from './mix-report'
import type { EffectRecord } from './placed-effects'

/**
 * The mastering fields are optional, so a mix that was measured but not mastered can be judged
 * too.
 */
type Loudness = Pick<
  MixReport,
  'durationSeconds' | 'integratedLufs' | 'truePeakDbtp' | 'loudnessRangeLu' | 'target'
> &
  Partial<Pick<MixReport, 'masterGainDb' | 'premasterLufs'>>

/** A mix may miss its loudness by so much. */
export const TOLERANCE_LU = 1
/**
 * With a ceiling of -1 dBTP the limit is -0.95: a peak of -0.96 passes, one of -0.94 fails.
 */
const PEAK_TOLERANCE_DB = 0.05
const MASTER_GAIN_MAX_DB = 24
const SHORT_VIDEO_SECONDS = 30
const MAX_SHORT_VIDEO_RANGE_LU = 8
const HIT_TOLERANCE_FRAMES = 1
const TOO_LOUD_DB = 6
const TOO_QUIET_DB = 9

/**
 * This runs while the module loads, which works because the helper below is a hoisted function
 * declaration; as a const it would not exist yet.
 */
export const silentMix: ReviewFinding = finding('no_audio', 'warn', 'Nothing on the timeline makes sound.')

/** All that a listener would hear wrong. */
export function mixFindings(report: MixReport): ReviewFinding[] {
  return [
    ...mixLoudnessFindings(report),
    ...dropoutFindings(report),
    ...clickFindings(report),
    ...report.sfx.flatMap((effect) => effectFindings(effect, report.fps)),
  ]
}

/** The loudness of a whole mix; without a target it is held to that of most videos. */
export function mixLoudnessFindings(report: Loudness): ReviewFinding[] {
  const { durationSeconds, integratedLufs, truePeakDbtp, loudnessRangeLu, target } = report
  // Silence has no loudness to compare, so this one finding replaces all the other loudness
  // checks.
  if (integratedLufs === null) return [silentMix]
  // The name is split off, as it serves the message alone; the rest holds the figures to compare
  // with.
  const { name, ...wanted } = target ?? { name: 'social', ...LOUDNESS_TARGETS.social }
  const findings: ReviewFinding[] = []
  const difference = integratedLufs - wanted.integratedLufs
  // With a target, too quiet is only a warning, and too loud still fails. Without one, both sides
  // fail and the message advises an export with a target. At -15.2 against -14 the difference is
  // -1.2, beyond the tolerance of 1.
  if (target && difference < -TOLERANCE_LU) {
    // Mastering has already made it as loud as it gets.
    const message = loudnessShortage(integratedLufs, wanted.integratedLufs)
    findings.push(finding('loudness_off_target', 'warn', message))
  } else if (Math.abs(difference) > TOLERANCE_LU) {
    const side = difference < 0 ? 'under' : 'over'
    const advice = target ? '' : ' Export with a loudness target (social −14, web −16) to master it.'
    const message = `The mix measures ${tell(integratedLufs)} LUFS, ${tell(Math.abs(difference))} LU ${side} the ${name} target of ${wanted.integratedLufs} LUFS.${advice}`
    findings.push(finding('loudness_off_target', 'fail', message))
  }
  if (truePeakDbtp !== null && truePeakDbtp > wanted.truePeakDbtp + PEAK_TOLERANCE_DB) {
    const message = `True peak ${tell(truePeakDbtp)} dBTP is over the ${wanted.truePeakDbtp} dBTP ceiling: it will distort after encoding.`
    findings.push(finding('true_peak_over', 'fail', message))
  }
  // A missing gain counts as 0 dB, so this speaks up only where a master has really reached its
  // limit.
  if (target && (report.masterGainDb ?? 0) >= MASTER_GAIN_MAX_DB) {
    const message = `The mix is so quiet (${tell(report.premasterLufs ?? null)} LUFS) that the master stopped at +${MASTER_GAIN_MAX_DB} dB. Raise the voice and music clips.`
    findings.push(finding('master_gain_capped', 'warn', message))
  }
  // Exactly 30 s is no longer short, so a wide range goes unmentioned there.
  const isShort = durationSeconds < SHORT_VIDEO_SECONDS
  if (isShort && loudnessRangeLu !== null && loudnessRangeLu > MAX_SHORT_VIDEO_RANGE_LU) {
    const message = `Loudness range ${tell(loudnessRangeLu)} LU is wide for a ${Math.round(durationSeconds)} s video (aim for ${MAX_SHORT_VIDEO_RANGE_LU} or less): quiet stretches will sound like drop-outs on a phone.`
    findings.push(finding('lra_high', 'warn', message))
  }
  return findings
}

/** Sparse hits and very quiet sound can't be raised all the way. */
export function loudnessShortage(reached: number, target: number): string {
  return `The sound reaches ${tell(reached)} LUFS instead of ${target}: its peaks or its low level leave no room for more. Even out the levels of its clips, with a compressor for instance.`
}

/** The review in one sentence. */
export function mixSummary(report: MixReport, findings: readonly ReviewFinding[]): string {
  const { integratedLufs, loudnessRangeLu, truePeakDbtp, target, masterGainDb } = report
  if (integratedLufs === null) return 'The mix is silent.'
  const count = (severity: ReviewFinding['severity']) =>
    findings.filter((entry) => entry.severity === severity).length
  // The number brings its own minus but no plus.
  const sign = masterGainDb >= 0 ? '+' : ''
  const aim = target
    ? `target ${target.integratedLufs} LUFS / ${target.truePeakDbtp} dBTP (master ${sign}${tell(masterGainDb)} dB)`
    : 'no loudness target'
  // Only failures count here, so "every check passes" can stand next to a number of warnings.
  const checks = count('fail') > 0 ? counted(count('fail'), 'failing check') : 'every check passes'
  const warnings = count('warn') > 0 ? `, ${counted(count('warn'), 'warning')}` : ''
  const faults = `${counted(report.dropouts.length, 'drop-out')}, ${counted(report.discontinuityCount, 'click')}`
  return `Mix ${tell(integratedLufs)} LUFS, LRA ${tell(loudnessRangeLu)} LU, true peak ${tell(truePeakDbtp)} dBTP, ${aim}; ${faults}; ${checks}${warnings}.`
}

export function dropoutFindings({
  dropouts,
  rangeStartSeconds,
  fps,
}: Pick<MixReport, 'dropouts' | 'rangeStartSeconds' | 'fps'>): ReviewFinding[] {
  // With a range that starts at 10 s, a drop 2.5 s into the mix belongs to second 12.5 of the
  // timeline.
  const frameOf = (seconds: number) => secondsToFrames(rangeStartSeconds + seconds, fps)
  return dropouts.map(({ startSeconds, endSeconds, depthLu }): ReviewFinding => {
    const [from, to] = [startSeconds, endSeconds].map((seconds) => (rangeStartSeconds + seconds).toFixed(2))
    const message = `The music drops ${tell(depthLu)} LU under its level at ${from}–${to} s: close the gap between its clips, or raise its level there.`
    return {
      ...finding('dropout', 'fail', message),
      frame: frameOf(startSeconds),
      toFrame: frameOf(endSeconds),
    }
  })
}

function clickFindings({
  discontinuityCount,
  discontinuities,
  rangeStartSeconds,
  fps,
}: MixReport): ReviewFinding[] {
  const [first] = discontinuities
  // The list holds the first clicks, so it is empty only when there are none.
  if (!first) return []
  const times = discontinuities
    .slice(0, 5)
    .map(({ seconds }) => `${(rangeStartSeconds + seconds).toFixed(2)} s`)
  // The count covers all clicks, while the list may have been cut before it came here, so the
  // count decides whether more are hinted at.
  const more = discontinuityCount > times.length ? ', …' : ''
  const message = `The mix has ${counted(discontinuityCount, 'click')} (at ${times.join(', ')}${more}): give the clip edges there a 0.02 s audio fade, or cut in a pause.`
  // One finding speaks for all clicks and points at the first.
  const frame = secondsToFrames(rangeStartSeconds + first.seconds, fps)
  return [{ ...finding('discontinuity', 'fail', message), frame }]
}

function effectFindings(effect: EffectRecord, fps: number): ReviewFinding[] {
  const { itemId, label, role, hitSeconds, offsetMs, levelLufs } = effect
  const findings: ReviewFinding[] = []
  // At 30 fps the limit is 33.3 + 1 = 34.3 ms, so a hit one frame off passes even when its offset
  // is rounded up to 34 ms. An effect without an offset isn't judged.
  if (offsetMs !== null && Math.abs(offsetMs) > (HIT_TOLERANCE_FRAMES * 1000) / fps + 1) {
    const late = finding('sfx_off_landing', 'fail', tellLateHit(effect, offsetMs))
    findings.push({ ...late, itemId, frame: secondsToFrames(hitSeconds, fps) })
  }
  const { label: roleName, lufs } = SOUND_ROLES[role]
  const [low, high] = lufs
  const range = `the ${roleName} range (${low} to ${high})`
  // The margins lie outside the role's range: for a range of -20 to -14, an effect is too loud
  // above -8 and too quiet below -29. A level that couldn't be measured gives neither finding.
  if (levelLufs !== null && levelLufs > high + TOO_LOUD_DB) {
    const message = `"${outsideText(label)}" peaks at ${tell(levelLufs)} LUFS, ${Math.round(levelLufs - high)} dB over ${range}. Lower its clip gain.`
    findings.push({ ...finding('sfx_too_loud', 'warn', message), itemId })
  }
  if (levelLufs !== null && levelLufs < low - TOO_QUIET_DB) {
    const message = `"${outsideText(label)}" is at ${tell(levelLufs)} LUFS, far under ${range}: it will not be heard.`
    findings.push({ ...finding('sfx_too_quiet', 'warn', message), itemId })
  }
  return findings
}

function tellLateHit(effect: EffectRecord, offsetMs: number): string {
  const { label, role, landingItemId, landingSeconds = 0, aligned } = effect
  // A negative offset means that the hit comes before the landing; the words tell the side, so the
  // figure goes without its sign.
  const hit = `"${outsideText(label)}" hits ${Math.abs(offsetMs)} ms ${offsetMs < 0 ? 'before' : 'after'}`
  const { align } = SOUND_ROLES[role]
  const time = `${landingSeconds.toFixed(2)} s`
  // An aligned effect was placed on its layer once, so the advice is to place it again rather than
  // to start using an alignment.
  if (aligned) {
    return `${hit} “${landingItemId}”, the layer it is aligned to, lands at ${time}: the layer or the clip has moved since it was placed. Place it again with the same alignTo so its ${align} lands on the frame.`
  }
  const layer = landingItemId ? ` (“${landingItemId}”)` : ''
  return `${hit} its visual lands at ${time}${layer}. Place it with alignTo so its ${align} lands on the frame.`
}

function finding(code: string, severity: ReviewFinding['severity'], message: string): ReviewFinding {
  return { category: 'audio', code, severity, message }
}

function tell(value: number | null): string {
  // A dash stands for a value that could not be measured.
  return value === null ? '–' : value.toFixed(1)
}
