/*
 * Checks the arithmetic of peaks (folding, normalizing, coarser levels) and the byte layout of the
 * files that store them. Single loud samples in silence show by their index exactly where a value
 * ends up.
 */
import { expect, it } from 'vitest'
import { foldPeaks, generateMultiResolution, normalizePeaks } from './peaks'
import {
  encodeRangeFile,
  encodeWaveformFile,
  getRangeFileName,
  parseRangeFileName,
  readHeader,
  readLevelIndex,
  readRangeHeader,
} from './waveform-format'

it('keeps each sample in the peak of its moment, whatever pieces the sound comes in', () => {
  // The spikes are negative, so they count by their size. Pieces of 130 samples don't line up with
  // peaks of about 142.9, so peaks have to be gathered across pieces.
  const samples = Float32Array.from({ length: 1_000 }, (_, at) => (at % 99 === 98 ? -0.5 : 0))
  const samplesPerPeak = 1_000 / 7
  const whole = new Float32Array(7)
  foldPeaks(whole, [samples], 0, samplesPerPeak)
  const pieced = new Float32Array(7)
  for (let at = 0; at < 1_000; at += 130)
    foldPeaks(pieced, [samples.subarray(at, at + 130)], at, samplesPerPeak)
  expect(pieced).toEqual(whole)

  const late = new Float32Array(14)
  const click = new Float32Array(1_000)
  // The last sample of the second channel belongs to peak 6, so to index 6 * 2 + 1 = 13.
  click[999] = 0.25
  foldPeaks(late, [new Float32Array(1_000), click], 0, samplesPerPeak)
  expect(late.indexOf(0.25)).toBe(13)
  normalizePeaks(late)
  expect(late.at(-1)).toBe(1)
  // Dividing silence by its loudest value would give NaN.
  const silence = new Float32Array(3)
  normalizePeaks(silence)
  expect(silence).toEqual(new Float32Array(3))
})

it('derives coarser levels, each side of stereo by itself', () => {
  const peaks = new Float32Array(2 * 400)
  // Left at moment 399 falls into moment 99 of the middle level (index 198) and 19 of the coarse
  // one (38). Right at moment 4 falls into moments 1 and 0, so indexes 3 and 1.
  peaks[2 * 399] = 1
  peaks[2 * 4 + 1] = 0.5
  const [fine, middle, coarse] = generateMultiResolution(peaks, 200, 2, 2)
  expect(fine!.peaks).toBe(peaks)
  expect([middle!.peaks.length, coarse!.peaks.length]).toEqual([200, 40])
  expect([middle!.peaks.indexOf(1), middle!.peaks.indexOf(0.5)]).toEqual([198, 3])
  expect([coarse!.peaks.indexOf(1), coarse!.peaks.indexOf(0.5)]).toEqual([38, 1])
  // Peaks at 10 a second can't be made finer, so all three levels keep that rate.
  const overview = new Float32Array(20)
  expect(generateMultiResolution(overview, 10, 2).map(({ sampleRate }) => sampleRate)).toEqual([10, 10, 10])
})

it('lays out files as other versions of the studio read them', () => {
  const levels = [1_000, 250, 40].map((frames, at) => ({
    sampleRate: [200, 50, 8][at]!,
    peaks: new Float32Array(frames * 2).fill(at + 1),
  }))
  const file = encodeWaveformFile({ duration: 5, channels: 6, levels })
  // Header, three index entries of 12 bytes, then 8 bytes a moment: six channels are still stored
  // as two values.
  expect(file.byteLength).toBe(48 + 36 + 1_290 * 8)
  expect(readHeader(file)).toEqual({ duration: 5, channels: 6, levelCount: 3 })
  expect([0, 1, 2].map((level) => readLevelIndex(file, level).offset)).toEqual([84, 8_084, 10_084])
  // 80 bytes end inside the third index entry.
  expect(() => readLevelIndex(file.slice(0, 80), 2)).toThrow(RangeError)
  expect(readHeader(new ArrayBuffer(100))).toBeNull()

  const sound = { peaks: new Float32Array([0.5, 1]), sampleRate: 100, duration: 3_600, channels: 1 }
  const range = encodeRangeFile(sound, 70_000)
  const facts = { sampleRate: 100, duration: 3_600, channels: 1, startSample: 70_000, sampleCount: 2 }
  expect(readRangeHeader(range)).toEqual(facts)
  expect(new Float32Array(range, 64)).toEqual(sound.peaks)
  new DataView(range).setUint8(5, 2)
  expect(readRangeHeader(range)).toBeNull()
  // The id itself contains `.range.` and has to come back whole.
  expect(parseRangeFileName(getRangeFileName('a.range.b', 100, 7, 9))).toMatchObject({
    mediaId: 'a.range.b',
    startSample: 7,
  })
  expect(parseRangeFileName('a.bin')).toBeNull()
})
