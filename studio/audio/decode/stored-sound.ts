/*
 * Keeps decoded sound as 16-bit bins plus one meta record a medium, and reads it back in two ways.
 * checkedBins goes through a whole sound and throws on any mismatch, while readStoredWindow takes
 * what bins there are, even without a meta record, and answers null when they don't suffice. Since
 * readStoredSound trusts the meta record without looking at the bins, that record has to be saved
 * after them.
 */
import { mapTuple } from '@/base/map-tuple'
import type { DecodedPreviewAudioBinRecord } from '@/storage/records'
import { decodedPreviewAudioStore } from '@/storage/workspace/preview-audio-records'
import { BIN_SECONDS, type DecodedWindow, type PcmBin, STORAGE_RATE } from './decode-messages'
import { fromPcm16 } from './pcm16'
import { joinBlocks, type StereoBlock } from './storage-blocks'

/**
 * Bounds the reads for one window; a stretch that needs more bins is answered with null.
 */
const MOST_BINS_OF_A_WINDOW = 512
/** A window may end this much before the time that it has to reach. */
const COVERAGE_SLACK = 0.05

/** The whole decoded sound of a medium, read bin by bin. */
export interface BinnedSound {
  mediaId: string
  sampleRate: number
  totalFrames: number
  binCount: number
  readBin(index: number): Promise<PcmBin | null>
}

export function binRecord(mediaId: string, bin: PcmBin): DecodedPreviewAudioBinRecord {
  return { ...bin, kind: 'bin', id: binId(mediaId, bin.binIndex), mediaId, createdAt: Date.now() }
}

export async function saveBin(mediaId: string, bin: PcmBin): Promise<void> {
  await decodedPreviewAudioStore.save(binRecord(mediaId, bin))
}

export async function readStoredBin(mediaId: string, index: number): Promise<PcmBin | null> {
  const record = await decodedPreviewAudioStore.get(binId(mediaId, index))
  // A record of another kind under this id counts as missing.
  return record?.kind === 'bin' ? record : null
}

/** Announces the stored bins as the whole sound. */
export async function saveSoundMeta({
  mediaId,
  sampleRate,
  totalFrames,
  binCount,
}: BinnedSound): Promise<void> {
  await decodedPreviewAudioStore.save({
    kind: 'meta',
    id: mediaId,
    mediaId,
    sampleRate,
    totalFrames,
    binCount,
    binDurationSec: BIN_SECONDS,
    createdAt: Date.now(),
  })
}

/** Null while no whole sound is stored. */
export async function readStoredSound(mediaId: string): Promise<BinnedSound | null> {
  const meta = await decodedPreviewAudioStore.get(mediaId)
  if (!meta) return null
  // The negated comparisons also refuse NaN and undefined, which `<= 0` would let through.
  if (meta.kind !== 'meta' || !(meta.sampleRate > 0 && meta.totalFrames > 0 && meta.binCount > 0)) {
    throw new Error('Invalid decoded preview audio meta')
  }
  const { sampleRate, totalFrames, binCount } = meta
  return {
    mediaId,
    sampleRate,
    totalFrames,
    binCount,
    readBin: (index) => readStoredBin(mediaId, index),
  }
}

/** What was stored of a sound is no longer whole. */
export class DamagedSoundError extends Error {
  override name = 'DamagedSoundError'
}

/** The bins in order; throws at the first that does not fit. */
export async function* checkedBins(sound: BinnedSound): AsyncGenerator<PcmBin> {
  const { mediaId, totalFrames } = sound
  let frames = 0
  for (let index = 0; index < sound.binCount; index++) {
    const bin = await sound.readBin(index).catch((cause) => {
      throw new DamagedSoundError(`Unreadable decoded audio bin ${index}`, { cause })
    })
    if (!bin) throw new DamagedSoundError(`Missing decoded audio bin ${index}`)
    if (!(bin.frames > 0)) throw new DamagedSoundError(`Invalid frame count in decoded audio bin ${index}`)
    // Two bytes a sample: 1000 frames must have 2000 bytes in either channel.
    const bytes = bin.frames * Int16Array.BYTES_PER_ELEMENT
    if (bin.left.byteLength !== bytes || bin.right.byteLength !== bytes) {
      throw new DamagedSoundError(`Corrupt decoded audio bin ${index}`)
    }
    frames += bin.frames
    // Tested before the bin is handed out, so a reader never gets more frames than were announced.
    if (frames > totalFrames) {
      throw new DamagedSoundError(`Decoded audio bins exceed expected frame length (${mediaId})`)
    }
    yield bin
  }
  // A shortfall shows after the last bin was handed out, so what a reader has made is valid only
  // once the loop ends without an error.
  if (frames !== totalFrames) {
    throw new DamagedSoundError(`Decoded audio bins incomplete: ${frames}/${totalFrames} frames`)
  }
}

/** The stored sound from `start` on; null when it does not reach `end` or the end of the medium. */
export async function readStoredWindow(
  mediaId: string,
  start: number,
  end: number,
): Promise<DecodedWindow | null> {
  const meta = await decodedPreviewAudioStore.get(mediaId)
  const facts = meta?.kind === 'meta' ? meta : null
  const binSeconds = positive(facts?.binDurationSec) ?? BIN_SECONDS
  let sampleRate = positive(facts?.sampleRate) ?? 0
  // Without a usable meta record the end of the medium is unknown, and the bins must reach `end`
  // itself.
  const wholeEnd = facts && sampleRate ? facts.totalFrames / sampleRate : Number.POSITIVE_INFINITY
  // For an end of 12 in a medium of 11 seconds, sound up to 10.95 is enough.
  const reached = Math.min(end, wholeEnd) - COVERAGE_SLACK
  // Windows begin on a bin's border: if bins had 2 seconds, a start of 9.75 would give bin 4 and a
  // startTime of 8.
  const first = Math.floor(start / binSeconds)
  const startTime = first * binSeconds
  const blocks: StereoBlock[] = []
  let frames = 0
  for (let index = first; index < first + MOST_BINS_OF_A_WINDOW; index++) {
    const bin = await readStoredBin(mediaId, index)
    // Stops at the first hole, because bins behind it would be joined at the wrong time.
    if (!bin || bin.binIndex !== index || !(bin.frames > 0)) break
    blocks.push(toBlock(bin))
    frames += bin.frames
    sampleRate ||= positive(bin.sampleRate) ?? STORAGE_RATE
    if (startTime + frames / sampleRate >= reached) break
  }
  // `frames` is tested first: with no bin and no meta record the rate is 0, and 0 / 0 is NaN,
  // which never compares as less.
  if (frames === 0 || startTime + frames / sampleRate < reached) return null
  const [left, right] = joinBlocks(blocks)
  return { startTime, frames, sampleRate, left, right }
}

function toBlock({ frames, left, right }: PcmBin): StereoBlock {
  return mapTuple([left, right], (bytes) => {
    const samples = new Float32Array(frames)
    fromPcm16(new Int16Array(bytes), samples)
    return samples
  })
}

/**
 * Turns 0, NaN and infinity into undefined, so that `??` falls back for them as well.
 */
function positive(value: number | undefined): number | undefined {
  return value && Number.isFinite(value) && value > 0 ? value : undefined
}

/**
 * The meta record uses the bare mediaId, so the suffix keeps bins apart from it in the same store.
 */
function binId(mediaId: string, index: number): string {
  return `${mediaId}:bin:${index}`
}
