import type { TimelineItem } from '../records'
import { CompositionsStore } from './compositions-store'
import { patchItem } from './item-patch'

/**
 * Compound clips with the length that their compositions have now, after edits inside them. Named are those that played
 * to the end, which now lies elsewhere.
 */
export function withCompositionLengths(items: TimelineItem[]): {
  items: TimelineItem[]
  outdatedIds: string[]
} {
  const { getComposition } = CompositionsStore.getState()
  const outdatedIds: string[] = []
  const next = items.map((item) => {
    const { compositionId, sourceDuration, sourceEnd } = item
    const composition = compositionId === undefined ? undefined : getComposition(compositionId)
    if (!composition || sourceDuration === undefined) return item
    const length = Math.round(
      (composition.durationInFrames * (item.sourceFps ?? composition.fps)) / composition.fps,
    )
    if (length < 1 || length === sourceDuration) return item
    const isWhole = sourceEnd === sourceDuration && !item.isReversed && !item.timeRemapExtrapolation
    if (isWhole) outdatedIds.push(item.id)
    return patchItem(item, { sourceDuration: length })
  })
  return { items: next.some((item, at) => item !== items[at]) ? next : items, outdatedIds }
}
