import { lastOf } from '@/base/known-entries'
import { callReaderWorker, throwReaderError } from './bounded-reading'
import type { DecodedBatch, DracoBatch } from './draco.worker'
import type { DecodedMesh, DracoSpec } from './draco-decode'

const MIB = 1024 * 1024
const MOST_WORKERS = 4
/** What a batch decodes to, unless one mesh is larger. */
const BATCH_BYTES = 8 * MIB
const LONGEST_BATCH_MS = 30_000

/** Decodes meshes beside each other, in their order. */
export async function decodeDracoMeshes(specs: readonly DracoSpec[]): Promise<DecodedMesh[]> {
  const batches = batchesOf(specs)
  const heapCap = Math.max(...specs.map(heapCapOf))
  const allowance = Math.max(256 * MIB, 8 * specs.reduce((sum, spec) => sum + decodedBytes(spec), 0))
  const cores = navigator.hardwareConcurrency || 2
  const room = Math.min(MOST_WORKERS, cores - 1, Math.floor(allowance / heapCap), batches.length)
  const decoded: DecodedMesh[][] = []
  let next = 0
  const work = async () => {
    const worker = new Worker(new URL('./draco.worker.ts', import.meta.url), { type: 'module' })
    try {
      for (let at = next++; at < batches.length; at = next++) {
        decoded[at] = await decodeBatch(worker, { specs: batches[at]!, heapCap })
      }
    } catch (error) {
      // The others need not go on.
      next = batches.length
      throw error
    } finally {
      worker.terminate()
    }
  }
  await Promise.all(Array.from({ length: Math.max(1, room) }, work))
  return decoded.flat()
}

async function decodeBatch(worker: Worker, { specs, heapCap }: DracoBatch): Promise<DecodedMesh[]> {
  // A view would take all of the file with it.
  const own = specs.map((spec) => ({ ...spec, stream: spec.stream.slice() }))
  const streams = own.map(({ stream }) => stream.buffer)
  const answer = await callReaderWorker(worker, { specs: own, heapCap }, streams, LONGEST_BATCH_MS)
  const batch = answer.ok ? (answer.value as DecodedBatch) : answer
  return batch.ok ? batch.meshes : throwReaderError(batch.code, batch)
}

function batchesOf(specs: readonly DracoSpec[]): DracoSpec[][] {
  const batches: DracoSpec[][] = []
  let bytes = Number.POSITIVE_INFINITY
  for (const spec of specs) {
    const own = decodedBytes(spec)
    if (bytes + own > BATCH_BYTES) {
      batches.push([])
      bytes = 0
    }
    lastOf(batches).push(spec)
    bytes += own
  }
  return batches
}

/** Some times what goes in and comes out; a hostile stream would take all there is. */
function heapCapOf(spec: DracoSpec): number {
  return Math.min(1024 * MIB, 64 * MIB + 8 * (spec.stream.length + decodedBytes(spec)))
}

function decodedBytes({ points, attributes, indexCount }: DracoSpec): number {
  return indexCount * 4 + points * attributes.length * 16
}
