/*
 * Copies items to new places under new ids and rebuilds the ties among them. `copyItems` makes two
 * passes: the first creates the copies and notes which id, track and frame shift came of each
 * source, the second leads the references through these notes. The notes must be complete before
 * the second pass, because an item may name one that comes later in the list. `withLanding` and
 * `withDuckedTracks` take their lookups as arguments, so they serve for other replacements of
 * items too.
 */
import { idRenewal } from '@/base/ids'
import { lookUp } from '@/base/known-entries'
import type { GroupStates, Rig, TimelineItem } from '../records'
import { patchItem } from './item-patch'
import { remapItemReferences, wholeFrame } from './item-rules'

/**
 * Belongs to the item at the same position in the list. `from` may be a fraction or negative;
 * `copyItems` rounds it and holds it at 0 or above.
 */
export interface CopyPlace {
  from: number
  trackId: string
}

/**
 * Copies of the items at their places; those without a place are left out. What was of one origin or linked
 * before is so again among the copies, and references between the copied items lead to the copies.
 */
export function copyItems(items: readonly TimelineItem[], placements: readonly CopyPlace[]): TimelineItem[] {
  const idOfCopy = new Map<string, string>()
  const renewItem = idRenewal()
  // From a source track to all tracks that got copies from it, as the items of one track may be
  // spread over several.
  const tracksOfCopies = new Map<string, Set<string>>()
  const shiftOfCopy = new Map<string, number>()
  /** The first copy of an origin is the origin of the others. */
  const originOfCopies = new Map<string, string>()
  // Gives one new id for each old group, so items linked before are linked again, apart from their
  // sources.
  const renewGroup = idRenewal()

  const copies = items.flatMap((item, at) => {
    const placement = placements[at]
    if (!placement) return []
    const id = renewItem(item.id)
    const from = Math.max(0, wholeFrame(placement.from))
    idOfCopy.set(item.id, id)
    const origin = item.originId ?? item.id
    const originId = originOfCopies.get(origin) ?? id
    originOfCopies.set(origin, originId)
    const copyTracks = tracksOfCopies.get(item.trackId) ?? new Set()
    tracksOfCopies.set(item.trackId, copyTracks.add(placement.trackId))
    const copy: TimelineItem = {
      ...item,
      id,
      from,
      trackId: placement.trackId,
      originId,
    }
    if (item.linkedGroupId) copy.linkedGroupId = renewGroup(item.linkedGroupId)
    // Measured after the limit at 0: an item at 10 that is placed at -5 lands at 0 and has moved
    // by -10, not by -15.
    shiftOfCopy.set(id, from - item.from)
    return [copy]
  })
  return copies.map((copy) => {
    // `remapBonds` covers parents, rigs and group states, which `remapItemReferences` does not
    // follow.
    const bound = remapItemReferences(remapBonds(copy, idOfCopy), idOfCopy)
    const shift = lookUp(shiftOfCopy, copy.id)
    const landing = withLanding(
      bound,
      (id) => idOfCopy.get(id),
      (frame) => frame + shift,
    )
    return withDuckedTracks(landing, tracksOfCopies)
  })
}

/** A sound lands with the successor of its layer, at the frame that has become of its own; else it lets go. */
export function withLanding(
  item: TimelineItem,
  successorOf: (id: string) => string | undefined,
  frameOf: (frame: number) => number,
): TimelineItem {
  const { alignedTo } = item
  if (!alignedTo) return item
  const itemId = successorOf(alignedTo.itemId)
  const frame = frameOf(alignedTo.frame)
  // Measured anew between the two mapped frames, so it follows a change of speed: frame 10 with
  // offset 4, all frames doubled, gives 20 - 12 = 8. A plain shift keeps it at 4.
  const offsetFrames = frame - frameOf(alignedTo.frame - alignedTo.offsetFrames)
  return patchItem(item, { alignedTo: itemId ? { ...alignedTo, itemId, frame, offsetFrames } : undefined })
}

/** A voice that lowers chosen tracks lowers those that take their place. */
export function withDuckedTracks(
  item: TimelineItem,
  successors: ReadonlyMap<string, ReadonlySet<string>>,
): TimelineItem {
  const { audioDucking } = item
  if (!audioDucking?.targetTrackIds?.some((id) => successors.has(id))) return item
  // A track gives way to all its successors, and one without any stays. The set removes doubles,
  // as when two tracks both lead to A3.
  const targetTrackIds = new Set(
    audioDucking.targetTrackIds.flatMap((id) => [...(successors.get(id) ?? [id])]),
  )
  return patchItem(item, { audioDucking: { ...audioDucking, targetTrackIds: [...targetTrackIds] } })
}

function remapBonds(copy: TimelineItem, idOfCopy: ReadonlyMap<string, string>): TimelineItem {
  if (!copy.transformParent && !copy.rig && !copy.groupStates) return copy
  const next = { ...copy }
  const parentId = copy.transformParent && idOfCopy.get(copy.transformParent.parentItemId)
  // A parent that was not copied stays the parent of the copy.
  if (copy.transformParent && parentId)
    next.transformParent = { ...copy.transformParent, parentItemId: parentId }
  if (copy.rig) next.rig = remapRig(copy.rig, idOfCopy)
  if (next.groupStates) next.groupStates = remapGroupStates(next.groupStates, idOfCopy)
  return next
}

function remapRig(rig: Rig, idOfCopy: ReadonlyMap<string, string>): Rig {
  const follow = (id: string) => idOfCopy.get(id) ?? id
  return {
    ...rig,
    ...(rig.parents && {
      parents: rig.parents.map((parent) => ({
        ...parent,
        binding: { ...parent.binding, parentItemId: follow(parent.binding.parentItemId) },
      })),
    }),
    ...(rig.ik && {
      ik: { ...rig.ik, tipItemId: follow(rig.ik.tipItemId), targetItemId: follow(rig.ik.targetItemId) },
    }),
  }
}

/**
 * The layers are keyed by item id, so here the keys are exchanged and the values stay.
 */
function remapGroupStates(groupStates: GroupStates, idOfCopy: ReadonlyMap<string, string>): GroupStates {
  return {
    ...groupStates,
    states: groupStates.states.map((state) => ({
      ...state,
      layers: Object.fromEntries(
        Object.entries(state.layers).map(([itemId, layer]) => [idOfCopy.get(itemId) ?? itemId, layer]),
      ),
    })),
  }
}
