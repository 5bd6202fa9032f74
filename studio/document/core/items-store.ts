/*
 * Keeps the items of the open timeline together with lookups derived from them: by id, by track in
 * order of start, and the last end frame. An edit builds a map from each stored record to its
 * successor, or to null for removal, plus a list of new items. changeLists then works out the
 * lists and lookups from that, and they are set in one step so that they never disagree. Records
 * are replaced and not mutated, so an untouched record or track list stays the same object.
 * Putting in a whole list compares it with the old one first and indexes everything anew if too
 * much differs.
 */
import { groupBy } from '@/base/group-by'
import { lookUp } from '@/base/known-entries'
import { createStore } from '@/base/store'
import type { EffectEntry, ItemTransform, TimelineItem, Track } from '../records'
import { type ClipPieces, joinPieces } from './clip-pieces'
import { type ItemPatch, patchItem } from './item-patch'
import { itemEnd, normalizeTimelineItem, wholeFrame } from './item-rules'
import { patchRecord } from './patch-record'
import { differingRecords, MAX_CHANGES, RecordIndex, replaceInList } from './record-index'
import { clampTrimToNeighbours, sourceWindowPatch, trimItemEnd, trimItemStart } from './source-window'
import { useTimelineStore } from './timeline-store'
import { tracksInOrder } from './tracks'

/**
 * `from` is the new start and not a distance; without `trackId` the item stays on its track.
 */
interface ItemMove {
  id: string
  from: number
  trackId?: string
}

interface TrimOptions {
  /** The edge may run over the clip beside it. */
  skipAdjacentClamp?: boolean
}

interface ItemLists {
  /** Of the open timeline, as all of this store. */
  items: TimelineItem[]
  /**
   * Holds the very objects of `items`, which edits use as keys to find what they replace.
   */
  itemById: RecordIndex<TimelineItem>
  /** By `from` on each track; a track without items has no entry. */
  itemsByTrackId: ReadonlyMap<string, readonly TimelineItem[]>
  /**
   * Exclusive end of the item that ends last, 0 without items.
   */
  maxItemEndFrame: number
}

interface ItemsState extends ItemLists {
  tracks: Track[]
  setItems(items: TimelineItem[]): void
  setTracks(tracks: Track[]): void
  _addItem(item: TimelineItem): void
  _addItems(items: readonly TimelineItem[]): void
  _removeItems(ids: readonly string[]): void
  /** A patch field set to undefined removes the field. */
  _updateItem(id: string, patch: ItemPatch): void
  _updateItems(patches: readonly (readonly [id: string, patch: ItemPatch])[]): void
  _updateItemTransform(id: string, patch: Partial<ItemTransform>): void
  _updateItemsTransformMap(
    transformById: ReadonlyMap<string, Partial<ItemTransform>>,
    patchById?: ReadonlyMap<string, ItemPatch>,
  ): void
  _setItemEffects(stacks: readonly { itemId: string; effects: EffectEntry[] }[]): void
  _moveItem(id: string, from: number, trackId?: string): void
  _moveItems(moves: readonly ItemMove[]): void
  /** The left piece takes the place of the clip whose id it has. */
  _putPieces(pieces: readonly ClipPieces[]): void
  /** The pieces in timeline order become the first one. */
  _joinItems(ids: readonly string[]): void
  /** A positive amount moves the edge later. */
  _trimItemStart(id: string, amount: number, options?: TrimOptions & { sourceFrame?: number }): void
  _trimItemEnd(id: string, amount: number, options?: TrimOptions): void
}

