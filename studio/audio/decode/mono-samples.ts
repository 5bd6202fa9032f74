import { mediaSourceOfWorker } from '@/media/workers/media-source'
import { openSoundTrack, type SoundPiece } from './sound-track'
import { joinBlocks, type StereoBlock, StorageBlocks } from './storage-blocks'

/** What speech models take. */
export const MONO_SAMPLE_RATE = 16_000
const MONO_CHUNK_SAMPLES = MONO_SAMPLE_RATE * 120

/** What the mono decoder sends, in order; only the last chunk of a file may be shorter. */
export interface MonoChunk {
  samples: Float32Array<ArrayBuffer>
  /** Seconds of the media at the first sample. */
  timestamp: number
  isLast: boolean
}

/** Seconds of the media. */
export interface SoundRange {
  start: number
  end: number
}

/** Whole seconds keep the resampled sound in step with its source, at any rate. */
const BLOCK_SECONDS = 10

/** One range of the sound of a file or address; null when there is none. */
export async function decodeMono(
  source: Blob | string,
  startSeconds: number,
  durationSeconds: number,
): Promise<{ samples: Float32Array; rate: number } | null> {
  const track = await openSoundTrack(mediaSourceOfWorker(source))
  if (!track) return null
  const start = Math.max(0, startSeconds)
  const range: StereoBlock[] = []
  let blocks: StorageBlocks | null = null
  let rate = 0
  try {
    for await (const piece of track.pieces(start, start + durationSeconds)) {
      rate ||= piece.sampleRate
      blocks ??= new StorageBlocks(rate, Math.round(durationSeconds * rate), Math.round(start * rate))
      range.push(...blocks.add(toMono(piece)))
      if (range.length > 0) break
    }
  } finally {
    track.dispose()
  }
  const rest = range.length === 0 && blocks?.finish()
  if (rest) range.push(rest)
  const [samples] = joinBlocks(range)
  if (samples.length === 0) return null
  return { samples: resampleLinear(samples, rate), rate: MONO_SAMPLE_RATE }
}

/** The whole sound, or a range of it, in chunks of 120 s. */
export async function* decodeMonoChunks(
  file: Blob,
  { start, end }: SoundRange = { start: 0, end: Number.POSITIVE_INFINITY },
): AsyncGenerator<MonoChunk> {
  const track = await openSoundTrack(mediaSourceOfWorker(file))
  if (!track) throw new Error('The file has no sound track.')
  let chunk = new Float32Array(MONO_CHUNK_SAMPLES)
  let filled = 0
  let timestamp = start
  let left = Math.round((end - start) * MONO_SAMPLE_RATE)
  try {
    for await (const block of monoBlocks(track.pieces(start, end), start)) {
      const samples = block.subarray(0, left)
      if (samples.length === 0) break
      if (filled === MONO_CHUNK_SAMPLES) {
        yield { samples: chunk, timestamp, isLast: false }
        chunk = new Float32Array(MONO_CHUNK_SAMPLES)
        timestamp += MONO_CHUNK_SAMPLES / MONO_SAMPLE_RATE
        filled = 0
      }
      chunk.set(samples, filled)
      filled += samples.length
      left -= samples.length
    }
  } finally {
    track.dispose()
  }
  yield { samples: chunk.slice(0, filled), timestamp, isLast: true }
}

/** The mean of the channels; a missing sample counts as 0. */
export function downmixToMono(channels: readonly Float32Array[]): Float32Array<ArrayBuffer> {
  const [first, ...others] = channels
  const mono = new Float32Array(first ?? [])
  if (others.length === 0) return mono
  for (let i = 0; i < mono.length; i++) {
    for (const channel of others) mono[i]! += channel[i] ?? 0
    mono[i]! /= channels.length
  }
  return mono
}

/** Straight lines between the samples are good enough for models that listen. */
export function resampleLinear(
  samples: Float32Array,
  sampleRate: number,
  targetRate = MONO_SAMPLE_RATE,
): Float32Array<ArrayBuffer> {
  if (samples.length === 0 || sampleRate === targetRate) return new Float32Array(samples)
  const ratio = sampleRate / targetRate
  const output = new Float32Array(Math.max(1, Math.round(samples.length / ratio)))
  for (let i = 0; i < output.length; i++) {
    const place = i * ratio
    const index = Math.floor(place)
    const before = samples[index] ?? 0
    const after = samples[index + 1] ?? before
    output[i] = before + (after - before) * (place - index)
  }
  return output
}

async function* monoBlocks(pieces: AsyncGenerator<SoundPiece>, start: number): AsyncGenerator<Float32Array> {
  let blocks: StorageBlocks | null = null
  let rate = 0
  for await (const piece of pieces) {
    rate ||= piece.sampleRate
    blocks ??= new StorageBlocks(rate, rate * BLOCK_SECONDS, Math.round(start * rate))
    for (const [samples] of blocks.add(toMono(piece))) yield resampleLinear(samples, rate)
  }
  const rest = blocks?.finish()
  if (rest) yield resampleLinear(rest[0], rate)
}

function toMono(piece: SoundPiece): SoundPiece {
  return { ...piece, channels: [downmixToMono(piece.channels)] }
}
