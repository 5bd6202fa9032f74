import { FRAME_SECONDS } from './sound-frames'

type TempoRange = readonly [low: number, high: number]

/** BPM. */
const TEMPO_RANGE: TempoRange = [50, 200]
const COMMON_TEMPO = 110
const HARMONICS = 4

/** The shares of the onsets' energy that come back after a beat: noise has the first, a drum machine the second. */
const NO_PULSE = 0.1
const CLEAR_PULSE = 0.4
/** Below this there is no beat to follow. */
const LEAST_CONFIDENCE = 0.3
const MIN_BEATS = 6
/** Onsets between the beats as strong as those on them tell of twice the tempo. */
const OFFBEAT_SHARE = 0.96
/** Beats before the music and after it have less than this share of the usual onset. */
const HEARD_SHARE = 0.4

const CHANGE_WINDOW = 800
const CHANGE_STEP = 200
const CHANGE_SHARE = 0.04
const CLEAR_WINDOW = 0.25

export interface Pulse {
  bpm: number
  /** 0 to 1. */
  confidence: number
  /** Frames, with fractions. */
  beats: number[]
}

/** The steady beat of a sound; null without one. */
export function findPulse(onsets: Float32Array): Pulse | null {
  const period = estimateTempo(onsets, TEMPO_RANGE)
  const pulse = followPulse(onsets, period)
  if (!pulse) return null
  const between = pulse.beats.slice(1).map((beat, index) => (beat + pulse.beats[index]!) / 2)
  const isHalf =
    2 * pulse.bpm <= TEMPO_RANGE[1] &&
    meanNear(onsets, between) > OFFBEAT_SHARE * meanNear(onsets, pulse.beats)
  return isHalf ? (followPulse(onsets, period / 2) ?? pulse) : pulse
}

/** The beat's length in frames, with a fraction. */
function estimateTempo(onsets: Float32Array, [low, high]: TempoRange): number {
  const correlations = new Map<number, number>()
  const correlationAt = (lag: number) => {
    const known = correlations.get(lag) ?? correlationOf(onsets, lag)
    correlations.set(lag, known)
    return known
  }
  const scoreOf = (lag: number) => {
    let score = 0
    for (let n = 1; n <= HARMONICS; n++) score += correlationAt(lag * n) / n
    const octaves = Math.log2(60 / (lag * FRAME_SECONDS) / COMMON_TEMPO)
    return score * Math.exp(-0.5 * octaves * octaves)
  }
  const first = Math.round(60 / high / FRAME_SECONDS)
  const last = Math.round(60 / low / FRAME_SECONDS)
  let best = first
  for (let lag = first; lag <= last; lag++) if (scoreOf(lag) > scoreOf(best)) best = lag
  const peak = scoreOf(best)
  const left = best > first ? scoreOf(best - 1) : peak
  const right = best < last ? scoreOf(best + 1) : peak
  const curve = left - 2 * peak + right
  const offset = curve === 0 ? 0 : (0.5 * (left - right)) / curve
  return best + Math.max(-0.5, Math.min(0.5, offset))
}

/** The frames of the beats: strong onsets that lie evenly apart. */
function trackBeats(onsets: Float32Array, period: number, tightness = 100): number[] {
  const scores = new Float64Array(onsets.length)
  const previous = new Int32Array(onsets.length).fill(-1)
  const shortest = Math.round(period / 2)
  const costs = Array.from({ length: Math.round(2 * period) - shortest + 1 }, (_, index) => {
    return tightness * Math.log((shortest + index) / period) ** 2
  })
  for (let frame = 0; frame < onsets.length; frame++) {
    let best = 0
    for (const [index, cost] of costs.entries()) {
      const from = frame - shortest - index
      if (from < 0) break
      const score = scores[from]! - cost
      if (score <= best) continue
      best = score
      previous[frame] = from
    }
    scores[frame] = onsets[frame]! + best
  }
  let last = Math.max(0, onsets.length - Math.round(period))
  for (let frame = last + 1; frame < onsets.length; frame++) if (scores[frame]! > scores[last]!) last = frame
  const beats: number[] = []
  for (let frame = onsets.length > 0 ? last : -1; frame >= 0; frame = previous[frame]!) beats.push(frame)
  return beats.reverse()
}

/** The tempo of the first seconds where it is clear, else that of the whole. */
export function startingTempo(onsets: Float32Array, bpm: number): number {
  const part = onsets.subarray(0, CHANGE_WINDOW)
  const period = estimateTempo(part, [0.7 * bpm, 1.4 * bpm])
  return periodicity(part, period) >= CLEAR_WINDOW ? 60 / (period * FRAME_SECONDS) : bpm
}

