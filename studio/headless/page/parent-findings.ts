/*
 * Finds the timeline items whose transform parent can't be used: it doesn't exist, one of the two
 * is of a type that takes no part, or the chain of parents runs in a circle. The tests run in this
 * order and the first that applies gives the finding.
 */
import type { TimelineItem } from '@/document/records'

export interface ParentFinding {
  itemId: string
  kind: 'parent_not_found' | 'invalid_type' | 'cycle'
  message: string
}

/** At most one for each item that hangs on another. */
export function checkTransformParents(items: readonly TimelineItem[]): ParentFinding[] {
  // Of two items with the same id, the later one is found.
  const itemById = new Map(items.map((item) => [item.id, item]))
  const parentOf = (item: TimelineItem | undefined) => itemById.get(item?.transformParent?.parentItemId ?? '')
  return items.flatMap((item): ParentFinding[] => {
    const parentId = item.transformParent?.parentItemId
    if (!parentId) return []
    const { id: itemId, type } = item
    const parent = parentOf(item)
    if (!parent) {
      const message = `Item "${itemId}" is transform-parented to "${parentId}" which does not exist — it renders unparented`
      return [{ itemId, kind: 'parent_not_found', message }]
    }
    if (!takesPart(item) || !takesPart(parent)) {
      const message = `Item "${itemId}" (${type}) is transform-parented to "${parentId}" (${parent.type}) — audio/adjustment items never participate in the transform hierarchy`
      return [{ itemId, kind: 'invalid_type', message }]
    }
    // Walks up until the chain ends or meets an item again. With A under B and B under A, the walk
    // from A visits B and comes back to A, so `next` is still set.
    const visited = new Set([item])
    let next = parentOf(item)
    while (next && !visited.has(next)) {
      visited.add(next)
      next = parentOf(next)
    }
    if (!next) return []
    const message = `Item "${itemId}" is part of a transform-parent cycle — the chain silently falls back to local transforms`
    return [{ itemId, kind: 'cycle', message }]
  })
}

function takesPart({ type }: TimelineItem): boolean {
  return type !== 'audio' && type !== 'adjustment'
}
