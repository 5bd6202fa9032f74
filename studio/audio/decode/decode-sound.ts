import type { Source } from 'mediabunny'
import { placeAtSeam } from '../sound-seams'
import type { DecodedWindow, PcmBin, WindowMode } from './decode-messages'
import { toPcm16 } from './pcm16'
import { endOfPiece, openSoundTrack, type SoundTrack } from './sound-track'
import { joinBlocks, type StereoBlock, StorageBlocks } from './storage-blocks'

const SHORTEST_WINDOW_SECONDS = 0.5
const RUN_UP_SECONDS = 1
/** Keeps whole places whole. */
const ROUNDING = 1e-3
/** More than a minute of them. */
const REMEMBERED_PIECES = 4096

/** The samples at which the pieces of the last windows were laid, by media: the next window goes on there. */
const laidPieces = new Map<string, number[]>()

/** The whole sound in bins of one length; only the last one is shorter. */
export async function* decodeBins(
  source: Source,
  mediaId: string,
  { binSeconds, sampleRate }: { binSeconds: number; sampleRate: number },
): AsyncGenerator<PcmBin> {
  const track = await openTrack(source, mediaId)
  const blocks = new StorageBlocks(sampleRate, binSeconds * sampleRate)
  let binIndex = 0
  try {
    for await (const piece of track.pieces()) {
      for (const block of blocks.add(piece)) yield toBin(binIndex++, sampleRate, block)
    }
    const rest = blocks.finish()
    if (rest) yield toBin(binIndex, sampleRate, rest)
  } finally {
    track.dispose()
  }
}

/**
 * The sound around a stretch of the media; it begins with the first decoded piece, at or before `startTime`. Silence
 * where the sound is over and the picture goes on.
 */
export async function decodeWindow(
  source: Source,
  mediaId: string,
  request: { startTime: number; durationSeconds: number; sampleRate: number; mode?: WindowMode },
): Promise<DecodedWindow> {
  const { startTime, durationSeconds, sampleRate, mode } = request
  const track = await openTrack(source, mediaId)
  const start = Math.max(0, startTime)
  const end = start + Math.max(SHORTEST_WINDOW_SECONDS, durationSeconds)
  const from = mode === 'sequential' ? Math.max(0, start - RUN_UP_SECONDS) : start
  const length = Math.ceil((end - from) * sampleRate)
  const done: StereoBlock[] = []
  const laid = laidPieces.get(mediaId) ?? []
  let blocks: StorageBlocks | null = null
  let firstPlace = 0
  try {
    for await (const piece of track.pieces(from, end)) {
      if (!blocks) {
        const stamped = Math.round(piece.time * piece.sampleRate)
        piece.time = placeAtSeam(stamped, laid, piece.sampleRate) / piece.sampleRate
        const first = endOfPiece(piece) > from ? piece.time : from
        firstPlace = Math.ceil(first * sampleRate - ROUNDING)
        blocks = new StorageBlocks(sampleRate, length, firstPlace)
      }
      done.push(...blocks.add(piece))
      laid.push(blocks.end - piece.channels[0]!.length)
    }
  } finally {
    track.dispose()
  }
  laidPieces.set(mediaId, laid.slice(-REMEMBERED_PIECES))
  if (!blocks) throw new Error(`Audio window decode produced no output for media ${mediaId}`)
  const rest = blocks.finish()
  if (rest) done.push(rest)
  if (done.length === 0) done.push([new Float32Array(length), new Float32Array(length)])
  const [left, right] = joinBlocks(done)
  return { startTime: firstPlace / sampleRate, frames: left.length, sampleRate, left, right }
}

async function openTrack(source: Source, mediaId: string): Promise<SoundTrack> {
  const track = await openSoundTrack(source)
  if (!track) throw new Error(`No audio track found for media ${mediaId}`)
  return track
}

function toBin(binIndex: number, sampleRate: number, [left, right]: StereoBlock): PcmBin {
  return {
    binIndex,
    frames: left.length,
    sampleRate,
    left: toPcm16(left).buffer,
    right: toPcm16(right).buffer,
  }
}
