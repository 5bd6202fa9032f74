/*
 * Takes the bytes of a binary model by message, checks their structure, decompresses them and
 * answers with the loaded model. A failure on the way becomes a refusal in `loadModel`, so the
 * sender gets an answer in that case too.
 */
import { workerScope } from '@/base/worker-scope'
import { decompressModel } from './decompress-model'
import { readGlbContainer } from './glb'
import { checkGltfStructure } from './gltf-structure'
import type { LoadedModel } from './load-model'
import { modelMeshNames, summarizeModel } from './model-summary'
import { refusalOf } from './refusal'

workerScope.addEventListener('message', async (event: MessageEvent<Uint8Array>) => {
  const model = await loadModel(event.data)
  // Moves the buffers instead of copying them. Each buffer may be listed once, as `postMessage`
  // throws on a repeated one.
  workerScope.postMessage(model, model.ok ? model.views.map((view) => view.buffer as ArrayBuffer) : [])
})

async function loadModel(glb: Uint8Array): Promise<LoadedModel> {
  try {
    const { json, bin } = readGlbContainer(glb)
    const model = checkGltfStructure(json, bin)
    return {
      ok: true,
      ...(await decompressModel(model, bin)),
      metadata: summarizeModel(model),
      textureBytes: model.textureBytes,
      meshNames: modelMeshNames(model),
    }
  } catch (error) {
    return refusalOf(error, 'The model could not be read.')
  }
}
