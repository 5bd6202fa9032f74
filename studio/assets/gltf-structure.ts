/*
 * Checks a parsed glTF document and its binary chunk part by part and gathers what the readers
 * return into one model. Version, extension names and declared compression come first, before any
 * buffer is read. After that the order follows the data: views need the buffers, accessors need
 * the views, meshes need the accessors, nodes need the meshes, and the triangle count needs nearly
 * all of them. One budget is handed through the steps, and its texture bytes end up in the result.
 */
import { isRecord } from '@quobrix/agent-core/plain-data'
import { newReason } from '@/base/text-error'
import { throwReaderError } from './bounded-reading'
import { checkAnimations } from './gltf-animations'
import { readAccessors, readBuffers, readBufferViews } from './gltf-buffers'
import { chargeViewData, checkMaterials, readImages, readTextures } from './gltf-images'
import { estimateSceneMemory } from './gltf-memory'
import { chargeGeneratedAccessors, readMeshes } from './gltf-meshes'
import { countDrawnTriangles, readDefaultScene, readNodes, readSkins } from './gltf-nodes'
import { DRACO, MESHOPT_EXTENSIONS, type ValidatedModel } from './gltf-records'
import {
  checkModelCount,
  type JsonObject,
  readExtensionEntry,
  readNameList,
  readObjectList,
} from './json-fields'
import { KNOWN_EXTENSIONS, LIGHTS } from './model-extensions'
import { DecodeBudget, MODEL_LIMITS, type ModelLimits } from './model-limits'

const MOST_EXTENSIONS = 64
const SHOWN_NAME_LENGTH = 64

/** Proves that the model points at nothing outside itself and fits into memory; else it throws. */
export function checkGltfStructure(
  description: JsonObject,
  bin: Uint8Array | null,
  limits: ModelLimits = MODEL_LIMITS,
): ValidatedModel {
  const warnings: string[] = []
  // The steps share this one object, so what they charge is held against the same limits. Its
  // `textureBytes` is read only in the returned object, after the last step that is handed the
  // budget.
  const budget = new DecodeBudget(limits)
  checkAssetVersion(description)
  checkExtensions(description, warnings)
  checkDeclaredCompression(description)

  const views = readBufferViews(description, readBuffers(description, bin, limits), limits, budget)
  const accessors = readAccessors(description, views, limits, budget)
  const images = readImages(description, views, limits)
  chargeViewData(description, views, budget)
  const textures = readTextures(description, images, limits, budget)
  checkMaterials(description, textures, limits, budget)

  // `claimed` exists only once the meshes are read, so the charge for generated accessors has to
  // follow here.
  const { meshes, claimed } = readMeshes(description, { views, accessors, limits, budget })
  chargeGeneratedAccessors(accessors, claimed, budget)
  const { nodes, parents, instances } = readNodes(description, meshes.length, accessors, limits)
  const joints = readSkins(description, { nodes, meshes, accessors, views, limits })
  checkAnimations(description, { nodes, meshes, accessors, limits, budget })
  budget.decode(estimateSceneMemory(description, meshes, accessors))
  const scene = readDefaultScene(description, parents)
  const triangles = countDrawnTriangles(description, { scene, parents, nodes, meshes, instances, limits })

  return {
    doc: description,
    accessors,
    views,
    images,
    meshes,
    nodes,
    parents,
    scene,
    instances,
    joints,
    warnings,
    triangles,
    textureBytes: budget.textureBytes,
  }
}

function checkAssetVersion({ asset }: JsonObject): void {
  if (!isRecord(asset) || typeof asset.version !== 'string') {
    throwReaderError('malformed', 'The file has no glTF asset version.')
  }
  // Any minor version of 2 passes, such as "2.0" or "2.1"; "2", "2.0.1" and "3.0" do not. A "2.1"
  // file is still refused below if its `minVersion` asks for more than "2.0".
  if (!/^2\.\d+$/.test(asset.version)) throwReaderError('unsupported', 'Only glTF 2.0 files are read.')
  if (asset.minVersion !== undefined && asset.minVersion !== '2.0') {
    throwReaderError('unsupported', 'The file needs a newer glTF reader.')
  }
}

function checkExtensions(description: JsonObject, warnings: string[]): void {
  const used = readNameList(description, 'extensionsUsed', 'extensionsUsed')
  const required = readNameList(description, 'extensionsRequired', 'extensionsRequired')
  // Both counts are checked before the loops, which bounds the number of warnings: at most 64 for
  // ignored names and one for lights.
  checkModelCount(used.length, MOST_EXTENSIONS, 'extensions')
  checkModelCount(required.length, MOST_EXTENSIONS, 'required extensions')
  // A required extension can't be left out without drawing the model wrongly, so the first unknown
  // one ends the reading. The name comes from the file and is cut to 64 characters for the
  // message.
  for (const name of required) {
    if (KNOWN_EXTENSIONS.has(name)) continue
    throwReaderError(
      'unsupported',
      newReason('errors.modelExtension', { name: name.slice(0, SHOWN_NAME_LENGTH) }),
    )
  }
  for (const name of used) {
    if (!KNOWN_EXTENSIONS.has(name)) {
      warnings.push(`Ignored extension ${name.slice(0, SHOWN_NAME_LENGTH)}.`)
    }
  }
  // The loop above says nothing of lights, because their name is among the known extensions.
  if (used.includes(LIGHTS)) warnings.push('Lights in the file are ignored; add light layers instead.')
}

function checkDeclaredCompression(description: JsonObject): void {
  const views = readObjectList(description, 'bufferViews', 'bufferViews')
  const primitives = readObjectList(description, 'meshes', 'meshes').flatMap((mesh) =>
    readObjectList(mesh, 'primitives', 'Mesh primitives'),
  )
  // Meshopt entries sit on buffer views and Draco entries on mesh primitives, so each is looked
  // for in its own place. An empty entry `{}` counts as well.
  const met = [
    ...MESHOPT_EXTENSIONS.filter((name) => views.some((view) => readExtensionEntry(view, name))),
    ...[DRACO].filter((name) => primitives.some((primitive) => readExtensionEntry(primitive, name))),
  ]
  const declared = readNameList(description, 'extensionsUsed', 'extensionsUsed')
  // `extensionsRequired` is not consulted: a name that stands only there still counts as
  // undeclared. The error names the first one missing.
  const missing = met.find((name) => !declared.includes(name))
  if (missing) throwReaderError('malformed', `The model uses ${missing} without declaring it.`)
}
