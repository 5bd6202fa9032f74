import { clamp } from '@/base/clamp'
import { fftInPlace } from '@/base/fft'
import type { DataTextureImage, EffectValues } from '@/document/records'
import { finiteOr } from '../packing'

const MAX_FFT_SIZE = 16_384
/** The level that an empty band shows; full scale is 0 dB. */
const FLOOR_DB = -60

/** The part of the sound that an effect shows, from the frame's time on; it lies around that time. */
export function audioWindow(values: EffectValues): [offsetSeconds: number, lengthSeconds: number] {
  const length = clamp(finiteOr(values.audioDuration, 90), 1, 30_000) / 1000
  const offset = clamp(finiteOr(values.audioOffset, 0), -30_000, 30_000) / 1000
  return [offset - length / 2, length]
}

export function audioBandCount(values: EffectValues): number {
  return Math.round(clamp(finiteOr(values.frequencyBands, 64), 1, 512))
}

export function audioSampleCount(values: EffectValues): number {
  return Math.round(clamp(finiteOr(values.displayedSamples, 200), 2, 1024))
}

/** The loudness of each frequency band, 0 to 1; the bands grow wider as they rise, as the ear hears them. */
export function spectrumBands(values: EffectValues, samples: Float32Array, rate: number): number[] {
  const magnitudes = spectrumOf(samples)
  const size = magnitudes.length * 2
  const low = clamp(finiteOr(values.startFrequency, 20), 1, rate / 2)
  const high = clamp(finiteOr(values.endFrequency, 5000), low, rate / 2)
  const count = audioBandCount(values)
  const binAt = (band: number) => (low * (high / low) ** (band / count) * size) / rate
  return Array.from({ length: count }, (_, band) => {
    const level = bandLevel(magnitudes, binAt(band), binAt(band + 1))
    const decibels = 20 * Math.log10(Math.max(level, 1e-9))
    return clamp(1 - decibels / FLOOR_DB, 0, 1)
  })
}

/** The strongest sample of each bin, −1 to 1. */
export function waveformPeaks(values: EffectValues, samples: Float32Array): number[] {
  const count = audioSampleCount(values)
  return Array.from({ length: count }, (_, bin) => {
    const start = Math.floor((bin * samples.length) / count)
    const end = Math.max(Math.floor(((bin + 1) * samples.length) / count), start + 1)
    let peak = 0
    for (const sample of samples.subarray(start, end)) {
      if (Math.abs(sample) > Math.abs(peak)) peak = sample
    }
    return clamp(peak, -1, 1)
  })
}

/** One texel a value: −1 to 1 as 16 bits, the high byte in red and the low one in green. */
export function buildAudioValuesTexture(count: number, { audio }: EffectValues): DataTextureImage {
  const entries = typeof audio === 'string' && audio !== '' ? audio.split(',') : []
  const data = new Uint8Array(4 * count)
  for (let index = 0; index < count; index++) {
    const value = Number(entries[index] ?? 0)
    const stored = Number.isNaN(value) ? 0 : Math.round(((clamp(value, -1, 1) + 1) / 2) * 65_535)
    data[4 * index] = stored >> 8
    data[4 * index + 1] = stored & 255
  }
  return { width: count, height: 1, depth: 1, data }
}

/** Magnitudes from 0 Hz up to half the rate; a full-scale sine gives about 1. */
function spectrumOf(samples: Float32Array): Float64Array {
  let size = 2
  while (size < samples.length && size < MAX_FFT_SIZE) size *= 2
  const real = new Float64Array(size)
  const imaginary = new Float64Array(size)
  const used = Math.min(samples.length, size)
  let weights = 0
  for (let index = 0; index < used; index++) {
    const weight = 0.5 - 0.5 * Math.cos((2 * Math.PI * index) / Math.max(used - 1, 1))
    real[index] = samples[index]! * weight
    weights += weight
  }
  fftInPlace(real, imaginary)
  return real.slice(0, size / 2).map((value, bin) => {
    return (2 * Math.hypot(value, imaginary[bin]!)) / Math.max(weights, 1e-9)
  })
}

/** The loudest whole bin between two positions; bands too narrow for one read between their neighbours. */
function bandLevel(magnitudes: Float64Array, from: number, to: number): number {
  const first = Math.ceil(from)
  const end = Math.min(Math.ceil(to), magnitudes.length)
  if (first < end) return magnitudes.subarray(first, end).reduce((loudest, level) => Math.max(loudest, level))
  const center = Math.min((from + to) / 2, magnitudes.length - 1)
  const lower = Math.floor(center)
  const upper = Math.min(lower + 1, magnitudes.length - 1)
  return magnitudes[lower]! + (magnitudes[upper]! - magnitudes[lower]!) * (center - lower)
}
