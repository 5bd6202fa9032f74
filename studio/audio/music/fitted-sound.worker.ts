/*
 * Decodes a medium, joins the wanted stretches and writes them as a WAV file while measuring their
 * loudness. A first message binds the storage; a later one carries the request and is answered
 * with either the loudness or an error. Blocks flow from joinStretches through the meter into the
 * file, so the sound is never held whole.
 */
import { makeWavHeader, wavSamples } from '@/base/wav'
import { workerScope } from '@/base/worker-scope'
import { mediaSourceOfWorker } from '@/media/workers/media-source'
import { writeScopedFile } from '@/storage/workspace/storage-scope'
import { bindWorkerStorage, boundWorkerScope } from '@/storage/workspace/worker-storage'
import { openSoundTrack } from '../decode/sound-track'
import { PlayedLoudness } from '../loudness/loudness-meter'
import type { LoudnessSummary } from '../records'
import { joinStretches, type LoopSegment } from './joined-sound'

export interface FittedSoundRequest {
  source: Blob | string
  segments: readonly LoopSegment[]
  /** The length of the result. */
  seconds: number
  scopeId: string
  /** The private file that is to hold the result. */
  path: string
}

/** How loud the file plays. */
export type FittedSoundAnswer = LoudnessSummary | { error: string }

workerScope.addEventListener('message', async (event: MessageEvent) => {
  if (event.data?.type === 'initialize-storage') {
    bindWorkerStorage(event)
    return
  }
  // A rejected promise would leave the page without this answer, so failures are sent as a message
  // too.
  const answer = await fitSound(event.data).catch(
    (error: Error): FittedSoundAnswer => ({ error: error.message }),
  )
  workerScope.postMessage(answer)
})

async function fitSound(request: FittedSoundRequest): Promise<LoudnessSummary> {
  const { source, segments, seconds, scopeId, path } = request
  const track = await openSoundTrack(mediaSourceOfWorker(source))
  if (!track) throw new Error('The media has no sound.')
  let meter: PlayedLoudness | undefined
  /** Piece by piece, as an hour has 690 MB. */
  const wav = async function* (): AsyncGenerator<BufferSource> {
    // The writer gets a function, not a running generator. Should it start a second pass, the
    // meter begins afresh and counts nothing twice.
    meter = undefined
    for await (const { sampleRate, channels } of joinStretches(track, segments, seconds)) {
      if (!meter) {
        meter = new PlayedLoudness(sampleRate, channels.length)
        // The header precedes the samples, so its frame count comes from the wanted length: 10 s
        // at 44,100 Hz make 441,000 frames.
        yield makeWavHeader(channels.length, Math.round(seconds * sampleRate), sampleRate)
      }
      meter.push(channels)
      yield wavSamples(channels)
    }
  }
  try {
    await writeScopedFile(boundWorkerScope(scopeId), path, wav)
  } finally {
    track.dispose()
  }
  if (!meter) throw new Error('None of the sound could be decoded.')
  return meter.summary()
}
