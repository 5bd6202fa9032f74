import { createStore } from '@/base/store'
import { queryIntervalIndex } from '@/document/core/interval-index'
import { itemEnd } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import { TransitionsStore } from '@/document/core/transitions-store'
import type { TimelineItem, Track, Transition } from '@/document/records'
import type { FrameRange } from '../records'
import { COMMITTED_TRACK_SURFACE, TIMELINE_ITEM, TRACK_CONTENT_LAYER, TRACK_ROW } from './timeline-marks'

/** Between the picture rows and the sound rows. */
export const TRACK_SECTION_GAP_PX = 4

interface TransitionIndex {
  transitionsByClipId: ReadonlyMap<string, { incoming?: Transition; outgoing?: Transition }>
  transitionsByTrackId: ReadonlyMap<string, readonly Transition[]>
  transitionsById: ReadonlyMap<string, Transition>
}

/** A visual clip with what its track adds. */
export type EnrichedItem = TimelineItem & {
  /** The highest draws on top. */
  zIndex: number
  muted: boolean
  trackOrder: number
  trackVisible: boolean
}

interface EnrichedItemState extends TransitionIndex {
  enrichedItemsById: ReadonlyMap<string, EnrichedItem>
  /** Grows with every change. */
  computeVersion: number
  recompute(
    items: readonly TimelineItem[],
    transitions: readonly Transition[],
    tracks: readonly Track[],
  ): void
}

const NO_TRANSITIONS: readonly Transition[] = []

// Made once for a list: lists are replaced, never changed.
const transitionIndexes = new WeakMap<readonly Transition[], TransitionIndex>()
const enriched = new WeakMap<TimelineItem, EnrichedItem>()

/** Of several transitions on one side of a clip the last counts. */
export function indexTransitionsByClip(transitions: readonly Transition[]): TransitionIndex {
  const known = transitionIndexes.get(transitions)
  if (known) return known
  const transitionsByClipId = new Map<string, { incoming?: Transition; outgoing?: Transition }>()
  const transitionsByTrackId = new Map<string, Transition[]>()
  for (const transition of transitions) {
    const { leftClipId, rightClipId, trackId } = transition
    transitionsByClipId.set(leftClipId, { ...transitionsByClipId.get(leftClipId), outgoing: transition })
    transitionsByClipId.set(rightClipId, { ...transitionsByClipId.get(rightClipId), incoming: transition })
    const onTrack = transitionsByTrackId.get(trackId)
    if (onTrack) onTrack.push(transition)
    else transitionsByTrackId.set(trackId, [transition])
  }
  const transitionsById = new Map(transitions.map((transition) => [transition.id, transition]))
  const index = { transitionsByClipId, transitionsByTrackId, transitionsById }
  transitionIndexes.set(transitions, index)
  return index
}

/** Video and image clips in their stacking order. */
export const EnrichedItemIndex = createStore<EnrichedItemState>((set, get) => ({
  ...indexTransitionsByClip([]),
  enrichedItemsById: new Map(),
  computeVersion: 0,
  recompute(items, transitions, tracks) {
    const highestOrder = tracks.reduce((highest, track) => Math.max(highest, track.order ?? 0), 0)
    const trackById = new Map(tracks.map((track) => [track.id, track]))
    const pictures = items.flatMap((item) => {
      const track = trackById.get(item.trackId)
      const isPicture = item.type === 'video' || item.type === 'image'
      return track && isPicture ? [[item.id, enrichItem(item, track, highestOrder)] as const] : []
    })
    set({
      ...indexTransitionsByClip(transitions),
      enrichedItemsById: new Map(pictures),
      computeVersion: get().computeVersion + 1,
    })
  },
}))

