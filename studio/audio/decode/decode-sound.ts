import type { Source } from 'mediabunny'
import {
  BIN_SECONDS,
  type DecodedWindow,
  type PcmBin,
  STORAGE_RATE,
  type WindowMode,
} from './decode-messages'
import { toPcm16 } from './pcm16'
import { openSoundTrack, type SoundTrack } from './sound-track'
import { joinBlocks, type StereoBlock, StorageBlocks } from './storage-blocks'

const SHORTEST_WINDOW_SECONDS = 0.5
const RUN_UP_SECONDS = 1

/** The whole sound in bins of exactly 10 s; only the last one is shorter. */
export async function* decodeBins(
  source: Source,
  mediaId: string,
  binSeconds = BIN_SECONDS,
): AsyncGenerator<PcmBin> {
  const track = await openTrack(source, mediaId)
  const blocks = new StorageBlocks(binSeconds * STORAGE_RATE)
  let binIndex = 0
  try {
    for await (const piece of track.pieces()) {
      for (const block of blocks.add(piece)) yield toBin(binIndex++, block)
    }
    const rest = blocks.finish()
    if (rest) yield toBin(binIndex, rest)
  } finally {
    track.dispose()
  }
}

/** The sound around a stretch of the media; it begins with the first decoded piece, at or before `startTime`. */
export async function decodeWindow(
  source: Source,
  mediaId: string,
  { startTime, durationSeconds, mode }: { startTime: number; durationSeconds: number; mode?: WindowMode },
): Promise<DecodedWindow> {
  const track = await openTrack(source, mediaId)
  const start = Math.max(0, startTime)
  const end = start + Math.max(SHORTEST_WINDOW_SECONDS, durationSeconds)
  const from = mode === 'sequential' ? Math.max(0, start - RUN_UP_SECONDS) : start
  const done: StereoBlock[] = []
  let blocks: StorageBlocks | null = null
  let firstPlace = 0
  try {
    for await (const piece of track.pieces(from, end)) {
      if (!blocks) {
        firstPlace = Math.ceil(piece.time * STORAGE_RATE - 1e-3)
        blocks = new StorageBlocks(Math.ceil((end - from) * STORAGE_RATE), firstPlace)
      }
      done.push(...blocks.add(piece))
    }
  } finally {
    track.dispose()
  }
  const rest = blocks?.finish()
  if (rest) done.push(rest)
  const [left, right] = joinBlocks(done)
  if (left.length === 0) throw new Error(`Audio window decode produced no output for media ${mediaId}`)
  return { startTime: firstPlace / STORAGE_RATE, frames: left.length, sampleRate: STORAGE_RATE, left, right }
}

async function openTrack(source: Source, mediaId: string): Promise<SoundTrack> {
  const track = await openSoundTrack(source)
  if (!track) throw new Error(`No audio track found for media ${mediaId}`)
  return track
}

function toBin(binIndex: number, [left, right]: StereoBlock): PcmBin {
  return {
    binIndex,
    frames: left.length,
    sampleRate: STORAGE_RATE,
    left: toPcm16(left).buffer,
    right: toPcm16(right).buffer,
  }
}
