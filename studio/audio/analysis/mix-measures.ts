/*
 * Judges a finished mix by joining loudness, edge levels and clicks in one result. The meter gets
 * the whole mix in one push before any of its values are read.
 */
import { LoudnessMeter } from '../loudness/loudness-meter'
import type { LoudnessSummary, MixJudgeRequest } from '../records'
import { findClicks, measureEdges, type SoundClick, type SoundEdges } from './sound-faults'

/** What is heard in a finished mix; levels in LUFS and dB. */
export interface MixMeasures extends LoudnessSummary, SoundEdges {
  /** One every half second. */
  shortTermLufs: (number | null)[]
  clicks: SoundClick[]
}

const SHORT_TERM_BLOCKS = 30
/**
 * Keeps the values at 0, 5, 10 and so on. The given attacks are spans in which jumps don't count
 * as clicks.
 */
const VALUES_A_STEP = 5

export function measureMix({ channels, sampleRate, attacks }: MixJudgeRequest): MixMeasures {
  const meter = new LoudnessMeter(sampleRate, channels.length)
  meter.push(channels)
  return {
    ...meter.summary(),
    ...measureEdges(channels, sampleRate),
    shortTermLufs: meter.windowLoudness(SHORT_TERM_BLOCKS).filter((_, index) => index % VALUES_A_STEP === 0),
    clicks: findClicks(channels, sampleRate, { skip: attacks }),
  }
}