/** Keeps the index in step with the open timeline; the answer ends it. */
export function syncEnrichedItemIndex(): () => void {
  const recompute = () => {
    const { items, tracks } = ItemsStore.getState()
    EnrichedItemIndex.getState().recompute(items, TransitionsStore.getState().transitions, tracks)
  }
  recompute()
  const unsubscribes = [
    ItemsStore.subscribe((state, previous) => {
      if (state.items !== previous.items || state.tracks !== previous.tracks) recompute()
    }),
    TransitionsStore.subscribe((state, previous) => {
      if (state.transitions !== previous.transitions) recompute()
    }),
  ]
  return () => {
    for (const unsubscribe of unsubscribes) unsubscribe()
  }
}

/** Moves the shown range towards the target by the nearest items, at most `count` a step. */
export function expandItemWindow(
  items: readonly TimelineItem[],
  current: FrameRange,
  target: FrameRange,
  count: number,
): { range: FrameRange; added: number } {
  const shown = queryIntervalIndex(items, current)
  const isShown = new Set(shown)
  const wanted = queryIntervalIndex(items, target).filter((item) => !isShown.has(item))
  const range =
    wanted.length <= count
      ? target
      : wanted
          .map((item) => ({ item, distance: distanceFrom(current, item) }))
          .sort((a, b) => a.distance - b.distance)
          .slice(0, count)
          .reduce(
            ({ start, end }, { item }) => ({
              start: Math.min(start, item.from),
              end: Math.max(end, itemEnd(item)),
            }),
            current,
          )
  return { range, added: Math.max(0, queryIntervalIndex(items, range).length - shown.length) }
}

/** Moves the shown range towards the target by giving up the farthest items, at most `count` a step. */
export function shrinkItemWindow(
  items: readonly TimelineItem[],
  current: FrameRange,
  target: FrameRange,
  count: number,
): { range: FrameRange; removed: number } {
  const shown = queryIntervalIndex(items, current)
  const isWanted = new Set(queryIntervalIndex(items, target))
  const surplus = shown.filter((item) => !isWanted.has(item))
  let range = target
  if (surplus.length > count) {
    range = { ...current }
    const before = surplus
      .filter((item) => itemEnd(item) <= target.start)
      .sort((a, b) => itemEnd(b) - itemEnd(a))
    const after = surplus.filter((item) => item.from >= target.end).sort((a, b) => a.from - b.from)
    for (let dropped = 0; dropped < count; dropped++) {
      const first = before.at(-1)
      const last = after.at(-1)
      const dropsFirst = first && (!last || target.start - itemEnd(first) >= last.from - target.end)
      if (dropsFirst) range.start = itemEnd(before.pop()!)
      else if (last) range.end = after.pop()!.from
    }
  }
  return { range, removed: Math.max(0, shown.length - queryIntervalIndex(items, range).length) }
}

/** Those of the given clips, and those that reach into the range; the very same list when all do. */
export function transitionsInRange(
  transitions: readonly Transition[],
  itemsById: ReadonlyMap<string, TimelineItem>,
  keptItems: readonly TimelineItem[],
  range: FrameRange,
): readonly Transition[] {
  if (transitions.length === 0) return NO_TRANSITIONS
  const keptIds = new Set(keptItems.map((item) => item.id))
  const found = transitions.filter(({ leftClipId, rightClipId, durationInFrames }) => {
    if (keptIds.has(leftClipId) || keptIds.has(rightClipId)) return true
    const left = itemsById.get(leftClipId)
    const right = itemsById.get(rightClipId)
    if (!left || !right) return false
    return itemEnd(left) - durationInFrames < range.end && right.from + durationInFrames > range.start
  })
  return found.length === transitions.length ? transitions : found
}

/** The rows from top to bottom: pictures, then sound. A group stands above its members, alone when it is collapsed. */
export function buildTrackSections(tracks: readonly Track[]): Track[] {
  const ordered = tracks.toSorted(byOrder)
  const groupById = new Map(ordered.filter((track) => track.isGroup).map((group) => [group.id, group]))
  const membersOf = new Map<Track, Track[]>()
  const sections: Record<Track['kind'], Track[]> = { video: [], audio: [] }
  for (const track of ordered) {
    if (track.isGroup) continue
    const group = groupById.get(track.parentTrackId ?? '')
    const members = group && membersOf.get(group)
    if (members) members.push(track)
    else sections[track.kind].push(group ?? track)
    if (group && !members) membersOf.set(group, [track])
  }
  return [...sections.video, ...sections.audio].flatMap((row) =>
    row.isCollapsed ? [row] : [row, ...(membersOf.get(row) ?? [])],
  )
}

