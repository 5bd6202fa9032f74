/*
 * Turns a picked model and its companion files into one GLB with its summary. A description is
 * packed first; then both kinds pass the same container and structure checks, so a packed file is
 * tested like a picked one.
 */
import { throwReaderError } from './bounded-reading'
import { readGlbContainer } from './glb'
import { checkGltfStructure } from './gltf-structure'
import type { ModelImportRequest, PackedModel } from './import-model'
import { MODEL_LIMITS } from './model-limits'
import { summarizeModel } from './model-summary'
import { resolveModelUri } from './model-uri'
import { packGltfModel } from './pack-gltf'
import { refusalOf } from './refusal'

/** The model as one checked binary file; a picked `.glb` stays as it is. */
export async function readPickedModel({ model, companions }: ModelImportRequest): Promise<PackedModel> {
  try {
    // Added up from the file sizes, before any content is loaded into memory.
    const total = [model, ...companions.values()].reduce((sum, { size }) => sum + size, 0)
    if (total > MODEL_LIMITS.fileBytes) throwReaderError('too_large', 'The model file is too large.')
    const bytes = await bytesOf(model)
    const isDescription = /\.gltf$/i.test(model.name)
    const glb = isDescription ? packGltfModel(bytes, await filesByPath(companions)) : bytes
    const { json, bin } = readGlbContainer(glb)
    return { ok: true, glb, metadata: summarizeModel(checkGltfStructure(json, bin)) }
  } catch (error) {
    return refusalOf(error, 'The model could not be read.')
  }
}

async function filesByPath(companions: ReadonlyMap<string, File>): Promise<Map<string, Uint8Array>> {
  const files = new Map<string, Uint8Array>()
  for (const [uri, file] of companions) {
    const target = resolveModelUri(uri)
    // Keyed by the resolved path, the form in which packing looks files up. Embedded data needs no
    // companion and is passed over.
    if (target.kind === 'relative') files.set(target.path, await bytesOf(file))
  }
  return files
}

async function bytesOf(file: File): Promise<Uint8Array> {
  return new Uint8Array(await file.arrayBuffer())
}
