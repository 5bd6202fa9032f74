import { callReaderWorker } from './bounded-reading'
import type { ModelSummary, ReadRefusal } from './records'

export type PackedModel = { ok: true; glb: Uint8Array; metadata: ModelSummary } | ReadRefusal

/** What the reader worker is asked. */
export interface ModelImportRequest {
  model: File
  companions: ReadonlyMap<string, File>
}

const LONGEST_READ_MS = 60_000

/** A checked `.glb`, or a `.gltf` and its files in one; read off the page, and it never rejects. */
export async function packModelForImport(
  model: File,
  companions: ReadonlyMap<string, File> = new Map(),
): Promise<PackedModel> {
  const worker = new Worker(new URL('./model-reader.worker.ts', import.meta.url), { type: 'module' })
  const request: ModelImportRequest = { model, companions }
  const answer = await callReaderWorker(worker, request, [], LONGEST_READ_MS)
  worker.terminate()
  return answer.ok ? (answer.value as PackedModel) : answer
}
