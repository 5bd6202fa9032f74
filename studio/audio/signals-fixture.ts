/*
 * Makes signals of known pitch and level and measures what has become of them. Levels go in and
 * come out in decibels, while samples are plain amplitudes in between. The noise is drawn from a
 * seed, so the same arguments give the same samples. Signals can be added up, compared, searched
 * for clicks or packed into a WAV file for code that loads sound from an address.
 */
import { firstOf } from '@/base/known-entries'
import { seededRandom } from '@/base/seeded-random'
import { HitMeter, type SoundMeasure, type SourceStretch } from './analysis/sound-hits'
import { decibelsToGain, gainToDecibels } from './gains'

export const TEST_RATE = 48_000

/**
 * The level is that of the peak; the RMS of a sine lies about 3 dB lower.
 */
export function sine(hz: number, db: number, seconds: number, sampleRate = TEST_RATE): Float32Array {
  const amplitude = decibelsToGain(db)
  return Float32Array.from(
    { length: Math.round(seconds * sampleRate) },
    (_, i) => amplitude * Math.sin((2 * Math.PI * hz * i) / sampleRate),
  )
}

/** The hit in a stretch of a sound with one channel. */
export function hitOf(
  samples: Float32Array,
  { startSeconds, endSeconds }: SourceStretch,
  sampleRate = TEST_RATE,
): SoundMeasure {
  // The meter gets only the cut-out part, so it is told where that part starts. Rounding down and
  // up keeps samples that the stretch covers only partly.
  const meter = new HitMeter(sampleRate, 1, startSeconds)
  meter.push([samples.subarray(Math.floor(startSeconds * sampleRate), Math.ceil(endSeconds * sampleRate))])
  return meter.finish()
}

/** White noise; `db` is its highest sample. */
export function noise(db: number, seconds: number, seed: number, sampleRate = TEST_RATE): Float32Array {
  const amplitude = decibelsToGain(db)
  const random = seededRandom(seed)
  return Float32Array.from({ length: Math.round(seconds * sampleRate) }, () => amplitude * (2 * random() - 1))
}

export function sumOf(...signals: readonly Float32Array[]): Float32Array {
  // The first signal sets the length. Longer ones are cut; a shorter one would read undefined and
  // turn the rest into NaN.
  return firstOf(signals).map((_, i) => signals.reduce((sum, signal) => sum + signal[i]!, 0))
}

/** The peak level in dB of the one frequency, between two times. */
export function levelAt(
  samples: Float32Array,
  hz: number,
  from: number,
  to: number,
  sampleRate = TEST_RATE,
): number {
  const start = Math.round(from * sampleRate)
  const end = Math.min(samples.length, Math.round(to * sampleRate))
  let real = 0
  let imag = 0
  for (let i = start; i < end; i++) {
    const phase = (2 * Math.PI * hz * i) / sampleRate
    // Compared with both a cosine and a sine, the tone is found whatever its phase.
    real += samples[i]! * Math.cos(phase)
    imag += samples[i]! * Math.sin(phase)
  }
  // Over whole cycles a sine of amplitude 0.5 sums to 0.25 per sample, so 480 samples give 120,
  // and 2 * 120 / 480 is 0.5 again. An empty range gives NaN.
  return gainToDecibels((2 * Math.hypot(real, imag)) / (end - start))
}

export function rmsDb(samples: Float32Array, from: number, to: number, sampleRate = TEST_RATE): number {
  const part = samples.subarray(Math.round(from * sampleRate), Math.round(to * sampleRate))
  return gainToDecibels(Math.sqrt(part.reduce((sum, sample) => sum + sample * sample, 0) / part.length))
}

export function largestMagnitude(samples: Float32Array): number {
  return samples.reduce((largest, sample) => Math.max(largest, Math.abs(sample)), 0)
}

/**
 * The second must be at least as long as the first, or the answer is NaN.
 */
export function largestDifference(first: Float32Array, second: Float32Array): number {
  return first.reduce((largest, sample, i) => Math.max(largest, Math.abs(sample - second[i]!)), 0)
}

/** A sine's curve is its own value, turned over: what is left over is a click. */
export function largestClick(tone: Float32Array, hz: number): number {
  // For evenly spaced samples of a sine, the two neighbours add up to this factor times the middle
  // one. This holds only for a tone at the test rate.
  const turn = 2 * Math.cos((2 * Math.PI * hz) / TEST_RATE)
  let largest = 0
  for (let i = 1; i < tone.length - 2; i++) {
    largest = Math.max(largest, Math.abs(tone[i - 1]! + tone[i + 1]! - turn * tone[i]!))
  }
  return largest
}

/** The address of a WAV file that holds the samples exactly. */
export function soundFileUrl(channels: readonly Float32Array[], sampleRate = TEST_RATE): string {
  const frames = firstOf(channels).length
  const frameBytes = channels.length * 4
  // The header takes 44 bytes and each sample 4, as a 32-bit float, so nothing is rounded.
  const bytes = new DataView(new ArrayBuffer(44 + frames * frameBytes))
  const writeText = (at: number, text: string) => {
    for (let i = 0; i < text.length; i++) bytes.setUint8(at + i, text.charCodeAt(i))
  }
  writeText(0, 'RIFF')
  // Counts what follows the first 8 bytes: 100 stereo frames make 844 bytes in all and 836 here.
  bytes.setUint32(4, bytes.byteLength - 8, true)
  writeText(8, 'WAVEfmt ')
  bytes.setUint32(16, 16, true)
  bytes.setUint16(20, 3, true)
  bytes.setUint16(22, channels.length, true)
  bytes.setUint32(24, sampleRate, true)
  bytes.setUint32(28, sampleRate * frameBytes, true)
  bytes.setUint16(32, frameBytes, true)
  bytes.setUint16(34, 32, true)
  writeText(36, 'data')
  bytes.setUint32(40, frames * frameBytes, true)
  channels.forEach((channel, c) => {
    channel.forEach((sample, i) => {
      // Channels are interleaved: in stereo, the second channel of frame 1 lies at 44 + 8 + 4 =
      // 56.
      bytes.setFloat32(44 + i * frameBytes + c * 4, sample, true)
    })
  })
  // The address keeps the data in memory until the caller revokes it.
  return URL.createObjectURL(new Blob([bytes.buffer], { type: 'audio/wav' }))
}