/** Where the music goes on at another speed; a single odd stretch is no change. */
export function tempoChanges(onsets: Float32Array, bpm: number): { time: number; bpm: number }[] {
  if (onsets.length < 2 * CHANGE_WINDOW) return []
  const windows: { time: number; bpm: number; isClear: boolean }[] = []
  for (let start = 0; start + CHANGE_WINDOW <= onsets.length; start += CHANGE_STEP) {
    const part = onsets.subarray(start, start + CHANGE_WINDOW)
    const period = estimateTempo(part, [0.7 * bpm, 1.4 * bpm])
    windows.push({
      time: (start + CHANGE_WINDOW / 2) * FRAME_SECONDS,
      bpm: 60 / (period * FRAME_SECONDS),
      isClear: periodicity(part, period) >= CLEAR_WINDOW,
    })
  }
  const changes: { time: number; bpm: number }[] = []
  let current = startingTempo(onsets, bpm)
  for (let index = 1; index < windows.length - 1; index++) {
    const here = windows[index]!
    const next = windows[index + 1]!
    const isChange =
      here.isClear &&
      next.isClear &&
      Math.abs(here.bpm / current - 1) > CHANGE_SHARE &&
      Math.abs(next.bpm / here.bpm - 1) <= CHANGE_SHARE
    if (!isChange) continue
    current = (here.bpm + next.bpm) / 2
    changes.push({ time: Math.round(here.time * 10) / 10, bpm: Math.round(current * 10) / 10 })
  }
  return changes
}

function followPulse(onsets: Float32Array, period: number): Pulse | null {
  const share = (periodicity(onsets, period) - NO_PULSE) / (CLEAR_PULSE - NO_PULSE)
  const confidence = Math.max(0, Math.min(1, share))
  const beats = heardBeats(onsets, trackBeats(onsets, period)).map((frame) => summitNear(onsets, frame))
  if (confidence < LEAST_CONFIDENCE || beats.length < MIN_BEATS) return null
  return {
    bpm: 60 / (meanSpacing(beats) * FRAME_SECONDS),
    confidence: Math.round(confidence * 100) / 100,
    beats,
  }
}

function heardBeats(onsets: Float32Array, beats: readonly number[]): number[] {
  const strengths = beats.map((beat) => strengthNear(onsets, beat))
  const usual = strengths.toSorted((a, b) => a - b)[Math.floor(beats.length / 2)] ?? 0
  const isHeard = (strength: number) => strength > HEARD_SHARE * usual
  return beats.slice(strengths.findIndex(isHeard), strengths.findLastIndex(isHeard) + 1)
}

/** How much of the onsets comes back after one beat, two and four. */
function periodicity(onsets: Float32Array, period: number): number {
  const mean = onsets.reduce((sum, value) => sum + value, 0) / Math.max(1, onsets.length)
  const centred = onsets.map((value) => value - mean)
  const whole = correlationOf(centred, 0)
  if (whole <= 0) return 0
  const returns = [1, 2, 4].map((beats) => {
    const lag = Math.round(beats * period)
    return Math.max(...[-1, 0, 1].map((offset) => correlationOf(centred, lag + offset)))
  })
  return Math.max(...returns) / whole
}

function correlationOf(series: Float32Array, lag: number): number {
  if (lag >= series.length) return 0
  let sum = 0
  for (let i = lag; i < series.length; i++) sum += series[i]! * series[i - lag]!
  return sum / (series.length - lag)
}

/** The slope of a straight line through the beats: one late beat hardly moves it. */
function meanSpacing(beats: readonly number[]): number {
  const middle = (beats.length - 1) / 2
  const mean = beats.reduce((sum, beat) => sum + beat, 0) / beats.length
  let rise = 0
  let run = 0
  for (const [index, beat] of beats.entries()) {
    rise += (index - middle) * (beat - mean)
    run += (index - middle) ** 2
  }
  return rise / run
}

/** The place between the frames at which the onset is strongest. */
function summitNear(onsets: Float32Array, frame: number): number {
  const [left, peak, right] = [onsets[frame - 1] ?? 0, onsets[frame]!, onsets[frame + 1] ?? 0]
  const curve = left - 2 * peak + right
  if (curve >= 0) return frame
  return frame + Math.max(-0.5, Math.min(0.5, (0.5 * (left - right)) / curve))
}

function meanNear(onsets: Float32Array, places: readonly number[]): number {
  return places.reduce((sum, place) => sum + strengthNear(onsets, place), 0) / Math.max(1, places.length)
}

function strengthNear(onsets: Float32Array, place: number): number {
  const frame = Math.round(place)
  return Math.max(...[-2, -1, 0, 1, 2].map((offset) => onsets[frame + offset] ?? 0))
}
