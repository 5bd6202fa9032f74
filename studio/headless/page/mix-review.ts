import { LOUDNESS_TARGETS } from '@/audio/loudness/targets'
import { canvasAudio } from '@/audio/mixdown/canvas-audio'
import { hearLoudness } from '@/audio/mixdown/heard-mix'
import type { ReviewTimeline } from '@/executor/records'
import {
  findMusicGaps,
  type HeardMix,
  type LoudnessChoice,
  MAX_SECONDS,
  namedTarget,
  reviewLongMix,
  reviewTimelineMix,
} from '@/executor/review/measure-mix'
import { loudnessShortage, silentMix } from '@/executor/review/mix/mix-findings'
import { LOSSY_OVERSHOOT_DB } from '@/media/export/mastered-sound'
import type { ExportComposition } from '@/media/records'
import type { FileEvidence, FileFinding } from '../records'
import { checkSound, isMeantToSound } from './preflight'

/** An export may come out this much quieter than another. */
const REACH_TOLERANCE_LU = 1

/** What is wrong with the sound of a timeline, mixed and mastered as its export would be. */
export async function reviewMix(
  composition: ExportComposition,
  view: ReviewTimeline,
  choice: LoudnessChoice | undefined,
): Promise<HeardMix> {
  const target = namedTarget(choice)
  const mastered = { ...composition, loudness: target ?? undefined }
  if (!isMeantToSound(composition)) return { findings: [silentMix] }
  const [silenced] = await checkSound(composition, false)
  if (silenced) return { findings: [{ ...silentMix, message: silenced.message }] }
  const { signal } = new AbortController()
  const { durationInFrames, fps } = composition
  // A clip that can't be read fails the review: without it, the mix would tell nothing.
  if (durationInFrames / fps > MAX_SECONDS) return reviewLongMix(composition, view, target, signal)
  const mix = await canvasAudio.processAudio(mastered, signal, true)
  const range = { fromFrame: 0, toFrame: durationInFrames }
  return reviewTimelineMix(view, mix, target, range, signal)
}

/** What was found in the sound of a delivered film, with the gaps in the project's own music. */
export async function reviewFilmSound(
  composition: ExportComposition,
  view: ReviewTimeline,
  evidence: Partial<FileEvidence>,
): Promise<HeardMix> {
  const heard = await judgeFilmSound(composition, evidence)
  const music = await findMusicGaps(view, composition.durationInFrames, new AbortController().signal)
  const fps = evidence.fileVideo?.fps ?? view.fps
  // Only music may not fall silent: between words there is a pause.
  const isMeant = ({ code, frame = 0, toFrame = frame }: FileFinding) =>
    code === 'dropout' && !music.musicSpans.some(([from, to]) => frame >= from * fps && toFrame <= to * fps)
  return {
    findings: [
      ...heard.filter((finding) => !isMeant(finding)).map((finding) => ({ category: 'audio', ...finding })),
      ...music.findings,
    ],
    unheard: 'they are heard when the project is verified without a file',
  }
}

/** That it is too quiet is no fault of a film that no export makes louder. */
async function judgeFilmSound(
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
  const heard = await hearLoudness(mastered, { strictMedia: true }, new AbortController().signal)
  return heard?.integratedLufs ?? null
}
