/*
 * Answers which layers are on screen at a frame, which of them have a flat box to hold, and what
 * keeps one from being moved. The list is a hook that follows the items store, while the other two
 * are plain checks of a single item.
 */
import { useMemo } from 'react'
import { containerDrivers } from '@/animation/drivers/dependencies'
import { translate } from '@/base/translate'
import { useStore } from '@/base/use-store'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { isTrackLocked } from '@/document/core/open-timeline'
import { visibleTracks } from '@/document/core/tracks'
import type { ItemType, TimelineItem } from '@/document/records'
import { isShownAt } from '@/render/frame/render-plan'
import { hasPlacedLines } from './caption-targets'

/** Layers whose box lies flat on the canvas. */
const BOXED_TYPES: ReadonlySet<ItemType> = new Set([
  'video',
  'image',
  'text',
  'shape',
  'graphic',
  'lottie',
  'composition',
  'controller',
])

/** All layers on screen, the bottom one first. */
export function useItemsAt(frame: number): readonly TimelineItem[] {
  const itemsByTrackId = useStore(ItemsStore, (state) => state.itemsByTrackId)
  const tracks = useStore(ItemsStore, (state) => state.tracks)
  // A higher order lies further down: tracks of order 0, 1 and 2 come out as 2, 1, 0. The sort
  // makes a copy, so the array of tracks is not reordered in place.
  return useMemo(
    () =>
      visibleTracks(tracks)
        .toSorted((a, b) => b.order - a.order)
        .flatMap(({ id }) => itemsByTrackId.get(id) ?? [])
        .filter((item) => isShownAt(item, frame)),
    [itemsByTrackId, tracks, frame],
  )
}

/** Whether the layer is taken hold of by its box. */
export function isBoxed(item: TimelineItem): boolean {
  // Captions have a box only as long as none of their lines is placed by itself.
  return (BOXED_TYPES.has(item.type) && !item.threeD) || (item.type === 'subtitle' && !hasPlacedLines(item))
}

const POSITION_PROPERTIES: ReadonlySet<string> = new Set(['position', 'x', 'y'])

/** Why a layer cannot be moved by hand; undefined when it can. */
export function moveBlockOf(item: TimelineItem): string | undefined {
  // Comes first, so a layer that is both locked and driven is reported as locked.
  if (isTrackLocked(item.trackId)) {
    return translate('preview.blocked.trackLocked')
  }
  // Read once without subscribing, so the answer holds for the moment of the call.
  const keyframes = KeyframesStore.getState().getKeyframesForItem(item.id)
  const { expressions, links } = keyframes ? containerDrivers(keyframes) : { expressions: [], links: [] }
  // An enabled expression on x blocks the move; a disabled one, or a link on rotation, does not.
  const isDriven = [...expressions, ...links].some(
    ({ enabled, targetProperty }) => enabled && POSITION_PROPERTIES.has(targetProperty),
  )
  return isDriven ? translate('preview.blocked.driven') : undefined
}
