/*
 * Turns the numbers of an analysis into short English sentences. summaryLines asks one helper each
 * for loudness, tempo and shape, adds clipping and perhaps speech, and drops the lines that came
 * back empty.
 */
import type { TrackAnalysisSummary } from '../records'

const STEADY_CONFIDENCE = 0.6
const MAX_SHAPES = 6

/** What a person would be told of a sound, a sentence a line. */
export function summaryLines(analysis: Omit<TrackAnalysisSummary, 'summary'>): string[] {
  const { tempo, speech, clipping } = analysis
  // A confidence of exactly 0.6 is steady, here and in tempoLine, so both must compare alike.
  const isSteady = tempo.bpm !== null && tempo.confidence >= STEADY_CONFIDENCE
  const lines = [loudnessLine(analysis), tempoLine(analysis), shapeLine(analysis)]
  lines.push(
    clipping.share > 0
      ? `Clipped: ${(clipping.share * 100).toFixed(3)}% of samples in ${clipping.events} flat tops.`
      : 'No clipping.',
  )
  // A steady beat suppresses the speech line: at 120 BPM, confidence 0.6 leaves it out and 0.59
  // lets it in.
  if (speech.ranges.length > 0 && !isSteady) lines.push(`Speech: ${speech.summary}`)
  return lines.filter((line) => line !== '')
}

function loudnessLine({ loudness }: Pick<TrackAnalysisSummary, 'loudness'>): string {
  const { integratedLufs, loudnessRangeLu, truePeakDbtp, maxMomentaryLufs, maxShortTermLufs } = loudness
  // Without an integrated value the other measures are not told, even if they exist; past this
  // point each null one just drops its own part.
  if (integratedLufs === null) return 'Too quiet to measure its loudness.'
  const parts = [
    `${integratedLufs.toFixed(1)} LUFS integrated`,
    ...(loudnessRangeLu === null ? [] : [`range ${loudnessRangeLu.toFixed(1)} LU`]),
    ...(truePeakDbtp === null ? [] : [`true peak ${truePeakDbtp.toFixed(1)} dBTP`]),
    ...(maxMomentaryLufs === null ? [] : [`loudest moment ${maxMomentaryLufs.toFixed(1)} LUFS`]),
    ...(maxShortTermLufs === null ? [] : [`loudest 3 s ${maxShortTermLufs.toFixed(1)} LUFS`]),
  ]
  return `Loudness: ${parts.join(', ')}.`
}

function tempoLine({
  tempo,
  downbeats,
  onsets,
}: Pick<TrackAnalysisSummary, 'tempo' | 'downbeats' | 'onsets'>) {
  const { bpm, confidence, changes } = tempo
  if (bpm === null) return `No steady beat; ${onsets.length} onsets.`
  const kind = confidence >= STEADY_CONFIDENCE ? 'Steady beat' : 'Loose beat'
  const moves = changes.map((change) => `tempo moves to ${change.bpm} at ${change.time} s`).join(', ')
  // With no changes moves is empty and adds nothing; with one the end reads "32 bars; tempo moves
  // to 128 at 64 s."
  return `${kind} at ${bpm} BPM (confidence ${confidence}), ${downbeats.length} bars${moves && `; ${moves}`}.`
}

function shapeLine({ cues }: Pick<TrackAnalysisSummary, 'cues'>): string {
  // Other kinds are filtered out before the cut, so they don't use up the six places.
  const shapes = cues
    .filter(({ kind }) => kind === 'drop' || kind === 'build')
    .slice(0, MAX_SHAPES)
    .map(({ kind, time, end }) => `${kind} ${time}${end === undefined ? '' : `–${end}`} s`)
  return shapes.length > 0 ? `Shape: ${shapes.join(', ')}.` : ''
}
