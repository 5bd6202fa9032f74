import type { LoudnessTarget } from '@/media/records'
import { LoudnessMeter, loudnessOfChannels } from './loudness-meter'
import { limitTruePeaks } from './true-peak-limiter'

const MAX_GAIN_DB = 24
const MAX_REFINEMENTS = 3
const PEAK_TOLERANCE_DB = 0.01
const LOUDNESS_TOLERANCE_LU = 0.1
/** How much further than its overshoot the ceiling is lowered, and how far at most at once. */
const CEILING_MARGIN_DB = 0.02
const MAX_CEILING_STEP_DB = 1
/** The limiter takes part of each further dB away; no more than this is made up for. */
const LEAST_GAINED = 0.25

export interface LoudnessMaster {
  channels: Float32Array[]
  /** The gain before the limiter. */
  gainDb: number
  /** Null for silence. */
  inputLufs: number | null
  outputLufs: number | null
  truePeakDbtp: number | null
  maxReductionDb: number
  /** The sound is too quiet to reach its target. */
  gainCapped: boolean
}

/** The gain that brings a loudness to its target. */
export function masteringGainDb(inputLufs: number, targetLufs: number): number {
  return Math.min(MAX_GAIN_DB, targetLufs - inputLufs)
}

/** Brings a whole sound to its loudness, with its true peaks under the ceiling. */
export function LoudnessNormalizer(
  channels: readonly Float32Array[],
  sampleRate: number,
  target: LoudnessTarget,
): LoudnessMaster {
  const inputLufs = integratedLoudness(channels, sampleRate)
  if (inputLufs === null) {
    return {
      channels: channels.map((samples) => samples.slice()),
      gainDb: 0,
      inputLufs,
      outputLufs: null,
      truePeakDbtp: loudnessOfChannels(channels, sampleRate).truePeakDbtp,
      maxReductionDb: 0,
      gainCapped: false,
    }
  }
  let gainDb = masteringGainDb(inputLufs, target.integratedLufs)
  let ceilingDbtp = target.truePeakDbtp
  let previous: { gainDb: number; outputLufs: number } | null = null
  for (let round = 0; ; round++) {
    const limited = limitTruePeaks(channels, sampleRate, { ceilingDbtp, gainDb })
    const { integratedLufs, truePeakDbtp } = loudnessOfChannels(limited.channels, sampleRate)
    const overshoot = (truePeakDbtp ?? Number.NEGATIVE_INFINITY) - target.truePeakDbtp
    const shortfall = integratedLufs === null ? 0 : target.integratedLufs - integratedLufs
    const isCapped = gainDb >= MAX_GAIN_DB && shortfall > 0
    const isOnTarget =
      overshoot <= PEAK_TOLERANCE_DB && (Math.abs(shortfall) <= LOUDNESS_TOLERANCE_LU || isCapped)
    if (isOnTarget || round === MAX_REFINEMENTS) {
      return {
        ...limited,
        gainDb,
        inputLufs,
        outputLufs: integratedLufs,
        truePeakDbtp,
        gainCapped: gainDb >= MAX_GAIN_DB,
      }
    }
    if (overshoot > PEAK_TOLERANCE_DB) {
      ceilingDbtp -= Math.min(MAX_CEILING_STEP_DB, overshoot + CEILING_MARGIN_DB)
    }
    if (isCapped || integratedLufs === null) continue
    const gained = previous ? (integratedLufs - previous.outputLufs) / (gainDb - previous.gainDb) : 1
    previous = { gainDb, outputLufs: integratedLufs }
    gainDb = Math.min(MAX_GAIN_DB, gainDb + shortfall / Math.max(LEAST_GAINED, Math.min(1, gained || 1)))
  }
}

function integratedLoudness(channels: readonly Float32Array[], sampleRate: number): number | null {
  const meter = new LoudnessMeter(sampleRate, channels.length, { truePeak: false })
  meter.push(channels)
  return meter.integrated()
}
