/*
 * Puts one copy of a loaded model into the scene and sets its materials, pose and shadows whenever
 * update is called. Materials are built once for a set of lights, as a dress; update picks the
 * dress, works out its values from those of the file and the changes of the layer, and hands it to
 * the meshes. Geometry stays shared with the resource, while materials, screen textures and the
 * poser belong to the instance. The triangles for searching are worked out only on demand, from
 * the pose that was set last.
 */
import { clone } from 'three/addons/utils/SkeletonUtils.js'
import { lights as lightsOf, vec4 } from 'three/tsl'
import {
  CanvasTexture,
  type Color,
  FrontSide,
  Group,
  type Light,
  type Material,
  type Mesh,
  type MeshStandardNodeMaterial,
  type NodeMaterial,
  type Object3D,
  SRGBColorSpace,
  type Texture,
  Vector3,
  type WebGPURenderer,
} from 'three/webgpu'
import { LruCache } from '@/base/lru-cache'
import { multiply4 } from '@/base/matrix4'
import { modelBoxMatrix } from '@/document/values/model-box'
import type { PosedShape } from './drawn-models'
import { nodeMaterialOf, setTransparent } from './engine'
import { intoEngine } from './engine-space'
import { type Glass, glassIn } from './glass'
import { followLayer, setLayerLight } from './model-light'
import { ModelPoser } from './model-poser'
import { type ModelResource, materialsOf, meshesIn } from './model-resource'
import type { ModelLook, SceneModel } from './records'
import { createSurface, type Surface } from './surface-material'
import type { SurfaceShading } from './surface-shading'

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

/** The materials of all meshes for one set of lights. */
interface Dress {
  /**
   * In the order of the instance's meshes, as update matches the two by index.
   */
  ofMeshes: readonly Mesh['material'][]
  own: readonly OwnMaterial[]
  glasses: readonly Glass[]
  /** In place of all others, on a model that shows only shadows. */
  catcher?: Surface
}

/** Sets of lights for which a model stays compiled: the playhead may come back to them. */
const MOST_DRESSES = 16
/** A click may look through so many in a few milliseconds. */
const MOST_SEARCHED_TRIANGLES = 100_000

/** One placed model, with materials of its own. */
export class ModelInstance {
  readonly root = new Group()
  private readonly meshes: Mesh[]
  /** Of the meshes, as the file has them. */
  private readonly plain: readonly Material[][]
  private readonly dresses = new LruCache<string, Dress>({ maxEntries: MOST_DRESSES, onEvict: disposeDress })
  private readonly poser: ModelPoser
  private readonly screens = new Map<OffscreenCanvas, Texture>()
  private pose = ''
  /**
   * Holds for its pose only; a new placement doesn't matter, as the triangles are in the space of
   * the root.
   */
  private shape: { pose: string; triangles: Float32Array } | null = null

  constructor(
    private readonly engine: WebGPURenderer,
    readonly resource: ModelResource,
    private readonly onDispose: () => void,
  ) {
    // This clone binds skinned meshes to the copied bones; a plain one would leave them on those
    // of the resource.
    const content: Object3D = clone(resource.scene)
    // Update writes the matrix itself, and the engine would otherwise rebuild it from position,
    // rotation and scale.
    this.root.matrixAutoUpdate = false
    this.root.add(content)
    this.meshes = meshesIn(content)
    // Taken before the first update, which replaces the materials of the meshes by those of a
    // dress.
    this.plain = this.meshes.map(materialsOf)
    for (const mesh of this.meshes) mesh.frustumCulled = false
    this.poser = new ModelPoser(resource, content)
  }

  update(model: SceneModel, look: SurfaceShading, lightOf: (id: string) => Light): void {
    const { placement, size, pivot, pose, opacity, surface = {}, materials = {}, primitive } = model
    const box = modelBoxMatrix(this.resource.summary.bounds, size, pivot)
    this.root.matrix.fromArray([...intoEngine(multiply4(placement, box))])
    this.root.updateMatrixWorld(true)
    const dress = this.dressFor(look, lightOf)
    // Needs the root's matrix from above. The scale applies to the file's distance and not to the
    // last result, so calls don't add up: 0.5 at a scale of 200 stays 100.
    for (const glass of dress.glasses) glass.setScale(this.root.matrix.getMaxScaleOnAxis())
    this.poser.set(pose ?? { animation: null, morphs: [] })
    this.pose = JSON.stringify(pose ?? null)
    for (const own of dress.own) {
      // The entry for a material's name wins over the surface of the whole model: with 0.5 as the
      // surface's opacity and 1 for one name, that one gets 1 and the others 0.5.
      const look = { ...surface, ...materials[own.material.name] }
      // Models from files count the rows of their textures from the top.
      const map = look.screen && this.screenTexture(look.screen, primitive !== undefined)
      this.adjust(own, look, model, map)
    }
    // Comes after adjust, when the materials of this dress no longer hold the textures that are
    // disposed here.
    this.dropScreens([surface, ...Object.values(materials)])
    for (const { material, rest } of dress.own) {
      material.colorWrite = !look.castsOnly
      material.depthWrite = rest.depthWrite && !look.castsOnly
    }
    dress.catcher?.setTerms(model.material, opacity)
    for (const [index, mesh] of this.meshes.entries()) {
      mesh.material = dress.ofMeshes[index]!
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
      // Update refreshes the world matrices before it sets the pose, so those of the bones may be
      // out of date here.
      this.root.updateMatrixWorld(true)
      this.shape = { pose: this.pose, triangles: trianglesOf(this.meshes, this.root) }
    }
    return { bounds, triangles: this.shape.triangles }
  }

