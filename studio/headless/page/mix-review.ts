import { LoudnessMeter } from '@/audio/loudness/loudness-meter'
import { LOUDNESS_TARGETS } from '@/audio/loudness/targets'
import { canvasAudio } from '@/audio/mixdown/canvas-audio'
import type { ReviewFinding, ReviewTimeline } from '@/executor/records'
import { type LoudnessChoice, namedTarget, reviewTimelineMix } from '@/executor/review/measure-mix'
import { loudnessShortage, mixLoudnessFindings, silentMix } from '@/executor/review/mix/mix-findings'
import { LOSSY_OVERSHOOT_DB } from '@/media/export/mastered-sound'
import type { ExportComposition } from '@/media/records'
import type { FileEvidence, FileFinding } from '../records'
import { checkSound, isMeantToSound } from './preflight'

/** An export may come out this much quieter than another. */
const REACH_TOLERANCE_LU = 1

/** A longer mix is measured in windows, as its samples would fill the memory. */
const MAX_WHOLE_SECONDS = 1200

/** What is wrong with the sound of a timeline, mixed and mastered as its export would be. */
export async function reviewMix(
  composition: ExportComposition,
  view: ReviewTimeline,
  choice: LoudnessChoice | undefined,
): Promise<ReviewFinding[]> {
  const target = namedTarget(choice)
  const mastered = { ...composition, loudness: target ?? undefined }
  if (!isMeantToSound(composition)) return [silentMix]
  const [silenced] = await checkSound(composition, false)
  if (silenced) return [{ ...silentMix, message: silenced.message }]
  const { signal } = new AbortController()
  const { durationInFrames, fps } = composition
  // A clip that can't be read fails the review: without it, the mix would tell nothing.
  if (durationInFrames / fps <= MAX_WHOLE_SECONDS) {
    const mix = await canvasAudio.processAudio(mastered, signal, true)
    const range = { fromFrame: 0, toFrame: durationInFrames }
    return (await reviewTimelineMix(view, mix, target, range, signal)).findings
  }
  let meter: LoudnessMeter | undefined
  for await (const mix of canvasAudio.processAudioWindows(mastered, signal, true)) {
    meter ??= new LoudnessMeter(mix.sampleRate, mix.channels)
    meter.push(mix.samples)
  }
  return meter ? mixLoudnessFindings({ ...meter.summary(), target }) : []
}

/** What was found in a film's sound: that it is too quiet is no fault of a film that no export makes louder. */
export async function judgeFilmSound(
  composition: ExportComposition,
  { mixFindings = [], fileLoudness }: Partial<FileEvidence>,
): Promise<FileFinding[]> {
  const isOff = mixFindings.some(({ code }) => code === 'loudness_off_target')
  if (!isOff || !fileLoudness || fileLoudness.measured > fileLoudness.target) return mixFindings
  const { measured, target } = fileLoudness
  const reachable = await reachableLufs(composition, target)
  if (reachable === null || measured < reachable - REACH_TOLERANCE_LU) return mixFindings
  return mixFindings.map((finding) =>
    finding.code === 'loudness_off_target'
      ? { ...finding, severity: 'warn', message: loudnessShortage(measured, target) }
      : finding,
  )
}

/** The loudness of an export that is mastered to a target. */
async function reachableLufs(composition: ExportComposition, integratedLufs: number): Promise<number | null> {
  const truePeakDbtp = LOUDNESS_TARGETS.social.truePeakDbtp - LOSSY_OVERSHOOT_DB
  const mastered = { ...composition, loudness: { integratedLufs, truePeakDbtp } }
  let reached: number | null = null
  for await (const mix of canvasAudio.processAudioWindows(mastered, new AbortController().signal, true)) {
    reached = mix.reachedLufs ?? null
  }
  return reached
}
