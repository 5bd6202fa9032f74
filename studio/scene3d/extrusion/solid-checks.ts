/*
 * Answers two questions about a layer's solids apart from drawing them: which notices its geometry
 * gives, and whether its meshes are closed. Both exported checks go through one helper, which
 * evaluates the layer at frame 0, turns away whatever is not extruded text or an extruded shape,
 * and builds the parts with infinite patience. The notices are passed on as they come, while the
 * meshes are first reduced to one for each geometry key.
 */
import { evaluateItemAtFrame } from '@/animation/values/evaluate-item'
import type { Size } from '@/base/geometry'
import type { Canvas, ItemKeyframes, ShapeItem, ShapePath, TimelineItem } from '@/document/records'
import { outlineTextGlyphs } from '@/text/drawing/outlines'
import type { SolidNotice } from '../records'
import { checkMeshClosure, type MeshCheck } from './mesh-closure'
import { isExtrudedSolid } from './solid-notices'
import { type SolidParts, shapeSolidParts, textSolidParts } from './solid-parts'

/** A shape's outline in px of its box, its operators applied. */
export type OutlineShape = (shape: ShapeItem, size: Size, seconds: number) => readonly ShapePath[]

/** What the person would be told about a layer with this geometry. */
export async function checkExtrudedSolid(
  item: TimelineItem,
  keyframes: ItemKeyframes | undefined,
  { fps }: Pick<Canvas, 'fps'>,
  outlineShape: OutlineShape,
): Promise<SolidNotice[]> {
  // An item that is no extruded solid gives an empty list, just as a solid without notices does.
  return (await solidAtStart(item, keyframes, fps, outlineShape))?.notices ?? []
}

/** Whether the meshes of the layer are closed, each once; null for a layer without any. */
export async function checkLayerSolids(
  item: TimelineItem,
  keyframes: ItemKeyframes | undefined,
  fps: number,
  outlineShape: OutlineShape,
): Promise<MeshCheck[] | { refused: string } | null> {
  const solid = await solidAtStart(item, keyframes, fps, outlineShape)
  if (!solid) return null
  const [notice] = solid.notices
  // Without parts the first notice gives the reason: a dashed stroke answers { refused:
  // 'paint_not_extruded' }. A shape with neither fill nor stroke has no notice either and answers
  // null.
  if (solid.parts.length === 0) return notice ? { refused: notice.code } : null
  // Parts with the same geometry key differ only in place and paint, so one mesh stands for all of
  // them.
  const meshes = new Map(solid.parts.map(({ geometryKey, mesh }) => [geometryKey, mesh]))
  return [...meshes.values()].map(checkMeshClosure)
}

async function solidAtStart(
  item: TimelineItem,
  keyframes: ItemKeyframes | undefined,
  fps: number,
  outlineShape: OutlineShape,
): Promise<SolidParts | null> {
  const shown = evaluateItemAtFrame(item, keyframes, 0, fps)
  const { extrusion, transform } = shown
  // The evaluated item decides, not the stored one. The second test narrows the type, since
  // isExtrudedSolid answers a plain boolean.
  if (!isExtrudedSolid(shown) || !extrusion) return null
  const { width = 0, height = 0 } = transform ?? {}
  const size = { width, height }
  if (shown.type === 'text') {
    const start = { relativeFrame: 0, fps, durationInFrames: shown.durationInFrames }
    // Frame 0 counts for the letters' motion too: a letter whose alpha is 0 there yields no part.
    return textSolidParts(shown, size, extrusion, outlineTextGlyphs, start, Number.POSITIVE_INFINITY)
  }
  if (shown.type !== 'shape') return null
  return shapeSolidParts(shown, outlineShape(shown, size, 0), extrusion, Number.POSITIVE_INFINITY)
}
