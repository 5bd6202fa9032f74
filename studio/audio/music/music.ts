import type {
  MusicAnalyseRequest,
  MusicGenerateRequest,
  MusicRequest,
  MusicResult,
  TrackAnalysisSummary,
} from '../records'

type Answer = { ok: true; result: MusicResult | TrackAnalysisSummary } | { ok: false; message: string }

/** Makes or analyses music beside the page, in a worker of its own. The samples go to it: hand in copies. */
export function runMusicWorkerRequest(
  request: MusicGenerateRequest,
  signal?: AbortSignal,
): Promise<MusicResult>
export function runMusicWorkerRequest(
  request: MusicAnalyseRequest,
  signal?: AbortSignal,
): Promise<TrackAnalysisSummary>
export async function runMusicWorkerRequest(
  request: MusicRequest,
  signal?: AbortSignal,
): Promise<MusicResult | TrackAnalysisSummary> {
  signal?.throwIfAborted()
  if (typeof Worker === 'undefined') {
    return (await import('./run-music-request')).runMusicRequest(request)
  }
  const worker = new Worker(new URL('./music.worker.ts', import.meta.url), {
    type: 'module',
    name: 'music-worker',
  })
  const stop = new AbortController()
  try {
    return await new Promise((resolve, reject) => {
      signal?.addEventListener('abort', () => reject(signal.reason), { signal: stop.signal })
      worker.onmessage = ({ data }: MessageEvent<Answer>) => {
        if (data.ok) resolve(data.result)
        else reject(new Error(data.message))
      }
      worker.onerror = ({ message }) => reject(new Error(message || 'The music worker failed.'))
      const buffers =
        request.type === 'analyse' ? request.channels.map(({ buffer }) => buffer as ArrayBuffer) : []
      worker.postMessage({ ...request, id: 1 }, buffers)
    })
  } finally {
    stop.abort()
    worker.terminate()
  }
}
