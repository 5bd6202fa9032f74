import { itemEnd } from '@/document/core/item-rules'
import type { Composition, ItemKeyframes, TimelineItem } from '@/document/records'

/** One placement of a composition under a timeline. */
export interface CompositionInstance {
  composition: Composition
  /** The compound clips that lead to it, from the timeline inward. */
  path: string[]
  /** The timeline frame at which its frame 0 falls. */
  offset: number
  /** The timeline frames in which it shows, the end exclusive. */
  window: FrameWindow
}

export interface NestedLayer {
  /** In timeline frames, cut off where its placement ends. */
  item: TimelineItem
  keyframes?: ItemKeyframes
  instance: CompositionInstance
}

type FrameWindow = readonly [start: number, end: number]

const MAX_DEPTH = 64

/** Every placement under these items, depth first. */
export function compositionInstances(
  items: readonly TimelineItem[],
  compositionById: ReadonlyMap<string, Composition>,
  outer: { path: string[]; offset: number; window?: FrameWindow; open: readonly string[] } = {
    path: [],
    offset: 0,
    open: [],
  },
): CompositionInstance[] {
  if (outer.open.length >= MAX_DEPTH) return []
  return items.flatMap((item) => {
    const composition = item.type === 'composition' && compositionById.get(item.compositionId)
    if (!composition || outer.open.includes(composition.id)) return []
    const start = outer.offset + item.from
    const window = intersect([start, start + item.durationInFrames], outer.window)
    if (window[1] <= window[0]) return []
    const path = [...outer.path, item.id]
    const offset = start - (item.sourceStart ?? 0)
    const inner = { path, offset, window, open: [...outer.open, composition.id] }
    return [
      { composition, path, offset, window },
      ...compositionInstances(composition.items, compositionById, inner),
    ]
  })
}

/** Every layer of those placements that shows in its window. */
export function nestedLayerEntries(
  items: readonly TimelineItem[],
  compositionById: ReadonlyMap<string, Composition>,
): NestedLayer[] {
  return compositionInstances(items, compositionById).flatMap((instance) => {
    const { composition, offset, window } = instance
    const keyframesById = new Map(composition.keyframes?.map((container) => [container.itemId, container]))
    return composition.items.flatMap((item) => {
      const from = offset + item.from
      const end = Math.min(offset + itemEnd(item), window[1])
      if (end <= Math.max(from, window[0])) return []
      const placed = { ...item, from, durationInFrames: end - from }
      return { item: placed, keyframes: keyframesById.get(item.id), instance }
    })
  })
}

function intersect([start, end]: FrameWindow, outer: FrameWindow | undefined): FrameWindow {
  return outer ? [Math.max(start, outer[0]), Math.min(end, outer[1])] : [start, end]
}
