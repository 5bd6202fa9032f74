/*
 * Turns an edited list of vertices into one change of a shape. commitPathVertices only decides: it
 * refuses, returns keyframe operations, or returns vertices for the shape itself. storeShapePath
 * fetches the keyframes and frame rate it needs, shows a refusal as a notice, and otherwise hands
 * the result to commitMaskEdit in a single call. Where nothing else depends on the box, the
 * transform is changed along with the vertices.
 */
import { isPlacementKey } from '@/animation/properties/property-access'
import {
  changedPathProperties,
  cleanPathVertices,
  evaluatePathAt,
  isPathKeyframed,
} from '@/animation/values/shape-paths'
import { notices } from '@/base/notices'
import { translate } from '@/base/translate'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { isOutsideTransitionRegion } from '@/document/core/transition-repair'
import type { ItemKeyframes, ItemTransform, PathVertex, ShapeItem } from '@/document/records'
import { commitMaskEdit, isAutoKeyed, planScalarAutoKeyframe } from '@/editing/keys/auto-keyframes'
import { openTimelineCanvas } from '@/editing/keys/evaluation-context'
import type { AutoKeyframeOperation } from '@/editing/records'
import { normalizePathToBox } from './path-vertices'

interface PathCommit {
  /** Keys hold no other number of vertices, and none can stand in a transition. */
  blocked: 'topology' | 'frame' | null
  /** To be the shape's own path. */
  pathVertices: PathVertex[] | null
  /**
   * Filled only when pathVertices is null and nothing is blocked.
   */
  autoKeyframeOperations: AutoKeyframeOperation[]
}

interface EditedShape {
  item: ShapeItem
  itemKeyframes: ItemKeyframes | undefined
  nextVertices: readonly PathVertex[]
  /** Of the timeline. */
  currentFrame: number
  fps: number
}

/** Whether the new path becomes keys at the frame or the shape's own. */
function commitPathVertices(edit: EditedShape): PathCommit {
  const { item, itemKeyframes, nextVertices, currentFrame, fps } = edit
  // Keys count from the start of the item: at timeline frame 45, an item from 30 is at its frame
  // 15.
  const frame = currentFrame - item.from
  // The new vertices are compared with the path as it looks at this frame, not with the stored
  // one, which keys may override.
  const current = evaluatePathAt(item, itemKeyframes, frame, fps).pathVertices
  const isAnimated = isPathKeyframed(itemKeyframes)
  const nothing: PathCommit = { blocked: null, pathVertices: null, autoKeyframeOperations: [] }
  // Checked first, since the comparison by property below pairs up vertices to make keys.
  if (isAnimated && current.length !== nextVertices.length) return { ...nothing, blocked: 'topology' }

  const changes = changedPathProperties(current, nextVertices)
  // One auto-keyed property is enough for all changes to become keys, so a single edit is never
  // split between keys and the shape's own path.
  const isKeyed = isAnimated || changes.some(({ property }) => isAutoKeyed(item.id, property))
  if (changes.length === 0 || !isKeyed) return { ...nothing, pathVertices: cleanPathVertices(nextVertices) }

  // The end is exclusive: an item of 20 frames can take keys at 0 to 19.
  const isInClip = frame >= 0 && frame < item.durationInFrames
  if (!isInClip || !isOutsideTransitionRegion(item.id, frame)) return { ...nothing, blocked: 'frame' }
  const autoKeyframeOperations = changes.map(({ property, value }): AutoKeyframeOperation => {
    const plan = planScalarAutoKeyframe(item, itemKeyframes, property, frame)
    const place = { itemId: item.id, property }
    // A key already at this frame gets only a new value; else a linear one is added.
    return plan.handled && plan.action === 'update'
      ? { type: 'update', ...place, keyframeId: plan.existingKeyframeId, updates: { value } }
      : { type: 'add', ...place, frame, value, easing: 'linear' }
  })
  return { ...nothing, autoKeyframeOperations }
}

/** One undo step; a path without keys gets its box drawn close around it. */
export function storeShapePath(
  item: ShapeItem,
  nextVertices: readonly PathVertex[],
  currentFrame: number,
): void {
  const itemKeyframes = KeyframesStore.getState().getKeyframesForItem(item.id)
  const { fps } = openTimelineCanvas()
  const commit = commitPathVertices({ item, itemKeyframes, nextVertices, currentFrame, fps })
  if (commit.blocked) {
    notices.warning(refusalOf(commit.blocked))
    return
  }
  const { pathVertices, autoKeyframeOperations } = commit
  // Null without a refusal means that the edit lives in keys alone, so the shape's own path stays
  // untouched.
  if (!pathVertices) {
    commitMaskEdit(item.id, { autoKeyframeOperations })
    return
  }
  // The cleaned vertices are new objects, so they are compared by content. Without this, an edit
  // that changes nothing would still be committed.
  if (JSON.stringify(pathVertices) === JSON.stringify(item.pathVertices)) return
  // The check also narrows the type: past it, the transform is known to exist.
  commitMaskEdit(item.id, canRefit(item, itemKeyframes) ? refitted(item, pathVertices) : { pathVertices })
}

/**
 * Vertices are fractions of the box, so both must change together to keep the shape in place. A
 * box of 100 whose right corner is pulled to 1.5 becomes 150 wide, and a vertex that was at 1 goes
 * to 0.667. Cleaning comes last, as refitting computes new fractions.
 */
function refitted(item: ShapeItem & { transform: ItemTransform }, vertices: readonly PathVertex[]) {
  const { pathVertices, transform } = normalizePathToBox(vertices, item.transform)
  return { pathVertices: cleanPathVertices(pathVertices), transform }
}

/** Keys and further paths are measured in the box as it is. */
function canRefit(
  item: ShapeItem,
  keyframes: ItemKeyframes | undefined,
): item is ShapeItem & { transform: ItemTransform } {
  // An item without keyframes counts as having empty lanes.
  const { properties = [], vectorProperties = [] } = keyframes ?? {}
  const hasPlacementKeys = [...properties, ...vectorProperties].some((lane) => isPlacementKey(lane.property))
  return item.transform !== undefined && !item.pathSubpaths?.length && !hasPlacementKeys
}

function refusalOf(blocked: 'topology' | 'frame'): string {
  return blocked === 'topology' ? translate('preview.path.topology') : translate('preview.path.frame')
}