/** Where all rows begin, reckoned from one that is known. */
export function trackRowTops(
  tracks: readonly Pick<Track, 'id' | 'order' | 'kind' | 'height'>[],
  knownTops: ReadonlyMap<string, number>,
): ReadonlyMap<string, number> {
  const rows = tracks.toSorted(byOrder)
  const anchor = rows.findIndex((row) => knownTops.has(row.id))
  const tops = new Map<string, number>()
  if (anchor < 0) return tops
  const gapBelow = (at: number) =>
    rows[at]!.kind === 'video' && rows[at + 1]?.kind === 'audio' ? TRACK_SECTION_GAP_PX : 0
  let top = knownTops.get(rows[anchor]!.id)!
  for (let at = anchor; at < rows.length; at++) {
    tops.set(rows[at]!.id, top)
    top += rows[at]!.height + gapBelow(at)
  }
  top = knownTops.get(rows[anchor]!.id)!
  for (let at = anchor - 1; at >= 0; at--) {
    top -= rows[at]!.height + gapBelow(at)
    tops.set(rows[at]!.id, top)
  }
  return tops
}

/** Where clips stand on the page; those not drawn are reckoned from their row, null without one. */
export function measureTimelineRows(
  root: ParentNode,
  itemIds: readonly string[],
  itemsById: ReadonlyMap<string, TimelineItem>,
  contentFrames: number,
): { id: string; rect: DOMRect | null }[] {
  const drawn = new Map(
    Array.from(root.querySelectorAll<HTMLElement>(TIMELINE_ITEM), (element) => [
      element.dataset.itemId,
      element,
    ]),
  )
  const rows = new Map<string, HTMLElement>()
  for (const row of root.querySelectorAll<HTMLElement>(`${COMMITTED_TRACK_SURFACE} ${TRACK_ROW}`)) {
    const trackId = row.dataset.trackId!
    if (!rows.has(trackId)) rows.set(trackId, row)
  }
  return itemIds.map((id) => {
    const item = itemsById.get(id)
    const row = item && rows.get(item.trackId)
    const element = drawn.get(id)
    if (element) return { id, rect: element.getBoundingClientRect() }
    return { id, rect: row && contentFrames > 0 ? rectInRow(item, row, contentFrames) : null }
  })
}

function rectInRow(item: TimelineItem, row: HTMLElement, contentFrames: number): DOMRect {
  const { top, height } = row.getBoundingClientRect()
  const content = row.querySelector(TRACK_CONTENT_LAYER) ?? row
  const { left, width } = content.getBoundingClientRect()
  const pixelsPerFrame = width / contentFrames
  return new DOMRect(
    left + item.from * pixelsPerFrame,
    top + 1,
    Math.max(0, item.durationInFrames * pixelsPerFrame),
    Math.max(0, height - 2),
  )
}

/** The same record while neither the clip nor its place among the tracks changes. */
function enrichItem(item: TimelineItem, track: Track, highestOrder: number): EnrichedItem {
  const trackOrder = track.order ?? 0
  const zIndex = highestOrder - trackOrder
  const { muted = false } = track
  const trackVisible = track.visible !== false
  const known = enriched.get(item)
  const isSame =
    known?.zIndex === zIndex &&
    known.trackOrder === trackOrder &&
    known.muted === muted &&
    known.trackVisible === trackVisible
  if (isSame) return known
  const next = { ...item, zIndex, muted, trackOrder, trackVisible }
  enriched.set(item, next)
  return next
}

function byOrder(a: Pick<Track, 'order'>, b: Pick<Track, 'order'>): number {
  return a.order - b.order
}

function distanceFrom(range: FrameRange, item: TimelineItem): number {
  return item.from >= range.end ? item.from - range.end : range.start - itemEnd(item)
}
