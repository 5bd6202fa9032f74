import { LoudnessMeter } from '@/audio/loudness/loudness-meter'
import { LOUDNESS_TARGETS } from '@/audio/loudness/targets'
import { canvasAudio } from '@/audio/mixdown/canvas-audio'
import type { ProjectMetadata } from '@/document/records'
import type { ReviewFinding } from '@/executor/records'
import { mixLoudnessFindings, silentMix } from '@/executor/review/mix'
import type { ExportComposition } from '@/media/records'
import { checkSound, isMeantToSound } from './preflight'

/** What is wrong with the sound of a timeline, mixed and mastered as its export would be. */
export async function reviewMix(
  composition: ExportComposition,
  targetName: ProjectMetadata['loudness'] = 'social',
): Promise<ReviewFinding[]> {
  const loudness = targetName === 'off' ? undefined : LOUDNESS_TARGETS[targetName]
  const mastered = { ...composition, loudness }
  if (!isMeantToSound(composition)) return [silentMix]
  const [silenced] = await checkSound(composition, false)
  if (silenced) return [{ ...silentMix, message: silenced.message }]
  let meter: LoudnessMeter | undefined
  const { signal } = new AbortController()
  // A clip that can't be read fails the review: without it, the mix would tell nothing.
  for await (const mix of canvasAudio.processAudioWindows(mastered, signal, true)) {
    meter ??= new LoudnessMeter(mix.sampleRate, mix.channels)
    meter.push(mix.samples)
  }
  return meter
    ? mixLoudnessFindings(meter.summary(), loudness ? { name: targetName, ...loudness } : null)
    : []
}
