import { useRef, useSyncExternalStore } from 'react'
import { clipSourceInfoAt } from '@/animation/values/source-time'
import { groupBy } from '@/base/group-by'
import { createStore } from '@/base/store'
import type { Span } from '@/document/compositions/compound-tracks'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { SelectionStore } from '@/document/core/selection-store'
import type { CaptionItem, TimelineItem } from '@/document/records'
import type { Edge } from '../records'

/** Source frames; unset while nothing is slipped, as the fields of the next store. */
export const SlipPreviewStore = createStore<{ itemId?: string; slipDelta: number }>(() => ({
  itemId: undefined,
  slipDelta: 0,
}))

/** A cut that is dragged between two clips. */
export const TrimPairPreviewStore = createStore<{
  trimmedItemId?: string
  neighborItemId?: string
  handle?: Edge
  neighborDelta?: number
}>(() => ({
  trimmedItemId: undefined,
  neighborItemId: undefined,
  handle: undefined,
  neighborDelta: undefined,
}))

interface SlidePreview {
  itemId: string
  leftNeighborId: string | null
  rightNeighborId: string | null
  delta: number
}

interface RollingPreview {
  trimmedItemId: string
  neighborItemId: string
  handle: Edge
  delta: number
}

interface ClipPlace {
  from?: number
  durationInFrames?: number
  /** The lines of subtitles, from their start. */
  cues?: CaptionItem['cues']
}

/** The running drags, in timeline frames. */
interface EditModeDrags {
  slide?: SlidePreview
  rolling?: RollingPreview
  ripple?: { trimmedItemId: string; downstreamIds: ReadonlySet<string>; delta: number }
  trackPush?: { shiftedIds: ReadonlySet<string>; delta: number }
  /** Where the companions of an edited clip are drawn, by their ids. */
  linkedEdits?: ReadonlyMap<string, ClipPlace>
}

/** The same as one clip sees them. */
export interface EditModePreviews {
  slide?: SlidePreview
  rolling?: RollingPreview
  ripple?: { trimmedItemId: string; isDownstream: boolean; delta: number }
  trackPush?: { isShifted: boolean; delta: number }
  linkedEdit?: ClipPlace
}

const NO_DRAGS: EditModeDrags = {
  slide: undefined,
  rolling: undefined,
  ripple: undefined,
  trackPush: undefined,
  linkedEdits: undefined,
}
const NO_PREVIEWS: EditModePreviews = {}

export const EditModePreviewStore = createStore<EditModeDrags & { clear(): void }>((set) => ({
  ...NO_DRAGS,
  clear: () => set(NO_DRAGS),
}))

/** Spans as `linkedEdits` holds them. */
export function placesOf(spans: Iterable<readonly [id: string, span: Span]>): Map<string, ClipPlace> {
  return new Map(Array.from(spans, ([id, { from, end }]) => [id, { from, durationInFrames: end - from }]))
}

/** The same empty record for every clip that no drag touches, so that its view rests. */
export function editModePreviewsOf(itemId: string): EditModePreviews {
  const { slide, rolling, ripple, trackPush, linkedEdits } = EditModePreviewStore.getState()
  const isIn = (...ids: (string | null)[]) => ids.includes(itemId)
  const previews: EditModePreviews = {
    ...(slide && isIn(slide.itemId, slide.leftNeighborId, slide.rightNeighborId) && { slide }),
    ...(rolling && isIn(rolling.trimmedItemId, rolling.neighborItemId) && { rolling }),
    ...(ripple &&
      (isIn(ripple.trimmedItemId) || ripple.downstreamIds.has(itemId)) && {
        ripple: {
          trimmedItemId: ripple.trimmedItemId,
          isDownstream: ripple.downstreamIds.has(itemId),
          delta: ripple.delta,
        },
      }),
    ...(trackPush?.shiftedIds.has(itemId) && { trackPush: { isShifted: true, delta: trackPush.delta } }),
    ...(linkedEdits?.has(itemId) && { linkedEdit: linkedEdits.get(itemId) }),
  }
  return Object.keys(previews).length > 0 ? previews : NO_PREVIEWS
}

