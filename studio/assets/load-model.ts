import { runReaderWorkerOnce } from './bounded-reading'
import type { JsonObject } from './json-fields'
import type { ModelSummary, ReadRefusal } from './records'

/** A stored model, ready for the 3D engine. */
export type LoadedModel =
  | {
      ok: true
      json: JsonObject
      /** The bytes of each buffer view. */
      views: Uint8Array[]
      metadata: ModelSummary
      textureBytes: number
      /** By the mesh's index. */
      meshNames: string[]
    }
  | ReadRefusal

const LONGEST_LOAD_MS = 120_000

/** Checks and decodes a `.glb` off the page; never rejects. */
export async function loadModelInWorker(glb: Uint8Array): Promise<LoadedModel> {
  const answer = await runReaderWorkerOnce(
    () => new Worker(new URL('./model-load.worker.ts', import.meta.url), { type: 'module' }),
    glb,
    LONGEST_LOAD_MS,
  )
  return answer.ok ? (answer.value as LoadedModel) : answer
}
