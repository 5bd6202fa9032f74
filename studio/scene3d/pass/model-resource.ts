import { GLTFLoader } from 'three/addons/loaders/GLTFLoader.js'
import { type AnimationClip, BufferGeometry, type Material, Mesh, type Object3D, Texture } from 'three/webgpu'
import { loadModelInWorker } from '@/assets/load-model'
import { type ModelSummary, ReaderError } from '@/assets/records'

/** What all drawings of one model share. */
export interface ModelResource {
  scene: Object3D
  animations: readonly AnimationClip[]
  summary: ModelSummary
  dispose(): void
}

type NamedParts = Record<string, { name?: string; extras?: unknown }[] | undefined>

/** Reads a stored `.glb`; throws `ReaderError`. */
export async function loadModelResource(src: string): Promise<ModelResource> {
  const response = await fetch(src)
  if (!response.ok) throw new ReaderError('malformed', 'The model file could not be opened.')
  const model = await loadModelInWorker(new Uint8Array(await response.arrayBuffer()))
  if (!model.ok) throw new ReaderError(model.code, model.message)
  const { json, views, metadata: summary, meshNames } = model
  const parts = json as NamedParts
  // The engine keeps the names of materials and clips, and tells meshes apart by their extras.
  parts.materials?.forEach((material, at) => {
    material.name = summary.materials[at]
  })
  parts.animations?.forEach((animation, at) => {
    animation.name = summary.animations[at]?.name
  })
  parts.meshes?.forEach((mesh, at) => {
    mesh.extras = { meshName: meshNames[at] }
  })
  const loader = new GLTFLoader()
  loader.register(() => ({
    name: 'views',
    loadBufferView: (index: number) => Promise.resolve(views[index]!.buffer as ArrayBuffer),
  }))
  const { scene, animations } = await loader.parseAsync(json as unknown as ArrayBuffer, '')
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

function disposeObjects(scene: Object3D): void {
  for (const mesh of meshesIn(scene)) {
    if (mesh.geometry instanceof BufferGeometry) mesh.geometry.dispose()
    for (const material of materialsOf(mesh)) {
      for (const value of Object.values(material)) if (value instanceof Texture) value.dispose()
      material.dispose()
    }
  }
}
