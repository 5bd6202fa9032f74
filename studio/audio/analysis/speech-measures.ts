/*
 * Finds the stretches of speech in measured frames and judges the recording by them. The level
 * between 200 and 5000 Hz decides which frames are spoken, and that one decision splits all
 * others: spoken frames give level spread, sibilance and plosives, the remaining ones the noise
 * floor and the hum. Percentiles of sorted levels stand in for means and extremes, so a few odd
 * frames hardly move a result. Ranges are frames with the end excluded until they become seconds
 * for the caller.
 */
import { toTenths } from '@/base/rounding'
import type { SpeechAnalysis } from '../records'
import { FRAME_SECONDS, HUM_SIZE, MAINS_HERTZ, powerToLevel, type SoundFrames } from './sound-frames'

type Range = [start: number, end: number]

/** Speech lies at least so far above the room, and no further than this below its loudest words. */
const ABOVE_ROOM_DB = 8
const BELOW_VOICE_DB = 28
const LOWEST_VOICE_DB = -65
/** A voice falls so far between its syllables; a sound that does not is none. */
const SYLLABLE_DB = 12
/**
 * A quarter of a second: shorter pauses stay inside a stretch, count as spoken and so add nothing
 * to the noise floor.
 */
const LONGEST_GAP_FRAMES = 25
const SHORTEST_RANGE_FRAMES = 12
/** A burst of air stands out of the lows by this. */
const BURST_DB = 15
const BURSTS_APART_FRAMES = 10
const MAX_BURSTS = 200
const HUM_SECONDS = 0.5

/** What can be told of a voice: where it speaks, and the usual faults of a recording. */
export function measureSpeech(frames: SoundFrames, sampleRate: number): SpeechAnalysis {
  const { levels, bands } = frames
  const voice = bands['low-mid'].map((power, frame) => powerToLevel(power + bands['high-mid'][frame]!))
  const spoken = findSpokenFrames(voice)
  const isSpoken = new Uint8Array(levels.length)
  for (const [start, end] of spoken) isSpoken.fill(1, start, end)
  const words = sorted(levels.filter((_, frame) => isSpoken[frame] === 1))
  const room = sorted(levels.filter((_, frame) => isSpoken[frame] === 0))
  // The difference is taken before the filter, while an index still is a frame. It compares each
  // frame with itself, so a louder voice alone does not raise it.
  const hiss = sorted(
    voice
      .map((level, frame) => powerToLevel(bands.high[frame]!) - level)
      .filter((_, frame) => isSpoken[frame] === 1),
  )
  const noiseFloorDb = room.length > 0 ? toTenths(shareOf(room, 0.5)) : null
  const wordLevel = words.length > 0 ? shareOf(words, 0.5) : null
  const measures = {
    levelSpreadDb: words.length > 0 ? toTenths(shareOf(words, 0.9) - shareOf(words, 0.1)) : null,
    noiseFloorDb,
    signalToNoiseDb: wordLevel === null || noiseFloorDb === null ? null : toTenths(wordLevel - noiseFloorDb),
    humDb: measureHum(frames.hums, sampleRate, isSpoken),
    sibilanceDb: hiss.length > 0 ? toTenths(shareOf(hiss, 0.95)) : null,
  }
  const plosives = spoken.flatMap(([start, end]) => lowBursts(frames, start, end)).slice(0, MAX_BURSTS)
  const ranges = spoken.map(([start, end]): Range => [toSeconds(start), toSeconds(end)])
  return { ranges, plosives, ...measures, summary: describeSpeech(ranges, plosives, measures) }
}

/** Seconds of low bursts, such as a p close to the microphone, between two frames. */
function lowBursts({ bands }: SoundFrames, from: number, to: number): number[] {
  const lows = bands.low.subarray(from, to).map(powerToLevel)
  // The usual level is that of this stretch alone, so a deep voice or a steady rumble raises the
  // bar for its own bursts.
  const usual = shareOf(sorted(lows), 0.5)
  const bursts: number[] = []
  let last = Number.NEGATIVE_INFINITY
  for (const [index, low] of lows.entries()) {
    const frame = from + index
    const body = powerToLevel(bands['high-mid'][frame]! + bands.high[frame]!)
    // A burst must also outweigh everything above 1000 Hz, or a loud vowel could pass. The
    // distance counts from the last accepted burst: a rise over frames 100 to 112 gives 100 and
    // 110.
    if (low < usual + BURST_DB || low <= body || frame - last < BURSTS_APART_FRAMES) continue
    bursts.push(toSeconds(frame))
    last = frame
    if (bursts.length === MAX_BURSTS) break
  }
  return bursts
}

