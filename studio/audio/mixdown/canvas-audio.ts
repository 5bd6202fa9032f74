/*
 * Turns an opened `Mix` into finished stereo sound, either whole or as a stream of windows. Both
 * ways take the same steps in the same order: master gain, then clipping or, with a loudness
 * target, mastering, and last the fades at hot ends. These steps work on the sample arrays in
 * place, so each window is changed on its way through. The mix is disposed of in the end, also
 * after a failure.
 */
import { firstOf } from '@/base/known-entries'
import { createLogger } from '@/base/logger'
import { newReason, TextError } from '@/base/text-error'
import type { CanvasAudio, LoudnessTarget } from '@/media/records'
import { LoudnessMeter } from '../loudness/loudness-meter'
import type { LoudnessMaster } from '../loudness/mastering'
import { findMasteringGain, masterAudioWindows } from '../loudness/windowed-mastering'
import { runMusicWorkerRequest } from '../music/music'
import { fadeHotEdges, MAX_EDGE_FADE_SAMPLES } from './hot-edges'
import { applyMasterGain, clipPeaks, Mix } from './mix'
import { MIX_RATE, type MixWindow } from './mix-format'
import { getAudioPacketPassthroughPlan } from './packet-passthrough'

const logger = createLogger('mixdown')

/** The sound of a composition, made offline: on the page or in a worker alike. */
export const canvasAudio: CanvasAudio = {
  async processAudio(composition, signal, strictMedia = false, onLeftOut) {
    const mix = await Mix.open({ composition, signal, strictMedia, onLeftOut })
    try {
      if (mix.segments.length === 0) {
        logger.info('No audio segments to process')
        return null
      }
      const { fps, durationInFrames, masterBusDb = 0, loudness } = composition
      const durationSeconds = durationInFrames / fps
      const format = { sampleRate: MIX_RATE, channels: 2 } as const
      logger.info('Processing audio', { segmentCount: mix.segments.length, ...format, durationSeconds })
      let samples: Float32Array[] = [new Float32Array(mix.length), new Float32Array(mix.length)]
      let start = 0
      for await (const window of mix.windows()) {
        window.samples.forEach((channel, side) => {
          samples[side]!.set(channel, start)
        })
        start += firstOf(window.samples).length
      }
      // Known only after the last window: there were segments, but none of them gave sound.
      if (!mix.hasSounded) {
        logger.warn('No audio segments were successfully processed')
        return null
      }
      applyMasterGain(samples, masterBusDb)
      // With a loudness target the peaks stay whole, as the mastering has its own ceiling for
      // them.
      if (!loudness) clipPeaks(samples)
      let master: Omit<LoudnessMaster, 'channels'> | undefined
      if (loudness) {
        const { channels, ...rest } = await runMusicWorkerRequest(
          { type: 'master', channels: samples, sampleRate: MIX_RATE, target: loudness },
          signal,
        )
        samples = channels
        master = rest
        logger.info('Mastered audio to its loudness target', master)
      }
      // Comes last and works on the mastered arrays, so that no later gain changes the faded ends.
      const edgeFade = { headMs: fadeHotEdges([samples], 'head'), tailMs: fadeHotEdges([samples], 'tail') }
      logger.info('Audio processing complete', {
        outputSamples: mix.length,
        channels: 2,
        durationSeconds,
        masterBusDb,
        edgeFade,
      })
      return { samples, ...format, ...(master && { master }) }
    } finally {
      mix.dispose()
    }
  },

  async *processAudioWindows(composition, signal, strictMedia = false, onLeftOut) {
    // With a target the windows are made two or three times: to measure, perhaps to try gains, and
    // to deliver.
    const hasMorePasses = composition.loudness !== undefined
    const mix = await Mix.open({ composition, signal, strictMedia, onLeftOut, hasMorePasses })
    try {
      if (mix.segments.length === 0) {
        throw new TextError({
          ...newReason('errors.noSoundToExport'),
          message: 'Audio timeline has no segments to mix',
        })
      }
      const { masterBusDb, loudness } = composition
      const windows = loudness
        ? masteredWindows(mix, masterBusDb, loudness)
        : finishedWindows(mix, masterBusDb, { clips: true })
      // Delegated inside the `try`, so the mix stays open while windows are taken and is disposed
      // of even if the caller stops early.
      yield* withFadedEdges(windows)
    } finally {
      mix.dispose()
    }
  },

  getAudioPacketPassthroughPlan,

  async hasCompositionAudio(composition, strictMedia = false, signal = new AbortController().signal) {
    const mix = await Mix.open({ composition, signal, strictMedia })
    // No window is made; the list of segments alone gives the answer.
    mix.dispose()
    return mix.segments.length > 0
  },

  createPeakMeter() {
    const meter = new LoudnessMeter(MIX_RATE, 2)
    return {
      push: (channels) => meter.push(channels),
      truePeakDbtp: () => meter.summary().truePeakDbtp,
    }
  },
}

