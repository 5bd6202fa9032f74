/*
 * Hands a request to the function that does its work, chosen by its type, and returns that
 * function's result as it is. An error passes through to the caller: the worker turns it into a
 * failed answer, and without a worker it rejects the promise.
 */
import { analyseSound } from '../analysis/analyse-sound'
import { measureMix } from '../analysis/mix-measures'
import { summarizeAudio } from '../analysis/sound-summary'
import { LoudnessNormalizer } from '../loudness/mastering'
import type { MusicRequest } from '../records'
import { generateMusic } from './generate-music'
import { encodeMeasuredWav } from './measured-wav'
import type { MusicResults } from './music'

/** Always on the thread that calls. */
export function runMusicRequest(request: MusicRequest): MusicResults[MusicRequest['type']] {
  // There is no default, so under strict null checks a new request type without a case fails to
  // compile.
  switch (request.type) {
    case 'generate':
      return generateMusic(request)
    case 'analyse':
      return analyseSound(request)
    case 'judge':
      return measureMix(request)
    case 'summarise':
      return summarizeAudio(request.channels, request.sampleRate, request.options)
    case 'wav':
      return encodeMeasuredWav(request.channels, request.sampleRate)
    case 'master':
      return LoudnessNormalizer(request.channels, request.sampleRate, request.target)
  }
}
