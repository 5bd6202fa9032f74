import { evaluatePathAt } from '@/animation/values/shape-paths'
import { updateItem } from '@/document/core/item-commands'
import type { ItemPatch } from '@/document/core/item-patch'
import type { ItemKeyframes, PathVertex, TimelineItem } from '@/document/records'
import { openTimelineCanvas } from '@/editing/keys/evaluation-context'
import { storeShapePath } from './path-commit'

/** A path that is edited on the canvas, in fractions of its layer's box. */
export interface EditedPath {
  item: TimelineItem
  vertices: readonly PathVertex[]
  closed: boolean
  /** The layer with other vertices. */
  patchOf(vertices: PathVertex[]): ItemPatch
  store(vertices: PathVertex[]): void
}

/** The outline of a free shape, or the line that a text runs along; null for a layer without one. */
export function editedPathOf(
  item: TimelineItem,
  keyframes: ItemKeyframes | undefined,
  /** Of the timeline. */
  frame: number,
): EditedPath | null {
  if (item.type === 'shape' && item.shapeType === 'path') {
    return {
      item,
      vertices: evaluatePathAt(item, keyframes, frame - item.from, openTimelineCanvas().fps).pathVertices,
      closed: item.pathClosed !== false,
      patchOf: (pathVertices) => ({ pathVertices }),
      store: (vertices) => storeShapePath(item, vertices, frame),
    }
  }
  const textPath = item.type === 'text' ? item.textPath : undefined
  if (textPath?.shape !== 'custom' || !textPath.vertices) return null
  const patchOf = (vertices: PathVertex[]) => ({ textPath: { ...textPath, vertices } })
  return {
    item,
    vertices: textPath.vertices,
    closed: textPath.closed === true,
    patchOf,
    store(vertices) {
      if (JSON.stringify(vertices) !== JSON.stringify(textPath.vertices))
        updateItem(item.id, patchOf(vertices))
    },
  }
}
