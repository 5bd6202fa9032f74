/*
 * Repairs two faults of stored timelines: items that overlap on one track, and compositions that
 * contain themselves. Overlaps are solved by shifting later items to the right, cycles by a
 * depth-first walk that finds the closing references and takes just those away. Both repairs add
 * notices to a list the caller may pass in, and both return the array they were given when there
 * is nothing to mend.
 */
import { groupBy } from '@/base/group-by'
import { asCrossDissolve, removeItemsFromTimeline } from '../compositions/composition-rules'
import { patchItem } from '../core/item-patch'
import type { Composition, TimelineItem, TimelineRepair, Transition } from '../records'

/** A reference by which a composition would play inside itself. */
interface CycleEdge {
  /** The one that holds the reference. */
  compositionId: string
  /** The clip or the transition that refers. */
  itemId: string
  /**
   * Decides the cure: a clip is removed, a transition stays as a cross dissolve.
   */
  kind: 'item' | 'transition'
  referencedCompositionId: string
}

/** A ruined file can hold millions of overlaps; nobody reads so many notices. */
const MAX_NOTICES = 1000

/** Later items make room for earlier ones on their track; clips that a transition joins may overlap. */
export function repairTrackOverlaps(
  items: TimelineItem[],
  transitions: readonly Transition[],
  repairs: TimelineRepair[] = [],
  compositionId?: string,
): TimelineItem[] {
  // The key has a direction: only the left clip followed by the right one may overlap, not the
  // reverse.
  const joined = new Set(transitions.map(({ leftClipId, rightClipId }) => `${leftClipId}\n${rightClipId}`))
  const spansByTrack = groupBy(
    items.map((item) => ({ item, from: item.from })),
    ({ item }) => item.trackId,
  )

  const moved = new Map<TimelineItem, number>()
  for (const [trackId, spans] of spansByTrack) {
    // Starting order lets the inner loop stop at the first span that begins at or after `end`.
    // Items with the same start keep their list order, so the one listed first stays put.
    spans.sort((a, b) => a.from - b.from)
    for (const [at, { item: first, from }] of spans.entries()) {
      const end = from + first.durationInFrames
      for (let later = at + 1; later < spans.length && spans[later]!.from < end; later++) {
        const second = spans[later]!
        const { id } = second.item
        if (joined.size > 0 && joined.has(`${first.id}\n${id}`)) continue
        // The limit counts what the caller's list already holds, and it stops only the notices:
        // the shift below still happens.
        if (repairs.length < MAX_NOTICES) {
          repairs.push({
            code: 'TRACK_OVERLAP_REPAIRED',
            message: `Items "${first.id}" and "${id}" overlap on track "${trackId}" (frames ${second.from}-${end}); "${id}" was shifted to frame ${end}`,
            itemIds: [first.id, id],
            trackId,
            ...(compositionId && { compositionId }),
          })
        }
        // Must follow the notice, which quotes the old start. The new start is read when this span
        // becomes `first`: with A at 0-100, B at 50 for 20 frames and C at 60, A sends both to
        // 100, then B ends at 120 and sends C there.
        second.from = end
      }
    }
    for (const { item, from } of spans) if (from !== item.from) moved.set(item, from)
  }
  if (moved.size === 0) return items
  return items.map((item) => patchItem(item, { from: moved.get(item) ?? item.from }))
}

/** The references that close a circle; without them no composition holds itself. */
function findCompositionCycles(compositions: readonly Composition[]): CycleEdge[] {
  const byId = new Map(compositions.map((composition) => [composition.id, composition]))
  // An id without a state has not been visited; `active` means it is on the current path.
  const state = new Map<string, 'active' | 'done'>()
  const cycles: CycleEdge[] = []
  // An explicit stack in place of recursion, so deep nesting cannot exhaust the call stack.
  const path: { id: string; references: CycleEdge[] }[] = []
  const enter = (composition: Composition) => {
    state.set(composition.id, 'active')
    path.push({ id: composition.id, references: referencesOf(composition).reverse() })
  }
  for (const start of compositions) {
    if (!state.has(start.id)) enter(start)
    for (let open = path.at(-1); open; open = path.at(-1)) {
      const edge = open.references.pop()
      if (!edge) {
        state.set(open.id, 'done')
        path.pop()
        continue
      }
      const referenced = byId.get(edge.referencedCompositionId)
      if (!referenced) continue
      // Only a reference back into the open path closes a circle. With A→B→C→A, walked from A, the
      // edge in C is cut. A composition that is `done` may be used again by others, since sharing
      // is no cycle.
      if (state.get(referenced.id) === 'active') cycles.push(edge)
      else if (!state.has(referenced.id)) enter(referenced)
    }
  }
  return cycles
}

export function removeCompositionCycles(
  compositions: Composition[],
  repairs: TimelineRepair[] = [],
): Composition[] {
  const cycles = findCompositionCycles(compositions)
  if (cycles.length === 0) return compositions
  return compositions.map((composition) => {
    const { id: compositionId } = composition
    const idsOf = (kind: CycleEdge['kind']) =>
      cycles
        .filter((edge) => edge.compositionId === compositionId && edge.kind === kind)
        .map((edge) => edge.itemId)
    const tell = (itemIds: string[], what: string) => {
      const message = `Compound clip "${compositionId}" ${what}`
      repairs.push({ code: 'COMPOSITION_CYCLE_REMOVED', message, itemIds, compositionId })
    }
    let repaired = composition
    const clipIds = idsOf('item')
    if (clipIds.length > 0) {
      tell(clipIds, 'referenced itself through its contents; the looping wrapper was removed')
      repaired = removeItemsFromTimeline(repaired, new Set(clipIds))
    }
    const transitionIds = idsOf('transition')
    if (transitionIds.length > 0) {
      tell(transitionIds, 'played itself as a transition; that transition is a cross dissolve now')
      // Builds on `repaired`, not on `composition`; otherwise the clips removed above would come
      // back.
      repaired = {
        ...repaired,
        transitions: repaired.transitions?.map((transition) =>
          transitionIds.includes(transition.id) ? asCrossDissolve(transition) : transition,
        ),
      }
    }
    return repaired
  })
}

function referencesOf({ id, items, transitions = [] }: Composition): CycleEdge[] {
  const references = (kind: CycleEdge['kind'], holders: readonly { id: string; compositionId?: string }[]) =>
    holders.flatMap((holder) =>
      holder.compositionId
        ? [{ compositionId: id, itemId: holder.id, kind, referencedCompositionId: holder.compositionId }]
        : [],
    )
  return [...references('item', items), ...references('transition', transitions)]
}
