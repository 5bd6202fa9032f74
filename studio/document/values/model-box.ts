import type { Size } from '@/base/geometry'
import type { Vector3 } from '@/base/matrix4'
import type { ItemTransform, ModelOptions, PrimitiveShape, PrimitiveSource } from '../records'

/** In units of the model. */
export interface ModelBounds {
  min: Readonly<Vector3>
  max: Readonly<Vector3>
}

/** px. */
export interface ModelBox extends Size {
  depth: number
}

export type ModelFit = 'auto' | { width: number } | { height: number } | { depth: number }

type Pivot = NonNullable<ModelOptions['pivot']>

/** Sides below this are flat. */
const FLAT = 1e-9

/** Tube of a torus as a share of its ring, where none is set. */
export const DEFAULT_TORUS_TUBE = 0.3

export const PRIMITIVE_LABELS: Record<PrimitiveShape, string> = {
  box: 'Box',
  sphere: 'Sphere',
  plane: 'Plane',
  cylinder: 'Cylinder',
  torus: 'Torus',
  cone: 'Cone',
}

/** The box that a layer gives a model: one side as asked, or half the reference size. */
export function fitModelBox(bounds: ModelBounds, fit: ModelFit, referenceSize: number): ModelBox {
  const [width, height, depth] = extentsOf(bounds)
  const [target, side] =
    fit === 'auto'
      ? [referenceSize / 2, Math.max(width, height)]
      : 'width' in fit
        ? [fit.width, width]
        : 'height' in fit
          ? [fit.height, height]
          : [fit.depth, depth]
  const longest = side > FLAT ? side : Math.max(width, height, depth)
  return scaledBox([width, height, depth], longest > FLAT ? target / longest : 1)
}

/** Where the pivot lies in the box, and its depth in the model. */
export function modelBoxAnchor(
  bounds: ModelBounds,
  box: ModelBox,
  pivot: Pivot = 'bounds-center',
): { anchorX: number; anchorY: number; modelZ: number } {
  if (pivot === 'origin') {
    const [scaleX, scaleY] = boxScales(bounds, box)
    return { anchorX: -bounds.min[0] * scaleX, anchorY: bounds.max[1] * scaleY, modelZ: 0 }
  }
  return {
    anchorX: box.width / 2,
    anchorY: pivot === 'bounds-bottom' ? box.height : box.height / 2,
    modelZ: (bounds.min[2] + bounds.max[2]) / 2,
  }
}

/** A 4 × 4 matrix by columns, from model units into the box: y turns over, z is mirrored about the pivot. */
export function modelBoxMatrix(bounds: ModelBounds, box: ModelBox, pivot?: Pivot): number[] {
  const [x, y, z] = boxScales(bounds, box)
  const { modelZ } = modelBoxAnchor(bounds, box, pivot)
  return [x, 0, 0, 0, 0, -y, 0, 0, 0, 0, -z, 0, -x * bounds.min[0], y * bounds.max[1], z * modelZ, 1]
}

/** The layer's size and anchor for a model that fills the box without being stretched. */
export function fitModelInBox(
  bounds: ModelBounds,
  box: Size & { depth?: number },
  pivot: Pivot = 'bounds-center',
): Partial<ItemTransform> {
  const fitted = scaledBox(extentsOf(bounds), containScale(bounds, box))
  return { ...fitted, ...modelAnchorFields(bounds, fitted, pivot) }
}

/** How deep a shape of that size is where nobody says: as deep as wide, but for the flat ones. */
export function primitiveDepth(source: PrimitiveSource, size: Size): number {
  if (source.shape === 'plane') return 1
  if (source.shape !== 'torus') return Math.max(1, size.width)
  const tube = source.tube ?? DEFAULT_TORUS_TUBE
  return Math.max(1, (size.width * tube) / (1 + tube))
}

/** The anchor of a pivot; none for the centre, which is the layer's own. */
export function modelAnchorFields(
  bounds: ModelBounds,
  box: ModelBox,
  pivot: Pivot = 'bounds-center',
): Pick<ItemTransform, 'anchorX' | 'anchorY'> {
  if (pivot === 'bounds-center') return {}
  const { anchorX, anchorY } = modelBoxAnchor(bounds, box, pivot)
  return { anchorX: anchorX + 0, anchorY: anchorY + 0 }
}

function extentsOf({ min, max }: ModelBounds): [width: number, height: number, depth: number] {
  const side = (axis: 0 | 1 | 2) => Math.max(0, max[axis] - min[axis])
  return [side(0), side(1), side(2)]
}

function scaledBox([width, height, depth]: [number, number, number], scale: number): ModelBox {
  return {
    width: Math.max(1, width * scale),
    height: Math.max(1, height * scale),
    depth: Math.max(1, depth * scale),
  }
}

function containScale(bounds: ModelBounds, box: Size & { depth?: number }): number {
  const [width, height, depth] = extentsOf(bounds)
  const scales = [
    [box.width, width],
    [box.height, height],
    [box.depth ?? Number.POSITIVE_INFINITY, depth],
  ].flatMap(([side = 0, extent = 0]) => (extent > FLAT ? [side / extent] : []))
  return scales.length > 0 ? Math.min(...scales) : 1
}

/** px a model unit; a flat side takes the mean of the others. */
function boxScales(bounds: ModelBounds, box: ModelBox): [number, number, number] {
  const extents = extentsOf(bounds)
  const sides = [box.width, box.height, box.depth]
  const scales = extents.map((extent, axis) => (extent > FLAT ? sides[axis]! / extent : undefined))
  const known = scales.filter((scale) => scale !== undefined)
  const mean = known.length > 0 ? known.reduce((sum, scale) => sum + scale, 0) / known.length : 1
  const [x = mean, y = mean, z = mean] = scales
  return [x, y, z]
}