export const ItemsStore = createStore<ItemsState>((set, get) => {
  // Keys must be the records now in the store, since they are found by identity. With nothing to
  // change no state is set, so the state object stays the same.
  const change = (
    replacements: ReadonlyMap<TimelineItem, TimelineItem | null>,
    added: TimelineItem[] = [],
  ) => {
    if (replacements.size > 0 || added.length > 0) set(changeLists(get(), replacements, added))
  }

  // Several changes may name one id: each works on the result of the one before, while the
  // replacement stays keyed by the stored record. Unknown ids are passed over, and the store is
  // written once at the end.
  const update = (changes: Iterable<readonly [string, (item: TimelineItem) => TimelineItem]>) => {
    const replacements = new Map<TimelineItem, TimelineItem>()
    const originals = new Map<string, TimelineItem>()
    for (const [id, apply] of changes) {
      const original = originals.get(id) ?? get().itemById.get(id)
      if (!original) continue
      originals.set(id, original)
      const current = replacements.get(original) ?? original
      const next = apply(current)
      // Compared before normalizing, so that a change which returns its item untouched causes no
      // write.
      if (next !== current) replacements.set(original, normalizeTimelineItem(next))
    }
    change(replacements)
  }

  const trim = (
    id: string,
    edge: 'start' | 'end',
    amount: number,
    options: TrimOptions,
    sourceFrame?: number,
  ) =>
    update([
      [
        id,
        (item) => {
          // With a neighbour ending at 50, a clip that starts at 100 and is trimmed by -70 moves
          // by -50.
          const allowed = options.skipAdjacentClamp
            ? amount
            : clampTrimToNeighbours(item, edge, amount, get().itemsByTrackId.get(item.trackId) ?? [])
          const { fps } = useTimelineStore.getState()
          // The same record back means no write, so a `sourceFrame` is ignored too when the edge
          // cannot move.
          if (allowed === 0) return item
          if (edge === 'end') return trimItemEnd(item, allowed, fps)
          const trimmed = trimItemStart(item, allowed, fps)
          return sourceFrame === undefined ? trimmed : startAtSource(trimmed, sourceFrame)
        },
      ],
    ])

  return {
    ...indexItems([]),
    tracks: [],
    // The array is kept as it is and its items are not normalized here, so the caller must hand
    // over finished records and not alter the array later.
    setItems(items) {
      const lists = get()
      if (items !== lists.items) set(replaceLists(items, lists))
    },
    setTracks: (tracks) => set({ tracks: tracksInOrder(tracks) }),
    _addItem: (item) => get()._addItems([item]),
    // Goes to the end of `items`. The ids must be new, as the index holds one record for an id.
    _addItems: (items) =>
      change(
        new Map(),
        items.map((item) => normalizeTimelineItem(item)),
      ),
    _removeItems(ids) {
      // Unknown ids fall away here, and an id given twice ends as one key in the map.
      const gone = ids.flatMap((id) => get().itemById.get(id) ?? [])
      change(new Map(gone.map((item) => [item, null])))
    },
    _updateItem: (id, patch) => get()._updateItems([[id, patch]]),
    _updateItems: (patches) => update(patches.map(([id, patch]) => [id, (item) => patchItem(item, patch)])),
    _updateItemTransform: (id, patch) => get()._updateItemsTransformMap(new Map([[id, patch]])),
    // Transforms come first, so a patch for the same item works on the record that already has its
    // new transform.
    _updateItemsTransformMap: (transformById, patchById = new Map()) =>
      update([
        ...Array.from(
          transformById,
          ([id, patch]) => [id, (item: TimelineItem) => patchTransform(item, patch)] as const,
        ),
        ...Array.from(
          patchById,
          ([id, patch]) => [id, (item: TimelineItem) => patchItem(item, patch)] as const,
        ),
      ]),
    _setItemEffects: (stacks) =>
      get()._updateItems(stacks.map(({ itemId, effects }) => [itemId, { effects }])),
    _moveItem: (id, from, trackId) => get()._moveItems([{ id, from, ...(trackId && { trackId }) }]),
    _moveItems(moves) {
      const { itemById } = get()
      const moved = new Map<TimelineItem, TimelineItem>()
      for (const { id, from, trackId } of moves) {
        const item = itemById.get(id)
        if (!item) continue
        // A move to before the timeline, such as -12, ends at frame 0.
        const start = Math.max(0, wholeFrame(from))
        // If an item is named twice, the later `from` wins, and a track given earlier stays unless
        // the later move names one.
        const current = moved.get(item) ?? item
        if (start === current.from && (!trackId || trackId === current.trackId)) continue
        // Ripples move thousands: everything else of them is as it should be.
        moved.set(item, { ...current, from: start, ...(trackId && { trackId }) })
      }
      change(moved)
    },
    // Each right piece is added at the end of `items`; its place in time comes from the sorted
    // track list.
    _putPieces(pieces) {
      const { itemById } = get()
      change(
        new Map(pieces.map(({ left }) => [lookUp(itemById, left.id), left])),
        pieces.map(({ right }) => right),
      )
    },
    _joinItems(ids) {
      const pieces = ids.flatMap((id) => get().itemById.get(id) ?? [])
      const [first, ...others] = pieces
      // Joining needs two known pieces. The first id decides which record is replaced, so the ids
      // must come in timeline order.
      if (!first || others.length === 0) return
      change(new Map([[first, joinPieces(pieces)], ...others.map((piece) => [piece, null] as const)]))
    },
    _trimItemStart: (id, amount, { sourceFrame, ...options } = {}) =>
      trim(id, 'start', amount, options, sourceFrame),
    _trimItemEnd: (id, amount, options = {}) => trim(id, 'end', amount, options),
  }
})

/** What a transform leaves out follows the canvas, as for an item without one. */
const FITTED = {} as ItemTransform

/**
 * An empty patch gives FITTED itself back, so the item gets no transform. A patch of x 5 stores
 * just that, and the size still follows the canvas.
 */
function patchTransform(item: TimelineItem, patch: Partial<ItemTransform>): TimelineItem {
  const before = item.transform ?? FITTED
  const transform = patchRecord(before, patch)
  return transform === before ? item : { ...item, transform }
}

