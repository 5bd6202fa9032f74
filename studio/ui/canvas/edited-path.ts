import { evaluatePathAt } from '@/animation/values/shape-paths'
import { updateItem } from '@/document/core/item-commands'
import type { ItemPatch } from '@/document/core/item-patch'
import type { ItemKeyframes, PathVertex, TimelineItem } from '@/document/records'
import { openTimelineCanvas } from '@/editing/keys/evaluation-context'
import { setMasks } from '@/editing/structure/layer-fields'
import { storeShapePath } from './path-commit'

/** A path that is edited on the canvas, in fractions of its layer's box. */
export interface EditedPath {
  item: TimelineItem
  vertices: readonly PathVertex[]
  closed: boolean
  /** It keeps at least so many points. */
  fewestVertices: number
  /** The layer with other vertices. */
  patchOf(vertices: PathVertex[]): ItemPatch
  store(vertices: PathVertex[]): void
}

/** A mask of the layer, the outline of a free shape, or the line that a text runs along; null where there is none. */
export function editedPathOf(
  item: TimelineItem,
  keyframes: ItemKeyframes | undefined,
  /** Of the timeline. */
  frame: number,
  maskId?: string,
): EditedPath | null {
  if (maskId !== undefined) return maskPathOf(item, maskId)
  if (item.type === 'shape' && item.shapeType === 'path') {
    return {
      item,
      vertices: evaluatePathAt(item, keyframes, frame - item.from, openTimelineCanvas().fps).pathVertices,
      closed: item.pathClosed !== false,
      fewestVertices: 2,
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
    fewestVertices: 2,
    patchOf,
    store(vertices) {
      if (JSON.stringify(vertices) !== JSON.stringify(textPath.vertices))
        updateItem(item.id, patchOf(vertices))
    },
  }
}

function maskPathOf(item: TimelineItem, maskId: string): EditedPath | null {
  const { masks = [] } = item
  const mask = masks.find(({ id }) => id === maskId)
  if (!mask) return null
  const masksWith = (path: PathVertex[]) =>
    masks.map((other) => (other.id === maskId ? { ...other, path } : other))
  return {
    item,
    vertices: mask.path,
    closed: true,
    fewestVertices: 3,
    patchOf: (path) => ({ masks: masksWith(path) }),
    store(path) {
      if (JSON.stringify(path) !== JSON.stringify(mask.path)) setMasks(item.id, masksWith(path))
    },
  }
}
