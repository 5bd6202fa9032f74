/*
 * Measures a whole sound and gathers the results in one summary. Pieces of all channels pass
 * through three running meters, for loudness, frames and clipping; after the last piece, `finish`
 * derives the rest from what they collected. The rhythm comes first there, because its confidence
 * and downbeats decide the sections; the cues read those measures, and the summary lines read
 * everything. `analyseSound` takes the same path for a sound already in memory. Positions are
 * counted in frames until `onsetTime` turns them into seconds.
 */
import { toTenths, toThousandths } from '@/base/rounding'
import { LoudnessMeter } from '../loudness/loudness-meter'
import type { MusicAnalyseRequest, TrackAnalysisSummary } from '../records'
import { findBars, groundBeats } from './bars'
import { type Clipping, ClippingMeter } from './clipping'
import { findCues } from './cues'
import { levelShifts } from './level-shifts'
import { musicSections } from './sections'
import { BAND_NAMES, FRAME_SECONDS, FrameMeter, powerToLevel, type SoundFrames } from './sound-frames'
import { measureSpeech } from './speech-measures'
import { summaryLines } from './summary-lines'
import { findPulse, startingTempo, tempoChanges } from './tempo'

const PIECE_SECONDS = 10
/** Seconds, one block of the loudness meter. */
const STEP_SECONDS = 0.1
/**
 * Four blocks of 0.1 s make the 0.4 s window of momentary loudness, and thirty make the 3 s of
 * short-term loudness. Both counts depend on `STEP_SECONDS`.
 */
const MOMENTARY_BLOCKS = 4
const SHORT_TERM_BLOCKS = 30
/**
 * Both caps keep the earliest finds and drop what comes later, so a very long or dense sound is
 * covered from its start only.
 */
const MAX_ONSETS = 4000
const MAX_ACCENTS = 2000
/** Times the spread of the onset series. */
const LEAST_ONSET = 1
const ONSETS_APART_FRAMES = 5
const ACCENT_RISE_DB = 6
const ACCENT_FRAMES = 5
const ACCENTS_APART_FRAMES = 10
/**
 * Below this the beats are still reported, but no sections are built on them.
 */
const STEADY_CONFIDENCE = 0.5
/** An onset is found this much before it is heard. */
const ONSET_LAG_SECONDS = 0.002

/** Everything that can be told of a sound without listening to it. */
export function analyseSound({
  channels,
  sampleRate,
}: Pick<MusicAnalyseRequest, 'channels' | 'sampleRate'>): TrackAnalysisSummary {
  const analyser = new SoundAnalyser(sampleRate, channels.length)
  const pieceLength = PIECE_SECONDS * sampleRate
  // The first channel sets the length for all. With no channels or no samples nothing is pushed,
  // and `finish` still answers, with a duration of 0.
  for (let start = 0; start < (channels[0]?.length ?? 0); start += pieceLength) {
    // `subarray` gives views, so cutting the sound into pieces copies no samples; the last piece
    // is simply shorter.
    analyser.push(channels.map((samples) => samples.subarray(start, start + pieceLength)))
  }
  return analyser.finish()
}

/** The same of a sound that comes piece by piece: hours of it need not be held at once. */
export class SoundAnalyser {
  private readonly loudness: LoudnessMeter
  private readonly frames: FrameMeter
  /**
   * One meter a channel, since a run of clipped samples has to be followed within its own channel.
   */
  private readonly clipping: ClippingMeter[]
  /**
   * In samples of one channel, not of all together.
   */
  private length = 0

  constructor(
    private readonly sampleRate: number,
    private readonly channelCount: number,
  ) {
    this.loudness = new LoudnessMeter(sampleRate, channelCount)
    this.frames = new FrameMeter(sampleRate, channelCount)
    this.clipping = Array.from({ length: channelCount }, () => new ClippingMeter())
  }

  /**
   * Pieces must come in order, with one array for each channel promised to the constructor, all of
   * the same length: the duration is counted from the first alone.
   */
  push(channels: readonly Float32Array[]): void {
    this.loudness.push(channels)
    this.frames.push(channels)
    for (const [index, meter] of this.clipping.entries()) meter.push(channels[index]!)
    this.length += channels[0]?.length ?? 0
  }

  /**
   * Call it once, after the last `push`.
   */
  finish(): TrackAnalysisSummary {
    const { loudness, sampleRate, channelCount } = this
    const duration = toThousandths(this.length / sampleRate)
    const frames = this.frames.finish()
    const rhythm = measureRhythm(frames)
    // Without a pulse the confidence is 0, so this is false and `musicSections` is never asked.
    const isSteady = rhythm.tempo.confidence >= STEADY_CONFIDENCE
    const measured = {
      version: 1 as const,
      duration,
      sampleRate,
      channels: channelCount,
      loudness: loudness.summary(),
      step: STEP_SECONDS,
      momentary: loudness.windowLoudness(MOMENTARY_BLOCKS).map(roundLevel),
      shortTerm: loudness.windowLoudness(SHORT_TERM_BLOCKS).map(roundLevel),
      bands: bandSeries(frames),
      onsets: findOnsets(frames.onsets),
      accents: findAccents(frames.levels),
      shifts: levelShifts(frames.levels),
      ...rhythm,
      sections: isSteady ? musicSections(rhythm.downbeats, frames.levels, duration) : [],
    }
    const analysis = {
      ...measured,
      cues: findCues(measured, frames.levels),
      speech: measureSpeech(frames, sampleRate),
      clipping: clippingOf(this.clipping.map((meter) => meter.result())),
    }
    return { ...analysis, summary: summaryLines(analysis) }
  }
}

