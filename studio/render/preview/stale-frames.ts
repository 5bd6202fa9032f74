/*
 * Compares two states of a timeline and works out which frame ranges have to be drawn again. It
 * first gathers the ids of items that changed themselves, through their keys, through a
 * composition they show or through a matte. That set then grows along the links between layers
 * until it holds all that depend on them. The affected items and transitions are turned into
 * ranges from both states, and ranges that overlap or touch are joined.
 */
import { dependencySources } from '@/animation/drivers/dependencies'
import { compositionsShownBy } from '@/document/compositions/composition-rules'
import { changedItemIds, itemEnd } from '@/document/core/item-rules'
import { matteSourceIds } from '@/document/core/matte-sources'
import { buildTransitionWindows, type TransitionWindow } from '@/document/core/transition-rules'
import type { Composition, ItemKeyframes, TimelineItem, Track, Transition } from '@/document/records'
import { layerInputIds } from '../layers/layer-inputs'

/** The end is the frame after the last one. */
export interface StaleRange {
  startFrame: number
  endFrame: number
}

interface TimelineState {
  tracks: readonly Pick<Track, 'items'>[]
  keyframes: readonly ItemKeyframes[]
  transitions?: readonly Transition[]
}

type CompositionsById = ReadonlyMap<string, Composition>

/**
 * The frames that look different after an edit. With the compositions of the earlier state, a change inside one counts
 * for every clip that shows it.
 */
export function staleFrameRanges(
  previous: TimelineState & { compositions?: CompositionsById },
  next: TimelineState,
  compositions: CompositionsById,
): StaleRange[] {
  const before = itemsOf(previous.tracks)
  const after = itemsOf(next.tracks)
  // Without the earlier compositions the current ones are compared with themselves, so no
  // composition counts as changed.
  const changed = changedCompositionIds(previous.compositions ?? compositions, compositions)
  const dirty = new Set([
    ...changedItemIds(before, after),
    ...changedKeyframeIds(previous.keyframes, next.keyframes),
    ...after.filter((item) => showsAny(item, changed)).map(({ id }) => id),
    ...consumedOnOneSide(before, after),
  ])
  // Both sets are checked, because a transition may show a changed composition while no item is
  // dirty.
  if (dirty.size === 0 && changed.size === 0) return []
  const affected = dependentItemIds(dirty, next.keyframes, next.tracks, compositions)
  // A transition shows its clips beyond their own ends, and a composition of its own.
  const isStale = ({ transition, leftClip, rightClip }: TransitionWindow) =>
    affected.has(leftClip.id) || affected.has(rightClip.id) || showsAny(transition, changed)
  // Ranges come from both states, since the place that a clip left must be redrawn too: one moved
  // from 0–50 to 100–150 makes both stretches stale.
  return mergeFrameRanges([
    ...[...before, ...after].filter((item) => affected.has(item.id)).map(itemFrameRange),
    ...[...windowsOf(previous.transitions, before), ...windowsOf(next.transitions, after)]
      .filter(isStale)
      .map(({ startFrame, endFrame }) => ({ startFrame, endFrame })),
  ])
}

function windowsOf(
  transitions: readonly Transition[] = [],
  items: readonly TimelineItem[],
): TransitionWindow[] {
  if (transitions.length === 0) return []
  return buildTransitionWindows(transitions, new Map(items.map((item) => [item.id, item])))
}

/** Layers that are drawn from now on, or no longer, as another one gave them back or took them. */
function consumedOnOneSide(before: readonly TimelineItem[], after: readonly TimelineItem[]): string[] {
  // Keeps the ids found on one side only: a and b before, b and c after, give a and c.
  const [earlier, later] = [matteSourceIds(before), matteSourceIds(after)]
  return [...earlier, ...later].filter((id) => !earlier.has(id) || !later.has(id))
}

function itemFrameRange(item: Pick<TimelineItem, 'from' | 'durationInFrames'>): StaleRange {
  return { startFrame: item.from, endFrame: itemEnd(item) }
}

