import { analyseSound } from '../analysis/analyse-sound'
import type { MusicRequest, MusicResult, TrackAnalysisSummary } from '../records'
import { generateMusic } from './generate-music'

/** Always on the thread that calls. */
export function runMusicRequest(request: MusicRequest): MusicResult | TrackAnalysisSummary {
  return request.type === 'generate' ? generateMusic(request) : analyseSound(request)
}
