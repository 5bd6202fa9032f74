/*
 * Keeps meshes and materials for the flat layers and refills them with the cut pieces of each
 * frame. A call to `place` first settles one surface per plane, then gives each fragment the
 * material of the plane it was cut from. Meshes are reused by position in the fragment list,
 * materials by plane index, kind of surface and lights. Materials are built around light objects,
 * so `forgetLight` must drop those of a light that goes; the next `place` builds them again.
 */
import { attribute, texture as textureNode, vec4 } from 'three/tsl'
import type { Light, Node, TextureNode } from 'three/webgpu'
import { BufferAttribute, BufferGeometry, Group, Mesh, type Texture } from 'three/webgpu'
import type { PlaneFragmentMesh } from './plane-meshes'
import type { ScenePlane } from './records'
import { createSurface, type Surface } from './surface-material'
import type { SurfaceShading } from './surface-shading'

/** Everything that is compiled for the plane at one place of the request. */
interface PlaneSlot {
  picture: TextureNode
  color: Node<'vec4'>
  surfaces: Map<string, { surface: Surface; lightIds: readonly string[] }>
}

export interface LitPlane {
  plane: ScenePlane
  look: SurfaceShading
  texture: Texture
}

/** The flat layers of the scene; meshes and materials serve from frame to frame. */
export class PlaneGroup {
  readonly group = new Group()
  private readonly meshes: Mesh[] = []
  private readonly slots: PlaneSlot[] = []

  /** Its matrix carries camera space into the scene. */
  constructor(private readonly lightOf: (id: string) => Light) {
    this.group.matrixAutoUpdate = false
  }

  /** `depthTest` lets models stand between the pieces. */
  place(fragments: readonly PlaneFragmentMesh[], planes: readonly LitPlane[], depthTest: boolean): void {
    const surfaces = planes.map((plane, index) => this.surfaceFor(plane, index))
    // With five meshes and three fragments the last two go. Their materials stay, since the slots
    // own them and other pieces may use them.
    for (const mesh of this.meshes.splice(fragments.length)) {
      this.group.remove(mesh)
      mesh.geometry.dispose()
    }
    for (const [index, fragment] of fragments.entries()) {
      const mesh = this.meshes[index] ?? this.addMesh()
      const { look } = planes[fragment.plane]!
      const { material } = surfaces[fragment.plane]!
      fillGeometry(mesh, fragment)
      material.depthTest = depthTest
      mesh.material = material
      mesh.castShadow = look.castsShadow
      mesh.receiveShadow = look.receivesShadow
      mesh.renderOrder = fragment.order
    }
  }

  forgetLight(lightId: string): void {
    for (const { surfaces } of this.slots) {
      for (const [key, { surface, lightIds }] of surfaces) {
        // Deleting the current entry does not disturb the iteration of a Map.
        if (!lightIds.includes(lightId)) continue
        surface.material.dispose()
        surfaces.delete(key)
      }
    }
  }

  private surfaceFor({ plane, look, texture }: LitPlane, index: number): Surface {
    const slot = this.slots[index] ?? createSlot(texture)
    this.slots[index] = slot
    // Swaps the picture in the existing node, so the materials built on the slot's colour can
    // stay.
    slot.picture.value = texture
    const lightIds = look.lights.map(({ id }) => id)
    // Kind and light ids pick the material, in order: `a,b` and `b,a` are two entries. Opacity and
    // material terms are not part of the key, so `setTerms` must run on each call, also for a
    // surface found here.
    const key = `${look.kind}|${lightIds.join()}`
    const made = slot.surfaces.get(key) ?? {
      surface: createSurface(slot.color, look.kind, lightIds.map(this.lightOf)),
      lightIds,
    }
    slot.surfaces.set(key, made)
    made.surface.setTerms(plane.material, plane.opacity)
    return made.surface
  }

  private addMesh(): Mesh {
    const mesh = new Mesh()
    mesh.frustumCulled = false
    // Vertices are already in camera space; only the group's matrix moves them.
    mesh.matrixAutoUpdate = false
    this.meshes.push(mesh)
    this.group.add(mesh)
    return mesh
  }
}

function createSlot(texture: Texture): PlaneSlot {
  const uvq = attribute<'vec3'>('uvq', 'vec3')
  // The division happens per pixel, after interpolation. Dividing at the corners would bend the
  // picture across the triangles of a skewed quad.
  const picture = textureNode(texture, uvq.xy.div(uvq.z)) as TextureNode
  const light = picture as Node<'vec4'>
  // Takes the alpha out of the colour: 0.25 at alpha 0.5 becomes 0.5. The lower bound avoids a
  // division by zero where the picture is clear.
  const color = vec4(light.rgb.div(light.a.max(1e-5)), light.a) as Node<'vec4'>
  return { picture, color, surfaces: new Map() }
}

function fillGeometry(mesh: Mesh, { positions, normals, uvq, indices }: PlaneFragmentMesh): void {
  mesh.geometry.dispose()
  const geometry = new BufferGeometry()
  geometry.setAttribute('position', new BufferAttribute(positions, 3))
  geometry.setAttribute('normal', new BufferAttribute(normals, 3))
  geometry.setAttribute('uvq', new BufferAttribute(uvq, 3))
  geometry.setIndex(new BufferAttribute(indices, 1))
  mesh.geometry = geometry
}
