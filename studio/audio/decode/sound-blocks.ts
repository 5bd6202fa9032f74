import type { SoundTrack } from './sound-track'
import { type StereoBlock, StorageBlocks } from './storage-blocks'

export interface SoundBlock {
  sampleRate: number
  /** One or two. */
  channels: Float32Array<ArrayBuffer>[]
}

const BLOCK_SECONDS = 10

/**
 * The sound at its own rate, a few seconds at a time: all of it, or from a second of the media to the piece that is
 * heard at another.
 */
export async function* readSoundBlocks(
  track: SoundTrack,
  from = 0,
  to = Number.POSITIVE_INFINITY,
): AsyncGenerator<SoundBlock> {
  let blocks: StorageBlocks | null = null
  let sampleRate = 0
  let isMono = true
  const toSoundBlock = ([left, right]: StereoBlock): SoundBlock => ({
    sampleRate,
    channels: isMono ? [left] : [left, right],
  })
  for await (const piece of track.pieces(from, to)) {
    sampleRate ||= piece.sampleRate
    isMono &&= piece.channels.length === 1
    blocks ??= new StorageBlocks(sampleRate, sampleRate * BLOCK_SECONDS, Math.round(from * sampleRate))
    for (const block of blocks.add(piece)) yield toSoundBlock(block)
  }
  const rest = blocks?.finish()
  if (rest) yield toSoundBlock(rest)
}
