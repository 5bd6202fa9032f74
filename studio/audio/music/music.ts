import { askNewWorker } from '@/base/ask-worker'
import type { MixMeasures } from '../analysis/mix-measures'
import type { SoundSummary } from '../analysis/sound-summary'
import type { LoudnessMaster } from '../loudness/mastering'
import type { MeasuredWav, MusicRequest, MusicResult, TrackAnalysisSummary } from '../records'

export interface MusicResults {
  generate: MusicResult
  analyse: TrackAnalysisSummary
  judge: MixMeasures
  summarise: SoundSummary
  master: LoudnessMaster
  wav: MeasuredWav
}

type Answer = { ok: true; result: MusicResults[MusicRequest['type']] } | { ok: false; message: string }

/** Makes or measures sound beside the page, in a worker of its own. The samples go to it: hand in copies. */
export async function runMusicWorkerRequest<Type extends MusicRequest['type']>(
  request: Extract<MusicRequest, { type: Type }>,
  signal?: AbortSignal,
): Promise<MusicResults[Type]> {
  signal?.throwIfAborted()
  if (typeof Worker === 'undefined') {
    return (await import('./run-music-request')).runMusicRequest(request) as MusicResults[Type]
  }
  // Both sides of a sound may be one array.
  const buffers = 'channels' in request ? request.channels.map(({ buffer }) => buffer as ArrayBuffer) : []
  const answer = await askNewWorker<Answer>(
    () => new Worker(new URL('./music.worker.ts', import.meta.url), { type: 'module', name: 'music-worker' }),
    { ...request, id: 1 },
    { transfer: [...new Set(buffers)], signal, failure: 'The music worker failed.' },
  )
  if (!answer.ok) throw new Error(answer.message)
  return answer.result as MusicResults[Type]
}
