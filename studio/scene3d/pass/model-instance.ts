import { clone } from 'three/addons/utils/SkeletonUtils.js'
import { lights as lightsOf, vec4 } from 'three/tsl'
import {
  CanvasTexture,
  type Color,
  FrontSide,
  Group,
  type Light,
  type Mesh,
  type MeshStandardNodeMaterial,
  type NodeMaterial,
  type Object3D,
  SRGBColorSpace,
  type Texture,
  Vector3,
  type WebGPURenderer,
} from 'three/webgpu'
import { multiply4 } from '@/base/matrix4'
import { modelBoxMatrix } from '@/document/values/model-box'
import type { PosedShape } from './drawn-models'
import { nodeMaterialOf, setTransparent } from './engine'
import { intoEngine } from './engine-space'
import { type Glass, glassIn } from './glass'
import { ModelPoser } from './model-poser'
import { type ModelResource, materialsOf, meshesIn } from './model-resource'
import type { ModelLook, SceneModel } from './records'
import type { SurfaceLook } from './surface-look'
import { createSurface, type Surface } from './surface-material'

interface OwnMaterial {
  material: MeshStandardNodeMaterial
  /** As the model has it. */
  rest: Rest
}

interface Rest {
  color: Color | null
  emissive: Color | null
  metalness: number
  roughness: number
  emissiveIntensity: number
  opacity: number
  transparent: boolean
  depthWrite: boolean
  map: Texture | null
}

/** A click may look through so many in a few milliseconds. */
const MOST_SEARCHED_TRIANGLES = 100_000

/** One placed model, with materials of its own. */
export class ModelInstance {
  readonly root = new Group()
  private readonly meshes: Mesh[]
  private readonly materials: OwnMaterial[]
  private readonly glasses: Glass[]
  /** Of the meshes, while they show more than shadows. */
  private readonly dresses: Mesh['material'][]
  private catcher: Surface | null = null
  private readonly poser: ModelPoser
  private readonly screens = new Map<OffscreenCanvas, Texture>()
  private lightsKey: string | null = null
  private pose = ''
  private shape: { pose: string; triangles: Float32Array } | null = null

  constructor(
    engine: WebGPURenderer,
    readonly resource: ModelResource,
    private readonly onDispose: () => void,
  ) {
    const content: Object3D = clone(resource.scene)
    this.root.matrixAutoUpdate = false
    this.root.add(content)
    this.meshes = meshesIn(content)
    const materials = this.meshes.flatMap((mesh) => {
      const own = materialsOf(mesh).map((material) => nodeMaterialOf(engine, material))
      mesh.material = own.length === 1 ? own[0]! : own
      mesh.frustumCulled = false
      return own
    })
    this.glasses = glassIn(materials)
    this.materials = materials.map((material) => ({ material, rest: restOf(material) }) as OwnMaterial)
    this.dresses = this.meshes.map(({ material }) => material)
    this.poser = new ModelPoser(resource, content)
  }

  update(model: SceneModel, look: SurfaceLook, lightOf: (id: string) => Light): void {
    const { placement, size, pivot, pose, opacity, materials = {}, primitive } = model
    const box = modelBoxMatrix(this.resource.summary.bounds, size, pivot)
    this.root.matrix.fromArray([...intoEngine(multiply4(placement, box))])
    this.root.updateMatrixWorld(true)
    for (const glass of this.glasses) glass.setScale(this.root.matrix.getMaxScaleOnAxis())
    this.poser.set(pose ?? { animation: null, morphs: [] })
    this.pose = JSON.stringify(pose ?? null)
    const lightFor = ({ id }: { id: string }) => lightOf(id)
    this.takeLights(look, lightFor)
    for (const own of this.materials) {
      const look = materials[own.material.name] ?? {}
      // Models from files count the rows of their textures from the top.
      const map = look.screen && this.screenTexture(look.screen, primitive !== undefined)
      this.dress(own, look, opacity, map)
    }
    this.dropScreens(Object.values(materials))
    for (const { material, rest } of this.materials) {
      material.colorWrite = !look.castsOnly
      material.depthWrite = rest.depthWrite && !look.castsOnly
    }
    if (look.kind === 'catcher') this.catcher ??= this.createCatcher(look.lights.map(lightFor))
    this.catcher?.setTerms(model.material, opacity)
    for (const [index, mesh] of this.meshes.entries()) {
      mesh.material = this.catcher?.material ?? this.dresses[index]!
      mesh.castShadow = look.castsShadow
      mesh.receiveShadow = look.receivesShadow
    }
  }

  /** Among what is drawn from the back to the front. */
  setOrder(order: number): void {
    for (const mesh of this.meshes) mesh.renderOrder = order
  }