/** Before its master. */
export async function* finishedWindows(
  mix: Mix,
  masterBusDb: number | undefined,
  { clips }: { clips: boolean },
): AsyncGenerator<MixWindow> {
  for await (const window of mix.windows()) {
    applyMasterGain(window.samples, masterBusDb)
    if (clips) clipPeaks(window.samples)
    yield window
  }
}

async function* masteredWindows(
  mix: Mix,
  masterBusDb: number | undefined,
  target: LoudnessTarget,
): AsyncGenerator<MixWindow> {
  // A generator runs only once, so each pass gets a new one over the same mix.
  const pass = () => finishedWindows(mix, masterBusDb, { clips: false })
  const { gainDb, input } = await findMasteringGain(pass, MIX_RATE, 2, target)
  const { integratedLufs: targetLufs, truePeakDbtp } = target
  logger.info('Mastering windowed audio to its loudness target', {
    inputLufs: input.integrated(),
    gainDb,
    targetLufs,
    truePeakDbtp,
  })
  // Listens behind the limiter. `reachedLufs` is the loudness up to that window, so the last one
  // has that of the whole.
  const meter = new LoudnessMeter(MIX_RATE, 2, { truePeak: false })
  for await (const window of masterAudioWindows(pass(), MIX_RATE, 2, { ceilingDbtp: truePeakDbtp, gainDb })) {
    meter.push(window.samples)
    yield { ...window, reachedLufs: meter.integrated() }
  }
}

/** Holds windows back until the fades at both ends of the whole fit into them. */
async function* withFadedEdges(windows: AsyncIterable<MixWindow>): AsyncGenerator<MixWindow> {
  const held: MixWindow[] = []
  const heldSamples = (from: number) =>
    held.slice(from).reduce((length, { samples }) => length + firstOf(samples).length, 0)
  const fade = (edge: 'head' | 'tail') =>
    fadeHotEdges(
      held.map(({ samples }) => samples),
      edge,
    )

  let headMs: number | undefined
  for await (const window of windows) {
    held.push(window)
    // The head must be faded before its first window leaves, which takes enough samples to hold
    // the longest fade.
    if (headMs === undefined && heldSamples(0) >= MAX_EDGE_FADE_SAMPLES) headMs = fade('head')
    // A window leaves only if those behind it can hold the longest tail fade. Were that 2,400
    // samples, with windows of 1,000, the first would leave when the fourth arrives, as 3,000
    // remain.
    while (headMs !== undefined && heldSamples(1) >= MAX_EDGE_FADE_SAMPLES) yield held.shift()!
  }
  // A sound shorter than the longest fade gets here with its head not yet faded.
  headMs ??= fade('head')
  // The tail is faded within this call, while the last windows are still held; without the line
  // there is no tail fade.
  logger.info('Faded the windowed mix at its hot ends', { headMs, tailMs: fade('tail') })
  yield* held
}
