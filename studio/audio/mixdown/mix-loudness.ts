import type { ExportComposition } from '@/media/records'
import { LoudnessMeter, MOMENTARY_BLOCKS } from '../loudness/loudness-meter'
import { findMasteringGain } from '../loudness/windowed-mastering'
import type { LoudnessSummary } from '../records'
import { finishedWindows } from './canvas-audio'
import { Mix } from './mix'
import { MIX_RATE } from './mix-format'

export interface MixLoudness
  extends Pick<LoudnessSummary, 'durationSeconds' | 'integratedLufs' | 'loudnessRangeLu' | 'truePeakDbtp'> {
  /** That of every 400 ms, one each 100 ms, before the mastering. */
  momentary: (number | null)[]
}

export interface MixMetering {
  /** What cannot be decoded ends the metering instead of being left out. */
  strictMedia?: boolean
  /** It takes most of the time. */
  truePeak?: boolean
  /** How far from its target the loudness of a mastered mix may be told. */
  toleranceLu?: number
}

/** How loud an export of any length would be, from as few passes as tell it; null when nothing sounds. */
export async function meterMix(
  composition: ExportComposition,
  { strictMedia = false, truePeak = false, toleranceLu }: MixMetering,
  signal: AbortSignal,
): Promise<MixLoudness | null> {
  const { loudness, masterBusDb } = composition
  const mix = await Mix.open({ composition, signal, strictMedia, hasMorePasses: loudness !== undefined })
  try {
    if (mix.segments.length === 0) return null
    const pass = () => finishedWindows(mix, masterBusDb, { clips: !loudness })
    if (loudness) {
      const { input, reachedLufs } = await findMasteringGain(pass, MIX_RATE, 2, loudness, toleranceLu)
      // The limiter sees to the peaks.
      return { ...loudnessOf(input), integratedLufs: reachedLufs, truePeakDbtp: loudness.truePeakDbtp }
    }
    const meter = new LoudnessMeter(MIX_RATE, 2, { truePeak })
    for await (const { samples } of pass()) meter.push(samples)
    return loudnessOf(meter)
  } finally {
    mix.dispose()
  }
}

function loudnessOf(meter: LoudnessMeter): MixLoudness {
  return { ...meter.summary(), momentary: meter.windowLoudness(MOMENTARY_BLOCKS) }
}