/**
 * A reversed clip shows the last frame of its window first, so the cut sets the exclusive end:
 * source frame 120 gives 121. Otherwise it sets the start.
 */
function startAtSource(item: TimelineItem, sourceFrame: number): TimelineItem {
  return patchItem(
    item,
    item.isReversed
      ? sourceWindowPatch(item, item.sourceStart ?? 0, sourceFrame + 1)
      : sourceWindowPatch(item, sourceFrame),
  )
}

/**
 * Sorting is stable, so items that start on the same frame keep their order.
 */
function byStart(a: TimelineItem, b: TimelineItem): number {
  return a.from - b.from
}

/** Undo puts back a list that differs in a few items: only those are indexed anew. */
function replaceLists(items: TimelineItem[], lists: ItemLists): ItemLists {
  const { gone, arrived } = differingRecords(lists.items, items)
  if (gone.length + arrived.length > MAX_CHANGES) return indexItems(items, lists)
  // Passing `items` on keeps the given order; the default would put what arrived at the end.
  return changeLists(lists, new Map(gone.map((item) => [item, null])), arrived, items)
}

/** Tracks whose items are the same as before keep their list. */
function indexItems(items: TimelineItem[], previous?: ItemLists): ItemLists {
  const itemsByTrackId = new Map<string, readonly TimelineItem[]>()
  for (const [trackId, list] of groupBy(items, ({ trackId }) => trackId)) {
    const sorted = list.sort(byStart)
    const before = previous?.itemsByTrackId.get(trackId)
    // A track that had no list before compares undefined with a length and so takes the new one.
    const isSame = before?.length === sorted.length && sorted.every((item, at) => item === before[at])
    itemsByTrackId.set(trackId, isSame ? before : sorted)
  }
  return {
    items,
    itemById: RecordIndex.of(items.map((item) => [item.id, item] as const)),
    itemsByTrackId,
    maxItemEndFrame: lastEnd(items),
  }
}

/**
 * Null in `replaced` stands for an item that leaves this track, whether deleted or moved; `added`
 * takes in new items and those from other tracks.
 */
interface TrackChanges {
  replaced: Map<TimelineItem, TimelineItem | null>
  added: TimelineItem[]
}

/** Costs as much as the lists that change, whatever else the timeline holds. */
function changeLists(
  lists: ItemLists,
  replacements: ReadonlyMap<TimelineItem, TimelineItem | null>,
  added: readonly TimelineItem[],
  items = [...replaceInList(lists.items, replacements), ...added],
): ItemLists {
  const byId = new Map<string, TimelineItem | undefined>()
  const byTrack = new Map<string, TrackChanges>()
  const changesOn = (trackId: string) => {
    const changes: TrackChanges = byTrack.get(trackId) ?? { replaced: new Map(), added: [] }
    byTrack.set(trackId, changes)
    return changes
  }
  for (const [item, next] of replacements) {
    byId.set(item.id, next ?? undefined)
    // An item that goes from V1 to V2 is dropped from the one list and added to the other.
    const staysOnTrack = next?.trackId === item.trackId
    changesOn(item.trackId).replaced.set(item, staysOnTrack ? next : null)
    if (next && !staysOnTrack) changesOn(next.trackId).added.push(next)
  }
  // Must follow the replacements: when a list is put back, an id can be both gone and arrived, and
  // the arriving record has to win.
  for (const item of added) {
    byId.set(item.id, item)
    changesOn(item.trackId).added.push(item)
  }

  const itemsByTrackId = new Map(lists.itemsByTrackId)
  for (const [trackId, changes] of byTrack) {
    // The push and sort below work in place, so this has to be a fresh array: earlier states still
    // hold the old one.
    const list = replaceInList(itemsByTrackId.get(trackId) ?? [], changes.replaced)
    list.push(...changes.added)
    if (list.length > 0) itemsByTrackId.set(trackId, list.sort(byStart))
    else itemsByTrackId.delete(trackId)
  }

  // Everything is scanned only if a replaced item ended last. With ends at 50 and 150, moving the
  // first to 70 just compares 150 with 70, while removing the second needs the scan to find 50.
  const losesLastEnd = [...replacements.keys()].some((item) => itemEnd(item) === lists.maxItemEndFrame)
  const arrived = [...replacements.values(), ...added].filter((item) => item !== null)
  return {
    items,
    itemById: lists.itemById.with(byId),
    itemsByTrackId,
    maxItemEndFrame: losesLastEnd ? lastEnd(items) : Math.max(lists.maxItemEndFrame, lastEnd(arrived)),
  }
}

function lastEnd(items: readonly TimelineItem[]): number {
  return items.reduce((end, item) => Math.max(end, itemEnd(item)), 0)
}
