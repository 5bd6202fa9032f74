import { LoudnessMeter } from '../loudness/loudness-meter'
import type { MusicAnalyseRequest, TrackAnalysisSummary } from '../records'
import { toMilliseconds, toTenths } from '../rounding'
import { findBars } from './bars'
import { measureClipping } from './clipping'
import { findCues } from './cues'
import { levelShifts } from './level-shifts'
import { musicSections } from './sections'
import {
  BAND_NAMES,
  FRAME_SECONDS,
  measureFrames,
  mixDown,
  powerToLevel,
  type SoundFrames,
} from './sound-frames'
import { measureSpeech } from './speech-measures'
import { summaryLines } from './summary-lines'
import { findPulse, startingTempo, tempoChanges } from './tempo'

/** Seconds, one block of the loudness meter. */
const STEP_SECONDS = 0.1
const MOMENTARY_BLOCKS = 4
const SHORT_TERM_BLOCKS = 30
const MAX_ONSETS = 4000
const MAX_ACCENTS = 2000
/** Times the spread of the onset series. */
const LEAST_ONSET = 1
const ONSETS_APART_FRAMES = 5
const ACCENT_RISE_DB = 6
const ACCENT_FRAMES = 5
const ACCENTS_APART_FRAMES = 10
const STEADY_CONFIDENCE = 0.5
/** An onset is found this much before it is heard. */
const ONSET_LAG_SECONDS = 0.002

/** Everything that can be told of a sound without listening to it. */
export function analyseSound({
  channels,
  sampleRate,
}: Pick<MusicAnalyseRequest, 'channels' | 'sampleRate'>): TrackAnalysisSummary {
  const duration = toMilliseconds((channels[0]?.length ?? 0) / sampleRate)
  const meter = new LoudnessMeter(sampleRate, channels.length)
  meter.push(channels)
  const frames = measureFrames(channels, sampleRate)
  const rhythm = measureRhythm(frames)
  const isSteady = rhythm.tempo.confidence >= STEADY_CONFIDENCE
  const measured = {
    ...{ version: 1 as const, duration, sampleRate, channels: channels.length },
    loudness: meter.summary(),
    step: STEP_SECONDS,
    momentary: meter.windowLoudness(MOMENTARY_BLOCKS).map(roundLevel),
    shortTerm: meter.windowLoudness(SHORT_TERM_BLOCKS).map(roundLevel),
    bands: bandSeries(frames),
    onsets: findOnsets(frames.onsets),
    accents: findAccents(frames.levels),
    shifts: levelShifts(frames.levels),
    ...rhythm,
    sections: isSteady ? musicSections(rhythm.downbeats, channels, sampleRate, duration) : [],
  }
  const analysis = {
    ...measured,
    cues: findCues(measured, frames.levels),
    speech: measureSpeech(frames, mixDown(channels), sampleRate),
    clipping: clippingOf(channels),
  }
  return { ...analysis, summary: summaryLines(analysis) }
}

function measureRhythm(frames: SoundFrames): Pick<TrackAnalysisSummary, 'tempo' | 'beats' | 'downbeats'> {
  const pulse = findPulse(frames.onsets)
  if (!pulse) {
    return { tempo: { bpm: null, confidence: 0, beatsPerBar: 4, changes: [] }, beats: [], downbeats: [] }
  }
  const { beatsPerBar, downbeats } = findBars(frames, pulse.beats)
  const changes = tempoChanges(frames.onsets, pulse.bpm)
  const bpm = changes.length > 0 ? startingTempo(frames.onsets, pulse.bpm) : pulse.bpm
  return {
    tempo: {
      bpm: Math.round(bpm * 10) / 10,
      confidence: pulse.confidence,
      beatsPerBar,
      changes,
    },
    beats: pulse.beats.map(onsetTime),
    downbeats: downbeats.map(onsetTime),
  }
}

function findOnsets(onsets: Float32Array): TrackAnalysisSummary['onsets'] {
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
  let last = Number.NEGATIVE_INFINITY
  for (let frame = ACCENT_FRAMES; frame < levels.length && found.length < MAX_ACCENTS; frame++) {
    const rise = levels[frame]! - levels[frame - ACCENT_FRAMES]!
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
    const series = Array.from({ length: Math.floor(count / framesAStep) }, (_, step) => {
      const part = bands[name].subarray(step * framesAStep, (step + 1) * framesAStep)
      return toTenths(powerToLevel(part.reduce((sum, power) => sum + power, 0) / framesAStep))
    })
    return [name, series]
  })
  return Object.fromEntries(entries)
}

/** Of all channels together. */
function clippingOf(channels: readonly Float32Array[]): TrackAnalysisSummary['clipping'] {
  const each = channels.map((samples) => measureClipping(samples, 0, samples.length))
  return {
    share: each.reduce((sum, { share }) => sum + share, 0) / Math.max(1, channels.length),
    events: each.reduce((sum, { events }) => sum + events, 0),
  }
}

function onsetTime(frame: number): number {
  return toMilliseconds(frame * FRAME_SECONDS + ONSET_LAG_SECONDS)
}

function roundLevel(level: number | null): number | null {
  return level === null ? null : toTenths(level)
}
