import { LoudnessMeter } from '@/audio/loudness/loudness-meter'
import { canvasAudio } from '@/audio/mixdown/canvas-audio'
import type { ReviewFinding, ReviewTimeline } from '@/executor/records'
import { type LoudnessChoice, namedTarget, reviewTimelineMix } from '@/executor/review/measure-mix'
import { mixLoudnessFindings, silentMix } from '@/executor/review/mix/mix-findings'
import type { ExportComposition } from '@/media/records'
import { checkSound, isMeantToSound } from './preflight'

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
