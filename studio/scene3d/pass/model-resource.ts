/*
 * Turns a stored model into three.js objects that several drawings can share. The worker takes the
 * file apart, and GLTFLoader then builds the scene from the worker's JSON and buffer views instead
 * of from the file. Before that, names are written into the JSON so that the result can be matched
 * with the summary; afterwards, textures that were transcoded to plain pixels are replaced by
 * ordinary ones.
 */
import { GLTFLoader } from 'three/addons/loaders/GLTFLoader.js'
import {
  type AnimationClip,
  BufferGeometry,
  type CompressedTexture,
  DataTexture,
  LinearFilter,
  LinearMipmapLinearFilter,
  type Material,
  Mesh,
  type Object3D,
  RGBAFormat,
  Texture,
  type TypedArray,
} from 'three/webgpu'
import { loadModelInWorker } from '@/assets/load-model'
import { type ModelSummary, ReaderError } from '@/assets/records'
import type { TextureTranscoder } from './texture-transcoder'

/** What all drawings of one model share. */
export interface ModelResource {
  scene: Object3D
  animations: readonly AnimationClip[]
  summary: ModelSummary
  dispose(): void
}

type NamedParts = Record<string, { name?: string; extras?: unknown }[] | undefined>

/** Reads a stored `.glb`; throws `ReaderError`. */
export async function loadModelResource(src: string, transcoder: TextureTranscoder): Promise<ModelResource> {
  const response = await fetch(src)
  if (!response.ok) throw new ReaderError('malformed', 'The model file could not be opened.')
  const model = await loadModelInWorker(new Uint8Array(await response.arrayBuffer()))
  if (!model.ok) throw new ReaderError(model.code, model)
  const { json, views, metadata: summary, meshNames } = model
  const parts = json as NamedParts
  // The engine keeps the names of materials and clips, and tells meshes apart by their extras.
  parts.materials?.forEach((material, at) => {
    material.name = summary.materials[at]
  })
  parts.animations?.forEach((animation, at) => {
    // `ModelPoser` finds clips by name, so the clips must bear the names of the summary.
    animation.name = summary.animations[at]?.name
  })
  parts.meshes?.forEach((mesh, at) => {
    // GLTFLoader copies extras to `userData`, where `ModelPoser` reads `meshName`. Extras from the
    // file itself are replaced.
    mesh.extras = { meshName: meshNames[at] }
  })
  const loader = new GLTFLoader()
  loader.register(() => ({
    name: 'views',
    // Passes on the whole buffer beneath the array, so each view must have a buffer to itself.
    loadBufferView: (index: number) => Promise.resolve(views[index]!.buffer as ArrayBuffer),
  }))
  // GLTFLoader also takes JSON that is already parsed; the cast only satisfies its types.
  const parse = () => loader.parseAsync(json as unknown as ArrayBuffer, '')
  const { scene, animations } = summary.extensionsUsed.includes('KHR_texture_basisu')
    ? await transcoder.decode((textures) => {
        // The loader needs the transcoder before it parses, so the whole parse runs inside the
        // callback.
        loader.setKTX2Loader(textures)
        return parse()
      })
    : await parse()
  expandTextures(scene)
  return { scene, animations, summary, dispose: () => disposeObjects(scene) }
}

export function materialsOf(mesh: Mesh): Material[] {
  return Array.isArray(mesh.material) ? mesh.material : [mesh.material]
}

export function meshesIn(object: Object3D): Mesh[] {
  const meshes: Mesh[] = []
  object.traverse((child) => {
    if (child instanceof Mesh) meshes.push(child)
  })
  return meshes
}

/** Where the graphics card knows no compressed format, the transcoder delivers plain pixels in its place. */
function expandTextures(scene: Object3D): void {
  // A texture used in several slots or materials is converted once and stays shared.
  const expanded = new Map<Texture, Texture>()
  for (const material of meshesIn(scene).flatMap(materialsOf)) {
    for (const [slot, value] of Object.entries(material)) {
      if (!isPlainCompressed(value)) continue
      const texture = expanded.get(value) ?? plainTexture(value)
      expanded.set(value, texture)
      Object.assign(material, { [slot]: texture })
    }
  }
  // The originals go last, when no slot refers to them any longer.
  for (const texture of expanded.keys()) texture.dispose()
}

function isPlainCompressed(value: unknown): value is CompressedTexture {
  // A compressed texture in RGBA format holds uncompressed pixels.
  return value instanceof Texture && 'isCompressedTexture' in value && value.format === RGBAFormat
}

function plainTexture(compressed: CompressedTexture): Texture {
  const { width, height } = compressed.image as { width: number; height: number }
  // Only the largest level is taken over; the smaller ones are generated anew from it.
  const { data } = compressed.mipmaps[0]!
  const texture = new DataTexture(data as TypedArray, width, height, RGBAFormat, compressed.type)
  const { colorSpace, wrapS, wrapT, channel, name } = compressed
  Object.assign(texture, { colorSpace, wrapS, wrapT, channel, name })
  texture.offset.copy(compressed.offset)
  texture.repeat.copy(compressed.repeat)
  texture.rotation = compressed.rotation
  texture.magFilter = LinearFilter
  texture.minFilter = LinearMipmapLinearFilter
  texture.generateMipmaps = true
  // Without this, three.js would not upload the pixels.
  texture.needsUpdate = true
  return texture
}

function disposeObjects(scene: Object3D): void {
  for (const mesh of meshesIn(scene)) {
    if (mesh.geometry instanceof BufferGeometry) mesh.geometry.dispose()
    for (const material of materialsOf(mesh)) {
      // Disposing of a material does not free its textures, so they are released one by one.
      for (const value of Object.values(material)) if (value instanceof Texture) value.dispose()
      material.dispose()
    }
  }
}