  forgetLight(lightId: string): void {
    // Whole ids are compared, so forgetting light1 leaves a dress for light10 alone.
    for (const key of this.dresses.keys()) if (key.split(',').includes(lightId)) this.dresses.delete(key)
  }

  dispose(): void {
    this.onDispose()
    this.poser.dispose()
    this.root.removeFromParent()
    this.dresses.clear()
    for (const texture of this.screens.values()) texture.dispose()
  }

  private dressFor({ kind, lights }: SurfaceShading, lightOf: (id: string) => Light): Dress {
    // Other kinds take no lights and so share the dress of a lit model that none reach. The order
    // of ids counts: ",a,b" and ",b,a" are two dresses.
    const reaching = kind === 'lit' || kind === 'catcher' ? lights.map(({ id }) => id) : []
    const key = [kind === 'catcher' ? kind : '', ...reaching].join()
    const held = this.dresses.get(key)
    if (held) return held
    const placed = reaching.map(lightOf)
    const made = kind === 'catcher' ? this.createCatcher(placed) : this.createDress(placed)
    this.dresses.set(key, made)
    return made
  }

  private createDress(lights: readonly Light[]): Dress {
    const ofMeshes = this.plain.map((materials) =>
      materials.map((material) => nodeMaterialOf(this.engine, material)),
    )
    const materials = ofMeshes.flat()
    for (const material of materials) {
      material.lightsNode = lightsOf([...lights])
      followLayer(material)
      // The engine would take the back, which lies in the ground that a body stands on.
      material.shadowSide = material.side
    }
    // The glasses have to come before restOf, as glassIn makes its materials transparent and
    // adjust would otherwise undo that. A lone material goes without its array, because the engine
    // draws arrays by the groups of the geometry, which may have none.
    return {
      ofMeshes: ofMeshes.map((own) => (own.length === 1 ? own[0]! : own)),
      glasses: glassIn(materials),
      own: materials.map((material) => ({ material, rest: restOf(material) }) as OwnMaterial),
    }
  }

  private createCatcher(lights: readonly Light[]): Dress {
    // The back of a closed body lies in the shadow of its own front.
    const side = this.plain[0]?.[0]?.side ?? FrontSide
    const catcher = createSurface(vec4(1), 'catcher', lights, side)
    return { ofMeshes: this.meshes.map(() => catcher.material), own: [], glasses: [], catcher }
  }

  private adjust(
    { material, rest }: OwnMaterial,
    look: ModelLook,
    layer: SceneModel,
    screen?: Texture,
  ): void {
    const own = (look.opacity ?? rest.opacity) * layer.opacity
    const map = screen ?? rest.map
    // Whether there is a map is compiled into the program; which one it is can change freely. The
    // shadow node is built with or without the map, too, so it is cleared here, and setLayerLight
    // below builds it again if light gets through. By then the new map has to be set.
    if (Boolean(material.map) !== Boolean(map)) {
      material.needsUpdate = true
      material.castShadowNode = null
    }
    material.map = map
    material.opacity = own
    setTransparent(material, rest.transparent || own < 1)
    if (rest.color) setColor(material.color, look.baseColor, rest.color)
    if (rest.emissive) setColor(material.emissive, look.emissive, rest.emissive)
    const shares = setLayerLight(material, layer.material, layer.opacity)
    material.metalness = (look.metalness ?? rest.metalness) * shares.metalness
    // With the usual settings the shares are 1 and the file's values stay; a larger share could
    // take the roughness past 1.
    material.roughness = Math.min(1, (look.roughness ?? rest.roughness) * shares.roughness)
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

function disposeDress({ own, catcher }: Dress): void {
  // Textures are left alone: maps of the file are shared with the resource, and screens belong to
  // the instance.
  for (const { material } of own) material.dispose()
  catcher?.material.dispose()
}

/** In the space of the root. */
function trianglesOf(meshes: readonly Mesh[], root: Object3D): Float32Array {
  const fromWorld = root.matrixWorld.clone().invert()
  const place = new Vector3()
  const lists = meshes.map((mesh) => {
    const { index } = mesh.geometry
    const corners = index?.count ?? mesh.geometry.getAttribute('position').count
    const intoRoot = fromWorld.clone().multiply(mesh.matrixWorld)
    const numbers = new Float32Array(corners * 3)
    for (let corner = 0; corner < corners; corner++) {
      // Takes morphs and bones into account. Without an index the vertices are read in order; an
      // index of 36 corners gives 12 triangles in 108 numbers.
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
  // Not every material has these fields, and adjust skips a colour that is null here. Colours are
  // cloned because adjust writes into the material's own objects.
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
    opacity,
    transparent,
    depthWrite,
  }
}

function setColor(color: Color, given: string | undefined, rest: Color): void {
  if (given) color.setStyle(given, SRGBColorSpace)
  else color.copy(rest)
}
