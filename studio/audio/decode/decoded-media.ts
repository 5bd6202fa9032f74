/*
 * Gives samples of a medium in two ways. decodeMediaStretch decodes the file itself, at its own
 * rate, block by block; playedSamples cuts its range out of the window that the preview audio
 * supplies and mixes it down to one channel. Both answer null when there is nothing to give.
 */
import { runInSlices } from '@quobrix/agent-core/event-loop'
import { firstOf } from '@/base/known-entries'
import { mediaSourceOfWorker } from '@/media/workers/media-source'
import { resolveMediaSource, resolveMediaUrl } from '@/storage/library/media-urls'
import type { SourceRange } from '@/storage/records'
import { downmixToMono } from './mono-samples'
import { getDecodedAudioWindow } from './preview-audio'
import { readSoundBlocks, type SoundBlock } from './sound-blocks'
import { openSoundTrack } from './sound-track'
import { joinInSteps, type StereoBlock } from './storage-blocks'

/** A stretch of a medium's sound at its own rate, in mono or stereo; null where it has none. */
export async function decodeMediaStretch(
  mediaId: string,
  { start, end }: SourceRange,
  signal: AbortSignal,
): Promise<SoundBlock | null> {
  const track = await openSoundTrack(mediaSourceOfWorker(await resolveMediaSource(mediaId)))
  if (!track) return null
  const done: StereoBlock[] = []
  let sampleRate = 0
  // Stays true only while each block has one channel; a single block with more makes the whole
  // result stereo.
  let isMono = true
  try {
    for await (const block of readSoundBlocks(track, start, end)) {
      signal.throwIfAborted()
      const left = firstOf(block.channels)
      sampleRate = block.sampleRate
      isMono &&= block.channels.length === 1
      // A mono block stands on both sides, so mono and stereo blocks can be joined in one list.
      done.push([left, block.channels[1] ?? left])
    }
  } finally {
    track.dispose()
  }
  if (done.length === 0) return null
  // Cuts off what was decoded past the end: 1.5 s at 44100 Hz keeps 66150 samples. A sound that
  // ends sooner stays shorter.
  const length = Math.ceil((end - start) * sampleRate)
  const channels = (await runInSlices(joinInSteps(done))).slice(0, isMono ? 1 : 2)
  return { sampleRate, channels: channels.map((samples) => samples.subarray(0, length)) }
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
  // A failed decode is treated like a missing window.
  const window = await getDecodedAudioWindow(mediaId, url, range).catch(() => null)
  if (!window) return null
  const { buffer, startTime } = window
  const { sampleRate: rate } = buffer
  // For 2 s from 12 s in a 48000 Hz window that starts at 11.5 s, first is 24000 and end 120000.
  const first = Math.max(0, Math.round((startSeconds - startTime) * rate))
  const end = first + Math.round(durationSeconds * rate)
  const channels = [0, 1].map((channel) => buffer.getChannelData(channel).subarray(first, end))
  // subarray stops at the buffer's end, so a range that lies past it is empty and gives null.
  return channels[0]!.length > 0 ? { rate, samples: downmixToMono(channels) } : null
}
