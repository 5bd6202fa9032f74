/*
 * Builds a built-in shape as a `ModelResource`, the form of a model with one mesh, one material
 * and no animations. The geometry is made first, about one unit in size, and the bounds and counts
 * of the summary are read from it. Whoever holds the result has to call its `dispose`, which frees
 * both geometry and material.
 */
import { RoundedBoxGeometry } from 'three/addons/geometries/RoundedBoxGeometry.js'
import {
  BoxGeometry,
  type BufferGeometry,
  ConeGeometry,
  CylinderGeometry,
  DoubleSide,
  FrontSide,
  Mesh,
  MeshStandardMaterial,
  PlaneGeometry,
  SphereGeometry,
  TorusGeometry,
} from 'three/webgpu'
import type { PrimitiveSource } from '@/document/records'
import { DEFAULT_TORUS_TUBE } from '@/document/values/model-box'
import type { ModelResource } from './model-resource'
import type { ModelMember } from './records'

/** Around a round shape. */
const DEFAULT_SEGMENTS = 64
const CORNER_SEGMENTS = 6

const PRIMITIVE_MATERIAL = 'surface'

/** A built-in shape as a model of one mesh. */
export function createPrimitive(
  { source, doubleSided }: NonNullable<ModelMember['primitive']>,
  size: ModelMember['size'],
): ModelResource {
  const geometry = unitGeometry(source, size)
  // A plane has no thickness and would vanish from behind, so it shows both sides even when
  // `doubleSided` is off.
  const material = new MeshStandardMaterial({
    name: PRIMITIVE_MATERIAL,
    metalness: 0,
    roughness: 0.5,
    side: doubleSided || source.shape === 'plane' ? DoubleSide : FrontSide,
  })
  const scene = new Mesh(geometry, material)
  scene.userData.meshName = 'primitive'
  // `boundingBox` is null until this has run.
  geometry.computeBoundingBox()
  const { min, max } = geometry.boundingBox!
  return {
    scene,
    animations: [],
    summary: {
      triangles: (geometry.index?.count ?? 0) / 3,
      vertices: geometry.getAttribute('position').count,
      bounds: { min: min.toArray(), max: max.toArray() },
      nodes: 1,
      meshes: 1,
      materials: [PRIMITIVE_MATERIAL],
      animations: [],
      morphTargets: [],
      textures: { count: 0, largestEdge: 0, imageKinds: [] },
      skins: [],
      extensionsUsed: [],
      extensionsRequired: [],
      warnings: [],
    },
    dispose() {
      geometry.dispose()
      material.dispose()
    },
  }
}

/** 1 wide and high; the layer's box gives the shape its size. */
function unitGeometry(source: PrimitiveSource, size: ModelMember['size']): BufferGeometry {
  // A `topRadius` of 1 leaves the cylinder straight; smaller values narrow it towards the top.
  const { shape, segments = DEFAULT_SEGMENTS, cornerRadius = 0, topRadius = 1 } = source
  if (shape === 'box') return cornerRadius > 0 ? roundedBox(size, cornerRadius) : new BoxGeometry()
  if (shape === 'sphere') return new SphereGeometry(0.5, segments, Math.max(2, Math.round(segments / 2)))
  if (shape === 'plane') return new PlaneGeometry()
  if (shape === 'cylinder') return new CylinderGeometry(0.5 * topRadius, 0.5, 1, segments)
  if (shape === 'cone') return new ConeGeometry(0.5, 1, segments)
  const { tube = DEFAULT_TORUS_TUBE } = source
  // Ring and tube together reach 0.5 from the middle: a tube of 0.25 gives a ring of 0.4 and a
  // tube radius of 0.1.
  const ring = 0.5 / (1 + tube)
  return new TorusGeometry(ring, ring * tube, Math.max(8, Math.round(segments / 2)), segments)
}

/** Its corners keep their radius in px, whatever the shape of the box. */
function roundedBox({ width, height, depth }: ModelMember['size'], radius: number): BufferGeometry {
  // A radius above half the shortest side has no room: a box of 200 × 100 × 50 takes at most 25.
  const most = Math.min(width, height, depth) / 2
  const box = new RoundedBoxGeometry(width, height, depth, CORNER_SEGMENTS, Math.min(radius, most))
  // The corners are rounded at the real size and then shrunk with the box, so stretching it back
  // to that size makes them round again.
  return box.scale(1 / width, 1 / height, 1 / depth)
}
