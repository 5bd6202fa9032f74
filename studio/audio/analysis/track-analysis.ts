import { decodedMediaAudio } from '../decode/decoded-media'
import { runMusicWorkerRequest } from '../music/music'
import type { TrackAnalysisSummary } from '../records'
import { waitForShared } from '../shared-work'
import { storedTrackAnalysis } from './stored-analysis'

const running = new Map<string, Promise<TrackAnalysisSummary>>()

/** What is heard in a medium, measured once a file and kept; rejects when its sound cannot be opened. */
export async function readAudioAnalysis(
  mediaId: string,
  signal?: AbortSignal,
): Promise<TrackAnalysisSummary> {
  signal?.throwIfAborted()
  let analysis = running.get(mediaId)
  if (!analysis) {
    analysis = analyseMedium(mediaId).finally(() => running.delete(mediaId))
    running.set(mediaId, analysis)
  }
  return waitForShared(analysis, signal)
}

/** Any samples, such as a rendered mix. The arrays go to the worker: hand in copies. */
export function analyzeTrack(
  channels: Float32Array[],
  sampleRate: number,
  signal?: AbortSignal,
): Promise<TrackAnalysisSummary> {
  return runMusicWorkerRequest({ type: 'analyse', channels, sampleRate }, signal)
}

async function analyseMedium(mediaId: string): Promise<TrackAnalysisSummary> {
  const stored = await storedTrackAnalysis.get(mediaId)
  if (stored) return stored
  const sound = await decodedMediaAudio(mediaId)
  if (!sound) throw new Error('The media has no sound.')
  const channels = Array.from({ length: sound.numberOfChannels }, (_, channel) => {
    return sound.getChannelData(channel).slice()
  })
  const analysis = await analyzeTrack(channels, sound.sampleRate)
  await storedTrackAnalysis.put(mediaId, analysis)
  return analysis
}