  /** As it is posed now. */
  posedShape(): PosedShape | null {
    const { bounds, triangles } = this.resource.summary
    if (triangles > MOST_SEARCHED_TRIANGLES) return null
    if (this.shape?.pose !== this.pose) {
      this.root.updateMatrixWorld(true)
      this.shape = { pose: this.pose, triangles: trianglesOf(this.meshes, this.root) }
    }
    return { bounds, triangles: this.shape.triangles }
  }

  forgetLight(lightId: string): void {
    if (this.lightsKey?.split(',').includes(lightId)) this.lightsKey = null
  }

  dispose(): void {
    this.onDispose()
    this.poser.dispose()
    this.root.removeFromParent()
    for (const { material } of this.materials) material.dispose()
    this.catcher?.material.dispose()
    for (const texture of this.screens.values()) texture.dispose()
  }

  private takeLights({ kind, lights }: SurfaceLook, lightFor: (light: { id: string }) => Light): void {
    const reaching = kind === 'lit' || kind === 'catcher' ? lights : []
    const key = [kind === 'catcher' ? kind : '', ...reaching.map(({ id }) => id)].join()
    if (this.lightsKey === key) return
    this.lightsKey = key
    this.catcher?.material.dispose()
    this.catcher = null
    for (const { material } of this.materials) {
      material.lightsNode = lightsOf(reaching.map(lightFor))
      material.needsUpdate = true
    }
  }

  private createCatcher(lights: readonly Light[]): Surface {
    const catcher = createSurface(vec4(1), 'catcher', lights)
    // The back of a closed body lies in the shadow of its own front.
    catcher.material.side = this.materials[0]?.material.side ?? FrontSide
    return catcher
  }

  private dress({ material, rest }: OwnMaterial, look: ModelLook, opacity: number, screen?: Texture): void {
    const own = (look.opacity ?? rest.opacity) * opacity
    const map = screen ?? rest.map
    if (Boolean(material.map) !== Boolean(map)) material.needsUpdate = true
    material.map = map
    material.opacity = own
    setTransparent(material, rest.transparent || own < 1)
    if (rest.color) setColor(material.color, look.baseColor, rest.color)
    if (rest.emissive) setColor(material.emissive, look.emissive, rest.emissive)
    material.metalness = look.metalness ?? rest.metalness
    material.roughness = look.roughness ?? rest.roughness
    material.emissiveIntensity = look.emissiveIntensity ?? rest.emissiveIntensity
  }

  private screenTexture(screen: OffscreenCanvas, flipY: boolean): Texture {
    const held = this.screens.get(screen)
    if (held) return held
    const texture: Texture = new CanvasTexture(screen)
    texture.colorSpace = SRGBColorSpace
    texture.flipY = flipY
    this.screens.set(screen, texture)
    return texture
  }

  private dropScreens(looks: readonly ModelLook[]): void {
    const shown = new Set(looks.map(({ screen }) => screen))
    for (const [screen, texture] of this.screens) {
      if (shown.has(screen)) continue
      texture.dispose()
      this.screens.delete(screen)
    }
  }
}

/** In the space of the root. */
function trianglesOf(meshes: readonly Mesh[], root: Object3D): Float32Array {
  const fromWorld = root.matrixWorld.clone().invert()
  const place = new Vector3()
  const lists = meshes.map((mesh) => {
    const { index, attributes } = mesh.geometry
    const corners = index?.count ?? attributes.position!.count
    const intoRoot = fromWorld.clone().multiply(mesh.matrixWorld)
    const numbers = new Float32Array(corners * 3)
    for (let corner = 0; corner < corners; corner++) {
      mesh.getVertexPosition(index ? index.getX(corner) : corner, place)
      place.applyMatrix4(intoRoot).toArray(numbers, corner * 3)
    }
    return numbers
  })
  const all = new Float32Array(lists.reduce((sum, { length }) => sum + length, 0))
  let at = 0
  for (const list of lists) {
    all.set(list, at)
    at += list.length
  }
  return all
}

function restOf(material: NodeMaterial): Rest {
  const { color, emissive, metalness, roughness, emissiveIntensity, map } =
    material as Partial<MeshStandardNodeMaterial>
  const { opacity, transparent, depthWrite } = material
  return {
    color: color?.clone() ?? null,
    emissive: emissive?.clone() ?? null,
    metalness: metalness ?? 0,
    roughness: roughness ?? 1,
    emissiveIntensity: emissiveIntensity ?? 1,
    map: map ?? null,
    ...{ opacity, transparent, depthWrite },
  }
}

function setColor(color: Color, given: string | undefined, rest: Color): void {
  if (given) color.setStyle(given, SRGBColorSpace)
  else color.copy(rest)
}