function findSpokenFrames(voice: Float32Array): Range[] {
  const levels = sorted(voice)
  if (levels.length === 0 || shareOf(levels, 0.95) - shareOf(levels, 0.1) < SYLLABLE_DB) return []
  // With a room at −60 and loud words at −20 dB the candidates are −65, −52 and −48, so −48 wins.
  // With the room at −35 the middle one is −28, which keeps the threshold below the words when the
  // two lie close.
  const threshold = Math.max(
    LOWEST_VOICE_DB,
    Math.min(shareOf(levels, 0.1) + ABOVE_ROOM_DB, shareOf(levels, 0.95) - ABOVE_ROOM_DB),
    shareOf(levels, 0.95) - BELOW_VOICE_DB,
  )
  const ranges: Range[] = []
  for (const [frame, level] of voice.entries()) {
    if (level < threshold) continue
    const last = ranges.at(-1)
    if (last && frame - last[1] <= LONGEST_GAP_FRAMES) last[1] = frame + 1
    else ranges.push([frame, frame + 1])
  }
  // Filtered only after gaps are bridged, so short syllables that follow each other closely
  // survive together while a lone click is dropped.
  return ranges.filter(([start, end]) => end - start >= SHORTEST_RANGE_FRAMES)
}

/** The level of the mains in the pauses; null when there are none. */
function measureHum(hums: Float32Array, sampleRate: number, isSpoken: Uint8Array): number | null {
  // Fifty frames in a row. Half a second holds 25 turns of 50 Hz and 30 of 60 Hz, both whole, so
  // neither tone leaks into the other's sum.
  const needed = Math.round(HUM_SECONDS / FRAME_SECONDS)
  let quiet = 0
  for (const [frame, spoken] of isSpoken.entries()) {
    quiet = spoken ? 0 : quiet + 1
    if (quiet < needed) continue
    const part = hums.subarray((frame + 1 - needed) * HUM_SIZE, (frame + 1) * HUM_SIZE)
    const levels = MAINS_HERTZ.map((_, index) => toneLevel(part, index * 2, HUM_SECONDS * sampleRate))
    return toTenths(Math.max(...levels))
  }
  return null
}

function toneLevel(hums: Float32Array, offset: number, sampleCount: number): number {
  let real = 0
  let imag = 0
  for (let at = offset; at < hums.length; at += HUM_SIZE) {
    real += hums[at]!
    imag += hums[at + 1]!
  }
  // A tone of amplitude A sums to A/2 for each sample, so this yields its mean power A²/2: an
  // amplitude of 0.01 reads about −43 dB.
  return powerToLevel((2 * (real * real + imag * imag)) / sampleCount ** 2)
}

function describeSpeech(
  ranges: readonly Range[],
  plosives: readonly number[],
  measures: Pick<SpeechAnalysis, 'levelSpreadDb' | 'signalToNoiseDb'>,
): string {
  const seconds = ranges.reduce((sum, [start, end]) => sum + end - start, 0)
  const { levelSpreadDb, signalToNoiseDb } = measures
  const facts = [
    `${seconds.toFixed(1)} s in ${ranges.length} ${ranges.length === 1 ? 'stretch' : 'stretches'}`,
    ...(levelSpreadDb === null ? [] : [`level spread ${levelSpreadDb} dB`]),
    ...(signalToNoiseDb === null ? [] : [`${signalToNoiseDb} dB over the room`]),
    ...(plosives.length === 0
      ? []
      : [`${plosives.length} plosive ${plosives.length === 1 ? 'burst' : 'bursts'}`]),
  ]
  return `${facts.join(', ')}.`
}

function sorted(values: Float32Array): Float32Array {
  // Sorts a copy, because the callers still need the values in frame order. Typed arrays sort by
  // number without a comparer.
  return values.slice().sort()
}

/** The value below which a share of the sorted ones lies. */
function shareOf(values: Float32Array, share: number): number {
  // Takes a value that occurs, without blending neighbours: of 10 values a share of 0.95 picks the
  // last. An empty series has none, so callers must rule that out first.
  return values[Math.min(values.length - 1, Math.floor(share * values.length))]!
}

function toSeconds(frame: number): number {
  return Math.round(frame * FRAME_SECONDS * 100) / 100
}
