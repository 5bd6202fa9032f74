/*
 * Sends peak requests to a worker and settles with its sound, passing percents on along the way.
 */
import { ObjectUrlRegistry } from '@/storage/library/object-urls'
import { RequestWorker } from '@/storage/workers/request-worker'
import type { PeakAnswer, PeakRequest } from './peak-messages'
import type { SoundPeaks } from './peaks'

export const peakWorker = new RequestWorker<PeakRequest, PeakAnswer>(
  () => new Worker(new URL('./waveform.worker.ts', import.meta.url), { type: 'module', name: 'waveform' }),
)

export function decodePeaksInWorker(
  request: Omit<PeakRequest, 'blob'>,
  signal: AbortSignal,
  onProgress?: (percent: number) => void,
): Promise<SoundPeaks> {
  // Looked up on the page and sent along, so the worker has the data itself as well as the
  // address.
  const blob = ObjectUrlRegistry.blobOf(request.src)
  return peakWorker.request({ ...request, blob }, signal, (answer) => {
    // A sound is the result; a percent yields undefined.
    if ('sound' in answer) return answer.sound
    onProgress?.(answer.percent)
    return undefined
  })
}