/** These items, in this timeline or inside its compositions, and all whose picture rests on one of them. */
function dependentItemIds(
  dirtyIds: ReadonlySet<string>,
  keyframes: readonly ItemKeyframes[],
  tracks: readonly Pick<Track, 'items'>[],
  compositions: CompositionsById,
): Set<string> {
  // The links turned round: from a source to the items that rest on it, so that the walk below can
  // go from a change to whatever it reaches.
  const dependents = new Map<string, string[]>()
  const note = (sourceIds: readonly string[], itemId: string) => {
    for (const sourceId of sourceIds) {
      const known = dependents.get(sourceId)
      if (known) known.push(itemId)
      else dependents.set(sourceId, [itemId])
    }
  }
  const items = itemsOf(tracks)
  for (const item of items) note(sourcesOf(item), item.id)
  // Keys can depend on other items too, so their sources lead to the item that owns the keys.
  for (const container of keyframes) note(dependencySources(container), container.itemId)

  // A dirty id may belong to an item inside a composition. Clips of this timeline that show that
  // composition, directly or through others, are then affected as well.
  const holding = [...compositions.values()].filter(({ items: inner }) =>
    inner.some(({ id }) => dirtyIds.has(id)),
  )
  const outer = withOuterCompositions(new Set(holding.map(({ id }) => id)), compositions)
  // The set takes an id once, so links that run in a circle still come to an end.
  const affected = new Set([
    ...dirtyIds,
    ...items.filter((item) => showsAny(item, outer)).map(({ id }) => id),
  ])
  // What is added on the way is walked too.
  for (const id of affected) for (const dependent of dependents.get(id) ?? []) affected.add(dependent)
  return affected
}

/** In order, those that touch as one. */
function mergeFrameRanges(ranges: readonly StaleRange[]): StaleRange[] {
  const merged: StaleRange[] = []
  // Sorting by start means that a range can only join the last one: 0–40 and 40–60 become 0–60,
  // while 0–60 and 70–80 stay apart.
  for (const range of ranges.toSorted((a, b) => a.startFrame - b.startFrame)) {
    const last = merged.at(-1)
    // The larger end is kept, as a range may lie wholly inside the one before: 0–50 with 10–20
    // stays 0–50. Entries are pushed as copies, because this line writes to them.
    if (last && range.startFrame <= last.endFrame) last.endFrame = Math.max(last.endFrame, range.endFrame)
    else merged.push({ ...range })
  }
  return merged
}

function itemsOf(tracks: readonly Pick<Track, 'items'>[]): TimelineItem[] {
  return tracks.flatMap((track) => track.items)
}

/** The layers that move, cut or feed this one. */
function sourcesOf(item: TimelineItem): string[] {
  const {
    transformParent,
    rig,
    trackFollow,
    trackMatte,
    htmlPaint,
    occlusion,
    sceneInputs,
    effects = [],
  } = item
  // A new kind of link between layers must be listed here, or a change to its source leaves the
  // dependent layer's frames as they were.
  const ids = [
    transformParent?.parentItemId,
    ...(rig?.parents ?? []).map(({ binding }) => binding.parentItemId),
    rig?.ik?.targetItemId,
    trackFollow?.clipId,
    trackMatte?.itemId,
    htmlPaint?.itemId,
    occlusion?.sourceId,
    ...Object.values(sceneInputs ?? {}).map((input) => input?.itemId),
    ...Object.values(item.model?.materials ?? {}).map(({ baseColorFrom }) => baseColorFrom),
    ...layerInputIds(effects),
  ]
  // Drops links that aren't set, and those of an item to itself.
  return ids.filter((id): id is string => Boolean(id) && id !== item.id)
}

function changedKeyframeIds(before: readonly ItemKeyframes[], after: readonly ItemKeyframes[]): string[] {
  // Entries are compared by identity, so an edit must replace an item's entry rather than change
  // it in place. A replaced entry yields its id twice, which the caller's set absorbs.
  if (before === after) return []
  const earlier = new Set(before)
  const later = new Set(after)
  return [
    ...before.filter((entry) => !later.has(entry)),
    ...after.filter((entry) => !earlier.has(entry)),
  ].map(({ itemId }) => itemId)
}

function changedCompositionIds(before: CompositionsById, now: CompositionsById): Set<string> {
  if (before === now) return new Set()
  // Keys of both maps are looked at, so a composition that was added or removed counts as changed:
  // one side then gives undefined.
  const ids = [...new Set([...before.keys(), ...now.keys()])].filter((id) => before.get(id) !== now.get(id))
  return withOuterCompositions(new Set(ids), now)
}

/** With the compositions that show them, at any depth. */
function withOuterCompositions(ids: Set<string>, compositions: CompositionsById): Set<string> {
  // Grows the set that it is given, so callers pass one of their own.
  if (ids.size === 0) return ids
  // Repeats until a pass adds nothing. If A shows B, B shows C, and A is listed first, a change in
  // C adds B in the first pass and A in the second; the third finds no more.
  for (let size = 0; size < ids.size; ) {
    size = ids.size
    for (const { id, items, transitions } of compositions.values()) {
      if (compositionsShownBy(items, transitions).some((shown) => ids.has(shown))) ids.add(id)
    }
  }
  return ids
}

function showsAny({ compositionId }: Pick<TimelineItem, 'compositionId'>, ids: ReadonlySet<string>): boolean {
  return compositionId !== undefined && ids.has(compositionId)
}
