/*
 * Gives three sample layers a depth with a bevel, has their meshes checked, and reports one result
 * for each. A layer passes only if none of its meshes has an open, non-manifold or misoriented
 * edge.
 */
import { createShapeItem, createTextItem } from '@/document/core/new-items'
import type { TimelineItem } from '@/document/records'
import { shapeOutlinePaths } from '@/render/shapes/operated-outline'
import { checkLayerSolids } from '@/scene3d/extrusion/solid-checks'
import type { StudioCheck } from './expression-checks'

const FPS = 30
const PLACEMENT = { trackId: '', from: 0, durationInFrames: FPS, canvasWidth: 1920, canvasHeight: 1080 }
const EXTRUSION = { depth: 40, bevelDepth: 3 }

/** Whether text and shapes with a depth become closed bodies: through a gap, light and shadows leak. */
export async function solidChecks(): Promise<StudioCheck[]> {
  // The characters enclose holes in common typefaces, the star has sharp corners and the heart has
  // curves, each a different strain on the bevel.
  const layers = [
    createTextItem({ ...PLACEMENT, text: 'B&g8%' }),
    createShapeItem({ ...PLACEMENT, shapeType: 'star' }),
    createShapeItem({ ...PLACEMENT, shapeType: 'heart' }),
  ]
  return Promise.all(layers.map(checkSolid))
}

async function checkSolid(layer: TimelineItem): Promise<StudioCheck> {
  const solid = { ...layer, threeD: true, extrusion: EXTRUSION } as TimelineItem
  const meshes = await checkLayerSolids(solid, undefined, FPS, shapeOutlinePaths)
  // An answer that is no list counts as failed, and so does an empty one, for which every alone
  // would be true.
  const isClosed =
    Array.isArray(meshes) &&
    meshes.length > 0 &&
    meshes.every((mesh) => mesh.openEdges + mesh.nonManifoldEdges + mesh.misorientedEdges === 0)
  return { name: `solid: ${layer.label}`, ok: isClosed, detail: JSON.stringify(meshes) }
}
