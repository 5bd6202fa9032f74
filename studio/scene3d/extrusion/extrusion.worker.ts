/*
 * Builds one solid for each message and posts the result back, refusals included.
 */
import { workerScope } from '@/base/worker-scope'
import { buildExtrudedMesh, type OutlineToExtrude } from './extruded-mesh'

workerScope.addEventListener('message', ({ data }: MessageEvent<OutlineToExtrude>) => {
  const result = buildExtrudedMesh(data)
  // These buffers are transferred, not copied; a refusal has none.
  const arrays = result.ok ? [result.mesh.positions, result.mesh.normals, result.mesh.indices] : []
  workerScope.postMessage(
    result,
    arrays.map(({ buffer }) => buffer as ArrayBuffer),
  )
})
