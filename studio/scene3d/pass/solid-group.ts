/*
 * Turns the solids of a frame into meshes of one group. Every placement builds the meshes anew but
 * takes their geometries and materials from two maps, so that unchanged shapes aren't uploaded
 * again and known looks aren't compiled again. Colours and alpha travel in the userData of each
 * mesh, where the shared materials read them when that mesh is drawn. Draw orders go by the
 * position of a mesh in the group, so they have to be set after placing.
 */
import { uniform, vec4 } from 'three/tsl'
import {
  BufferAttribute,
  BufferGeometry,
  Color,
  FrontSide,
  Group,
  type Light,
  Mesh,
  type Node,
  SRGBColorSpace,
} from 'three/webgpu'
import { multiply4 } from '@/base/matrix4'
import { setTransparent } from './engine'
import { intoEngine } from './engine-space'
import type { ExtrudedMesh, SceneSolid, SolidColors } from './records'
import { createSurface, type Surface } from './surface-material'
import type { SurfaceShading } from './surface-shading'

/** The sides of an extrusion, in the order of its materials. */
const FACES: readonly (keyof SolidColors)[] = ['front', 'side', 'bevel', 'back']

/** Of solids that are gone or lit by others: the playhead may come back to them. */
const MOST_UNUSED = 16

/**
 * One material for each entry of FACES, in that order, and the lights they were built with. The
 * flag tells whether the latest placement asked for them.
 */
interface SolidSurfaces {
  surfaces: readonly Surface[]
  lightIds: readonly string[]
  isUsed: boolean
}

/** Extruded text and shapes; equal letters share their mesh. */
export class SolidGroup {
  readonly group = new Group()
  private readonly geometries = new Map<string, BufferGeometry>()
  /** By item, look and lights; what was unused for longest comes first. */
  private readonly surfaces = new Map<string, SolidSurfaces>()

  constructor(private readonly lightOf: (id: string) => Light) {}

  place(solids: readonly SceneSolid[], lookOf: (solid: SceneSolid) => SurfaceShading): void {
    // This only detaches the old meshes. Their geometries and materials belong to the maps and are
    // disposed of in dropUnused or drop.
    this.group.clear()
    const used = new Set<string>()
    // Every set starts out as unused; surfacesFor marks again those that this placement needs, and
    // dropUnused relies on the result.
    for (const held of this.surfaces.values()) held.isUsed = false
    for (const solid of solids) {
      const look = lookOf(solid)
      const materials = this.surfacesFor(solid, look).map(({ material }) => material)
      for (const { geometryKey, mesh: shape, matrix, colors, alpha } of solid.parts) {
        used.add(geometryKey)
        const mesh = new Mesh(this.geometryFor(geometryKey, shape), materials)
        mesh.frustumCulled = false
        // The matrix is written directly. With automatic updates the engine would overwrite it
        // from position, rotation and scale, which are never set here.
        mesh.matrixAutoUpdate = false
        mesh.matrix.fromArray([...intoEngine(multiply4(solid.placement, matrix))])
        mesh.matrixWorldNeedsUpdate = true
        mesh.castShadow = look.castsShadow
        mesh.receiveShadow = look.receivesShadow
        // In the order of FACES, since faceColor picks its entry by the same index.
        mesh.userData.colors = FACES.map((face) => new Color().setStyle(colors[face], SRGBColorSpace))
        mesh.userData.alpha = alpha
        this.group.add(mesh)
      }
    }
    this.dropUnused(used)
  }

  /** By part, in the order of the solids. */
  setOrders(orders: readonly number[]): void {
    // Needs one order for each part placed, as the children stand in the order in which place
    // added them.
    for (const [index, mesh] of this.group.children.entries()) mesh.renderOrder = orders[index]!
  }

  /**
   * Materials are bound to the light objects they were built with, so each set that includes this
   * light goes, even one in use. The next placement builds it again with what lightOf then
   * answers.
   */
  forgetLight(lightId: string): void {
    for (const [key, held] of this.surfaces) if (held.lightIds.includes(lightId)) this.drop(key, held)
  }

  private surfacesFor(
    { key, material, opacity, parts }: SceneSolid,
    look: SurfaceShading,
  ): readonly Surface[] {
    const lightIds = look.lights.map(({ id }) => id)
    // Material terms and opacity are left out of the key because they are set anew below; only
    // what the nodes are built from needs another set.
    const surfaceKey = `${key}|${look.kind}|${lightIds.join()}`
    const held = this.surfaces.get(surfaceKey) ?? {
      surfaces: FACES.map((_, face) =>
        createSurface(faceColor(face), look.kind, lightIds.map(this.lightOf), FrontSide),
      ),
      lightIds,
      isUsed: true,
    }
    held.isUsed = true
    // A map keeps the order of insertion, so taking the entry out and putting it back moves it to
    // the end, behind all that were used less recently.
    this.surfaces.delete(surfaceKey)
    this.surfaces.set(surfaceKey, held)
    // One part with an alpha of 0.9 is enough to make all four materials transparent, as the parts
    // of a solid share them.
    const isClear = opacity < 1 || parts.some(({ alpha }) => alpha < 1)
    for (const surface of held.surfaces) {
      surface.setTerms(material, opacity)
      setTransparent(surface.material, isClear || look.kind === 'catcher')
    }
    return held.surfaces
  }

  private geometryFor(key: string, shape: ExtrudedMesh): BufferGeometry {
    const held = this.geometries.get(key)
    if (held) return held
    const geometry = createGeometry(shape)
    this.geometries.set(key, geometry)
    return geometry
  }

  private dropUnused(used: ReadonlySet<string>): void {
    for (const [key, geometry] of this.geometries) {
      if (used.has(key)) continue
      geometry.dispose()
      this.geometries.delete(key)
    }
    // Geometries go as soon as a placement doesn't use them, materials only beyond the limit: of
    // 20 unused sets, the first 4 in the map, unused for longest, are dropped.
    const unused = [...this.surfaces].filter(([, { isUsed }]) => !isUsed)
    for (const [key, held] of unused.slice(0, Math.max(0, unused.length - MOST_UNUSED))) this.drop(key, held)
  }

  private drop(key: string, { surfaces }: SolidSurfaces): void {
    for (const { material } of surfaces) material.dispose()
    this.surfaces.delete(key)
  }
}

/** Each mesh brings its own colours. */
function faceColor(face: number): Node<'vec4'> {
  // Read again for each object drawn, which lets meshes of different colours share one material.
  const color = uniform(new Color()).onObjectUpdate(({ object }) => object!.userData.colors[face])
  const alpha = uniform(1).onObjectUpdate(({ object }) => object!.userData.alpha)
  return vec4(color, alpha) as Node<'vec4'>
}

function createGeometry({ positions, normals, indices, groups }: ExtrudedMesh): BufferGeometry {
  const geometry = new BufferGeometry()
  geometry.setAttribute('position', new BufferAttribute(positions, 3))
  geometry.setAttribute('normal', new BufferAttribute(normals, 3))
  geometry.setIndex(new BufferAttribute(indices, 1))
  // The index of the face selects its material from the array given to the mesh, so 'bevel' takes
  // the third.
  for (const { face, start, count } of groups) geometry.addGroup(start, count, FACES.indexOf(face))
  return geometry
}