/** Where a clip is drawn while a slide, a roll, a ripple or a push runs. */
export function applyEditModePreview(
  itemId: string,
  from: number,
  durationInFrames: number,
  { slide, rolling, ripple, trackPush, linkedEdit }: EditModePreviews,
): { from: number; durationInFrames: number } {
  let start = from
  let length = durationInFrames
  const moveStart = (delta: number) => {
    start += delta
    length -= delta
  }
  if (slide?.itemId === itemId) start += slide.delta
  else if (slide?.leftNeighborId === itemId) length += slide.delta
  else if (slide?.rightNeighborId === itemId) moveStart(slide.delta)

  const isTrimmed = rolling?.trimmedItemId === itemId
  if (rolling && (isTrimmed || rolling.neighborItemId === itemId)) {
    const isLeftOfCut = isTrimmed === (rolling.handle === 'end')
    if (isLeftOfCut) length += rolling.delta
    else moveStart(rolling.delta)
  }
  if (ripple?.trimmedItemId === itemId) length += ripple.delta
  else if (ripple?.isDownstream) start += ripple.delta
  if (trackPush?.isShifted) start += trackPush.delta
  return {
    from: linkedEdit?.from ?? start,
    durationInFrames: Math.max(1, linkedEdit?.durationInFrames ?? length),
  }
}

/** What shows on both sides of a cut that is being dragged: the last frame before it and the first after it. */
export function trimPairEditInfo({
  trimmedItem,
  neighborItem,
  handle,
  neighborDelta,
  fps,
}: {
  trimmedItem: TimelineItem
  neighborItem: TimelineItem
  handle: Edge
  neighborDelta: number
  fps: number
}) {
  const [leftItem, rightItem] = handle === 'end' ? [trimmedItem, neighborItem] : [neighborItem, trimmedItem]
  const infoAt = (item: TimelineItem, localFrame: number) =>
    clipSourceInfoAt(item, localFrame, fps, KeyframesStore.getState().getKeyframesForItem(item.id))
  return {
    leftItem,
    rightItem,
    outInfo: infoAt(leftItem, leftItem.durationInFrames - 1 + neighborDelta),
    inInfo: infoAt(rightItem, neighborDelta),
  }
}

/** The clips that a running edit touches, of all tracks or of one; the same set until they change. */
export function useTimelineRowMeasure(filter: (itemId: string) => boolean, trackId?: string): Set<string> {
  const shown = useRef(new Set<string>())
  const readIds = () => {
    const together = editedTogether().map((ids) =>
      trackId === undefined ? ids : (idsByTrack(ids).get(trackId) ?? []),
    )
    const ids = new Set([editedOneByOne(), ...together].flatMap((list) => [...list].filter(filter)))
    const isSame = ids.size === shown.current.size && [...ids].every((id) => shown.current.has(id))
    if (!isSame) shown.current = ids
    return shown.current
  }
  return useSyncExternalStore(subscribeToPreviews, readIds, readIds)
}

/** Of what moves along with an edit, a list that stays the same while it runs. */
const tracksOfLists = new WeakMap<
  Iterable<string>,
  { itemById: object; byTrack: ReadonlyMap<string, readonly string[]> }
>()

/** Whether a running edit touches clips of the track. All others need no look at theirs with each move. */
export function isTrackEdited(trackId: string): boolean {
  const { itemById } = ItemsStore.getState()
  return (
    editedOneByOne().some((id) => itemById.get(id)?.trackId === trackId) ||
    editedTogether().some((ids) => idsByTrack(ids).has(trackId))
  )
}

function idsByTrack(itemIds: Iterable<string>): ReadonlyMap<string, readonly string[]> {
  const { itemById } = ItemsStore.getState()
  const known = tracksOfLists.get(itemIds)
  if (known?.itemById === itemById) return known.byTrack
  const byTrack = groupBy(itemIds, (id) => itemById.get(id)?.trackId ?? '')
  tracksOfLists.set(itemIds, { itemById, byTrack })
  return byTrack
}

function editedTogether(): Iterable<string>[] {
  const { ripple, trackPush } = EditModePreviewStore.getState()
  const { dragState } = SelectionStore.getState()
  return [dragState?.draggedItemIds, ripple?.downstreamIds, trackPush?.shiftedIds].filter(
    (ids) => ids !== undefined,
  )
}

function editedOneByOne(): string[] {
  const { slide, rolling, ripple, linkedEdits } = EditModePreviewStore.getState()
  const { trimmedItemId, neighborItemId } = TrimPairPreviewStore.getState()
  return [
    trimmedItemId,
    neighborItemId,
    ripple?.trimmedItemId,
    rolling?.trimmedItemId,
    rolling?.neighborItemId,
    slide?.itemId,
    slide?.leftNeighborId,
    slide?.rightNeighborId,
    SlipPreviewStore.getState().itemId,
    ...(linkedEdits?.keys() ?? []),
  ].filter((id) => typeof id === 'string')
}

function subscribeToPreviews(listener: () => void): () => void {
  const unsubscribes = [
    SelectionStore.subscribe(listener),
    SlipPreviewStore.subscribe(listener),
    TrimPairPreviewStore.subscribe(listener),
    EditModePreviewStore.subscribe(listener),
  ]
  return () => {
    for (const unsubscribe of unsubscribes) unsubscribe()
  }
}
