import { runInSlices } from '@quobrix/agent-core/event-loop'
import { LruCache } from '@/base/lru-cache'
import type { DecodedBuffer } from '@/base/wav'
import { mediaSourceOfUrl } from '@/media/workers/media-source'
import { resolveMediaUrl } from '@/storage/library/media-urls'
import { waitForShared } from '../shared-work'
import { downmixToMono } from './mono-samples'
import { getDecodedAudioWindow } from './preview-audio'
import { readSoundBlocks } from './sound-blocks'
import { openSoundTrack } from './sound-track'
import { joinInSteps, type StereoBlock } from './storage-blocks'

const MAX_DECODED_BYTES = 256 * 1024 * 1024
/** At a time; 1 MiB. */
const COPIED_SAMPLES = 262_144

const sounds = new LruCache<string, DecodedBuffer>({
  maxBytes: MAX_DECODED_BYTES,
  sizeOf: ({ length, numberOfChannels }) => length * numberOfChannels * Float32Array.BYTES_PER_ELEMENT,
})
const decodes = new Map<string, Promise<DecodedBuffer | null>>()

/**
 * The whole sound of a medium at its own rate, in mono or stereo; null without a sound track. The arrays are the
 * cache's. Others may wait for the same decode, so the signal ends only the wait.
 */
export async function decodedMediaAudio(
  mediaId: string,
  signal?: AbortSignal,
): Promise<DecodedBuffer | null> {
  signal?.throwIfAborted()
  const known = sounds.get(mediaId)
  if (known) return known
  let decode = decodes.get(mediaId)
  if (!decode) {
    decode = decodeMedia(mediaId).finally(() => decodes.delete(mediaId))
    decodes.set(mediaId, decode)
  }
  return waitForShared(decode, signal)
}

/** Samples for a worker, which takes them over; copied with pauses. */
export function copySamples(
  sound: DecodedBuffer,
  from = 0,
  to = sound.length,
): Promise<Float32Array<ArrayBuffer>[]> {
  return runInSlices(copyInSteps(sound, Math.max(0, from), Math.min(sound.length, to)))
}

function* copyInSteps(
  sound: DecodedBuffer,
  from: number,
  to: number,
): Generator<void, Float32Array<ArrayBuffer>[]> {
  const copies: Float32Array<ArrayBuffer>[] = []
  for (let channel = 0; channel < sound.numberOfChannels; channel++) {
    const samples = sound.getChannelData(channel)
    const copy = new Float32Array(to - from)
    for (let at = from; at < to; at += COPIED_SAMPLES) {
      copy.set(samples.subarray(at, Math.min(to, at + COPIED_SAMPLES)), at - from)
      yield
    }
    copies.push(copy)
  }
  return copies
}

/** One channel, as the player plays that range; null when nothing of it can be heard. */
export async function playedSamples(
  mediaId: string,
  startSeconds: number,
  durationSeconds: number,
): Promise<{ rate: number; samples: Float32Array } | null> {
  const url = await resolveMediaUrl(mediaId)
  if (!url) return null
  const range = { targetTimeSeconds: startSeconds, minReadySeconds: durationSeconds }
  const window = await getDecodedAudioWindow(mediaId, url, range).catch(() => null)
  if (!window) return null
  const { buffer, startTime } = window
  const { sampleRate: rate } = buffer
  const first = Math.max(0, Math.round((startSeconds - startTime) * rate))
  const end = first + Math.round(durationSeconds * rate)
  const channels = [0, 1].map((channel) => buffer.getChannelData(channel).subarray(first, end))
  return channels[0]!.length > 0 ? { rate, samples: downmixToMono(channels) } : null
}

/** Drops what is held in memory, of one medium or of all. */
export function releaseDecodedMedia(mediaId?: string): void {
  if (mediaId === undefined) sounds.clear()
  else sounds.delete(mediaId)
}

async function decodeMedia(mediaId: string): Promise<DecodedBuffer | null> {
  const url = await resolveMediaUrl(mediaId)
  if (!url) throw new Error(`The file of media ${mediaId} cannot be read`)
  const track = await openSoundTrack(mediaSourceOfUrl(url))
  if (!track) return null
  const done: StereoBlock[] = []
  let sampleRate = 0
  let isMono = true
  try {
    for await (const block of readSoundBlocks(track)) {
      const [left, right = left] = block.channels
      sampleRate = block.sampleRate
      isMono &&= block.channels.length === 1
      done.push([left!, right!])
    }
  } finally {
    track.dispose()
  }
  const channels = (await runInSlices(joinInSteps(done))).slice(0, isMono ? 1 : 2)
  const { length } = channels[0]!
  if (length === 0) throw new Error(`Audio decode produced no output for media ${mediaId}`)
  const sound: DecodedBuffer = {
    sampleRate,
    numberOfChannels: channels.length,
    length,
    duration: length / sampleRate,
    getChannelData: (channel) => channels[channel]!,
  }
  sounds.set(mediaId, sound)
  return sound
}
