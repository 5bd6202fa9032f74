/*
 * Decodes batches of Draco meshes off the page. Each message is answered by one message, with the
 * meshes in the order of their specs or with a refusal, and one failing mesh refuses its whole
 * batch.
 */
import { workerScope } from '@/base/worker-scope'
import {
  createDraco,
  type DecodedMesh,
  type DracoModule,
  type DracoSpec,
  decodeDracoMesh,
} from './draco-decode'
import type { ReadRefusal } from './records'
import { refusalOf } from './refusal'

export interface DracoBatch {
  specs: readonly DracoSpec[]
  heapCap: number
}

export type DecodedBatch = { ok: true; meshes: DecodedMesh[] } | ReadRefusal

let draco: Promise<DracoModule> | undefined

/** All batches of a worker come with the same cap. */
workerScope.addEventListener('message', async ({ data }: MessageEvent<DracoBatch>) => {
  try {
    // The promise is kept, not the module, so a message that arrives during the start shares the
    // same decoder.
    draco ??= createDraco(data.heapCap)
    const decoder = await draco
    const meshes = data.specs.map((spec) => decodeDracoMesh(decoder, spec))
    const arrays = meshes.flatMap(({ attributes, indices }) => [...attributes, indices])
    const answer: DecodedBatch = { ok: true, meshes }
    workerScope.postMessage(
      answer,
      arrays.map(({ buffer }) => buffer as ArrayBuffer),
    )
  } catch (error) {
    workerScope.postMessage(refusalOf(error, 'A Draco mesh could not be decoded.'))
  }
})