/**
 * Beats stay in frames, possibly fractional, until the end, because `groundBeats` and `findBars`
 * look them up in the frame series. `groundBeats` may move them to the places in between, so the
 * bars have to be sought after it.
 */
function measureRhythm(frames: SoundFrames): Pick<TrackAnalysisSummary, 'tempo' | 'beats' | 'downbeats'> {
  const pulse = findPulse(frames.onsets)
  if (!pulse) {
    return { tempo: { bpm: null, confidence: 0, beatsPerBar: 4, changes: [] }, beats: [], downbeats: [] }
  }
  const beats = groundBeats(frames, pulse.beats)
  const { beatsPerBar, downbeats } = findBars(frames, beats)
  const changes = tempoChanges(frames.onsets, pulse.bpm)
  // Once the tempo moves, one figure for the whole piece would fit no part of it: `bpm` then tells
  // the tempo at the start and `changes` the rest.
  const bpm = changes.length > 0 ? startingTempo(frames.onsets, pulse.bpm) : pulse.bpm
  return {
    tempo: {
      bpm: Math.round(bpm * 10) / 10,
      confidence: pulse.confidence,
      beatsPerBar,
      changes,
    },
    beats: beats.map(onsetTime),
    downbeats: downbeats.map(onsetTime),
  }
}

function findOnsets(onsets: Float32Array): TrackAnalysisSummary['onsets'] {
  // An onset must be the highest of the 11 frames around it, five on either side. The window
  // includes the frame itself, hence `>=`.
  const isOnset = (value: number, frame: number) =>
    value >= LEAST_ONSET &&
    value >=
      Math.max(...onsets.subarray(Math.max(0, frame - ONSETS_APART_FRAMES), frame + ONSETS_APART_FRAMES + 1))
  const found: TrackAnalysisSummary['onsets'] = []
  for (const [frame, value] of onsets.entries()) {
    if (found.length < MAX_ONSETS && isOnset(value, frame))
      found.push({ time: onsetTime(frame), strength: toTenths(value) })
  }
  return found
}

/** Moments that are much louder than the one before; `strength` in dB. */
function findAccents(levels: Float32Array): TrackAnalysisSummary['accents'] {
  const found: TrackAnalysisSummary['accents'] = []
  // Lets the first accent through, however early it comes.
  let last = Number.NEGATIVE_INFINITY
  for (let frame = ACCENT_FRAMES; frame < levels.length && found.length < MAX_ACCENTS; frame++) {
    // Compares with the level five frames back, so a climb spread over a few frames still counts
    // in full: from -30 to -22 dB is a rise of 8, above the 6 needed.
    const rise = levels[frame]! - levels[frame - ACCENT_FRAMES]!
    // While the level still climbs, the next frame is the better candidate. The last frame has no
    // successor and is compared with itself, so it passes.
    const isSummit = levels[frame]! >= (levels[frame + 1] ?? levels[frame]!)
    if (rise < ACCENT_RISE_DB || !isSummit || frame - last < ACCENTS_APART_FRAMES) continue
    last = frame
    found.push({ time: onsetTime(frame), strength: toTenths(rise) })
  }
  return found
}

function bandSeries({ count, bands }: SoundFrames): TrackAnalysisSummary['bands'] {
  const framesAStep = Math.round(STEP_SECONDS / FRAME_SECONDS)
  const entries = BAND_NAMES.map((name) => {
    // Frames at the end that don't fill a step are left out.
    const series = Array.from({ length: Math.floor(count / framesAStep) }, (_, step) => {
      const part = bands[name].subarray(step * framesAStep, (step + 1) * framesAStep)
      // Powers are averaged before the change to a level. Powers of 1 and 0.01 average about -3
      // dB, whereas the mean of their levels, 0 and -20, would be -10 and hide the loud part.
      return toTenths(powerToLevel(part.reduce((sum, power) => sum + power, 0) / framesAStep))
    })
    return [name, series]
  })
  return Object.fromEntries(entries)
}

/** Of all channels together. */
function clippingOf(channels: readonly Clipping[]): Clipping {
  // Channels are equally long, so the mean of their shares is the share of all samples: 0.1 and
  // 0.3 give 0.2. Events add up, so a clip in both channels counts twice. The 1 avoids dividing by
  // zero without channels.
  return {
    share: channels.reduce((sum, { share }) => sum + share, 0) / Math.max(1, channels.length),
    events: channels.reduce((sum, { events }) => sum + events, 0),
  }
}

function onsetTime(frame: number): number {
  return toThousandths(frame * FRAME_SECONDS + ONSET_LAG_SECONDS)
}

/**
 * Null means that there is no level, and must not turn into a number.
 */
function roundLevel(level: number | null): number | null {
  return level === null ? null : toTenths(level)
}
