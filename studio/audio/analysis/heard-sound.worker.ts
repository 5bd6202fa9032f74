/*
 * Measures one stretch of a medium off the main thread. The same loop serves two requests: with
 * summary options it feeds a loudness summary, without them a hit meter. The meter is made at the
 * first block, since only then are the sample rate and channel count known.
 */
import { mediaSourceOfWorker } from '@/media/workers/media-source'
import { answerRequests } from '@/storage/workers/answer-requests'
import { readSoundBlocks } from '../decode/sound-blocks'
import { openSoundTrack } from '../decode/sound-track'
import { downmixChannels } from '../mixdown/downmix'
import type { HeardSoundAnswer, HeardSoundRequest } from './heard-sound'
import { HitMeter } from './sound-hits'
import { SoundSummaryMeter } from './sound-summary'

answerRequests<HeardSoundRequest, HeardSoundAnswer>('HeardSound', async (request, task) => {
  const { source, stretch, summary } = request
  const { startSeconds, endSeconds } = stretch
  const track = await openSoundTrack(mediaSourceOfWorker(source))
  let meter: HitMeter | SoundSummaryMeter | null = null
  let channelCount = 0
  let left = 0
  try {
    for await (const { sampleRate, channels } of track
      ? readSoundBlocks(track, startSeconds, endSeconds)
      : []) {
      // Leaves without an answer once nobody waits for it; the track is still disposed below.
      if (!task.isWanted()) return
      if (!meter) {
        channelCount = channels.length
        // Samples still wanted, so that a block reaching past the stretch is cut: 0.5 s at 48 kHz
        // allows 24000.
        left = Math.ceil((endSeconds - startSeconds) * sampleRate)
        meter = summary
          ? new SoundSummaryMeter(sampleRate, channelCount, summary)
          : new HitMeter(sampleRate, channelCount, startSeconds)
      }
      const heard = downmixChannels(channels, channelCount).map((samples) => samples.subarray(0, left))
      meter.push(heard)
      left -= heard[0]!.length
    }
  } finally {
    track?.dispose()
  }
  // Without a track or any decoded block there is no meter, and the answer is null.
  task.answer(meter?.finish() ?? null)
})
