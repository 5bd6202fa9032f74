/*
 * Analyses a whole medium off the main thread, block by block, and answers once with the finished
 * summary. Having no track and having no decodable block are both errors here, with a message of
 * their own.
 */
import { mediaSourceOfWorker } from '@/media/workers/media-source'
import { answerRequests } from '@/storage/workers/answer-requests'
import { readSoundBlocks } from '../decode/sound-blocks'
import { openSoundTrack } from '../decode/sound-track'
import { downmixChannels } from '../mixdown/downmix'
import type { TrackAnalysisSummary } from '../records'
import { SoundAnalyser } from './analyse-sound'

answerRequests<Blob | string, TrackAnalysisSummary>('SoundAnalysis', async (source, task) => {
  const track = await openSoundTrack(mediaSourceOfWorker(source))
  if (!track) throw new Error('The media has no sound.')
  let heard: { analyser: SoundAnalyser; channelCount: number } | null = null
  try {
    for await (const { sampleRate, channels } of readSoundBlocks(track)) {
      // A request that is no longer wanted ends without an answer.
      if (!task.isWanted()) return
      const channelCount = channels.length
      // The first block fixes the channel count; later blocks are mixed to it, as the analyser is
      // built for that number.
      heard ??= { analyser: new SoundAnalyser(sampleRate, channelCount), channelCount }
      heard.analyser.push(downmixChannels(channels, heard.channelCount))
    }
  } finally {
    track.dispose()
  }
  if (!heard) throw new Error('None of the sound could be decoded.')
  task.answer(heard.analyser.finish())
})
