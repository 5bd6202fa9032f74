/*
 * Defines the bytes of two kinds of waveform file and the names of stretch files. Both kinds open
 * with the same mark, version, duration and channel count. A whole waveform follows with an index
 * of its levels and then their peaks, while a stretch has its rate, start and length in the header
 * and one run of peaks behind it. Each reader must use the same offsets and byte order as its
 * encoder, so a change to one side has to be made on the other.
 */
import { peakWidth, type SoundPeaks, type WaveformLevel } from './peaks'

export interface WaveformHeader {
  /** Seconds. */
  duration: number
  channels: number
  levelCount: number
}

export interface WaveformLevelEntry {
  sampleRate: number
  /** Moments, each with one value a stored channel. */
  sampleCount: number
  /** Bytes from the start of the file. */
  offset: number
}

export interface WaveformRangeHeader {
  duration: number
  channels: number
  sampleRate: number
  startSample: number
  sampleCount: number
}

export interface WaveformFile {
  duration: number
  channels: number
  /** Finest first. */
  levels: readonly WaveformLevel[]
}

/**
 * The three sizes are multiples of four, which keeps the peaks behind them aligned; a
 * `Float32Array` over a buffer throws at any other offset.
 */
export const HEADER_BYTES = 48
export const LEVEL_ENTRY_BYTES = 12
export const RANGE_HEADER_BYTES = 64
const MAGIC = 'QBWAV'
const VERSION = 1
const VERSION_AT = 5
const DURATION_AT = 6
const CHANNELS_AT = 10
const LEVEL_COUNT_AT = 11
/**
 * From byte 11 on the two kinds differ: a level count of one byte, or a rate of two bytes followed
 * by start and count of four each. These places are not aligned, hence the `DataView`.
 */
const RANGE_RATE_AT = 11
const RANGE_START_AT = 13
const RANGE_COUNT_AT = 17

/** Numbers are little-endian; the peaks are 32-bit floats as they lie in memory. */
export function encodeWaveformFile({ duration, channels, levels }: WaveformFile): ArrayBuffer {
  const indexEnd = HEADER_BYTES + LEVEL_ENTRY_BYTES * levels.length
  const peakBytes = levels.reduce((bytes, { peaks }) => bytes + peaks.byteLength, 0)
  const view = new DataView(new ArrayBuffer(indexEnd + peakBytes))
  writeMark(view, duration, channels)
  view.setUint8(LEVEL_COUNT_AT, levels.length)
  // With two levels the peaks begin at 48 + 2 * 12 = 72. If the first level has 100 values, the
  // second begins at 72 + 400 = 472.
  let offset = indexEnd
  levels.forEach(({ sampleRate, peaks }, index) => {
    const at = HEADER_BYTES + LEVEL_ENTRY_BYTES * index
    view.setUint32(at, sampleRate, true)
    view.setUint32(at + 4, peaks.length / peakWidth(channels), true)
    view.setUint32(at + 8, offset, true)
    new Float32Array(view.buffer, offset, peaks.length).set(peaks)
    offset += peaks.byteLength
  })
  return view.buffer
}

/** Null when it is no such file. */
export function readHeader(bytes: ArrayBuffer): WaveformHeader | null {
  const view = new DataView(bytes)
  // The length comes first, as reading the mark from too short a buffer would throw.
  if (bytes.byteLength < HEADER_BYTES || !hasMark(view)) return null
  return { ...readSoundFacts(view), levelCount: view.getUint8(LEVEL_COUNT_AT) }
}

/** Throws a `RangeError` when the file ends before the entry does. */
export function readLevelIndex(bytes: ArrayBuffer, index: number): WaveformLevelEntry {
  const view = new DataView(bytes, HEADER_BYTES + LEVEL_ENTRY_BYTES * index, LEVEL_ENTRY_BYTES)
  return {
    sampleRate: view.getUint32(0, true),
    sampleCount: view.getUint32(4, true),
    offset: view.getUint32(8, true),
  }
}

/** `peaks` holds the stretch alone. */
export function encodeRangeFile(range: SoundPeaks, startSample: number): ArrayBuffer {
  const { peaks, sampleRate, duration, channels } = range
  const view = new DataView(new ArrayBuffer(RANGE_HEADER_BYTES + peaks.byteLength))
  writeMark(view, duration, channels)
  // Two bytes hold whole rates up to 65535.
  view.setUint16(RANGE_RATE_AT, sampleRate, true)
  view.setUint32(RANGE_START_AT, startSample, true)
  view.setUint32(RANGE_COUNT_AT, peaks.length / peakWidth(channels), true)
  new Float32Array(view.buffer, RANGE_HEADER_BYTES).set(peaks)
  return view.buffer
}

/** Null when it is no such file or one of another version. */
export function readRangeHeader(bytes: ArrayBuffer): WaveformRangeHeader | null {
  const view = new DataView(bytes)
  if (bytes.byteLength < RANGE_HEADER_BYTES || !hasMark(view)) return null
  return {
    ...readSoundFacts(view),
    sampleRate: view.getUint16(RANGE_RATE_AT, true),
    startSample: view.getUint32(RANGE_START_AT, true),
    sampleCount: view.getUint32(RANGE_COUNT_AT, true),
  }
}

export function getRangeFileName(
  mediaId: string,
  sampleRate: number,
  startSample: number,
  sampleCount: number,
): string {
  return `${mediaId}.range.${sampleRate}-${startSample}-${sampleCount}.bin`
}

export function parseRangeFileName(
  name: string,
): { mediaId: string; sampleRate: number; startSample: number; sampleCount: number } | null {
  // The first group is greedy, so the last `.range.` divides and a media id may contain one
  // itself. The name of a whole waveform, such as `clip.bin`, does not match.
  const [, mediaId, rate, start, count] = /^(.+)\.range\.(\d+)-(\d+)-(\d+)\.bin$/.exec(name) ?? []
  if (!mediaId) return null
  return { mediaId, sampleRate: Number(rate), startSample: Number(start), sampleCount: Number(count) }
}

/** Both kinds of file begin alike. */
function writeMark(view: DataView, duration: number, channels: number): void {
  for (let at = 0; at < MAGIC.length; at++) view.setUint8(at, MAGIC.charCodeAt(at))
  view.setUint8(VERSION_AT, VERSION)
  // Stored in 32 bits, so a duration like 0.1 comes back slightly changed and should not be
  // compared exactly.
  view.setFloat32(DURATION_AT, duration, true)
  view.setUint8(CHANNELS_AT, channels)
}

function hasMark(view: DataView): boolean {
  for (let at = 0; at < MAGIC.length; at++) if (view.getUint8(at) !== MAGIC.charCodeAt(at)) return false
  return view.getUint8(VERSION_AT) === VERSION
}

function readSoundFacts(view: DataView): { duration: number; channels: number } {
  return { duration: view.getFloat32(DURATION_AT, true), channels: view.getUint8(CHANNELS_AT) }
}
