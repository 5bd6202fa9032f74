/*
 * Reads a picked model in a worker and answers with its packed bytes, whose buffer is moved, or
 * with a refusal.
 */
import { workerScope } from '@/base/worker-scope'
import type { ModelImportRequest } from './import-model'
import { readPickedModel } from './read-model'

workerScope.addEventListener('message', async (event: MessageEvent<ModelImportRequest>) => {
  const packed = await readPickedModel(event.data)
  workerScope.postMessage(packed, packed.ok ? [packed.glb.buffer as ArrayBuffer] : [])
})
