import type { EngineSpikeOptions, EngineSpikeResult } from '@/scene3d/pass/engine-spike'
import { probeWorker } from './probe-worker'

/** What the 3D engine can do here, on the page or in a worker. */
export async function runThreeBenchmark({
  worker: inWorker = false,
  ...options
}: EngineSpikeOptions & { worker?: boolean }): Promise<EngineSpikeResult> {
  if (!inWorker) return (await import('@/scene3d/pass/engine-spike')).runEngineSpike(options)
  return probeWorker(
    new Worker(new URL('../../scene3d/pass/engine-spike.worker.ts', import.meta.url), { type: 'module' }),
    options,
  )
}
