import { workerScope } from '@/base/worker-scope'
import { mediaSourceOfWorker } from '@/media/workers/media-source'
import { openSoundTrack } from '../decode/sound-track'
import type { MeasuredWav } from '../records'
import { joinStretches, type LoopSegment } from './joined-sound'
import { MeasuredWavWriter } from './measured-wav'

export interface FittedSoundRequest {
  source: Blob | string
  segments: readonly LoopSegment[]
  /** The length of the result. */
  seconds: number
}

export type FittedSoundAnswer = MeasuredWav | { error: string }

workerScope.addEventListener('message', async ({ data }: MessageEvent<FittedSoundRequest>) => {
  const answer = await fitSound(data).catch((error: Error): FittedSoundAnswer => ({ error: error.message }))
  workerScope.postMessage(answer)
})

async function fitSound({ source, segments, seconds }: FittedSoundRequest): Promise<MeasuredWav> {
  const track = await openSoundTrack(mediaSourceOfWorker(source))
  if (!track) throw new Error('The media has no sound.')
  let writer: MeasuredWavWriter | null = null
  try {
    for await (const { sampleRate, channels } of joinStretches(track, segments, seconds)) {
      writer ??= new MeasuredWavWriter(sampleRate, channels.length)
      writer.push(channels)
    }
  } finally {
    track.dispose()
  }
  if (!writer) throw new Error('None of the sound could be decoded.')
  return writer.finish()
}
