import { radians } from '@/animation/values/box-matrix'
import { worldTransformOf } from '@/animation/values/parents'
import { HistoryStore } from '@/document/core/history'
import { removeItems, updateItem } from '@/document/core/item-commands'
import { patchRecord } from '@/document/core/patch-record'
import { PlaybackStore } from '@/document/core/playback-store'
import type { ItemTransform, ShapeBoolean, ShapeItem } from '@/document/records'
import { openTimelineCanvas } from '@/editing/keys/evaluation-context'
import { openTransformResolver } from '@/editing/structure/parents'

export const MOST_PARTS = 12

/**
 * Those that lose nothing but their paint when they become part of the first shape. Parts are in percent of its
 * box: while that has no size at the playhead, there are none.
 */
export function foldableShapes([first, ...others]: readonly ShapeItem[]): ShapeItem[] {
  if (!first || others.length === 0) return []
  const { width, height } = worldTransformOf(first, openResolver())
  if (!(width > 0 && height > 0)) return []
  const room = MOST_PARTS - (first.shapeBooleans?.length ?? 0)
  return others
    .filter(
      (shape) =>
        !(shape.shapeOperators ?? shape.shapeBooleans ?? shape.shapeRepeater ?? shape.shapeMorph) &&
        !shape.threeD &&
        shape.pathClosed !== false,
    )
    .slice(0, room)
}

/** One shape in place of several, as they lie at the playhead. */
export function combineShapes(first: ShapeItem, folded: readonly ShapeItem[]): void {
  const resolver = openResolver()
  const host = worldTransformOf(first, resolver)
  const parts = folded.map((shape) => partOfShape(shape, worldTransformOf(shape, resolver), host))
  HistoryStore.getState().group({ type: 'COMBINE_SHAPES', payload: { count: folded.length + 1 } }, () => {
    updateItem(first.id, { shapeBooleans: [...(first.shapeBooleans ?? []), ...parts] })
    removeItems(folded.map(({ id }) => id))
  })
}

function openResolver() {
  return openTransformResolver(PlaybackStore.getState().currentFrame, openTimelineCanvas())
}

/** In percent of the host's box, in its turned frame. */
function partOfShape(shape: ShapeItem, box: ItemTransform, host: ItemTransform): ShapeBoolean {
  const turn = radians(-host.rotation)
  const [right, down] = [box.x - host.x, box.y - host.y]
  const part: ShapeBoolean = {
    shapeType: shape.shapeType,
    operation: 'union',
    x: ((right * Math.cos(turn) - down * Math.sin(turn)) / host.width) * 100,
    y: ((right * Math.sin(turn) + down * Math.cos(turn)) / host.height) * 100,
    width: (box.width / host.width) * 100,
    height: (box.height / host.height) * 100,
    rotation: box.rotation - host.rotation,
  }
  const { cornerRadius, points, innerRadius, starOuterRoundness, starInnerRoundness, direction } = shape
  const { pathVertices, pathSubpaths } = shape
  return patchRecord(part, {
    cornerRadius,
    points,
    innerRadius,
    starOuterRoundness,
    starInnerRoundness,
    direction,
    pathVertices,
    pathSubpaths,
  })
}
