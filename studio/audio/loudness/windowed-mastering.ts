/*
 * Finds the one gain that brings a sound to its loudness, then applies it window by window, so
 * that the whole need not be held at once. `findMasteringGain` reads the sound through `pass`,
 * which must start it afresh at each call: first to measure it, then, if peaks would pass the
 * ceiling, to hear several gains through limiters. `masterAudioWindows` runs the chosen gain
 * through a limiter of its own and takes out its lag.
 */
import { lastOf } from '@/base/known-entries'
import type { LoudnessTarget } from '@/media/records'
import { decibelsToGain } from '../gains'
import { LoudnessMeter } from './loudness-meter'
import { masteringGainDb } from './mastering'
import { TruePeakLimiter } from './true-peak-limiter'

/** Further gains that are tried side by side, as the limiter takes a part of each away. */
const TRIED_STEPS_DB = [0, 1, 2.5, 5, 9]

interface SoundWindow {
  samples: Float32Array[]
}

export interface MasteringGain {
  gainDb: number
  /** The sound before it. */
  input: LoudnessMeter
  /** How loud it comes out; null for silence. */
  reachedLufs: number | null
}

/**
 * The gain that brings a sound in windows to its loudness under the ceiling; found in two passes at most. Whoever only
 * asks how loud it gets is told sooner with a tolerance.
 */
export async function findMasteringGain(
  pass: () => AsyncIterable<SoundWindow>,
  sampleRate: number,
  channelCount: number,
  target: LoudnessTarget,
  toleranceLu = 0,
): Promise<MasteringGain> {
  const input = new LoudnessMeter(sampleRate, channelCount, { truePeak: false })
  for await (const { samples } of pass()) input.push(samples)
  const { integratedLufs: inputLufs, samplePeakDbfs } = input.summary()
  if (inputLufs === null || samplePeakDbfs === null) return { gainDb: 0, input, reachedLufs: null }
  const gainDb = masteringGainDb(inputLufs, target.integratedLufs)
  // A sample peak of −9 dBFS and a gain of 6 dB make −3, under a ceiling of −1: the loudness is
  // then taken to move by just the gain, and no limiter is tried.
  if (samplePeakDbfs + gainDb <= target.truePeakDbtp) {
    return { gainDb, input, reachedLufs: inputLufs + gainDb }
  }

  const tried = TRIED_STEPS_DB.map((step) => {
    const triedGainDb = masteringGainDb(inputLufs - step, target.integratedLufs)
    return {
      gainDb: triedGainDb,
      gain: decibelsToGain(triedGainDb),
      limiter: new TruePeakLimiter(sampleRate, channelCount, target.truePeakDbtp),
      meter: new LoudnessMeter(sampleRate, channelCount, { truePeak: false }),
    }
  })
  const results: { gainDb: number; lufs: number }[] = []
  // With a tolerance the plain gain is tried alone, and the other four cost a further pass only
  // when it falls short.
  for (const together of toleranceLu > 0 ? [tried.slice(0, 1), tried.slice(1)] : [tried]) {
    for await (const { samples } of pass()) {
      for (const { gain, limiter, meter } of together) meter.push(limiter.process(samples, gain))
    }
    results.push(
      ...together.map((one) => ({ gainDb: one.gainDb, lufs: one.meter.integrated() ?? inputLufs })),
    )
    if (lastOf(results).lufs >= target.integratedLufs - toleranceLu) break
  }
  // A tried gain may overshoot, but the gain returned is read off at the target, so no more than
  // that is promised.
  const reachedLufs = Math.min(target.integratedLufs, Math.max(...results.map(({ lufs }) => lufs)))
  return { gainDb: gainBetween(results, target.integratedLufs), input, reachedLufs }
}

/** The same windows, mastered with one gain. */
export async function* masterAudioWindows<Window extends SoundWindow>(
  windows: AsyncIterable<Window>,
  sampleRate: number,
  channelCount: number,
  { ceilingDbtp, gainDb }: { ceilingDbtp: number; gainDb: number },
): AsyncGenerator<Window> {
  const limiter = new TruePeakLimiter(sampleRate, channelCount, ceilingDbtp)
  const gain = decibelsToGain(gainDb)
  const unfilled: { window: Window; samples: Float32Array[]; fill: number }[] = []
  // At 48,000 Hz the limiter lags 87 samples. Of a first window of 1,000 the first 87 that come
  // out are dropped, 913 are filled in, and the window waits for 87 from the next call.
  let delayLeft = limiter.latency

  function* fillWindows(limited: readonly Float32Array[]): Generator<Window> {
    const length = limited[0]?.length ?? 0
    let from = Math.min(length, delayLeft)
    delayLeft -= from
    for (let next = unfilled[0]; next && from < length; next = unfilled[0]) {
      const { window, samples, fill } = next
      const windowLength = samples[0]!.length
      const end = Math.min(length, from + windowLength - fill)
      samples.forEach((channel, c) => {
        channel.set(limited[c]!.subarray(from, end), fill)
      })
      next.fill += end - from
      from = end
      if (next.fill === windowLength) {
        unfilled.shift()
        yield { ...window, samples }
      }
    }
  }

  for await (const window of windows) {
    const samples = window.samples.map((channel) => new Float32Array(channel.length))
    unfilled.push({ window, samples, fill: 0 })
    yield* fillWindows(limiter.process(window.samples, gain))
  }
  // The limiter still holds as many samples as were dropped at the start; they complete the
  // waiting windows.
  yield* fillWindows(limiter.flush())
}

/** Reads the gain of a loudness between the tried ones, or takes the last. */
function gainBetween(results: readonly { gainDb: number; lufs: number }[], targetLufs: number): number {
  const above = results.findIndex(({ lufs }) => lufs >= targetLufs)
  // −1 means that none got loud enough, and `at(-1)` is the last; at 0 the first suffices.
  if (above <= 0) return results.at(above)!.gainDb
  const [lower, upper] = [results[above - 1]!, results[above]!]
  // For −14 LUFS between 6 dB at −14.5 and 7 dB at −13.5 the part is 0.5, which gives 6.5 dB.
  const part = (targetLufs - lower.lufs) / (upper.lufs - lower.lufs)
  return lower.gainDb + part * (upper.gainDb - lower.gainDb)
}
